// What the neighbours wish for. Whoever brings it has done a good deed, and good deeds win the contest.
#pragma once

namespace game {

struct Deliveries {
  static bool Open();       // the player has met his neighbours
  static bool WishWaits();  // one of them has a new wish, which nobody has heard yet
  static void Thanked();    // now they wish for nothing for a while
};

}  // namespace game
