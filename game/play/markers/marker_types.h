// All kinds of markers over buildings and land: coins and points to collect, a citizen's errand, a visitor's gift, a
// park that can grow, a complaint, a wrapped building, land that can be opened.
#pragma once

#include <functional>
#include <memory>

#include "game/play/markers/building_markers.h"

namespace game {

std::unique_ptr<IMarkerKind> MakeCollectMarkers(const MarkerContext& context);
std::unique_ptr<IMarkerKind> MakeLevelUpMarkers(const MarkerContext& context);
std::unique_ptr<IMarkerKind> MakeWrappedMarkers(const MarkerContext& context);
std::unique_ptr<IMarkerKind> MakeUnlockMarkers(const MarkerContext& context);
std::unique_ptr<IMarkerKind> MakeCitizenActionMarkers(const MarkerContext& context);
std::unique_ptr<IMarkerKind> MakeVisitMarkers(const MarkerContext& context);
// Adds one for each kind of complaint; `changed` is called when the complaints change.
void AddComplaintMarkers(const MarkerContext& context, const std::function<void()>& changed,
                         std::vector<std::unique_ptr<IMarkerKind>>& kinds);

}  // namespace game
