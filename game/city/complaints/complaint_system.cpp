/*
 * Keeps the buildings that have a reason to complain and lets a random one speak up after each
 * pause. The base class owns the map of buildings and a single routine, which runs only while the
 * map has entries. Derived classes decide who is in it: they listen to happiness, to cars in
 * trouble or to reports of the rates, and call add and remove. The free functions at the end test
 * a building's access to roads, which the landmarks' complaints use too.
 */
#include "game/city/complaints/complaint_system.h"

#include <set>

#include "base/data/random.h"
#include "game/city/board/road_access.h"

namespace game {

ComplaintSystem::ComplaintSystem(const CitySession& session, BoardTiles& board, First first)
    : session_(session), first_(first) {
  subscriptions_ += board.BuildingReplaced.on(  // a removed building no longer complains
      [this](TileCoordinates tile, const auto*, const auto*) { remove(tile.index); });
  subscriptions_ += board.TilesReset.on([this] { clear(); });
}

void ComplaintSystem::add(int32_t tileIndex, float carsSent) {
  // A building that already complains gets the new number of cars, but the routine and its pause
  // carry on undisturbed.
  complainingBuildings_[tileIndex] = carsSent;
  startOrStop();
}

void ComplaintSystem::remove(int32_t tileIndex) {
  if (complainingBuildings_.erase(tileIndex) > 0) startOrStop();
  // Raised even if the building was not complaining, so listeners must expect tiles they do not
  // know.
  CloseComplaint.raise(tileIndex);
}

void ComplaintSystem::clear() {
  // The map is emptied before the events, so a handler already finds no complaints and can add one
  // without disturbing this loop.
  const auto former = std::exchange(complainingBuildings_, {});
  startOrStop();
  for (const auto& [tileIndex, carsSent] : former) CloseComplaint.raise(tileIndex);
}

void ComplaintSystem::startOrStop() {
  // Nothing to do if the routine's state already fits: a second complaint finds it running, and
  // removing one of two leaves it running.
  if (isRunning_ == !complainingBuildings_.empty()) return;
  isRunning_ = !isRunning_;
  if (isRunning_)
    complainRoutine_ = session_.StartRoutine(complainRepeatedly());
  else
    complainRoutine_.stop();
}

engine::Routine ComplaintSystem::complainRepeatedly() {
  // The setting is read anew for each pause, so a change takes effect from the next one.
  const auto cooldown = [this] { return engine::Seconds{session_.ProtoDB.SettingAsFloat("ComplaintCooldownSeconds")}; };
  if (first_ == First::AfterPause) co_yield cooldown();
  while (!complainingBuildings_.empty()) {
    // The loop's condition guarantees at least one entry to draw from. A map has no random access,
    // hence the walk from its beginning.
    const auto index = static_cast<std::ptrdiff_t>(base::random().index(complainingBuildings_.size()));
    SpawnComplaint.raise(std::next(complainingBuildings_.begin(), index)->first);
    co_yield cooldown();
  }
  // If this stayed set, the next add would take the routine for running and start none.
  isRunning_ = false;
}

ComplaintSystemHappiness::ComplaintSystemHappiness(const CitySession& session, GameboardModel& board,
                                                   HappinessSystem& happiness)
    : ComplaintSystem(session, board, First::AfterPause), board_(board), happiness_(happiness) {
  subscriptions_ += happiness.OnHappinessChanged.on(
      [this](int32_t tileIndex, int32_t happy) { handleHappinessChanged(tileIndex, happy); });
  subscriptions_ += board.BuildingReplaced.on(
      [this](TileCoordinates tile, const auto*, const auto*) { HandleTileChanged(tile.index); });
  subscriptions_ += board.OnGameboardInitialized.on([this, &board, &happiness] {
    if (board.IsVisiting()) return;
    // The happiness system sends no events for homes out of reach of a park.
    for (const int32_t home : board.happinessTargets.items())
      handleHappinessChanged(home, happiness.GetHappiness(home));
  });
}

void ComplaintSystemHappiness::HandleTileChanged(int32_t tileIndex) {
  handleHappinessChanged(tileIndex, happiness_.GetHappiness(tileIndex));
}

void ComplaintSystemHappiness::handleHappinessChanged(int32_t tileIndex, int32_t happiness) {
  // Zero or less is unhappy, 1 is enough. A low value on a tile that is not a happiness target is
  // ignored.
  if (happiness < 1) {
    if (board_.happinessTargets.contains(tileIndex)) add(tileIndex);
    return;
  }
  remove(tileIndex);
}

ComplaintSystemCars::ComplaintSystemCars(const CitySession& session, BoardTiles& board, CitySimFast& rates,
                                         base::Event<int32_t>& trouble)
    : ComplaintSystem(session, board, First::AtOnce), rates_(rates) {
  subscriptions_ += trouble.on([this](int32_t tileIndex) {
    const CitySimFast::JobData* job = rates_.GetJobData(tileIndex);
    // Without job data the count starts at 0, so the first report with any other number ends the
    // complaint.
    add(tileIndex, job ? job->carsSent : 0);
  });
  subscriptions_ += rates.OnReport.on([this] { updateFromRates(); });
}

void ComplaintSystemCars::updateFromRates() {
  // Collected first, because remove erases from the map that the loop walks through. A complaint
  // made at 6 cars an hour ends at 4, but also at 8.
  std::vector<int32_t> satisfied;
  for (const auto& [tileIndex, carsSent] : complainingBuildings_) {
    const CitySimFast::JobData* job = rates_.GetJobData(tileIndex);
    // Something has changed. If it did not help, the next car complains again.
    if (job && job->carsSent != carsSent) satisfied.push_back(tileIndex);
  }
  for (const int32_t tileIndex : satisfied) remove(tileIndex);
}

ComplaintSystemCutOff::ComplaintSystemCutOff(const CitySession& session, BoardTiles& board, CitySimFast& rates)
    : ComplaintSystem(session, board, First::AfterPause), board_(board) {
  subscriptions_ += rates.OnReport.on([this] { checkLandmarks(); });
  checkLandmarks();  // a quiet city sends no report
}

// Whether it depends on visitors or on sending cars.
static bool needsRoad(const ProtoBuilding& building) {
  // Relies on the order of ZoneType: HOME and later zones need a road. A building without zone
  // data needs one only if its outings drop loot.
  return (building.ZoneData && building.ZoneData->Type >= ZoneType::HOME) || !building.OutingData.LootDrops.empty();
}

bool IsCutOff(const BoardTiles& board, const ProtoBuilding& building, TileCoordinates tile, int32_t rotation) {
  return needsRoad(building) && RoadsBeside(board, tile, {building, rotation}).empty();
}

bool IsCutOff(const IProtoDatabase& db, const BoardTiles& board, TileCoordinates tile) {
  // Any tile of the building will do, as the search for roads must start from its first one. An
  // empty tile is not cut off.
  const TileCoordinates origin = board.GetOriginTile(tile);
  const TilePtr tileData = board.Get(origin);
  return tileData && IsCutOff(board, tileData->Building(db), origin, tileData->Rotation);
}

bool IsOnSeparateStreet(const IProtoDatabase& db, const BoardTiles& board, TileCoordinates tile) {
  const TileCoordinates origin = board.GetOriginTile(tile);
  const TilePtr tileData = board.Get(origin);
  if (!tileData || !needsRoad(tileData->Building(db))) return false;
  // One road that leads to the town is enough. With no road beside the building this is true as
  // well, so ask IsCutOff to tell the two cases apart.
  return std::ranges::none_of(
      RoadsBeside(board, origin, {tileData->Building(db), tileData->Rotation}),
      [&](TileCoordinates road) { return LeadToTown(board, FindConnectedRoads(board, db, road)); });
}

void ComplaintSystemCutOff::checkLandmarks() {
  // A set, so that a landmark with several target tiles is checked once. It also completes the
  // walk over the targets before any complaint event is raised.
  std::set<int32_t> landmarks;  // their first tiles
  for (const int32_t tileIndex : board_.outingTargets) {
    const TileCoordinates tile(tileIndex);
    if (!board_.BuildingAt(tile).ZoneData) landmarks.insert(board_.GetOriginTile(tile).index);
  }
  for (const int32_t tileIndex : landmarks) {
    const bool isCutOff = IsCutOff(session_.ProtoDB, board_, TileCoordinates(tileIndex));
    // Acts only on a change. Otherwise each report would raise CloseComplaint for every landmark
    // that has its road.
    if (!isCutOff && IsComplaining(tileIndex)) remove(tileIndex);
    if (isCutOff && !IsComplaining(tileIndex)) add(tileIndex);
  }
}

}  // namespace game
