// Functions that open the project books and show what a project brings.
#pragma once

#include <string>

#include "base/data/event.h"

namespace game {

struct CityRoot;
struct ProtoProject;
struct ProtoProjectSchedule;

// Opens the project books at one of them. Called again for the same book, it closes them; for another one, it turns to
// that. Null only clears their place; the next touch of the city ends that.
void ShowProjectBooks(const ProtoProjectSchedule* schedule);
void CloseProjectBooks();

void ShowProjectComplete(const ProtoProject& project);
base::Event<>& NameRequested();  // raised when the player should choose the mayor's name

// The player holds the new building, and can place it at once.
void OfferWonBuilding(const CityRoot& root, const std::string& buildingId);

}  // namespace game
