// What the content says of buildings and cannot mean. None of it stops the city; each stands once in the log.
#pragma once

#include <string>
#include <vector>

namespace game {

class IProtoDatabase;

std::vector<std::string> ContradictionsIn(const IProtoDatabase& db);

}  // namespace game
