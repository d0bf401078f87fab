#pragma once

namespace game {

// Makes the kinds of records known to the serializer. Cheap after the first call; the database calls it itself.
void registerRecords();

}  // namespace game
