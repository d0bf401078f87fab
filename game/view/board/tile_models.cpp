#include "game/view/board/tile_models.h"

#include <cmath>

#include "engine/draw/models_below.h"
#include "engine/scene/world.h"
#include "game/city/board/footprint.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/routing/road_mask.h"
#include "game/data/records/building.h"
#include "game/view/animation/sway.h"
#include "game/view/board/street_sights.h"
#include "game/view/colors/mesh_painter.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

static constexpr float kLawnHeight = 0.035f, kPaperHeight = 0.002f;  // heights above the ground

TileModels::TileModels(const CitySystems& systems, Ref<BoardLook> look, SceneObject& layer)
    : systems_(systems), look_(std::move(look)), layer_(layer) {}

void TileModels::ShowSights(StreetSights& sights) { sights_ = Ref<StreetSights>(&sights); }

SceneObject* TileModels::Add(const Ref<SceneObject>& original, const glm::vec3& position, float yaw) const {
  if (!original) return nullptr;
  SceneObject& instance = engine::copy(*original, &layer_);
  instance.transform().setLocalPosition(position);
  instance.transform().setLocalEuler({0, yaw, 0});
  instance.setLayers(layer_.layer());
  instance.rename(TileAt(layer_.transform(), layer_.transform().toWorld(position)).ToString() + "_" + original->name());
  return &instance;
}

// ---- land ----

SceneObject* TileModels::AddLawn(TileCoordinates tile) const {
  const BuildingAsset& land = BuildingAsset::GetBuildingAsset(look_->EmptyLand);
  if (land.Variations.empty()) return nullptr;
  const auto field = static_cast<size_t>(std::abs(tile.x + tile.y) % 2) % land.Variations.size();
  SceneObject* instance = Add(land.Variations[field].Prefab, TileCentre(tile), 0);
  if (!instance) return nullptr;
  if (const auto* ground = instance->get<Ground>()) ground->ApplyGroundColor(look_->GroundCheckerColorProfile, tile);
  return instance;
}

static SceneObject* plant(SceneObject& land, const std::vector<Ref<SceneObject>>& kinds, float height,
                          GameboardRandom& random) {
  if (kinds.empty()) return nullptr;
  const auto chosen = random.Index(kinds.size());
  if (chosen >= kinds.size() || !kinds[chosen]) return nullptr;
  const Ref<SceneObject>& kind = kinds[chosen];
  SceneObject& grown = engine::copy(*kind, &land);
  const auto share = [&random] { return static_cast<float>(random.Next(1000)) / 1000.0f; };
  const float x = share() * 0.8f - 0.4f, z = share() * 0.8f - 0.4f;
  grown.transform().setLocalPosition({x, height, z});
  grown.transform().setLocalEuler({0, share() * 360, 0});
  grown.transform().setLocalScale(glm::vec3(1.1f + share() * 0.6f));
  grown.setLayers(land.layer());
  grown.add<Sway>();
  return &grown;
}

SceneObject* TileModels::AddOpenLand(TileCoordinates tile, GameboardRandom& random) const {
  SceneObject* instance = AddLawn(tile);
  if (!instance || addMeetingPlace(*instance, random)) return instance;
  PlantWild(*instance, tile, look_->Wild, random);
  for (int32_t i = random.Next(3); i > 0; --i) plant(*instance, look_->Meadow, kLawnHeight, random);
  return instance;
}

// Puts low plants, or a place where people meet, on about every seventh free plot.
bool TileModels::addMeetingPlace(SceneObject& land, GameboardRandom& random) const {
  constexpr int32_t kPlotsPerSpot = 7;
  const auto& spots = look_->Spots;
  if (spots.empty() || random.Next(kPlotsPerSpot) != 0) return false;
  const Ref<SceneObject>& kind = spots[random.Index(spots.size())];
  if (!kind) return false;
  SceneObject& spot = engine::copy(*kind, &land);
  spot.transform().setLocalPosition({0, kLawnHeight, 0});
  spot.transform().setLocalEuler({0, 90.0f * static_cast<float>(random.Next(4)), 0});
  spot.setLayers(land.layer());
  while (SceneObject* tree = spot.find(kTreeName)) tree->setParent(&land, engine::Keep::World);  // like wild ones
  return true;
}

int32_t TileModels::DistanceFromBuildings(TileCoordinates tile) const {
  int32_t distance = 3;
  for (int32_t x = -2; x <= 2; ++x) {
    for (int32_t y = -2; y <= 2; ++y) {
      if (x == 0 && y == 0) continue;
      const TilePtr neighbour = systems_.BuildModeModel->GetInternal((tile + TileCoordinates(x, y)).index);
      if (!neighbour || neighbour->ZoneType(systems_.Session.ProtoDB) == ZoneType::EMPTY) continue;
      if (std::max(std::abs(x), std::abs(y)) == 1) return 1;
      distance = 2;
    }
  }
  return distance;
}

// How densely trees grow on a tile. Smooth waves over the board make them form groves, with open land in between.
static float groveDensity(TileCoordinates tile) {
  const auto x = static_cast<float>(tile.x), y = static_cast<float>(tile.y);
  return std::sin(x * 0.83f + 1.3f * std::sin(y * 0.41f)) + std::sin(y * 0.71f + 1.7f * std::sin(x * 0.37f) + 2.0f);
}

void TileModels::PlantWild(SceneObject& land, TileCoordinates tile, const std::vector<Ref<SceneObject>>& kinds,
                           GameboardRandom& random) const {
  if (kinds.empty()) return;
  // Locked land is still wild, even right beside buildings.
  const bool isLocked = !systems_.LandSubdivisionSystem->IsUnlocked(tile.index);
  const int32_t distance = isLocked ? std::max(2, DistanceFromBuildings(tile)) : DistanceFromBuildings(tile);
  const float density = groveDensity(tile) + (isLocked ? 0.5f : 0);
  int32_t count = 0;
  if (distance == 1)
    count = density > 0.7f ? 1 + random.Next(2) : random.Next(4) == 0;  // gardens, and a bush here and there
  else if (density > 0.55f)
    count = distance + static_cast<int32_t>(density) + random.Next(2);
  else if (density > -0.2f)
    count = random.Next(2) == 0;
  for (int32_t i = 0; i < count; ++i) {
    if (SceneObject* tree = plant(land, kinds, isLocked ? kPaperHeight : kLawnHeight, random)) tree->rename(kTreeName);
  }
}

// ---- streets ----

SceneObject* TileModels::AddRoad(const ITileGetter& tiles, TileCoordinates tile) const {
  const auto mask = [&](TileCoordinates road) { return RoadMask(tiles, systems_.Session.ProtoDB, road); };
  int32_t arms = mask(tile);
  for (const SeparatedJunctions& junction : kSeparatedJunctions) {
    if (junction.mask != arms) continue;
    // Two junctions back to back are not connected.
    if (mask(tile + TileCoordinates::CardinalNeighbors[static_cast<size_t>(junction.direction)]) == junction.other)
      arms = arms == 7 || arms == 13 ? 5 : 10;
    break;
  }
  const RoadPiece& piece = RoadPieceAt(arms);
  SceneObject* road = Add((*look_).*piece.piece, TileCentre(tile), piece.turn);
  if (road && piece.piece == &BoardLook::RoadI) decorateStreet(*road, tile);
  return road;
}

// Visits the vertices of an object between these heights.
template <class Visit>
static void eachVertex(const SceneObject& object, float above, float below, Visit&& visit) {
  object.each<engine::MeshFilter>(
      [&](const engine::MeshFilter& part) {
        if (!part.mesh()) return;
        for (const engine::Vertex& vertex : part.mesh()->vertices()) {
          if (vertex.position.y > above && vertex.position.y < below) visit(vertex.position);
        }
      },
      engine::Search::All);
}

static constexpr float kGroundShadeHeight = 0.01f, kHeadHeight = 0.24f;  // light and shade on the ground block no way

// Moves an object on the pavement aside, so that it does not block the gate in the middle of its tile, and shrinks it
// if it would reach beyond `end`.
static void fitBesideGate(SceneObject& object, bool isFar, float end) {
  constexpr float kHalfGateWidth = 0.11f, kFullTileWidth = 0.8f;  // things as long as the tile have a gap of their own
  float low = 0, high = 0;
  eachVertex(object, kGroundShadeHeight, std::numeric_limits<float>::max(), [&](const glm::vec3& vertex) {
    low = std::min(low, vertex.x);
    high = std::max(high, vertex.x);
  });
  if (high - low > kFullTileWidth) return;
  const float size = std::min(1.0f, (end - kHalfGateWidth) / std::max(high - low, kGroundShadeHeight)),
              aside = kHalfGateWidth - low * size;
  glm::vec3 position = object.transform().localPosition();
  position.x = isFar ? -aside : aside;
  object.transform().setLocalPosition(position);
  object.transform().setLocalScale(glm::vec3(size));
}

// How far an object must move back from the road, so that nobody walks through it. Only crowns and awnings may reach
// over the pavement.
static float distanceBehindWalkers(const SceneObject& object) {
  constexpr float kFrontReach = 0.005f;  // towards the road
  float front = kFrontReach;
  eachVertex(object, kGroundShadeHeight, kHeadHeight,
             [&](const glm::vec3& vertex) { front = std::max(front, vertex.z); });
  return front - kFrontReach;
}

// Places an object on one of the road's pavements, facing the road. People walk between it and the kerb.
static SceneObject* placeOnPavement(const Ref<SceneObject>& original, SceneObject& road, bool isFar) {
  constexpr float kPavementDistance = 0.425f, kNextGateDistance = 0.89f;
  if (!original) return nullptr;
  SceneObject& instance = engine::copy(*original, &road);
  const float distance = kPavementDistance + distanceBehindWalkers(instance);
  instance.transform().setLocalPosition({0, kLawnHeight, isFar ? distance : -distance});
  instance.transform().setLocalEuler({0, isFar ? 180.0f : 0.0f, 0});
  fitBesideGate(instance, isFar, kNextGateDistance);
  instance.getOrAdd<Sway>();
  return &instance;
}

// Adds a lamp, a small tree or a chatting person to each tile of a street, on alternating sides, or a project's
// decoration in their place.
void TileModels::decorateStreet(SceneObject& road, TileCoordinates tile) const {
  const size_t turn = static_cast<size_t>((tile.x + tile.y) & 0xffff), side = turn & 1;
  const StreetSights::Sides* sights = sights_ ? sights_->At(tile) : nullptr;
  // Where another street joins the next tile from this side, the pavement ends at a corner, and people keep close to
  // it.
  constexpr float kCornerDistance = 0.54f;
  const auto isAtCorner = [&](bool isFar) {
    const glm::vec3 next = road.transform().rotation() * glm::vec3(isFar ? -1 : 1, 0, isFar ? 1 : -1);
    return systems_.GameboardModel->IsRoad(
        tile + TileCoordinates(static_cast<int32_t>(std::lround(next.x)), static_cast<int32_t>(std::lround(next.z))));
  };
  for (size_t i = 0; sights && i < sights->size(); ++i) {
    const bool isFar = i == 1;
    SceneObject* sight = placeOnPavement((*sights)[i], road, isFar);
    if (!sight) continue;
    sight->rename(kSightName);
    if (isAtCorner(isFar)) fitBesideGate(*sight, isFar, kCornerDistance);
  }
  if (look_->Roadside.empty() || (sights && (*sights)[side])) return;
  if (SceneObject* instance = placeOnPavement(look_->Roadside[turn % look_->Roadside.size()], road, side == 1))
    instance->rename(kTreeName);
}

// ---- buildings ----

// Gives walls that only differ in their pattern a common material, so that they are drawn together.
static void shareTiling(const SceneObject& object, const std::shared_ptr<engine::Material>& shared) {
  static const engine::PropertyId authored = engine::propertyId("_DesignerTilingData"),
                                  own = engine::propertyId("_Tiling");
  object.each<engine::MeshRenderer>(
      [&](engine::MeshRenderer& part) {
        auto materials = part.materials();
        engine::ValueBlock values;
        for (size_t slot = 0; slot < materials.size(); ++slot) {
          if (!materials[slot] || materials[slot] == shared || &materials[slot]->shader() != &shared->shader())
            continue;
          part.read(static_cast<int>(slot), values);
          values.set(own, materials[slot]->values.getVector(authored));
          part.write(static_cast<int>(slot), values);
          materials[slot] = shared;
        }
        part.setMaterials(std::move(materials));
      },
      engine::Search::All);
}

SceneObject* TileModels::AddBuilding(TileCoordinates tile, const TileData& data, GameboardRandom random) const {
  const ProtoBuilding& building = data.Building(systems_.Session.ProtoDB);
  GameboardRandom forLand = random;
  const BuildingVariation found =
      BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random);
  if (!found.Prefab) return AddOpenLand(tile, forLand);
  SceneObject* instance = Add(found.Prefab, FootprintCentre(tile, building, data.Rotation), YawOf(data.Rotation));
  if (instance && look_->TilingMaterial) shareTiling(*instance, look_->TilingMaterial->material());
  if (instance) PaintModel(*instance, GetPaletteByProtoId(systems_.Session.ProtoDB, data.PaletteId.value_or("")));
  if (instance) DecorateHome(*instance, data);
  return instance;
}

// Adds the decoration that a project gives to all homes.
void TileModels::DecorateHome(SceneObject& object, const TileData& data) const {
  const auto* sight = sights_ ? sights_->AtHome(data.Id.value_or("")) : nullptr;
  if (!sight || !*sight || object.find(kSightName)) return;
  SceneObject& instance = engine::copy(**sight, &object);
  instance.transform().setLocalEuler({0, 180, 0});  // models are drawn from the front
  instance.setLayers(object.layer());
  instance.rename(kSightName);
}

}  // namespace game
