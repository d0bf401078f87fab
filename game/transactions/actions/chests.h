// Opens the chests granted to a player.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "game/transactions/actions/action.h"

namespace game {

struct ProtoInventoryItem;

// The contents of an opened chest, for display on the device. The server's answer has no items.
struct ChestClaimTransactionResult final : TransactionResult {
  std::vector<std::pair<const ProtoInventoryItem*, int32_t>> GrantedItems;

  using TransactionResult::TransactionResult;
  std::string ToString() const override { return DescribeResult("ChestClaimTransactionResult", *this); }
};

struct ChestTransactionHelper {
  static constexpr const char* SettingFreeChestEnabled = "ChestFreeEnabled";
  // Refuses, or passes the checkpoint and rolls the chest.
  static Outcome ValidateAndGrantChest(Turn& turn, const std::string& chestId, const base::OffsetDate& timestamp);

  static Outcome ValidateChest(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& chestId);
  static Outcome ValidateChestGrantedInPlayerBlob(const PlayerBlob& blob, const std::string& chestId);
  // An empty result still counts as a draw.
  static Outcome GrantChest(Turn& turn, const std::string& chestId, const base::OffsetDate& timestamp);
  static void GrantItem(PlayerBlob& blob, const std::string& itemId, int32_t amount, bool isPaid);
  static bool IsFreeChestEnabled(const IProtoDatabase& db);
};

}  // namespace game

CITY_FIELDS_DERIVED(ChestClaimTransactionResult, TransactionResult, 105);
