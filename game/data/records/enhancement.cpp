/*
 * Ties the members of the enhancement structs to text names and wire numbers, with one table for
 * each struct. Some entries also carry a fact through about(): the kind of record whose id the
 * text holds, which FactsOf gives back to tools that check and show records. The tables nest as
 * the structs do, from a track to its enhancements to their currency reward. Text keys such as
 * Title() have no entry, since they are computed from LocId.
 */
#include "game/data/records/enhancement.h"

#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"

CITY_TABLE(ProtoEnhancementUnlock,
           field<&T::EnhancementTrackId>("EnhancementTrackId").wire(1).about(&kRefersTo<ProtoEnhancementTrack>),
           field<&T::UnlockAfterIndexComplete>("UnlockAfterIndexComplete").wire(2));

CITY_TABLE(ProtoEnhancementCurrencyReward, field<&T::ItemId>("ItemId").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::Amount>("Amount").wire(2));

// Numbers 2 and 9 are skipped, so a field's place in the list does not tell its number: GoldCost
// comes fourth but has number 5. CurrencyReward carries no reference itself, as the item id inside
// it is marked in its own table.
CITY_TABLE(ProtoEnhancement, field<&T::LocId>("LocId").wire(1), field<&T::Icon>("Icon").wire(3),
           field<&T::EnhancementCost>("EnhancementCost").wire(4), field<&T::GoldCost>("GoldCost").wire(5),
           field<&T::BuildingReward>("BuildingReward").wire(6).about(&kRefersTo<ProtoBuilding>),
           field<&T::CurrencyReward>("CurrencyReward").wire(7),
           field<&T::BuffReward>("BuffReward").wire(8).about(&kRefersTo<ProtoBuff>),
           field<&T::OnComplete>("OnComplete").wire(10), field<&T::CityScore>("CityScore").wire(11),
           field<&T::Blocker>("Blocker").wire(12), field<&T::InfoPrefabs>("InfoPrefabs").wire(13),
           field<&T::DependencyTrack>("DependencyTrack").wire(14).about(&kRefersTo<ProtoEnhancementTrack>),
           field<&T::DependencyIndex>("DependencyIndex").wire(15));

CITY_TABLE(ProtoEnhancementTrack, field<&T::ItemId>("ItemId").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::Advisor>("Advisor").wire(3).about(&kRefersTo<ProtoAdvisor>),
           field<&T::UnlockRequirement>("UnlockRequirement").wire(4), field<&T::Enhancements>("Enhancements").wire(5),
           field<&T::UISortIndex>("UISortIndex").wire(8));
