// Finds contradictions in the content's buildings. None of them stops the city; each is logged once.
#pragma once

#include <string>
#include <vector>

namespace game {

class IProtoDatabase;

std::vector<std::string> FindContradictions(const IProtoDatabase& db);

}  // namespace game
