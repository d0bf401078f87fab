// A few words over the city while something is wrong with the player's save.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class ClientTransactionProcessor;

class TroubleNotice final : public engine::Component {
 public:
  void Initialize(ClientTransactionProcessor& processor);  // must outlive this
  void onUpdate() override;
  void onDestroyed() override { troubleSubscription_.end(); }

 private:
  void showText(const std::string& text);

  base::Subscription troubleSubscription_;
  double endsAt_ = 0;
};

}  // namespace game

AUTHORED(TroubleNotice);
