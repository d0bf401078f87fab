// Everything that a building may have to say. Coins and points wait on its roof, a hero brings something home, a
// visitor has left his mark, a park can grow, or somebody complains.
#pragma once

#include <functional>
#include <memory>

#include "base/data/event.h"
#include "game/play/markers/building_markers.h"

namespace game {

class CitySystems;

std::unique_ptr<IBuildingPickType> makeCollectMarkers(GameboardModel& board);
std::unique_ptr<IBuildingPickType> makeLevelUpMarkers(const BoardModels& models);
std::unique_ptr<IBuildingPickType> makeWrappedMarkers(const BoardModels& models, GameboardViewCity& city);
std::unique_ptr<IBuildingPickType> makeUnlockMarkers(const BoardModels& models);
std::unique_ptr<IBuildingPickType> makeCitizenActionMarkers(GameboardModel& board);
std::unique_ptr<IBuildingPickType> makeVisitMarkers(GameboardModel& board);
// Of all three kinds; `changed`: there are others now.
void addComplaintMarkers(const CitySystems& city, const std::function<void()>& changed,
                         std::vector<std::unique_ptr<IBuildingPickType>>& types);
void CollapseComplaints();           // back to their faces
base::Event<>& AllHappinessAsked();  // the player wants to see where people are happy

void registerCollectMarker();
void registerCitizenActionMarker();
void registerComplaintMarker();

}  // namespace game
