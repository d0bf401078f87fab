// What this game sells for money, and whether it shows advertisements: by default neither. To see them at work, set a
// shop before the game starts; everything else is there.
#pragma once

#include <memory>

namespace sdk::payments {
struct InAppPurchaseSettings;
}

namespace game {

struct Sales {
  std::shared_ptr<const sdk::payments::InAppPurchaseSettings> Shop;  // null: nothing is for sale
  bool Advertisements = false;
  static Sales& Current() {
    static Sales current;
    return current;
  }
};

}  // namespace game
