// The rewards of a quest, one small cell each: coins, a larger purse, more buildings, a building, land.
#pragma once

#include "game/data/records/quest.h"
#include "game/data/records/zones.h"
#include "game/ui/binding/view_model.h"

namespace game {

class GameboardModel;
class IProtoDatabase;
struct ProtoBuff;

class QuestRewardCellItem final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(int32_t amount);
  int32_t GetAmount() const { return amount_; }

 private:
  int32_t amount_ = 0;
};

// More buildings of a kind; an amount of 0 means that the kind is new.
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

// A reward with a name: a building or land.
class QuestRewardCellBuilding final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(std::string id);
  std::string GetBuilding() const { return id_; }
  std::string GetName() const;

 private:
  std::string id_;
};

// For a reward that flies to the place where the player will use it.
class FlyingGift final : public engine::Component {
 public:
  std::string flight;  // id of its flight in `DooberParamContainer`; if unknown, it disappears at once
};

// Call when the sheet begins to close; they hover until their button has appeared.
void LetGiftsFly(engine::SceneObject& sheet);

int32_t AddedPurseRoom(const ProtoBuff& buff);  // additional coins that fit

// Once granted, rewards of more room are part of the city's limits.
enum class RewardState : uint8_t { Promised, Granted };

// The templates of the cells.
struct RewardCells {
  using Original = engine::Ref<engine::SceneObject>;
  Original Seperator, Coin, Purse, ZoneUnlock, ZoneAdd, Building, Land;

  // Replaces the children of the anchor.
  void Show(const IProtoDatabase& db, const GameboardModel& board, engine::SceneObject& anchor,
            const std::vector<ProtoQuestReward>& rewards, RewardState state) const;
  // Adds the room that the city has gained to the children.
  void ShowRoom(const GameboardModel& board, engine::SceneObject& anchor, const ProtoBuff& buff) const;

 private:
  void showZones(const GameboardModel& board, engine::SceneObject& anchor, const ProtoBuff& buff,
                 RewardState state) const;
  template <class Cell, class... Values>
  void add(engine::SceneObject& anchor, const Original& original, Values&&... values) const;
};

}  // namespace game

BINDABLE(QuestRewardCellItem, ViewModelBase, GetAmount);
BINDABLE(QuestRewardCellZone, ViewModelBase, GetAmount, GetIcon, GetText);
BINDABLE(QuestRewardCellBuilding, ViewModelBase, GetBuilding, GetName);
AUTHORED(FlyingGift, flight);
AUTHORED(RewardCells, Seperator, Coin, Purse, ZoneUnlock, ZoneAdd, Building, Land);
