/*
 * Ties the loot, item, chest and purchase structs to names and wire numbers. References link the
 * tables into chains: a purchase names a chest loot table, whose drops name inventory items, while
 * a city item may name a city loot table, whose drops name city items. Extra fields of weighted
 * and random drops sit in a nested optional struct marked as a subtype, so one drop struct serves
 * both plain and drawn drops.
 */
#include "game/data/records/loot.h"

#include "game/data/records/buff.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/presentation.h"
#include "game/data/records/tutorial.h"

CITY_TABLE(ProtoCityLootDropWeighted, field<&T::Weight>("Weight").wire(4), field<&T::XorGroup>("XorGroup").wire(5));

// Weighted is absent on a plain drop. Its own fields use numbers 4 and 5, apart from 1 and 2 here.
CITY_TABLE(ProtoCityLootDrop, field<&T::Weighted>("Weighted").wire(400).mark(wire::kSubtype),
           field<&T::ItemId>("ItemId").wire(1).about(&kRefersTo<ProtoCityItem>), field<&T::Amount>("Amount").wire(2));

// Both lists have the same element type; the mark sets WeightedDrops apart as a list of subtypes
// only.
CITY_TABLE(ProtoCityLootTable, field<&T::FixedDrops>("FixedDrops").wire(1),
           field<&T::WeightedDrops>("WeightedDrops").wire(2).mark(wire::kSubtypesOnly));

// UnlockFlag has no reference because it names a player flag, not a record. LootTable leads to
// drops that name city items again, so following these references can run in a circle.
CITY_TABLE(ProtoCityItem, field<&T::Icon>("Icon").wire(1), field<&T::BlipPrefab>("BlipPrefab").wire(2),
           field<&T::LocKey>("LocKey").wire(5), field<&T::BlipFrequency>("BlipFrequency").wire(6),
           field<&T::FontSprite>("FontSprite").wire(7), field<&T::UnlockFlag>("UnlockFlag").wire(8),
           field<&T::UnlockBuff>("UnlockBuff").wire(9).about(&kRefersTo<ProtoBuff>), field<&T::Icon2>("Icon2").wire(11),
           field<&T::LootTable>("LootTable").wire(12).about(&kRefersTo<ProtoCityLootTable>),
           field<&T::HexColor>("HexColor").wire(13), field<&T::Celebrate>("Celebrate").wire(14));

CITY_TABLE(ProtoInventoryItem, field<&T::UnlockExpression>("UnlockExpression").wire(1), field<&T::Icon>("Icon").wire(2),
           field<&T::MaxInventoryCount>("MaxInventoryCount").wire(3), field<&T::Cost>("Cost").wire(4),
           field<&T::LocKey>("LocKey").wire(5));

CITY_TABLE(ProtoCurrencyItemReward, field<&T::ItemId>("ItemId").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::Amount>("Amount").wire(2));

CITY_TABLE(ProtoRandomLootInfo, field<&T::DropRate>("DropRate").wire(20), field<&T::XORGroup>("XORGroup").wire(21));

// Item has no entry: it is not content but a pointer that ProtoChestLootTable::PostLoadFixup
// derives from ItemName.
CITY_TABLE(ProtoFixedLootInfo, field<&T::Random>("Random").wire(400).mark(wire::kSubtype),
           field<&T::ItemName>("ItemName").wire(1).about(&kRefersTo<ProtoInventoryItem>),
           field<&T::Amount>("Amount").wire(2), field<&T::FilterExpression>("FilterExpression").wire(3),
           field<&T::AmountExpression>("AmountExpression").wire(4));

CITY_TABLE(ProtoRandomLootInfoList,
           field<&T::protoRandomLootInfos>("protoRandomLootInfos").wire(5).mark(wire::kSubtypesOnly));

// RandomDrops is a list of groups, so its drops lie one level deeper than those of FixedDrops.
CITY_TABLE(ProtoChestLootTable, field<&T::FixedDrops>("FixedDrops").wire(2),
           field<&T::RandomDrops>("RandomDrops").wire(3), field<&T::ChestType>("ChestType").wire(10));

// The prefab fields hold ids of ProtoPrefab records, not asset paths; the path is in the record.
CITY_TABLE(ProtoChestType, field<&T::ChestFTUEId>("ChestFTUEId").wire(2).about(&kRefersTo<ProtoFTUE>),
           field<&T::PrefixPrefab>("PrefixPrefab").wire(3).about(&kRefersTo<ProtoPrefab>),
           field<&T::GrantPrefab>("GrantPrefab").wire(4).about(&kRefersTo<ProtoPrefab>),
           field<&T::ShowPrefix>("ShowPrefix").wire(5),
           field<&T::ChestPrefabName>("ChestPrefabName").wire(6).about(&kRefersTo<ProtoPrefab>),
           field<&T::IconName>("IconName").wire(9), field<&T::StatId>("StatId").wire(10),
           field<&T::ShowDoobers>("ShowDoobers").wire(11));

CITY_TABLE(ProtoInAppPurchase, field<&T::ProductCode>("ProductCode").wire(2),
           field<&T::ChestGrantId>("ChestGrantId").wire(3).about(&kRefersTo<ProtoChestLootTable>),
           field<&T::Type>("Type").wire(4), field<&T::LocKey>("LocKey").wire(5),
           field<&T::ExclusiveItemId>("ExclusiveItemId").wire(6), field<&T::Icon>("Icon").wire(7),
           field<&T::GoldIcon>("GoldIcon").wire(8));

// Neither number is marked kSigned, so authors may not write it below 0.
CITY_TABLE(ProtoCooldown, field<&T::CooldownHours>("CooldownHours").wire(1), field<&T::Limit>("Limit").wire(2));
