/*
 * Implements the promised city API mostly by translating calls to the running systems behind it.
 * It answers questions about tiles and routes, orders places by distance to a focus point, dresses
 * locked land through its ground renderer, and pays out loot. RouteBuilder collects stops first
 * and requests the trip last; the car or citizen is made in a callback once the route exists.
 */
#include "game/play/forms/city_forms.h"

#include "engine/draw/models_below.h"
#include "game/city/agents/citizen.h"
#include "game/city/board/open_area.h"
#include "game/city/loot/loot_tables.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game::forms {

base::OptText GameboardModel::GetGhostTile(int32_t tile) const {
  // GhostTileList is a callable that may be unset. Its result is kept in a local because find
  // points into it, and the text is copied out before returning.
  if (!board_.GhostTileList) return std::nullopt;
  const auto offered = board_.GhostTileList();
  const std::string* building = offered.find(tile);
  return building ? base::OptText(*building) : std::nullopt;
}

std::optional<TileCoordinates> GameboardModel::IsValidEmptyArea(TileCoordinates tile,
                                                                const game::LandSubdivisionSystem& land,
                                                                TileCoordinates from, int32_t sizeX,
                                                                int32_t sizeZ) const {
  const auto isOpen = [&](TileCoordinates one) { return IsValidEmptyTile(one, land); };
  const auto begins = FindOpenArea(isOpen, tile, from, sizeX, sizeZ);
  // The area's corner is returned relative to `tile`: a corner at (5, 7) for tile (4, 7) gives (1,
  // 0).
  return begins ? std::optional(*begins - tile) : std::nullopt;
}

// Squared distances keep the order without a root. With the focus at (0, 0), (1, 0) against (0, 2)
// compares 1 with 4 and gives -1, so the nearer tile sorts first; equal distances give 0.
static int32_t compareWays(TileCoordinates a, TileCoordinates b, TileCoordinates focus) {
  const float first = (a - focus).sqrMagnitude(), second = (b - focus).sqrMagnitude();
  return (first > second) - (first < second);
}
int32_t GameboardModel::CompareToFocusPoint(TileCoordinates a, TileCoordinates b) const {
  return compareWays(a, b, focusPoint);
}
int32_t CritterSystem::ZoopSort(TileCoordinates a, TileCoordinates b) const {
  // The bools subtract as 0 or 1: if only `a` is empty this is 0 - 1 = -1, which puts it first.
  // Distance decides only between two parks of the same kind.
  const int32_t emptiness = critters.IsEmptyPark(b) - critters.IsEmptyPark(a);
  return emptiness != 0 ? emptiness : compareWays(a, b, focusPoint);
}

void CitySim::ExpandLoot(CityEarnings::Payload& dict, const std::string& currencyId, float amount) {
  const ModelRoot& root = ModelRoot::Instance();
  const LootTables loot(*root.ProtoDB, root.LocalPlayerInfo->Blob, root.GameboardModel->WithheldItem);
  // Drops are added to what the payload already holds, so an item drawn as 2 and then 3 ends up as
  // 5 more.
  for (const auto& [id, count] : loot.Draw(currencyId, amount, [this](int32_t range) { return sim_.Random(range); }))
    AddDrop(dict, id, count);
}

base::Task<> CitySim::CollectCityCurrencyTask(TransactionPtr transaction, std::function<void()> callback) {
  const ModelRoot& root = ModelRoot::Instance();
  if (!root.GameboardModel->IsVisiting()) {
    // The hold lasts across the wait for the commit and ends with this block, so gold accumulation
    // is no longer held by it when the callback runs. On a visit nothing is committed, but the
    // callback still runs.
    const base::Hold pause = root.GameboardModel->PauseGoldAccumulation();
    co_await root.TransactionProcessor->CommitAsync(transaction);
  }
  if (callback) callback();
}

bool ComplaintSystemHappiness::IsHappinessTarget(const TileData* tile) const {
  return ProtoBuilding::Find(db, tile ? tile->Id.value_or("") : "").HappinessBoost > 0;
}

static void showBorder(engine::SceneObject& land, bool on) {
  const auto* ground = land.get<Ground>();
  if (!ground || !ground->GroundRenderer) return;
  MaterialMapper& looks = MaterialMapper::Instance();
  // The list is changed as a whole and handed back with setMaterials; turning the border off
  // restores through the same map type that was used to remap.
  auto materials = ground->GroundRenderer->materials();
  for (auto& material : materials)
    material = on ? looks.RemapMaterial(material, MaterialMapType::SUBDIVISION_BORDER)
                  : looks.RestoreMaterial(material, MaterialMapType::SUBDIVISION_BORDER);
  ground->GroundRenderer->setMaterials(std::move(materials));
}

static void setOnGround(engine::SceneObject& land, const char* name, const auto& value) {
  const auto* ground = land.get<Ground>();
  if (ground && ground->GroundRenderer) setValue(ground->GroundRenderer->object(), name, value);
}

void LandSubdivisionSystem::ToggleInspectVisual(engine::SceneObject* land, bool turnOn) {
  if (!land) return;
  showBorder(*land, turnOn);
  setOnGround(*land, "_GridFade", turnOn ? 1.0f : 0.0f);
}

void LandSubdivisionSystem::SetupVisual(engine::SceneObject& land, const glm::mat4& border, const engine::Color& color,
                                        bool isBuildMode, std::string_view subdivisionId) {
  const auto signs = ModelRoot::Instance().LandSubdivisionSystem->GetActiveSignSubdivisions();
  // This only turns the border on. In other cases the materials stay as they are, so a border
  // shown earlier has to be removed with ToggleInspectVisual.
  if (isBuildMode && std::ranges::find(signs, subdivisionId, &ProtoSubdivision::SubdivisionId) != signs.end())
    showBorder(land, true);
  setOnGround(land, "_Rows", border);
  setOnGround(land, "_Color", glm::vec4(color.r, color.g, color.b, color.a));
  setOnGround(land, "_OverrideStrength", 1.0f);
}

bool ParkSpell::CheckRoadRoad(TileCoordinates from, TileCoordinates to) const {
  const auto& steps = TileCoordinates::CardinalNeighbors;
  // The position of the step in CardinalNeighbors serves as the direction number, so the tiles
  // must be direct neighbours. For other pairs the search ends one past the last direction.
  const auto direction = std::ranges::find(steps, to - from) - std::begin(steps);
  return !AreSeparated(GetRoadIndex(from), static_cast<int32_t>(direction), GetRoadIndex(to));
}

const RoutingCoord* RoutingSystem::FindRoute(int32_t start, int32_t stop) const {
  // The search depends on the start alone; the stop is just looked up in its result.
  const RouteMapPtr routes = ways.FindAllRoutes(start);  // also kept alive by the system
  return routes ? routes->find(stop) : nullptr;
}

bool CitySimFast::TryGetJobData(int32_t workerSource, JobData& jobData) const {
  const JobData* known = rates.GetJobData(workerSource);
  // The output is overwritten even on failure, so a reused record does not keep the values of
  // another worker source.
  jobData = known ? *known : JobData();
  return known;
}

// Has to run before either Finalize call, which use sim_ unchecked, and before AddWaypoint, whose
// stops it clears. life_ is left alone, so trips already requested go on.
void RouteBuilder::Initialize(game::CitySim& sim, int32_t coord) {
  sim_ = &sim;
  home_ = coord;
  waypoints_.clear();
}

void RouteBuilder::FinalizeCar(Car::Purpose state, RoutingType type, float pauseSeconds) {
  // The request carries life_, which Kill() replaces to cancel trips that are still waiting. The
  // callback captures the sim and the purpose instead of the builder, so reuse does not change
  // what is sent.
  sim_->Trips.BuildTrip({home_, waypoints_, type, pauseSeconds}, life_,
                        [&sim = *sim_, state](Route route) { Car::Send(sim, state, std::move(route)); });
}

void RouteBuilder::FinalizeCitizen(std::shared_ptr<const CitizenData> citizen, RoutingType type, float pauseSeconds,
                                   int32_t indexHint) {
  sim_->Trips.BuildTrip({home_, waypoints_, type, pauseSeconds}, life_,
                        [&sim = *sim_, citizen = std::move(citizen), indexHint](Route route) {
                          // Counted when the route is ready, not when it is requested. The route
                          // needs at least one point, and its start must be read before the route
                          // is moved away below.
                          sim.Earnings.Earn({route.data.front().index}, "CitizenSent", 1);
                          const auto* record =
                              sim.Session.ProtoDB.GetDataByTypeAndId<ProtoCitizen>(citizen->Id.value_or(""));
                          const bool isHero = record && record->Type == CitizenType::HERO;
                          // The cast gives both branches the common type CitizenSender&. A citizen
                          // without a record in the database goes out as a walker.
                          Citizen::Make(sim, isHero ? static_cast<CitizenSender&>(sim.Heroes) : sim.Walkers, citizen,
                                        std::move(route), indexHint);
                        });
}

}  // namespace game::forms
