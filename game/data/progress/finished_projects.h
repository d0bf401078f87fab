// The projects that a player has finished, book by book in the order of their pages.
#pragma once

#include <vector>

#include "game/data/records/project.h"

namespace game {

class PlayerBlob;

std::vector<const ProtoProject*> FinishedProjects(const IProtoDatabase& db, const PlayerBlob& blob);

}  // namespace game
