// Events by which buttons and bubbles ask for tools, and for screens of the modules above the HUD. The session owns
// them.
//
//   root.Wishes->BuildAsked.raise();                  // in a button
//   listen(root.Wishes->BuildAsked, ShowBuildTools);  // in the module that has the screen
#pragma once

#include "base/data/event.h"
#include "game/data/observable/observable.h"

namespace game {

struct Twins;

struct Wishes {
  base::Event<> BuildAsked;                // opens the toolbox
  base::Event<> RoadToolAsked;             // opens the toolbox with the road tool
  base::Event<> StorageAsked;              // opens the storage
  base::Event<> StoreAsked;                // opens the shop
  base::Event<const Twins*> TwinsAsked;    // explains how to merge these two; null if there is no pair
  base::Event<> ReadyBookAsked;            // opens the project that the player can pay for
  base::Event<> MilestoneReached;          // celebrates the population's reward
  base::Event<> TeamAsked;                 // opens the team panel
  base::Event<> TeamPlayAsked;             // opens the neighbours' games
  Observable<bool> GameWaitsAtNeighbours;  // one of these can be played
  base::Event<> HomeAsked;                 // ends a visit
  base::Event<> DebugAsked;
};

}  // namespace game
