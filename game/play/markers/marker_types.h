// All kinds of markers over buildings and land: coins and points to collect, a citizen's errand, a visitor's gift, a
// park that can grow, a complaint, a wrapped building, land that can be opened.
#pragma once

#include <functional>
#include <memory>

#include "game/play/markers/building_markers.h"

namespace game {

class PlayerNameCache;
struct ModelRoot;

std::unique_ptr<IMarkerKind> MakeCollectMarkers(const ModelRoot& root);
std::unique_ptr<IMarkerKind> MakeLevelUpMarkers(const BoardModels& models);
std::unique_ptr<IMarkerKind> MakeWrappedMarkers(const BoardModels& models, GameboardViewCity& city);
std::unique_ptr<IMarkerKind> MakeUnlockMarkers(const BoardModels& models);
std::unique_ptr<IMarkerKind> MakeCitizenActionMarkers(const ModelRoot& root);
std::unique_ptr<IMarkerKind> MakeVisitMarkers(const BoardModels& models, PlayerNameCache* names);
// Adds one for each kind of complaint; `changed` is called when the complaints change.
void AddComplaintMarkers(const ModelRoot& root, const std::function<void()>& changed,
                         std::vector<std::unique_ptr<IMarkerKind>>& kinds);

void RegisterCollectMarker();
void RegisterCitizenActionMarker();
void RegisterComplaintMarker();

}  // namespace game
