#include "game/city/board/board_wallet.h"

#include "game/data/progress/buff_helper.h"
#include "game/data/records/loot.h"

namespace game {

BoardWallet::Amount& BoardWallet::Mirror::get(const std::string& id) {
  std::unique_ptr<Amount>& held = shown_[id];
  if (!held) held = std::make_unique<Amount>();
  return *held;
}

void BoardWallet::Mirror::clear(bool frozen) {
  for (const std::string& id : shown_.keys()) set(id, 0, frozen);
  if (!frozen) return;
  for (const std::string& id : later_.keys()) later_.set(id, 0);
}

void BoardWallet::Mirror::show(const base::OrderedMap<std::string, int32_t>& amounts) {
  for (const std::string& id : shown_.keys()) get(id).SetValue(amounts.valueOr(id, 0));
  for (const auto& [id, amount] : amounts) get(id).SetValue(amount);
}

void BoardWallet::Mirror::thaw() {
  const auto later = std::exchange(later_, {});
  for (const auto& [id, amount] : later) get(id).SetValue(amount);
}

BoardWallet::Rewards& BoardWallet::GetTapToCollectObservable(int32_t tile) {
  std::shared_ptr<Rewards>& held = rewards_[tile];
  if (!held) held = std::make_shared<Rewards>();
  const std::shared_ptr<Rewards> rewards = held;  // a handler may ask for others
  if (!TapToCollectData.ContainsKey(tile)) TapToCollectData.Add(tile, rewards);
  return *rewards;
}

void BoardWallet::AddCurrency(const std::string& id, int32_t delta) {
  if (pauses_.held()) {
    waiting_[id] += delta;
    return;
  }
  ShowMore(id, delta);
}

void BoardWallet::ShowMore(const std::string& id, int32_t delta) {
  if (!protodb_.GetDataByTypeAndId<ProtoCityItem>(id)) return;
  Amount& shown = GetInventoryObservable(id);
  const int32_t before = shown.Value();
  int64_t after = int64_t{before} + delta;
  if (blob_ && id == PlayerBlob::Inventory_Gold_ID) {
    after = std::min<int64_t>(after, BuffHelper::GetMaxGold(protodb_, *blob_));
  }
  shown.SetValue(static_cast<int32_t>(std::clamp<int64_t>(after, INT32_MIN, INT32_MAX)));
  const int32_t rise = shown.Value() - before;
  if (rise <= 0) return;
  Amount& counted = GetDynamicQuestInventoryObservable(id);
  counted.SetValue(counted.Value() + rise);
}

void BoardWallet::releaseAdditions() {
  const auto additions = std::exchange(waiting_, {});
  for (const auto& [id, delta] : additions) AddCurrency(id, delta);
}

void BoardWallet::follow(const std::shared_ptr<PlayerBlob>& blob, CityData& city) {
  blob_ = blob;
  waiting_.clear();
  inventory_.show(blob->Inventory.Items());
  rates_.show(city.AverageCurrencyPerHour.Items());
  questInventory_.show(blob->DynamicQuestInventory.Items());
  onTapToCollect(city.TapToCollect, TapToCollectModification::REFRESH, 0, {}, 0);

  const auto keep = [&](Mirror& shown, const ObservableDictionary<std::string, int32_t>& source, bool freezes) {
    following_ += source.CollectionModified.on([this, &shown, &source, freezes](const auto& change) {
      mirror(shown, change, source, freezes && freezes_.held());
    });
  };
  keep(inventory_, blob->Inventory, true);
  keep(rates_, city.AverageCurrencyPerHour, false);
  keep(questInventory_, blob->DynamicQuestInventory, true);
  following_ += city.TapToCollectModified.on([this](const CityData::TapMap& map, TapToCollectModification what,
                                                    int32_t tile, const base::OptText& item,
                                                    int32_t amount) { onTapToCollect(map, what, tile, item, amount); });
}

template <class Change>
void BoardWallet::mirror(Mirror& shown, const Change& change, const ObservableDictionary<std::string, int32_t>& source,
                         bool frozen) {
  // What is spent is gone at once. Else he could spend it again while something else still flies to the counters.
  const bool spent = &shown == &inventory_ && change.Modification == DictionaryModification::Set &&
                     change.SingleValue < change.OldValue;
  if (frozen && spent) {
    Amount& seen = shown.get(change.Key);
    seen.SetValue(seen.Value() + change.SingleValue - change.OldValue);
  }
  switch (change.Modification) {
    case DictionaryModification::Set:
    case DictionaryModification::Add:
      return shown.set(change.Key, change.SingleValue, frozen);
    case DictionaryModification::Remove:
      return shown.set(change.Key, 0, frozen);
    default:
      break;  // many at once
  }
  shown.clear(frozen);
  for (const auto& [id, amount] : source) shown.set(id, amount, frozen);
}

void BoardWallet::showRewards(int32_t tile, const base::OrderedMap<std::string, int32_t>& payload) {
  if (payload.empty()) {
    GetTapToCollectObservable(tile).Clear();
    TapToCollectData.Remove(tile);
  } else {
    GetTapToCollectObservable(tile).ReplaceWith(payload);
  }
}

void BoardWallet::onTapToCollect(const CityData::TapMap& map, TapToCollectModification what, int32_t tile,
                                 const base::OptText& item, int32_t amount) {
  static const base::OrderedMap<std::string, int32_t> nothing;
  const auto show = [&](int32_t at, const base::OrderedMap<std::string, int32_t>& payload) {
    if (freezes_.held())
      rewardsLater_.set(at, payload);
    else
      showRewards(at, payload);
  };
  switch (what) {
    case TapToCollectModification::SET:
      if (freezes_.held())
        rewardsLater_[tile].set(item.value_or(""), amount);
      else
        GetTapToCollectObservable(tile).Set(item.value_or(""), amount);
      return;
    case TapToCollectModification::REMOVED:
      return show(tile, nothing);
    case TapToCollectModification::REFRESH:
      break;
  }
  for (const int32_t shown : TapToCollectData.Keys()) {
    if (!map.contains(shown)) show(shown, nothing);
  }
  for (const auto& [at, held] : map) show(at, held->Payload);
}

void BoardWallet::thaw() {
  inventory_.thaw();
  questInventory_.thaw();
  const auto later = std::exchange(rewardsLater_, {});
  for (const auto& [tile, payload] : later) showRewards(tile, payload);
}

}  // namespace game
