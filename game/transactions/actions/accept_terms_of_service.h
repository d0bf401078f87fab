// Accepts the current version of the terms of service.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct AcceptTermsOfService final : Action<Loss::None> {
  AcceptTermsOfService() = default;

  std::string ToString() const override { return "AcceptTermsOfService"; }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(AcceptTermsOfService, Transaction, 444);
