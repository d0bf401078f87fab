// A chest that waits for every new player: a reward for something that they may do later. The definitions name it.
//
//   const IncentiveChest thanks(processor, "fb_connect_chest_id");
//   if (thanks.IsWaiting()) thanks.Claim();
#pragma once

#include "base/text/text.h"

namespace game {

class ClientTransactionProcessor;

class IncentiveChest {
 public:
  IncentiveChest(ClientTransactionProcessor& processor, const char* setting)
      : processor_(processor), setting_(setting) {}
  bool IsWaiting() const;
  int32_t Gold() const;  // what it will hold, without opening it; 0: no gold
  void Claim() const;

 private:
  base::OptText id() const;  // empty: this game has no such chest
  ClientTransactionProcessor& processor_;
  const char* const setting_;
};

}  // namespace game
