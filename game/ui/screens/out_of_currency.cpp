/*
 * Tells the player how many coins are missing and estimates how long the city needs to earn them.
 * `ShowOutOfCurrency` sets `missing`; the other values are worked out when asked, from it and the
 * current `ModelRoot`.
 */
#include "game/ui/screens/out_of_currency.h"

#include <cmath>

#include "base/text/number.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/currencies.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/screen.h"

namespace game {

class OutOfCurrencyViewModel final : public ScreenModel {
 public:
  int32_t GetAmount() const { return missing; }
  int32_t GetPerHour() const {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->GameboardModel ? root->GameboardModel->GetAverageCurrencyPerHourObservable(kCoin).Value() : 0;
  }
  // Below one hour it rounds up to whole minutes, from then on to the nearest hour: at 1000 per
  // hour, 500 missing coins give 1800 seconds, and 2600 give 3 hours, or 10800. An income of 0
  // counts as 1, which avoids a division by zero.
  int32_t GetSecondsToEarn() const {
    const double hours = static_cast<double>(missing) / std::max(GetPerHour(), 1);
    return base::saturated<int32_t>(hours < 1 ? std::ceil(hours * 60) * 60 : std::round(hours) * 3600);
  }
  // Waiting doesn't help: the player first needs a larger purse.
  bool IsBeyondPurse() const {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->Purse && missing > root->Purse->Room();
  }
  int32_t missing = 0;
};

}  // namespace game

BINDABLE(OutOfCurrencyViewModel, ScreenModel, GetAmount, GetPerHour, GetSecondsToEarn, IsBeyondPurse);

namespace game {

void ShowOutOfCurrency(int32_t missing, std::function<void()> closed) {
  ShowScreen<OutOfCurrencyViewModel>({"OutOfCurrencyDialog", GameController::HIGH, std::move(closed)},
                                     [=](auto& model) { model.missing = missing; });
}

void RegisterOutOfCurrency() { engine::registerComponent<OutOfCurrencyViewModel>(); }

}  // namespace game
