/*
 * Follows one building in the player's hand, lifted from the board or new, and works out what
 * putting it down at the target tile would do. MoveTo, Rotate and Refresh search again for the
 * group to merge with; PutDownOutcome weighs ground, price and that group, and PutDown acts on the
 * answer. Questions about the ground go to the board, where a lifted building still stands at its
 * origin, while the search for merge partners goes to the plan, from which it was erased. The plan
 * must outlive this object, because the destructor tidies it up.
 */
#include "game/city/tools/held_building.h"

#include "game/data/save/player_blob.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"

namespace game {

namespace {
constexpr int32_t kDefaultRotation = 1;  // for buildings without a rotation

bool isBuildingZone(ZoneType zone) {
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD && zone != ZoneType::HOLE;
}
}  // namespace

// `tile` may be any part of the building. The fields are initialized in the order of their
// declaration, and `heldTile_` needs `origin_` as `rotation_` needs `heldTile_`, so that order in
// the class must stay.
HeldBuilding::HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan,
                           const LandSubdivisionSystem& land, TileCoordinates tile)
    : db_(db),
      board_(board),
      plan_(plan),
      land_(land),
      origin_(board.GetOriginTile(tile)),
      heldTile_(board.Get(origin_)),
      targetTile_(origin_),
      rotation_(heldTile_ && heldTile_->Rotation >= 0 ? heldTile_->Rotation : kDefaultRotation) {
  // This comes before the plan is touched: after a throw here the destructor does not run, so
  // nothing would undo the erasing.
  if (!heldTile_ || !isBuildingZone(heldTile_->ZoneType(db))) throw base::BadArgument("There is no building to lift.");
  plan_.Erase(origin_, false);
  plan_.BuildMode.SetValue(BuildModeType::MERGE);
}

// `newBuilding` must not be null, as its rotation is read at once. Plan and build mode stay as the
// caller has set them, and the destructor leaves them alone too.
HeldBuilding::HeldBuilding(const IProtoDatabase& db, GameboardModel& board, BuildModeModel& plan,
                           const LandSubdivisionSystem& land, TilePtr newBuilding, TileCoordinates origin)
    : db_(db),
      board_(board),
      plan_(plan),
      land_(land),
      isNew_(true),
      origin_(origin),
      heldTile_(std::move(newBuilding)),
      targetTile_(origin),
      rotation_(heldTile_->Rotation >= 0 ? heldTile_->Rotation : kDefaultRotation) {}

HeldBuilding::~HeldBuilding() {
  if (isNew_) return;
  if (!isPutDown_) plan_.ClearPlanning();
  plan_.BuildMode.SetValue(BuildModeType::NONE);
}

const ProtoBuildingConstruction& HeldBuilding::constructionData() const {
  return heldTile_->Building(db_).ConstructionData;
}

// The early return saves a search while the finger stays on one tile. It also means that coins or
// a plan that changed meanwhile are noticed only through Refresh.
void HeldBuilding::MoveTo(TileCoordinates target) {
  if (target == targetTile_) return;
  targetTile_ = target;
  findMergeTargets();
}

// The count is not wrapped; for the ground covered only odd or even matters. With X 2 and Z 3,
// rotation 1 is 2 wide and 3 deep, rotation 2 is 3 wide and 2 deep. Merge targets depend on that
// shape, so they are searched again.
void HeldBuilding::Rotate() {
  ++rotation_;
  findMergeTargets();
}

void HeldBuilding::Refresh() { findMergeTargets(); }

// True if both buildings cover the same tiles.
bool HeldBuilding::coversSameGround(const TileData& other) const {
  // X 2, Z 3 at rotation 1 and X 3, Z 2 at rotation 2 are both 2 wide and 3 deep: one is turned
  // and the other is not, so the sides are compared crosswise.
  const ProtoBuildingConstruction &mine = constructionData(), &its = other.Building(db_).ConstructionData;
  if (isTurned(other.Rotation) == isTurned(rotation_)) return mine.X == its.X && mine.Z == its.Z;
  return mine.Z == its.X && mine.X == its.Z;
}

// The tile must be the origin of a finished building with the same id, and both must cover the
// same ground, so another corner of a twin does not count. Buildings that upgrade by XP do not
// merge.
bool HeldBuilding::MatchesAt(TileCoordinates tile) const {
  const ProtoBuildingConstruction& construction = constructionData();
  if (isNew_ || tile == origin_ || construction.UpgradeTo.empty() ||
      construction.UpgradeXpProgression != BuildingXPProgression::NONE)
    return false;
  const TilePtr tileBelow = board_.Get(tile);
  return tileBelow && tileBelow->Offset == TileReference::O && tileBelow->Id == heldTile_->Id && IsBuilt(*tileBelow) &&
         coversSameGround(*tileBelow);
}

bool HeldBuilding::CanSwap() const {
  if (isNew_ || targetTile_ == origin_) return false;
  const TilePtr tileBelow = board_.Get(targetTile_);
  if (!tileBelow || tileBelow->Offset != TileReference::O || !isBuildingZone(tileBelow->ZoneType(db_)) ||
      IsUnknown(db_, *tileBelow))
    return false;
  // Twins that have an upgrade do not swap, even if one is unfinished. This keeps swap and merge
  // apart: at one target at most one of them is possible.
  if (tileBelow->Id == heldTile_->Id && !constructionData().UpgradeTo.empty()) return false;
  return coversSameGround(*tileBelow);
}

bool HeldBuilding::IsFree(TileCoordinates tile) const {
  const TilePtr tileBelow = board_.Get(tile);
  if (!tileBelow || !land_.IsUnlocked(tile.index)) return false;
  const ZoneType zone = tileBelow->ZoneType(db_);
  if (isNew_) return zone != ZoneType::FROSTING;  // it replaces anything else
  // Its own old ground counts as free, so a large building can shift by a single tile. CanMerge
  // and CanSwap ask about the target, not about `tile`; that is enough because both demand that
  // the other building covers exactly the same ground.
  return zone == ZoneType::EMPTY || zone == ZoneType::HOLE || board_.GetOriginTile(tile) == origin_ || CanMerge() ||
         CanSwap();
}

bool HeldBuilding::Fits() const {
  for (int32_t i = 0; i < Width() * Depth(); ++i) {
    if (!IsFree(targetTile_ + TileCoordinates(i % Width(), i / Width()))) return false;
  }
  return true;
}

std::vector<TilePtr> HeldBuilding::Replaced() const {
  std::vector<TilePtr> replaced;
  for (int32_t i = 0; isNew_ && i < Width() * Depth(); ++i) {
    // Going through the origin makes the parts of one large building lead to the same tile data,
    // so that it is listed once.
    const TilePtr tileBelow = board_.Get(board_.GetOriginTile(targetTile_ + TileCoordinates(i % Width(), i / Width())));
    if (!tileBelow || tileBelow->ZoneType(db_) == ZoneType::EMPTY) continue;
    if (std::ranges::find(replaced, tileBelow) == replaced.end()) replaced.push_back(tileBelow);
  }
  return replaced;
}

// Ground and lesson limits come first, then the price, then the kind of action.
HeldBuilding::Outcome HeldBuilding::PutDownOutcome() const {
  for (int32_t dx = 0; dx < Width(); ++dx) {
    for (int32_t dy = 0; dy < Depth(); ++dy) {
      const TileCoordinates tile = targetTile_ + TileCoordinates(dx, dy);
      if (!IsFree(tile) || (plan_.EnabledTiles && !plan_.EnabledTiles->contains(tile.index))) return Outcome::Nothing;
    }
  }
  // A lifted building costs 0 to place, and the purse counts as at least 0 here, so a player with
  // -50 coins can still move things.
  if (PlacingCost() > std::max(0, coins())) return Outcome::Nothing;
  if (CanSwap()) return Outcome::Swap;
  // An empty group over a matching building means that the player cannot pay for even the smallest
  // merge.
  if (CanMerge()) return mergeTargets_.empty() ? Outcome::Nothing : Outcome::Merge;
  return Outcome::Move;
}

// Gives the first reason met in the order of the tiles, so a locked tile found early hides a taken
// one behind it.
Refusal HeldBuilding::FindRefusal() const {
  if (PutDownOutcome() != Outcome::Nothing) return Refusal::None;
  for (int32_t dx = 0; dx < Width(); ++dx) {
    for (int32_t dy = 0; dy < Depth(); ++dy) {
      const TileCoordinates tile = targetTile_ + TileCoordinates(dx, dy);
      if (!board_.Get(tile) || !land_.IsUnlocked(tile.index)) return Refusal::Locked;
      if (IsFree(tile)) continue;
      const TilePtr tileBelow = board_.Get(targetTile_);
      return !isNew_ && tileBelow && tileBelow->Id == heldTile_->Id && !IsBuilt(*tileBelow) ? Refusal::Unfinished
                                                                                            : Refusal::Taken;
    }
  }
  // Here the whole ground is free. If money is not the reason either, `EnabledTiles` is what
  // forbids the place, and that is reported as Lesson.
  return (CanMerge() && mergeTargets_.empty()) || PlacingCost() > coins() ? Refusal::CannotAfford : Refusal::Lesson;
}

// How many buildings the player can pay to merge. Also notes at which purse that changes.
int32_t HeldBuilding::affordableCount() {
  int32_t count = 0;
  // With these limits NeedsRefresh stays quiet for any ordinary purse, which is right when merging
  // is free.
  coinsLowerLimit_ = std::numeric_limits<int32_t>::min();
  coinsUpperLimit_ = std::numeric_limits<int32_t>::max();
  if (costOfMerging(2) <= 0) return board_.MergeCap();
  for (int32_t groupSize = 2; groupSize <= board_.MergeCap(); ++groupSize) {
    // Skips sizes that would leave a building over, as the group is later cut to a size that
    // merges whole.
    if (MergeYield::Of(groupSize).merged != groupSize) continue;
    const int32_t cost = costOfMerging(groupSize);
    // If 2 cost 100, the next usable size costs 250 and the purse holds 180, the answer is 2 with
    // limits 100 and 250: a new search is needed below 100 or from 250 on. With only 50 coins the
    // answer is 0 and the upper limit 100.
    if (cost > coins()) {
      coinsUpperLimit_ = cost;
      break;
    }
    count = groupSize;
    coinsLowerLimit_ = cost;
  }
  return count;
}

int32_t HeldBuilding::coins() const { return board_.GetInventoryObservable(kCoin).Value(); }

int32_t HeldBuilding::PlacingCost() const {
  if (!isNew_) return 0;
  int32_t cost = 0;
  for (int32_t dx = 0; dx < Width(); ++dx) {
    for (int32_t dy = 0; dy < Depth(); ++dy) {
      TileData part = *heldTile_;
      // Only the first tile stands for the building itself; the others are priced as its further
      // parts, each against what lies below it.
      if (dx + dy > 0) part.Offset = TileReference::XZ;
      cost += ModifyCity::GetCost(db_, *board_.Blob(), board_.Get(targetTile_ + TileCoordinates(dx, dy)).get(), &part);
    }
  }
  return cost;
}

int32_t HeldBuilding::costOfMerging(int32_t count) const {
  return MergeTiles::GetMergeCost(db_, *board_.Blob(), heldTile_->Id.value_or(""), count);
}

int32_t HeldBuilding::MergeCost() const { return costOfMerging(static_cast<int32_t>(mergeTargets_.size())); }

// Spreads from the target over side neighbors with the same id. `found` is thus ordered by
// distance in steps, which lets the cuts below take the farthest from its end.
void HeldBuilding::findMergeTargets() {
  mergeTargets_.clear();
  unaffordableMatches_.clear();
  if (!CanMerge()) return;
  const int32_t limit = affordableCount();

  TileSet seen;
  std::vector<int32_t> found{targetTile_.index};
  seen.add(targetTile_.index);
  // Goes by index because `found` grows during the loop, which could invalidate iterators.
  for (size_t i = 0; i < found.size(); ++i) {
    for (const int32_t step : TileCoordinates::CardinalNeighborIndices) {
      const int32_t next = found[i] + step;
      const TilePtr tileData = plan_.Get(next);
      // `seen.add` has to stay last in the condition, so that only matching tiles are marked.
      if (tileData && tileData->Id == heldTile_->Id && IsBuilt(*tileData) && seen.add(next)) found.push_back(next);
    }
  }
  // The held building joins at the end even if its old place is far from the group.
  if (seen.add(origin_.index)) found.push_back(origin_.index);

  // Removes the farthest first, but never the held building.
  const auto cutTo = [&](int32_t maxCount, const std::function<void(int32_t)>& onDropped) {
    const auto drop = [&] {
      seen.remove(found.back());
      onDropped(found.back());
      found.pop_back();
    };
    const int32_t count = std::min(static_cast<int32_t>(found.size()), std::max(maxCount, 0));
    // The size may shrink further than asked, down to one that merges without a rest.
    const auto size = static_cast<size_t>(MergeYield::Of(count).merged);
    while (found.size() > size) drop();
    if (seen.contains(origin_.index) || found.empty()) return;
    // The held building stood last and went first, so the farthest one left now gives up its
    // place. If target, A, B, held is cut to 3, held and B are dropped and held returns: target,
    // A, held.
    drop();
    found.push_back(origin_.index);
    seen.add(origin_.index);
  };
  // The cap is applied first and without a record, because buildings beyond it would not join for
  // more coins either. Only what the purse cuts off is noted.
  cutTo(board_.MergeCap(), [](int32_t) {});
  cutTo(limit, [this](int32_t tileIndex) { unaffordableMatches_.add(tileIndex); });
  // Both can have been reported as dropped: the held one before it was put back, the target when
  // not even a pair is affordable.
  unaffordableMatches_.remove(origin_.index);
  unaffordableMatches_.remove(targetTile_.index);
  mergeTargets_ = std::move(found);
}

// On false `onDone` is not called and the plan stays as it was.
bool HeldBuilding::PutDown(BuildModeModel::Done onDone) {
  const Outcome outcome = PutDownOutcome();
  if (outcome == Outcome::Nothing) return false;
  if (outcome == Outcome::Merge) {
    isPutDown_ = true;
    // Discards the planned erasing of the origin; the merge gets its tiles from `mergeTargets_`
    // instead.
    plan_.ClearPlanning();
    plan_.Merge(mergeTargets_, std::move(onDone));
    return true;
  }
  AddToPlan();
  // Swapped buildings continue their construction.
  plan_.ApplyPlanning(std::move(onDone), {.preserveConstruction = outcome == Outcome::Swap});
  return true;
}

// Swapped buildings take over each other's rotation. One that would not fit its new place is turned once more.
static void turnTo(TileData& tileData, const ProtoBuildingConstruction& construction, int32_t rotation, int32_t width) {
  tileData.Rotation = rotation;
  // An odd rotation is X wide, an even one Z. With X 1, Z 2, rotation 1 and a place 2 wide, the
  // rotation becomes 2.
  if ((rotation % 2 != 0 ? construction.X : construction.Z) != width) ++tileData.Rotation;
}

std::shared_ptr<TileData> HeldBuilding::SwappedBuilding() const {
  if (!CanSwap()) return nullptr;
  const auto other = board_.Get(targetTile_)->Clone();
  // The place to fill is the old one, so its width comes from the rotation at lifting, not from
  // `rotation_`, which the player may have changed since.
  turnTo(*other, other->Building(db_).ConstructionData, heldTile_->Rotation,
         isTurned(heldTile_->Rotation) ? constructionData().X : constructionData().Z);
  return other;
}

void HeldBuilding::AddToPlan() {
  // From here on the destructor keeps the plan.
  isPutDown_ = true;
  // An animal may have arrived at a park while it was in the hand.
  const TilePtr now = isNew_ ? nullptr : board_.Get(origin_);
  const auto placed = (now && now->Id == heldTile_->Id ? now : heldTile_)->Clone();
  // The swap has to be worked out before the plan is set. A plain move needs no entry for the
  // origin, which was erased at lifting.
  if (const auto other = SwappedBuilding()) {
    turnTo(*placed, constructionData(), board_.Get(targetTile_)->Rotation, Width());
    plan_.Set(origin_, other);
  } else {
    placed->Rotation = rotation_;
    placed->Moved = !isNew_;
  }
  plan_.Set(targetTile_, placed);
}

}  // namespace game
