// A chest that waits for every new player: a reward for something that they may do later. The definitions name it.
//
//   const IncentiveChest thanks(root, "fb_connect_chest_id");
//   if (thanks.IsWaiting()) thanks.Claim();
#pragma once

#include "base/text/text.h"

namespace game {

struct ModelRoot;

class IncentiveChest {
 public:
  IncentiveChest(const ModelRoot& root, const char* setting) : root_(root), setting_(setting) {}
  bool IsWaiting() const;
  int32_t Gold() const;  // what it will hold, without opening it; 0: no gold
  void Claim() const;

 private:
  base::OptText id() const;  // empty: this game has no such chest
  const ModelRoot& root_;
  const char* const setting_;
};

}  // namespace game
