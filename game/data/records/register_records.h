#pragma once

namespace game {

// Registers the kinds of records with the serializer. Cheap after the first call; the database calls it itself.
void RegisterRecords();

}  // namespace game
