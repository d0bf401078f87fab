#include "game/city/board/gameboard_model.h"

#include <algorithm>

#include "base/tasks/clock.h"
#include "engine/scene/object.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"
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
    : BoardTiles(session.ProtoDB),
      BoardResidents(session.ProtoDB, session.LocalBlob, *this),
      BoardWallet(session.ProtoDB),
      BuildingPlaces(static_cast<const BoardTiles&>(*this)),
      UnlockedFeatures(session.ProtoDB, session.LocalBlob),
      protoDB_(session.ProtoDB),
      session_(session) {}

GameboardRandom GameboardModel::GetRNG(int32_t tile) const {
  const TilePtr currentTile = Get(tile);
  return GameboardRandom(currentTile ? currentTile->Seed : tile, randomData_);
}

GameboardRandom GameboardModel::GetRNG(const TileData& building) const {
  return GameboardRandom(building.Seed, randomData_);
}

GameboardRandom GameboardModel::GetRNG() {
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
    if (visiting_) return;
    sdk::LogExceptions(Init(blob_, CityId.Value(), false, false));
  });
  return Init(localBlob(), "0", false, true);
}

base::Task<> GameboardModel::Init(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, bool wasVisiting,
                                  bool initialLoad) {
  if (const auto* city = blob->Cities.TryGetValue(cityId)) {
    bind(std::move(blob), cityId, *city, {.wasVisiting = wasVisiting, .initialLoad = initialLoad});
    return base::finished();
  }
  blob_ = std::move(blob);
  UnlockedFeatures::follow(blob_);
  CityId.SetValue(cityId);
  return createCity(cityId, cityId == "0");
}

base::Task<> GameboardModel::createCity(std::string cityId, bool initialLoad) {
  const auto action = std::make_shared<NewCity>(cityId, base::offsetNow());
  const auto committing = session_.Processor->CommitAsync(action);
  const TransactionResultPtr result = co_await base::within(life_, committing);
  if (!result->IsSuccess()) Log::Warn("The city {0} could not be created: {1}", cityId, result->ToString());
  const std::shared_ptr<CityData> city = blob_->Cities[cityId];
  bind(blob_, cityId, city, {.initialLoad = initialLoad});
}

void GameboardModel::Visit(sdk::Pid hostPlayerId, std::shared_ptr<PlayerBlob> hostBlob, const std::string& cityId,
                           std::shared_ptr<CityData> city) {
  visiting_ = true;
  visitHost_ = hostPlayerId;
  bind(std::move(hostBlob), cityId, std::move(city), {});
}

void GameboardModel::EndVisit() {
  if (!std::exchange(visiting_, false)) return;
  sdk::LogExceptions(Init(localBlob(), "0", true, false));
}

void GameboardModel::unbind() {
  cityEvents_.end();
  BoardResidents::unfollow();
  BoardWallet::unfollow();
}

void GameboardModel::bind(std::shared_ptr<PlayerBlob> blob, const std::string& cityId, std::shared_ptr<CityData> city,
                          Arrival arrival) {
  areOfflineEarningsWaiting_ = false;
  unbind();  // first, while the last save still exists: its changes must not reach the new city
  blob_ = std::move(blob);
  UnlockedFeatures::follow(blob_);
  CityProtoDataId = CityData::GetCityProtoDataIdFromCityId(cityId);
  if (const auto* record = protoDB_.GetDataByTypeAndId<ProtoCity>(CityProtoDataId))
    CityDimensions = record->GetDimensions();
  CityId.SetValue(cityId);
  SubtractiveRandom random = city->GetRNG();
  randomData_.resize(kRandomNumbers);
  for (int32_t& number : randomData_) number = random.Next();

  BoardTiles::follow(city);
  city_ = std::move(city);
  BoardWallet::follow(blob_, *city_);
  subscribe();
  BoardResidents::follow(blob_);

  Bound.raise();
  OnGameboardInitialized.raise();
  afterBinding(arrival);
}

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
  cityEvents_ += city_->UnlockedSubdivisions.CollectionModified.on([this](const auto& change) {
    if (change.Modification == HashSetModification::Add) SubdivisionUnlocked.raise(change.SingleItem.value_or(""));
    if (change.Modification != HashSetModification::AddRange) return;
    for (const base::OptText& id : change.MultipleItems) SubdivisionUnlocked.raise(id.value_or(""));
  });
}

void GameboardModel::afterBinding(Arrival arrival) {
  if (arrival.wasVisiting) return;
  if (!visiting_) {
    const char* pending = nullptr;
    for (const char* minigame : {"PachinkoVisit", "BasketballVisit"}) {
      if (!pending && city_->MinigameHosts.valueOr(minigame, 0) > 0) pending = minigame;
    }
    if (pending)
      UnfinishedVisitFound.raise(sdk::Pid(city_->MinigameHosts.at(pending)), "0", pending);
    else
      ContestResultsDue.raise();
  }
  const auto centre = arrival.initialLoad ? FindNamedTile(protoDB_, kTownCentre) : std::nullopt;
  if (centre) LookAtRequested.raise(static_cast<float>(centre->x), static_cast<float>(centre->y));
}

void GameboardModel::reportScore(std::string phylum, std::string buildingClass, int32_t change) {
  if (session_.Processor->IsRerunningActions()) return;  // a repeated action was counted when it first ran
  CountRequested.raise({"game_action", "city_score", std::move(phylum), std::move(buildingClass), "",
                        std::to_string(CityScore.Value()), change});
}

void GameboardModel::TriggerOutings() {
  for (const int32_t tile : TileSet(outingSources)) OutingWanted.raise(TileCoordinates(tile));
}

void GameboardModel::TryTriggerOuting(TileCoordinates tile) {
  const TilePtr currentTile = Get(tile);
  const int32_t away = ActiveCars ? ActiveCars(tile.index) : 0;
  if (currentTile && away < ProtoBuilding::Find(protoDB_, currentTile->Id.value_or("")).NumCars)
    OutingWanted.raise(tile);
}

void GameboardModel::ConstrainTapCoord(float& x, float& z) const {
  const auto within = [](float value, int32_t from, int32_t to) {
    return std::clamp(value, static_cast<float>(from) - 0.5f, static_cast<float>(to) + 0.5f);
  };
  x = within(x, CityDimensions.MinX, CityDimensions.MaxX);
  z = within(z, CityDimensions.MinZ, CityDimensions.MaxZ);
}

}  // namespace game
