/*
 * Turns a list of quest rewards into a row of small cells copied from templates below an anchor.
 * Added room is summed over the whole list first and shown once, at the first reward that brings
 * it, so quests completed together don't repeat it. Each cell stores its values before it notifies
 * its bindings, and its getters derive icon and text from them. For zones, the city's limits
 * decide between a cell for more buildings and one for a new kind.
 */
#include "game/play/quests/reward_cells.h"

#include "base/data/saturating_add.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/shell/translate.h"

namespace game {

void QuestRewardCellItem::Initialize(int32_t amount) {
  amount_ = amount;
  ViewModelBase::Initialize();
  NotifyPropertyChanged("GetAmount");
}

void QuestRewardCellZone::Initialize(ZoneType zone, int32_t amount) {
  zone_ = zone, amount_ = amount;
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

namespace {
struct ZoneWords {
  ZoneType zone;
  const char *icon, *name;
};
// The names are endings of translation keys, not texts for the player: "Home" makes the key
// "BuildModePlannedHome".
constexpr ZoneWords kZoneWords[] = {{ZoneType::HOME, "icn-zone-residential-01", "Home"},
                                    {ZoneType::SHOP, "icn-zone-commercial-01", "Shop"},
                                    {ZoneType::OFFICE, "icn-zone-office-01", "Office"},
                                    {ZoneType::FACTORY, "icn-zone-factory-01", "Factory"}};
// Null for a zone without a row, such as the EMPTY that a cell holds until it is initialized; the
// getters then return an empty text.
const ZoneWords* find(ZoneType zone) {
  const auto* found = std::ranges::find(kZoneWords, zone, &ZoneWords::zone);
  return found == std::end(kZoneWords) ? nullptr : found;
}
}  // namespace

std::string QuestRewardCellZone::GetIcon() const {
  const ZoneWords* words = find(zone_);
  return words ? words->icon : "";
}

std::string QuestRewardCellZone::GetText() const {
  const ZoneWords* words = find(zone_);
  if (!words) return "";
  // Two steps: the text for the kind of building is looked up with the amount, then inserted as
  // "things" beside the number in the general text.
  const auto things = TK("Dialogs", "BuildModePlanned" + std::string(words->name), amount_);
  return T("Dialogs", "BuildModePlanned", {{"num", base::Any(amount_)}, {"things", base::Any(things)}});
}

void QuestRewardCellBuilding::Initialize(std::string id) {
  id_ = std::move(id);
  ViewModelBase::Initialize();
  NotifyAllPropertiesChanged();
}

std::string QuestRewardCellBuilding::GetName() const { return Capitalized(T("Dialogs", id_ + "_name")); }

// Counts only effects that add to the gold cap; other operations on it are passed over. Additions
// of 500 and 250 give 750, and a sum too large for the type stops at its limit instead of wrapping
// round.
int32_t AddedPurseRoom(const ProtoBuff& buff) {
  int32_t coins = 0;
  for (const ProtoBuffEffectGeneral& effect : buff.GeneralData) {
    if (effect.Type == BuffType::GOLD_CAP && effect.Op == BuffOperation::ADD)
      coins = base::saturatingAdd(coins, effect.Amount);
  }
  return coins;
}

template <class Cell, class... Values>
void RewardCells::add(engine::SceneObject& anchor, const Original& original, Values&&... values) const {
  // A reward whose template isn't set gets no cell, and no separator either.
  if (!original) return;
  // Children that Show has just destroyed can still be in the list. Only living ones count, or the
  // first new cell would get a separator before it.
  const bool isFirst = std::ranges::all_of(anchor.children(), &engine::SceneObject::gone);
  if (!isFirst && Seperator) engine::copy(*Seperator, &anchor, engine::Attach::Fresh);
  engine::SceneObject& instance = engine::copy(*original, &anchor, engine::Attach::Fresh);
  if (auto* cell = instance.template below<Cell>(engine::Search::All))
    cell->Initialize(std::forward<Values>(values)...);
}

void RewardCells::Show(const IProtoDatabase& db, const GameboardModel& board, engine::SceneObject& anchor,
                       const std::vector<ProtoQuestReward>& rewards, RewardState state) const {
  for (engine::SceneObject* old : anchor.children()) engine::destroy(engine::Ref<engine::SceneObject>(old));
  int32_t purse = 0;  // one sum, also for quests completed together
  ProtoBuff room;     // the same for each kind of building
  // This pass must be finished before a cell is added, as the first cell for room already shows
  // the total of all rewards.
  for (const ProtoQuestReward& reward : rewards) {
    const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId);
    if (!buff) continue;
    purse = base::saturatingAdd(purse, AddedPurseRoom(*buff));
    std::ranges::copy(buff->TileData, std::back_inserter(room.TileData));
  }
  for (const ProtoQuestReward& reward : rewards) {
    if (reward.coinAmount > 0) add<QuestRewardCellItem>(anchor, Coin, reward.coinAmount);
    if (const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId)) {
      // The exchange leaves 0 behind, so a second reward with purse room adds no cell: 500 and 250
      // appear as one cell of 750.
      if (AddedPurseRoom(*buff) > 0 && purse > 0) add<QuestRewardCellItem>(anchor, Purse, std::exchange(purse, 0));
      // Works the same way: the first such reward takes all effects, and later ones pass an empty
      // buff, which yields no cells.
      if (!buff->TileData.empty()) showZones(board, anchor, std::exchange(room, {}), state);
    }
    if (db.GetDataByTypeAndId<ProtoBuilding>(reward.buildingId))
      add<QuestRewardCellBuilding>(anchor, Building, reward.buildingId);
    if (!reward.subdivisionId.empty()) add<QuestRewardCellBuilding>(anchor, Land, reward.subdivisionId);
  }
}

// Unlike Show, this keeps the present children, so the new cells follow them after a separator.
// The buff must already be part of the city's limits, because it is shown as granted.
void RewardCells::ShowRoom(const GameboardModel& board, engine::SceneObject& anchor, const ProtoBuff& buff) const {
  if (const int32_t coins = AddedPurseRoom(buff); coins > 0) add<QuestRewardCellItem>(anchor, Purse, coins);
  showZones(board, anchor, buff, RewardState::Granted);
}

void RewardCells::showZones(const GameboardModel& board, engine::SceneObject& anchor, const ProtoBuff& buff,
                            RewardState state) const {
  const bool isGranted = state == RewardState::Granted;
  base::OrderedMap<ZoneType, int32_t> room;
  for (const ProtoBuffEffectGeneral& effect : buff.TileData) {
    // An effect without a tile names no kind of building, and its tile must not be read below.
    if (effect.Type != BuffType::ZONE_CAP || effect.Amount <= 0 || !effect.Tile) continue;
    room.set(effect.Tile->TileType, room.valueOr(effect.Tile->TileType, 0) + effect.Amount);
  }
  for (const auto& [zone, amount] : room) {
    // A granted amount is already in the limit and is taken off again. With 2 more homes, a
    // promised reward at limit 3 and a granted one at limit 5 both give 3 as the limit before.
    const int32_t limitBefore = board.GetZoneLimit(zone) - (isGranted ? amount : 0),
                  builtCount = board.GetZoneCount(zone);
    // The first room of a kind: all of it is new, or it also counts the buildings with which the city began.
    const int32_t more = limitBefore > 0 ? amount : isGranted && builtCount > 0 ? std::max(amount - builtCount, 0) : 0;
    // With 0 the kind is shown as unlocked. If a first room of 3 is granted and 1 such building
    // stands, the cell says 2 more; if none stands, it says unlocked.
    add<QuestRewardCellZone>(anchor, more > 0 ? ZoneAdd : ZoneUnlock, zone, more);
  }
}

}  // namespace game
