// A chest that every new player has waiting: thanks for something that he may do later. The definitions name it.
//
//   const IncentiveChest thanks("fb_connect_chest_id");
//   if (thanks.Waits()) thanks.Claim();
#pragma once

#include "base/text/text.h"

namespace game {

class IncentiveChest {
 public:
  explicit IncentiveChest(const char* setting) : setting_(setting) {}
  bool Waits() const;    // for the player of this session
  int32_t Gold() const;  // what it will hold; looking changes nothing. 0: none
  void Claim() const;

 private:
  base::OptText id() const;  // none: this game has no such thanks
  const char* const setting_;
};

}  // namespace game
