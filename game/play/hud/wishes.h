// What the player asks for by a button. The screens that fulfil it are in rooms above the HUD: they listen, and no
// button knows them. The session owns these events.
//
//   root.Wishes->BuildAsked.raise();               // a button
//   listen(root.Wishes->BuildAsked, ShowBuildTools);  // the room that has the screen
#pragma once

#include "base/data/event.h"
#include "game/data/observable/observable.h"

namespace game {

struct Twins;

struct Wishes {
  base::Event<> BuildAsked;              // the tool box
  base::Event<> StorageAsked;            // the buildings in the store
  base::Event<> StoreAsked;              // the shop
  base::Event<const Twins*> TwinsAsked;  // how are these merged? Null: there are no two yet
  base::Event<> ReadyBookAsked;          // the project book whose page can be paid for
  base::Event<> MilestoneReached;        // the population's gift is booked, and can be celebrated
  base::Event<> TeamAsked;               // neighbours and their contest
  base::Event<> TeamPlayAsked;           // the games of the neighbours
  Observable<bool> GameWaitsAtNeighbours;
  base::Event<> HomeAsked;  // away from a neighbour's city
  base::Event<> DebugAsked;
};

}  // namespace game
