// Marks a lesson as finished.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct CompleteFTUE final : Action<Loss::Major> {
  // Must name a ProtoFTUE, or Process answers UnknownProtoDataID along with this id. The default
  // constructor leaves it unchecked.
  std::string Id;

  CompleteFTUE() = default;
  explicit CompleteFTUE(std::string id) : Id(Required(std::move(id), "Id is invalid!")) {}

  std::string ToString() const override { return DescribeAction("CompleteFTUE", Id); }

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CompleteFTUE, Transaction, 412);
