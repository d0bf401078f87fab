/*
 * Moves the whole board from one city to another. Start, Visit and EndVisit lead to bind, directly
 * or through Init, which first has a city created if the save lacks it. bind detaches the parts of
 * the board from the old save, switches, attaches them to the new one and then tells the
 * listeners. Handlers on the save keep the model's own observables up to date between switches.
 */
#include "game/city/board/gameboard_model.h"

#include "base/tasks/clock.h"
#include "engine/scene/object.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

engine::RoutineRef CitySession::StartRoutine(engine::Routine routine) const { return Host.start(std::move(routine)); }

GameboardModel::GameboardModel(const CitySession& session)
    : CurrentCity(session.ProtoDB),
      BoardTiles(session.ProtoDB, *this),
      BoardResidents(session, *this, *this),
      BoardWallet(session.ProtoDB, *this),
      BuildingPlaces(static_cast<const BoardTiles&>(*this)),
      UnlockedFeatures(session.ProtoDB, session.LocalBlob, *this),
      OfflineProgress(session, *this, *this),
      session_(session) {}

// A pointer without ownership, as the session owns the save.
std::shared_ptr<const PlayerBlob> GameboardModel::localBlob() const {
  // The pointer is not null although it owns nothing; it is valid as long as the session's save.
  return {std::shared_ptr<const PlayerBlob>(), &session_.LocalBlob};
}

base::Task<> GameboardModel::Start() {
  // A change to the player's cities binds the shown city again, as its data may have been
  // replaced. During a visit the board shows another save, so the change is ignored.
  citiesSubscription_ = session_.LocalBlob.Cities.CollectionModified.on([this](const auto&) {
    if (!IsVisiting()) sdk::LogExceptions(Init(Blob(), CityId.Value(), {}));
  });
  return Init(localBlob(), "0", {.initialLoad = true});
}

base::Task<> GameboardModel::Init(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId, Arrival arrival) {
  if (const auto* cityData = blob->Cities.TryGetValue(cityId)) {
    bind(std::move(blob), cityId, *cityData, arrival);
    return base::finished();
  }
  // Sets the save and the id before the city exists, because createCity looks the new city up
  // through Blob().
  switchTo(std::move(blob), cityId, nullptr, {});
  return createCity(cityId, cityId == "0");
}

// The id is taken by value, as the coroutine still needs it after the caller's string may be gone.
base::Task<> GameboardModel::createCity(std::string cityId, bool initialLoad) {
  const auto action = std::make_shared<NewCity>(cityId, base::offsetNow());
  const auto committing = session_.Processor->CommitAsync(action);
  const TransactionResultPtr result = co_await base::within(life_, committing);
  // Whether the city is now in the save decides, not the result of the transaction, which serves
  // just for the log.
  if (const auto* cityData = Blob()->Cities.TryGetValue(cityId)) {
    bind(Blob(), cityId, *cityData, {.initialLoad = initialLoad});
  } else {  // the save was replaced meanwhile, as after a deletion
    sdk::Log<GameboardModel>::Warn("There is no city {0} after its creation: {1}", cityId, result->ToString());
  }
}

void GameboardModel::Visit(sdk::Pid hostPlayerId, std::shared_ptr<const PlayerBlob> hostBlob, const std::string& cityId,
                           std::shared_ptr<CityData> cityData) {
  bind(std::move(hostBlob), cityId, std::move(cityData), {.visitHost = hostPlayerId});
}

void GameboardModel::EndVisit() {
  if (IsVisiting()) sdk::LogExceptions(Init(localBlob(), "0", {.wasVisiting = true}));
}

// The order matters: the parts unfollow while the old city is still current, and follow once the
// new one is.
void GameboardModel::bind(std::shared_ptr<const PlayerBlob> blob, const std::string& cityId,
                          std::shared_ptr<CityData> cityData, Arrival arrival) {
  EndOfflineWait();
  // While the last save still exists: its changes must not reach the new city.
  saveSubscriptions_.end();
  BoardResidents::unfollow();
  BoardWallet::unfollow();
  BoardTiles::unfollow();

  switchTo(std::move(blob), cityId, std::move(cityData), arrival.visitHost);
  BoardTiles::follow();
  BoardWallet::follow();
  followSave();
  BoardResidents::follow();

  // Raised after all parts follow the new city, so that listeners don't read a mixture of both.
  Bound.raise();
  OnGameboardInitialized.raise();
  if (!arrival.wasVisiting) welcome(arrival);
}

// Each value is copied once and then again on each change, since a subscription alone would miss
// what the save already holds.
void GameboardModel::followSave() {
  const PlayerBlob& blob = *Blob();
  const CityData& cityData = *City();
  VisitData.ReplaceWith(cityData.VisitData);
  saveSubscriptions_ +=
      cityData.VisitData.CollectionModified.on([this](const auto&) { VisitData.ReplaceWith(City()->VisitData); });
  DynamicQuestId.SetValue(blob.DynamicQuestId.Value());
  saveSubscriptions_ +=
      blob.DynamicQuestId.Changed.on([this] { DynamicQuestId.SetValue(Blob()->DynamicQuestId.Value()); });
  saveSubscriptions_ += blob.Rep.CollectionModified.on([this](const auto&) {
    if (!IsVisiting()) ContestPointsChanged.raise();
  });
  saveSubscriptions_ +=
      blob.LastSeenRank.CollectionModified.on([this](const auto&) { CheckForNewContestRank.raise(); });
  // Prompts a first check, as the subscription above reports later changes only.
  CheckForNewContestRank.raise();
}

void GameboardModel::welcome(Arrival arrival) {
  if (!IsVisiting()) {
    const char* pending = nullptr;
    for (const char* minigame : {"PachinkoVisit", "BasketballVisit"}) {
      // A value above 0 is the id of the host whose minigame is unfinished. If both are pending,
      // the first in the list wins, and contest results are not announced this time.
      if (!pending && City()->MinigameHosts.valueOr(minigame, 0) > 0) pending = minigame;
    }
    if (pending)
      UnfinishedVisitFound.raise(sdk::Pid(City()->MinigameHosts.at(pending)), "0", pending);
    else
      ContestResultsDue.raise();
  }
  const auto centre = arrival.initialLoad ? FindNamedTile(session_.ProtoDB, kTownCentre) : std::nullopt;
  if (centre) LookAtRequested.raise(static_cast<float>(centre->x), static_cast<float>(centre->y));
}

void GameboardModel::TriggerOutings() {
  // Loops over a copy, so that the set may change while buildings restart.
  for (const int32_t tileIndex : TileSet(outingSources)) RestartBuilding(TileCoordinates(tileIndex));
}

void GameboardModel::TryTriggerOuting(TileCoordinates tile) {
  const TilePtr tileData = Get(tile);
  const int32_t carsAway = ActiveCars ? ActiveCars(tile.index) : 0;
  // With NumCars 2, the building restarts while 0 or 1 of its cars are away, but not with 2.
  // Without ActiveCars, none count as away.
  if (tileData && carsAway < tileData->Building(session_.ProtoDB).NumCars) RestartBuilding(tile);
}

}  // namespace game
