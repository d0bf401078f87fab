// Loot from buildings, routes and chests.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/data/expressions/expression.h"
#include "game/data/records/proto_data.h"

namespace game {

enum class ChestType : int32_t { IAP, PushNotifIncentive, InboxMessage, FBConnectIncentive };
enum class ProtoIapType : int32_t { GoldPack, BundlePack, StarterPack };

class IProtoDatabase;
class PlayerBlob;
struct ProtoInventoryItem;

// Additional fields of a drop whose table draws by weight.
struct ProtoCityLootDropWeighted {
  float Weight = 0;
  std::string XorGroup;
};

struct ProtoCityLootDrop {
  std::optional<ProtoCityLootDropWeighted> Weighted;
  std::string ItemId;
  float Amount = 0;
};

struct ProtoCityLootTable : ProtoData {
  std::vector<ProtoCityLootDrop> FixedDrops;
  std::vector<ProtoCityLootDrop> WeightedDrops;
};

struct ProtoCityItem : ProtoData {
  std::string Icon;
  std::string BlipPrefab;  // id of the object template of the item's pop-up blip
  std::string LocKey;      // text key of the item's name; if empty, the id is used
  float BlipFrequency = 0;
  std::string FontSprite;
  std::string UnlockFlag;  // player flag that must be at least 1
  std::string UnlockBuff;  // buff id that must be active
  std::string Icon2;
  std::string LootTable;  // id of the ProtoCityLootTable that the item expands into
  std::string HexColor;
  bool Celebrate = false;

  std::string NameLocKey() const { return LocKey.empty() ? id : LocKey; }
  std::string GetLocKey() const { return NameLocKey(); }
  std::string DescriptionLocKey() const { return NameLocKey() + "_description"; }
  // Depends on the player's flags and buffs; implemented in game/data/progress.
  bool IsUnlocked(const IProtoDatabase& db, const PlayerBlob& blob) const;
};

struct ProtoInventoryItem : ProtoData {
  std::shared_ptr<ProtoExpression> UnlockExpression;
  std::string Icon;
  int32_t MaxInventoryCount = 0;
  int32_t Cost = 0;
  std::string LocKey;  // text key; if empty, the id is used

  std::string NameLocKey() const { return LocKey.empty() ? id : LocKey; }
  std::string GetLocKey() const { return NameLocKey(); }
  std::string DescriptionLocKey() const { return NameLocKey() + "_description"; }
};

struct ProtoCurrencyItemReward {
  std::string ItemId;
  int32_t Amount = 0;
};

// Additional fields of a drop that is one of several candidates.
struct ProtoRandomLootInfo {
  float DropRate = 0;
  std::string XORGroup;
};

struct ProtoFixedLootInfo {
  std::optional<ProtoRandomLootInfo> Random;
  std::string ItemName;
  int32_t Amount = 0;
  std::shared_ptr<ProtoExpression> FilterExpression;
  std::shared_ptr<ProtoExpression> AmountExpression;

  const ProtoInventoryItem* Item = nullptr;  // resolved after loading
};

struct ProtoRandomLootInfoList {
  std::vector<ProtoFixedLootInfo> protoRandomLootInfos;
};

struct ProtoChestLootTable : ProtoData {
  std::vector<ProtoFixedLootInfo> FixedDrops;        // drops that a chest always gives
  std::vector<ProtoRandomLootInfoList> RandomDrops;  // groups of random drops
  game::ChestType ChestType = game::ChestType::IAP;

  void PostLoadFixup(IProtoDatabaseFixupMapper& db) override;
  void ResetFixup() override;
};

struct ProtoChestType : ProtoData {
  std::string ChestFTUEId;
  std::string PrefixPrefab;
  std::string GrantPrefab;
  bool ShowPrefix = false;
  std::string ChestPrefabName;
  std::string IconName;
  std::string StatId;
  bool ShowDoobers = false;
};

struct ProtoInAppPurchase : ProtoData {
  std::string ProductCode;
  std::string ChestGrantId;
  ProtoIapType Type = ProtoIapType::GoldPack;
  std::string LocKey;
  std::string ExclusiveItemId;
  std::string Icon;
  std::string GoldIcon;
};

struct ProtoCooldown : ProtoData {
  int32_t CooldownHours = 0;
  int32_t Limit = 0;
};

}  // namespace game

CITY_FIELDS(ProtoCityLootDropWeighted);
CITY_FIELDS(ProtoCityLootDrop);
CITY_FIELDS_DERIVED(ProtoCityLootTable, ProtoData, 416);
CITY_FIELDS_DERIVED(ProtoCityItem, ProtoData, 415);
CITY_FIELDS_DERIVED(ProtoInventoryItem, ProtoData, 361);
CITY_FIELDS(ProtoCurrencyItemReward);
CITY_FIELDS(ProtoRandomLootInfo);
CITY_FIELDS(ProtoFixedLootInfo);
CITY_FIELDS(ProtoRandomLootInfoList);
CITY_FIELDS_DERIVED(ProtoChestLootTable, ProtoData, 430);
CITY_FIELDS_DERIVED(ProtoChestType, ProtoData, 440);
CITY_FIELDS_DERIVED(ProtoInAppPurchase, ProtoData, 500);
CITY_FIELDS_DERIVED(ProtoCooldown, ProtoData, 540);

template <>
struct base::Names<game::ChestType> {
  using enum game::ChestType;
  static constexpr EnumName list[] = {{"IAP", IAP},
                                      {"PushNotifIncentive", PushNotifIncentive},
                                      {"InboxMessage", InboxMessage},
                                      {"FBConnectIncentive", FBConnectIncentive}};
};
template <>
struct base::Names<game::ProtoIapType> {
  using enum game::ProtoIapType;
  static constexpr EnumName list[] = {{"GoldPack", GoldPack}, {"BundlePack", BundlePack}, {"StarterPack", StarterPack}};
};
