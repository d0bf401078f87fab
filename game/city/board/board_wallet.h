// The amounts that screens show of the player's items. Mostly these are the save's; but the city's earnings are added
// at once, before they are banked, and while rewards fly to the edge of the screen their amounts are frozen.
//
// Each observable is created at the first request and never replaced, so it stays valid for every city and every visit.
#pragma once

#include <memory>
#include <string>

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "game/city/board/current_city.h"
#include "game/city/board/inventory_helper.h"

namespace game {

class BoardWallet {
 public:
  using Amount = Observable<int32_t>;
  using WaitingItems = ObservableDictionary<std::string, int32_t>;

  BoardWallet(const IProtoDatabase& db, const CurrentCity& current) : InventoryHelper(db), db_(db), current_(current) {}
  ModelRootInventoryHelper InventoryHelper;

  Amount& GetInventoryObservable(const std::string& id) { return inventory_.Get(id); }
  Amount& GetAverageCurrencyPerHourObservable(const std::string& id) { return rates_.Get(id); }
  Amount& GetDynamicQuestInventoryObservable(const std::string& id) { return questInventory_.Get(id); }
  WaitingItems& GetTapToCollectObservable(int32_t tileIndex);
  ObservableDictionary<int32_t, std::shared_ptr<WaitingItems>> TapToCollectData;  // by tile

  // Coins stop at the player's limit. Earnings count towards the running quest.
  void AddCurrency(const std::string& id, int32_t delta);
  // The same, but at once, for amounts that the save has or will soon have. The save's next change replaces the number.
  void ChangeShownAmount(const std::string& id, int32_t delta);
  // While a hold lives, additions wait, as it is open whether the current banking includes them.
  [[nodiscard]] base::Hold PauseGoldAccumulation() { return pauses_.take(); }
  // While a hold lives, the shown amounts of these items do not change, nor do amounts that wait for a tap.
  [[nodiscard]] base::Hold FreezeInventory(const std::vector<std::string>& items);
  [[nodiscard]] base::Hold FreezeInventory();  // all items

 protected:
  void follow();
  void unfollow() { subscriptions_.end(); }

 private:
  // Observables by id, and their values for the end of the freeze.
  class Mirror {
   public:
    Amount& Get(const std::string& id);
    void Set(const std::string& id, int32_t amount, bool isItemFrozen) {
      if (isItemFrozen)
        afterFreeze_.set(id, amount);
      else
        Get(id).SetValue(amount);
    }
    std::vector<std::string> Ids() const { return amounts_.keys(); }
    void Show(const base::OrderedMap<std::string, int32_t>& amounts);  // sets all others to 0
    void Thaw(const std::string& id);

   private:
    base::OrderedMap<std::string, std::unique_ptr<Amount>> amounts_;
    base::OrderedMap<std::string, int32_t> afterFreeze_;
  };
  bool isFrozen(const std::string& id) const { return freezeCounts_.contains(id); }
  enum class WhileFrozen : uint8_t { Keep, Update };  // the shown amount, until a reward has arrived
  template <class Change>
  void mirrorChange(Mirror& target, const Change& change, const ObservableDictionary<std::string, int32_t>& source,
                    WhileFrozen frozen);
  void onTapToCollect(const CityData::TapMap& map, TapToCollectModification modification, int32_t tileIndex,
                      const base::OptText& item, int32_t amount);
  void showWaiting(int32_t tileIndex, const base::OrderedMap<std::string, int32_t>& payload);
  void releaseAdditions();
  void thaw(const std::vector<std::string>& items);

  const IProtoDatabase& db_;
  const CurrentCity& current_;
  base::Subscriptions subscriptions_;
  Mirror inventory_, rates_, questInventory_;
  base::OrderedMap<int32_t, std::shared_ptr<WaitingItems>> waitingItems_;  // everything ever requested
  base::OrderedMap<int32_t, base::OrderedMap<std::string, int32_t>> waitingAfterFreeze_;
  base::OrderedMap<std::string, int32_t> pausedAdditions_;
  base::HoldCounter pauses_{[this](bool isHeld) {
    if (!isHeld) releaseAdditions();
  }};
  base::OrderedMap<std::string, int32_t> freezeCounts_;  // number of freezes by item
  base::Life life_;
};

}  // namespace game
