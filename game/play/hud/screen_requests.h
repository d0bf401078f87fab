// Events by which buttons and bubbles ask for tools, and for screens of the modules above the HUD. The session owns
// them.
//
//   root.ScreenRequests->HappinessRequested.raise();                        // in a bubble
//   listen(root.ScreenRequests->HappinessRequested, ShowHappinessInspect);  // in the module that has the screen
#pragma once

#include "base/data/event.h"
#include "game/city/planning/tool_selection.h"
#include "game/data/observable/observable.h"

namespace game {

struct Twins;

struct ScreenRequests {
  // Opens the toolbox with this tool, or the storage if that is the tool. By default the player chooses one.
  base::Event<const ToolSelection::Target&> BuildRequested;
  base::Event<> CityPanelRequested;          // back from the shop or an advisor to the city's panel
  base::Event<> BuildPanelRequested;         // shows the buttons for building and for the storage
  base::Event<> CityTapped;                  // a place in the city, while no screen is open
  base::Event<> StoreRequested;              // opens the shop
  base::Event<> HappinessRequested;          // opens the view of all happiness
  base::Event<const Twins*> TwinsRequested;  // explains how to merge these two; null if there is no pair
  base::Event<> ReadyBookRequested;          // opens the project that the player can pay for
  base::Event<> MilestoneReached;            // celebrates the population's reward
  base::Event<> TeamRequested;               // opens the team panel
  base::Event<> TeamGamesRequested;          // opens the neighbours' games
  Observable<bool> CanPlayAtNeighbours;
  base::Event<> HomeRequested;  // ends a visit
  base::Event<> DebugMenuRequested;
};

}  // namespace game
