// What a completed project brings, after its celebration: its building is placed, the next book opens, or the new tools
// are shown.
#pragma once

namespace game {

struct CityRoot;
struct ProtoProject;

// `isPlayerFree`: nothing else keeps the player busy.
void ShowProjectResult(const CityRoot& root, const ProtoProject& project, bool isPlayerFree);

}  // namespace game
