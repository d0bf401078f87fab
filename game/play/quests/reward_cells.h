// What a quest gives, one small cell for each gift: coins, a larger purse, room for buildings, a building, land.
#pragma once

#include "game/data/records/quest.h"
#include "game/data/records/zones.h"
#include "game/ui/binding/view_model.h"

namespace game {

struct ProtoBuff;

class QuestRewardCellItem final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(int32_t amount);
  int32_t GetAmount() const { return amount_; }

 private:
  int32_t amount_ = 0;
};

// Room for more buildings of a kind; 0: the first of them may be built now.
class QuestRewardCellZone final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(ZoneType zone, int32_t amount);
  int32_t GetAmount() const { return amount_; }
  std::string GetIcon() const;
  std::string GetText() const;  // "2 homes"

 private:
  ZoneType zone_ = ZoneType::EMPTY;
  int32_t amount_ = 0;
};

// A gift with a name of its own: a building, or land.
class QuestRewardCellBuilding final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string building);
  std::string GetBuilding() const { return building_; }
  std::string GetName() const;

 private:
  std::string building_;
};

// On a gift that does not go with its sheet: it flies to where the player will use it.
class FlyingGift final : public engine::Component {
 public:
  std::string flight;  // how, and where to: one of those that `DooberParamContainer` lists. None: it is gone at once
};

// Their sheet begins to go; they stay in the air until their button is there.
void LetGiftsFly(engine::SceneObject& sheet);

int32_t LargerPurse(const ProtoBuff& buff);  // by so many coins

// The templates of the cells.
struct RewardCells {
  using Original = engine::Ref<engine::SceneObject>;
  Original Seperator, Coin, Purse, ZoneUnlock, ZoneAdd, Building, Land;

  // In place of what stood below the anchor.
  void Show(engine::SceneObject& anchor, const std::vector<ProtoQuestReward>& rewards) const;
  void ShowRoom(engine::SceneObject& anchor, const ProtoBuff& buff) const;  // beside what stands there

 private:
  void showZones(engine::SceneObject& anchor, const ProtoBuff& buff) const;
  template <class Cell, class... Values>
  void add(engine::SceneObject& anchor, const Original& original, Values&&... values) const;
};

}  // namespace game

BINDABLE(QuestRewardCellItem, ViewModelBase, GetAmount);
BINDABLE(QuestRewardCellZone, ViewModelBase, GetAmount, GetIcon, GetText);
BINDABLE(QuestRewardCellBuilding, ViewModelBase, GetBuilding, GetName);
AUTHORED(FlyingGift, flight);
AUTHORED(RewardCells, Seperator, Coin, Purse, ZoneUnlock, ZoneAdd, Building, Land);
