// Cheats that grant items.
#pragma once

#include "game/transactions/actions/cheat.h"

namespace game {

// Adds or removes an amount of an item.
struct CheatInventoryItem final : Cheat<Loss::DevCheat> {
  // Not compared with the definitions, neither by the constructor nor by Process.
  std::string ProtoDataId;
  int32_t Amount = 0;

  CheatInventoryItem() = default;
  CheatInventoryItem(std::string protoDataId, int32_t amount) : ProtoDataId(std::move(protoDataId)), Amount(amount) {}
  std::string ToString() const override { return DescribeAction("CheatInventoryItem", ProtoDataId, Amount); }

 protected:
  Outcome Process(Turn& turn) override;
  // Process hands the id and the amount straight to the inventory, without a lookup.
  bool needsDefinitions() const override { return false; }
};

// Puts buildings into the storage.
struct CheatGrantStorageItem final : Cheat<Loss::Major> {
  std::string BuildingId;
  // Added to the number already in storage; it does not replace it.
  int32_t Amount = 0;

  CheatGrantStorageItem() = default;
  CheatGrantStorageItem(std::string buildingId, int32_t amount)
      : BuildingId(Required(std::move(buildingId), "Building Id is invalid!")), Amount(amount) {}
  // The id Well and an amount of 3 give "CheatGrantStorageItem(Well 3)".
  std::string ToString() const override { return base::format("CheatGrantStorageItem({0} {1})", BuildingId, Amount); }

 protected:
  Outcome Process(Turn& turn) override;
  // The storage is changed by id alone, so no definition is read.
  bool needsDefinitions() const override { return false; }
};

// Grants a chest.
struct CheatGrantChest final : Cheat<Loss::DevCheat> {
  // Must name a ProtoChestLootTable record; for another id Process returns UnknownProtoDataID
  // together with that id.
  std::string ChestId;

  CheatGrantChest() = default;
  explicit CheatGrantChest(std::string chestId) : ChestId(Required(std::move(chestId), "Id is invalid!")) {}
  std::string ToString() const override { return DescribeAction("CheatGrantChest", ChestId); }

 protected:
  // needsDefinitions keeps its default here, because the chest is looked up.
  Outcome Process(Turn& turn) override;
};

// Removes or restores the limit on coins.
struct CheatModifyGoldCap final : Cheat<Loss::DevCheat> {
  // True stores 1 in the CheatGoldCap flag. False stores 0 and also cuts the coins down to the
  // limit.
  bool Enable = false;

  CheatModifyGoldCap() = default;
  explicit CheatModifyGoldCap(bool enable) : Enable(enable) {}
  std::string ToString() const override { return DescribeAction("CheatModifyGoldCap", Enable); }

 protected:
  // The limit is computed with the definitions, so needsDefinitions is not overridden.
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(CheatInventoryItem, Transaction, 419);
CITY_FIELDS_DERIVED(CheatGrantStorageItem, Transaction, 474);
CITY_FIELDS_DERIVED(CheatGrantChest, Transaction, 429);
CITY_FIELDS_DERIVED(CheatModifyGoldCap, Transaction, 504);
