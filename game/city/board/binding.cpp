// Switches the board, and everything that depends on it, to a city.
#include "base/tasks/clock.h"
#include "engine/scene/object.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/save/subtractive_random.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {
constexpr int kRandomNumbers = 65536;
using Log = sdk::Log<GameboardModel>;
}  // namespace

engine::RoutineRef CitySession::StartRoutine(engine::Routine routine) const { return Host.start(std::move(routine)); }

GameboardModel::GameboardModel(const CitySession& session)
    : BoardTiles(session.ProtoDB), BoardWallet(session.ProtoDB), protoDB_(session.ProtoDB), session_(session) {
  cityScoreBuildingTotal.Changed.add(base::handler<&GameboardModel::scoreChanged>(this));
  cityScoreCitizensTotal.Changed.add(base::handler<&GameboardModel::scoreChanged>(this));
}

GameboardRandom GameboardModel::GetRNG(int32_t tile) const {
  const TilePtr currentTile = Get(tile);
  // A tile without data uses its own index as the seed, so the same place still gets repeatable
  // numbers.
  return GameboardRandom(currentTile ? currentTile->Seed : tile, randomData_);
}

GameboardRandom GameboardModel::GetRNG(const TileData& building) const {
  return GameboardRandom(building.Seed, randomData_);
}

GameboardRandom GameboardModel::GetRNG() {
  // This table does not depend on a city: five numbers from the fixed seed 3, made on the first
  // call and then shared by all boards.
  static const std::vector<int32_t> table = [] {
    SubtractiveRandom random(3);
    std::vector<int32_t> numbers(5);
    for (int32_t& number : numbers) number = random.Next();
    return numbers;
  }();
  return GameboardRandom(0, table);
}

// A pointer without ownership, as the session owns the save.
std::shared_ptr<PlayerBlob> GameboardModel::localBlob() const {
  return {std::shared_ptr<PlayerBlob>(), &session_.LocalBlob};
}

base::Task<> GameboardModel::Start() {
  playerEvents_ += session_.LocalBlob.Cities.CollectionModified.on([this](const auto&) {
    // During a visit `blob_` is the host's save, so a change to the player's own cities must not
    // rebind the board.
    if (visiting_) return;
    sdk::LogExceptions(Init(blob_, CityId.Value(), false, false));
  });
  return Init(localBlob(), "0", false, true);
}

// Binds at once if the save has the city. Otherwise it stores the save and the id first, because
// `createCity` reads `blob_` after its wait, and the returned task ends only when the new city is
// bound.
base::Task<> GameboardModel::Init(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, bool wasVisiting,
                                  bool initialLoad) {
  if (const auto* city = blob->Cities.TryGetValue(cityId)) {
    bind(std::move(blob), cityId, *city, wasVisiting, initialLoad);
    return base::finished();
  }
  blob_ = std::move(blob);
  CityId.SetValue(cityId);
  return createCity(cityId, cityId == "0");
}

// The id is taken by value: the coroutine goes on after a wait, when a reference from the caller
// might no longer be valid.
base::Task<> GameboardModel::createCity(std::string cityId, bool initialLoad) {
  const auto action = std::make_shared<NewCity>(cityId, base::offsetNow());
  const auto committing = session_.Processor->CommitAsync(action);
  const TransactionResultPtr result = co_await base::within(life_, committing);
  if (!result->IsSuccess()) Log::Warn("The city {0} could not be created: {1}", cityId, result->ToString());
  const std::shared_ptr<CityData> city = blob_->Cities[cityId];
  bind(blob_, cityId, city, false, initialLoad);
}

void GameboardModel::Visit(sdk::Pid hostPlayerId, std::shared_ptr<PlayerBlob> hostBlob, const std::string& cityId,
                           std::shared_ptr<CityData> city) {
  // Set before `bind`, as the steps after binding read it: a visit must not look for the player's
  // own unfinished minigames or contest results.
  visiting_ = true;
  visitHost_ = hostPlayerId;
  bind(std::move(hostBlob), cityId, std::move(city), false, false);
}

void GameboardModel::EndVisit() {
  // Tests and clears the flag in one step, so a second call does nothing. The `true` below tells
  // `afterBinding` that the player only comes back, and it then returns at once.
  if (!std::exchange(visiting_, false)) return;
  sdk::LogExceptions(Init(localBlob(), "0", true, false));
}

void GameboardModel::unbind() {
  cityEvents_.end();
  BoardWallet::unfollow();
}

void GameboardModel::bind(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> city,
                          bool wasVisiting, bool initialLoad) {
  areOfflineEarningsWaiting_ = false;
  unbind();  // first, while the last save still exists: its changes must not reach the new city
  blob_ = std::move(blob);
  CityProtoDataId = CityData::GetCityProtoDataIdFromCityId(cityId);
  // Without a record for this city the dimensions stay those of the city before.
  if (const auto* record = protoDB_.GetDataByTypeAndId<ProtoCity>(CityProtoDataId))
    CityDimensions = record->GetDimensions();
  CityId.SetValue(cityId);
  // The numbers come from the city's own generator and replace those of the last city. They are
  // ready before the tiles are followed, so whatever reacts to the tiles draws from the right
  // table.
  SubtractiveRandom random = city->GetRNG();
  randomData_.resize(kRandomNumbers);
  for (int32_t& number : randomData_) number = random.Next();

  // The order matters: the tiles get a copy of the pointer before it is moved into `city_`, and
  // the wallet then needs `city_` to be set.
  BoardTiles::follow(city);
  city_ = std::move(city);
  BoardWallet::follow(blob_, *city_);
  Population.SetValue(peopleTotal_);  // not new people, so no goal is reached by this
  subscribe();

  // Raised only now, when tiles, wallet, population and the copied lists all belong to the new
  // city.
  Bound.raise();
  OnGameboardInitialized.raise();
  afterBinding(wasVisiting, initialLoad);
}

// Copies each list or value from the save and follows its later changes. All subscriptions go into
// `cityEvents_`, so that `unbind` can end them together before the next city is bound.
void GameboardModel::subscribe() {
  VisitData.ReplaceWith(city_->VisitData);
  cityEvents_ +=
      city_->VisitData.CollectionModified.on([this](const auto&) { VisitData.ReplaceWith(city_->VisitData); });
  DynamicQuestId.SetValue(blob_->DynamicQuestId.Value());
  cityEvents_ += blob_->DynamicQuestId.Changed.on([this] { DynamicQuestId.SetValue(blob_->DynamicQuestId.Value()); });
  cityEvents_ += blob_->Rep.CollectionModified.on([this](const auto&) {
    if (!visiting_) ScoreReported.raise();
  });
  cityEvents_ += blob_->LastSeenRank.CollectionModified.on([this](const auto&) { CheckForNewContestRank.raise(); });
  CheckForNewContestRank.raise();

  Citizens.Clear();
  for (const auto& citizen : blob_->Citizens) Citizens.Add(citizen);
  // Summed afresh and set once, so nothing of the last save's citizens remains in the total. Later
  // changes go through `onCitizensChanged`.
  int32_t score = 0;
  for (const auto& citizen : Citizens) score += scoreOf(*citizen);
  cityScoreCitizensTotal.SetValue(score);
  cityEvents_ += blob_->Citizens.CollectionModified.on([this](const auto& change) { onCitizensChanged(change); });
  CitizenActions.Clear();
  for (const auto& action : blob_->CitizenActions) CitizenActions.Add(action);
  cityEvents_ +=
      blob_->CitizenActions.CollectionModified.on([this](const auto& change) { ApplyChange(CitizenActions, change); });

  cityEvents_ += city_->UnlockedSubdivisions.CollectionModified.on([this](const auto& change) {
    // Only additions are announced, whether one id or a range. Removing or clearing ids raises
    // nothing.
    if (change.Modification == HashSetModification::Add) SubdivisionUnlocked.raise(change.SingleItem.value_or(""));
    if (change.Modification != HashSetModification::AddRange) return;
    for (const base::OptText& id : change.MultipleItems) SubdivisionUnlocked.raise(id.value_or(""));
  });
}

void GameboardModel::afterBinding(bool wasVisiting, bool initialLoad) {
  if (wasVisiting) return;
  if (!visiting_) {
    const char* pending = nullptr;
    for (const char* minigame : {"PachinkoVisit", "BasketballVisit"}) {
      // The first minigame in the list wins: if both have a host, `PachinkoVisit` is reported. A
      // missing entry counts as 0, which means no host. Contest results are due only when neither
      // has one.
      if (!pending && city_->MinigameHosts.valueOr(minigame, 0) > 0) pending = minigame;
    }
    if (pending)
      UnfinishedVisitFound.raise(sdk::Pid(city_->MinigameHosts.at(pending)), "0", pending);
    else
      ContestResultsDue.raise();
  }
  // The view is moved only on the initial load, and only if the content names a town centre; the
  // tile's `y` becomes the second board coordinate.
  const auto centre = initialLoad ? FindNamedTile(protoDB_, kTownCentre) : std::nullopt;
  if (centre) LookAtRequested.raise(static_cast<float>(centre->x), static_cast<float>(centre->y));
}

}  // namespace game
