/*
 * Keeps the shown amounts of items, hourly rates, quest progress and rewards waiting for a tap in
 * step with the current save. follow copies the save's numbers and subscribes to its changes,
 * which then arrive through mirrorChange and onTapToCollect. While items are frozen, such updates
 * are stored aside, and thaw shows them when the holds are gone. Earnings take another path:
 * AddCurrency changes the shown number directly, or collects additions during a pause.
 */
#include "game/city/board/board_wallet.h"

#include "game/data/progress/buff_helper.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_blob.h"

namespace game {

BoardWallet::Amount& BoardWallet::Mirror::Get(const std::string& id) {
  std::unique_ptr<Amount>& amount = amounts_[id];
  if (!amount) amount = std::make_unique<Amount>();
  return *amount;
}

// Ids that an earlier city had but this one lacks drop to 0 in the first loop; the second creates
// those not requested so far.
void BoardWallet::Mirror::Show(const base::OrderedMap<std::string, int32_t>& amounts) {
  for (const std::string& id : amounts_.keys()) Get(id).SetValue(amounts.valueOr(id, 0));
  for (const auto& [id, amount] : amounts) Get(id).SetValue(amount);
}

// Without an update during the freeze, the shown amount stays as it is. The stored value is copied
// and removed before SetValue, so a handler finds no outdated entry.
void BoardWallet::Mirror::Thaw(const std::string& id) {
  const int32_t* later = afterFreeze_.find(id);
  if (!later) return;
  const int32_t amount = *later;
  afterFreeze_.remove(id);
  Get(id).SetValue(amount);
}

// Starts from the shown amount, which includes earnings that are not banked yet.
base::Hold BoardWallet::FreezeInventory(const std::vector<std::string>& items) {
  // Holds may overlap, so the first freeze of an item starts its temporary inventory and later
  // ones just count. With 120 shown and a count of 100, it starts with 20. An id listed twice
  // counts twice here and in thaw.
  for (const std::string& id : items) {
    if (++freezeCounts_[id] == 1)
      InventoryHelper.StartTemporaryInventory(id, GetInventoryObservable(id).Value() - InventoryHelper.GetCount(id));
  }
  return base::Hold([this, items, alive = life_.ref()] {
    if (alive) thaw(items);
  });
}

base::Hold BoardWallet::FreezeInventory() {
  std::vector<std::string> ids;
  for (const ProtoCityItem& item : db_.GetDataByType<ProtoCityItem>()) ids.push_back(item.id);
  return FreezeInventory(ids);
}

// waitingItems_ keeps the object after showWaiting has removed the tile from TapToCollectData, so
// a later request lists the same one again.
BoardWallet::WaitingItems& BoardWallet::GetTapToCollectObservable(int32_t tileIndex) {
  std::shared_ptr<WaitingItems>& stored = waitingItems_[tileIndex];
  if (!stored) stored = std::make_shared<WaitingItems>();
  const std::shared_ptr<WaitingItems> waiting = stored;  // keeps it alive, as a handler may request others
  if (!TapToCollectData.ContainsKey(tileIndex)) TapToCollectData.Add(tileIndex, waiting);
  return *waiting;
}

// Additions during a pause are summed by id: +5 and +7 arrive as one change of 12.
void BoardWallet::AddCurrency(const std::string& id, int32_t delta) {
  if (pauses_.held()) {
    pausedAdditions_[id] += delta;
    return;
  }
  ChangeShownAmount(id, delta);
}

// Writes to the observable even if the item is frozen, which lets spending show during a freeze.
// Unknown ids are ignored.
void BoardWallet::ChangeShownAmount(const std::string& id, int32_t delta) {
  if (!db_.GetDataByTypeAndId<ProtoCityItem>(id)) return;
  Amount& shownAmount = GetInventoryObservable(id);
  const int32_t before = shownAmount.Value();
  // The sum is formed in 64 bits so that it can't overflow before it is limited. With 95 coins, a
  // limit of 100 and a delta of 10, 100 is shown, and the helper and the quest get 5.
  int64_t after = int64_t{before} + delta;
  if (current_.Blob() && id == kCoin) {
    after = std::min<int64_t>(after, BuffHelper::GetMaxGold(db_, *current_.Blob()));
  }
  shownAmount.SetValue(static_cast<int32_t>(std::clamp<int64_t>(after, INT32_MIN, INT32_MAX)));
  InventoryHelper.Add(id, shownAmount.Value() - before);
  const int32_t added = shownAmount.Value() - before;
  if (added <= 0) return;
  Amount& questAmount = GetDynamicQuestInventoryObservable(id);
  questAmount.SetValue(questAmount.Value() + added);
}

// The map is emptied first, as a handler may pause again during the loop; AddCurrency then
// collects the remaining additions anew.
void BoardWallet::releaseAdditions() {
  const auto additions = std::exchange(pausedAdditions_, {});
  for (const auto& [id, delta] : additions) AddCurrency(id, delta);
}

// Needs a save and a city. The subscriptions refer to their dictionaries, so unfollow must run
// before these are replaced.
void BoardWallet::follow() {
  const PlayerBlob& blob = *current_.Blob();
  CityData& cityData = *current_.City();
  pausedAdditions_.clear();
  // Frozen items stay until their reward has arrived.
  const auto showUnlessFrozen = [this](Mirror& target, const base::OrderedMap<std::string, int32_t>& amounts) {
    for (const std::string& id : target.Ids()) target.Set(id, amounts.valueOr(id, 0), isFrozen(id));
    for (const auto& [id, amount] : amounts) target.Set(id, amount, isFrozen(id));
  };
  showUnlessFrozen(inventory_, blob.Inventory.Items());
  rates_.Show(cityData.AverageCurrencyPerHour.Items());
  showUnlessFrozen(questInventory_, blob.DynamicQuestInventory.Items());
  onTapToCollect(cityData.TapToCollect, TapToCollectModification::REFRESH, 0, {}, 0);
  InventoryHelper.Follow(current_.Blob());

  const auto mirror = [&](Mirror& target, const ObservableDictionary<std::string, int32_t>& source,
                          WhileFrozen frozen) {
    subscriptions_ += source.CollectionModified.on(
        [this, &target, &source, frozen](const auto& change) { mirrorChange(target, change, source, frozen); });
  };
  mirror(inventory_, blob.Inventory, WhileFrozen::Keep);
  mirror(rates_, cityData.AverageCurrencyPerHour, WhileFrozen::Update);
  mirror(questInventory_, blob.DynamicQuestInventory, WhileFrozen::Keep);
  subscriptions_ +=
      cityData.TapToCollectModified.on([this](const CityData::TapMap& map, TapToCollectModification modification,
                                              int32_t tileIndex, const base::OptText& item, int32_t amount) {
        onTapToCollect(map, modification, tileIndex, item, amount);
      });
}

template <class Change>
void BoardWallet::mirrorChange(Mirror& target, const Change& change,
                               const ObservableDictionary<std::string, int32_t>& source, WhileFrozen frozen) {
  const auto set = [&](const std::string& id, int32_t amount) {
    target.Set(id, amount, frozen == WhileFrozen::Keep && isFrozen(id));
  };
  switch (change.Modification) {
    case DictionaryModification::Set:
      // Show spending at once. Otherwise the player could spend it again while other rewards still fly to the counters.
      if (&target == &inventory_ && isFrozen(change.Key) && change.SingleValue < change.OldValue)
        ChangeShownAmount(change.Key, change.SingleValue - change.OldValue);
      // The new amount is also stored for the thaw. If the save goes from 50 to 30 while 70 is
      // shown, 50 appears at once and 30 after the thaw.
      [[fallthrough]];
    case DictionaryModification::Add:
      return set(change.Key, change.SingleValue);
    case DictionaryModification::Remove:
      return set(change.Key, 0);
    default:
      break;  // many items changed at once
  }
  for (const std::string& id : target.Ids()) set(id, source.Items().valueOr(id, 0));
  for (const auto& [id, amount] : source) set(id, amount);
}

// GetTapToCollectObservable lists the tile in TapToCollectData, so Remove has to come after it.
void BoardWallet::showWaiting(int32_t tileIndex, const base::OrderedMap<std::string, int32_t>& payload) {
  if (payload.empty()) {
    GetTapToCollectObservable(tileIndex).Clear();
    TapToCollectData.Remove(tileIndex);
  } else {
    GetTapToCollectObservable(tileIndex).ReplaceWith(payload);
  }
}

// A freeze of any item delays the updates of all tiles. Each stored payload replaces the tile's
// previous one, so SET must store the whole payload then, not just the changed item.
void BoardWallet::onTapToCollect(const CityData::TapMap& map, TapToCollectModification modification, int32_t tileIndex,
                                 const base::OptText& item, int32_t amount) {
  static const base::OrderedMap<std::string, int32_t> nothing;
  const auto showWhenThawed = [&](int32_t index, const base::OrderedMap<std::string, int32_t>& payload) {
    if (!freezeCounts_.empty())
      waitingAfterFreeze_.set(index, payload);
    else
      showWaiting(index, payload);
  };
  switch (modification) {
    case TapToCollectModification::SET:
      if (!freezeCounts_.empty())
        waitingAfterFreeze_.set(tileIndex, map.at(tileIndex)->Payload);
      else
        GetTapToCollectObservable(tileIndex).Set(item.value_or(""), amount);
      return;
    case TapToCollectModification::REMOVED:
      return showWhenThawed(tileIndex, nothing);
    case TapToCollectModification::REFRESH:
      // Payloads stored earlier are outdated now. This case goes on below the switch, where shown
      // tiles that the map lacks are emptied and the others refilled.
      waitingAfterFreeze_.clear();
  }
  for (const int32_t shownTile : TapToCollectData.Keys()) {
    if (!map.contains(shownTile)) showWhenThawed(shownTile, nothing);
  }
  for (const auto& [index, waiting] : map) showWhenThawed(index, waiting->Payload);
}

void BoardWallet::thaw(const std::vector<std::string>& items) {
  for (const std::string& id : items) {
    int32_t* holders = freezeCounts_.find(id);
    if (!holders || --*holders > 0) continue;
    // The item stops counting as frozen before its amounts change, so handlers see it thawed.
    freezeCounts_.remove(id);
    InventoryHelper.EndTemporaryInventory(id);
    inventory_.Thaw(id);
    questInventory_.Thaw(id);
  }
  // Payloads belong to tiles, not to items, so they wait until no item is frozen.
  if (!freezeCounts_.empty()) return;
  const auto later = std::exchange(waitingAfterFreeze_, {});
  for (const auto& [tileIndex, payload] : later) showWaiting(tileIndex, payload);
}

}  // namespace game
