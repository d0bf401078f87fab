// Turns the save into that of a new player, with the first chests and grants but without a city.
#pragma once

#include "game/transactions/actions/action.h"

namespace game {

struct NewPlayer final : Action<Loss::Major> {
  static constexpr const char *Setting_PN_Soft_Prompt_Incentive_Chest_ID = "pn_soft_prompt_incentive_chest_id",
                              *Setting_FBConnect_Chest = "fb_connect_chest_id",
                              *Setting_Initial_Grant_Master = "initial_grant_master";
  bool FreshBlobsOnly = false;  // refuses a save that is in use

  NewPlayer() = default;
  explicit NewPlayer(bool freshBlobsOnly) : FreshBlobsOnly(freshBlobsOnly) {}

  std::string ToString() const override { return DescribeAction("NewPlayer", FreshBlobsOnly); }
  bool BeginsNewSave() const override { return true; }

 protected:
  Outcome Process(Turn& turn) override;
  bool needsDefinitions() const override { return false; }
};

}  // namespace game

CITY_FIELDS_DERIVED(NewPlayer, Transaction, 403);
