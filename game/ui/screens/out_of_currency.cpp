// The player lacks coins for a project: how many.
#include "game/ui/screens/screen.h"
#include "game/ui/screens/show.h"

namespace game {

class OutOfCurrencyViewModel final : public ScreenModel {
 public:
  int32_t GetAmount() const { return missing; }
  int32_t missing = 0;
};

}  // namespace game

BINDABLE(OutOfCurrencyViewModel, ScreenModel, GetAmount);

namespace game {

void ShowOutOfCurrency(int32_t missing, std::function<void()> closed) {
  ShowScreen<OutOfCurrencyViewModel>({"OutOfCurrencyDialog", GameController::HIGH, std::move(closed)},
                                     [=](auto& model) { model.missing = missing; });
}

void registerOutOfCurrency() { engine::registerComponent<OutOfCurrencyViewModel>(); }

}  // namespace game
