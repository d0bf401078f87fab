// All kinds of markers over buildings and land: coins and points to collect, a citizen's errand, a visitor's gift, a
// park that can grow, a complaint, a wrapped building, land that can be opened.
#pragma once

#include <functional>
#include <memory>

#include "game/play/markers/building_markers.h"

namespace game {

class CitySystems;

std::unique_ptr<IMarkerKind> makeCollectMarkers(GameboardModel& board);
std::unique_ptr<IMarkerKind> makeLevelUpMarkers(const BoardModels& models);
std::unique_ptr<IMarkerKind> makeWrappedMarkers(const BoardModels& models, GameboardViewCity& city);
std::unique_ptr<IMarkerKind> makeUnlockMarkers(const BoardModels& models);
std::unique_ptr<IMarkerKind> makeCitizenActionMarkers(GameboardModel& board);
std::unique_ptr<IMarkerKind> makeVisitMarkers(GameboardModel& board);
// Adds all three kinds; `changed` is called when the complaints change.
void addComplaintMarkers(const CitySystems& city, const std::function<void()>& changed,
                         std::vector<std::unique_ptr<IMarkerKind>>& types);

void registerCollectMarker();
void registerCitizenActionMarker();
void registerComplaintMarker();

}  // namespace game
