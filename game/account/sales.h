// What this game sells for money, and whether it shows advertisements: nothing, and none. Whoever wants to see that at
// work puts a shop in before the game starts; all the rest of it is there.
#pragma once

#include <memory>

namespace sdk::payments {
struct InAppPurchaseSettings;
}

namespace game {

struct Sales {
  std::shared_ptr<const sdk::payments::InAppPurchaseSettings> Shop;  // none: nothing is for sale
  bool Advertisements = false;
  static Sales& Current() {
    static Sales current;
    return current;
  }
};

}  // namespace game
