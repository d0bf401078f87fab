/*
 * Keeps the scene objects of wild animals, park animals and balloons, and moves an animal from the
 * wild list to the park map when it reaches its park. `Initialize` has to run first, as it sets
 * the pointers that the rest follows. `onUpdate` then drives everything in a fixed order: updates,
 * claims, deletions, spawning, and the mark for an empty park. An animal still in flight when the
 * city is cleared or the game pauses skips the claim and is collected by a detached transaction.
 * The lists hold references that turn null once an object is destroyed, so they are checked or
 * swept before use.
 */
#include "game/play/critters/gameboard_view_critters.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "base/data/random.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/critters/actions.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"
#include "game/shell/city_covered.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/board_touch.h"
#include "game/view/buildings/building_asset.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/bounce.h"

namespace game {

using engine::SceneObject;

namespace {

constexpr float kBalloonHeight = 2.5f;

// The board's y is the world's z. Height is ignored, so a flying animal counts as being on the
// tile beneath it.
TileCoordinates tileBelow(const glm::vec3& position) { return TileCoordinates::At(position.x, position.z); }

}  // namespace

void GameboardViewCritters::Initialize(const CityRoot& root) {
  const CitySystems& systems = *root.Systems;
  const ShownBoard& shown = *root.ShownBoard;
  root_ = &root;
  systems_ = &systems;
  shown_ = &shown;
  // Starting from zero would make the first `onUpdate` try to spawn both at once.
  nextAnimalSeconds_ = static_cast<float>(systems.CritterSystem->PauseBetweenAnimals());
  nextBalloonSeconds_ = static_cast<float>(CritterSystem::PauseBetweenBalloons());
  systems.CritterSystem->SetView(this);
  // Also applies to balloons on cards.
  if (const auto material = engine::load<engine::MaterialAsset>("materials/balloon");
      material && !BalloonColors.empty())
    material->material()->values.set(engine::propertyId("_BalloonColors"), BalloonColors);
  listen(shown.land.FlipStarted, [this](TileCoordinates tile) {
    for (const auto& animal : wildAnimals_) {
      if (animal && tileBelow(animal->transform().position()) == tile) animal->Leap();
    }
  });
  listen(shown.buildings.Spawned, [this](TileCoordinates tile, SceneObject&) { populate(tile); });
  listen(shown.buildings.AnimalChanged, [this](TileCoordinates tile, const std::string& animalId) {
    // A resident with the same id is left alone, so the object that walked in isn't replaced by a
    // fresh one. In the other cases `populate` reads the id again from the tile, and an empty one
    // just clears the park.
    const auto resident = parkAnimals_.find(tile.index);  // one that has just moved in stays
    if (resident == parkAnimals_.end() || !resident->second || resident->second->ProtoData().id != animalId)
      populate(tile);
  });
  listen(systems.CritterSystem->BalloonSpawned, [this](Critter& balloon) { showCompass(balloon); });
}

// Shows a park's animal as soon as the park itself is shown.
void GameboardViewCritters::populate(TileCoordinates tile) {
  const GameboardView::Data* park = shown_->buildings.Find(tile);
  // Empty if the tile shows no building, the building isn't finished or no animal lives there. The
  // old resident is then removed and no new one comes.
  const std::string animalId = park && park->data && IsBuilt(*park->data) ? park->data->CritterId.value_or("") : "";
  OnParkTileChanged(tile);
  if (!animalId.empty()) systems_->CritterSystem->SpawnParkCritter(animalId, tile);
}

void GameboardViewCritters::onDestroyed() {
  const ModelRoot* root = ModelRoot::Current();
  // `systems_` is a plain pointer and may outlive what it points to. It is followed only if the
  // current root still has the same systems.
  if (systems_ && root && root->Systems == systems_) systems_->CritterSystem->SetView(nullptr);
  // The compass hangs under the interface's root, not under this object, so it has to be destroyed
  // separately.
  if (compass_) engine::destroy(compass_->object());
}

// ---- which animals may come ----

bool GameboardViewCritters::CanSpawnWildernessCritters() const {
  const GameboardModel& board = *systems_->GameboardModel;
  // The base value is 0, so a buff must add something before wild animals come. The cap is
  // exclusive: with a cap of 3, a third animal may come while there are two, but no fourth.
  return !board.IsVisiting() &&
         BuffHelper::Apply(systems_->Session.ProtoDB, *board.Blob(), BuffType::CRITTERS, 0) > 0 &&
         static_cast<int32_t>(wildAnimals_.size()) < systems_->Session.ProtoDB.SettingAsInt("critterWildernessCap");
}

bool GameboardViewCritters::CanSpawnHotAirBalloon() const {
  GameboardModel& board = *systems_->GameboardModel;
  const GameController* top = root_->InnerToDoList->Controller();
  // An open dialog blocks the balloon only if it is a minigame. A player whose coins are exactly
  // at the limit gets none.
  return !board.IsVisiting() &&
         BuffHelper::Apply(systems_->Session.ProtoDB, *board.Blob(), BuffType::MERGE_CAP, 0) > 0 &&
         !(top && top->GetPriority() == GameController::MINIGAME) &&
         board.GetInventoryObservable(kCoin).Value() < systems_->Session.ProtoDB.SettingAsInt("balloonSpawnCoinLimit");
}

bool GameboardViewCritters::HoldsBalloon() const {
  return systems_->BuildModeModel->IsBuildPanel.Value() || CityCoverHolds().held();
}

// ---- coming and going ----

template <class T>
T* GameboardViewCritters::spawn(const ProtoCritter& critter, TileCoordinates tile, float height) {
  // Gives null if the prefab can't be spawned or has no `T`. An instance without the component is
  // destroyed, so a failed attempt leaves nothing behind in the scene.
  SceneObject* instance = engine::spawn(critter.Prefab, &object());
  T* component = instance ? instance->get<T>() : nullptr;
  if (!component) {
    engine::destroy(instance);
    return nullptr;
  }
  disableShadows(*instance);
  instance->transform().setLocalPosition(TileCentre(tile) + glm::vec3(0, height, 0));
  return component;
}

void GameboardViewCritters::SpawnWildernessCritter(const ProtoCritter& critter, TileCoordinates tile) {
  Animal* animal = spawn<Animal>(critter, tile, 0);
  if (!animal) return;
  animal->Init(critter, systems_->CritterSystem.get());
  wildAnimals_.emplace_back(animal);
}

void GameboardViewCritters::SpawnParkCritter(const ProtoCritter& critter, TileCoordinates tile) {
  Animal* animal = spawn<Animal>(critter, tile, 0);
  if (!animal) return;
  // Needed for callers other than `populate`, which has already cleared the tile. It comes after
  // the spawn has succeeded, so a failure here doesn't cost the park its present animal.
  OnParkTileChanged(tile);
  animal->Init(critter, systems_->CritterSystem.get());
  moveIntoPark(*animal, tile);
}

void GameboardViewCritters::SpawnHotAirBalloon(const ProtoCritter& balloon, TileCoordinates tile,
                                               bool usePresetColors) {
  HotAirBalloon* newBalloon = spawn<HotAirBalloon>(balloon, tile, kBalloonHeight);
  if (!newBalloon) return;
  newBalloon->UsePresetColors = usePresetColors;
  newBalloon->Root = root_;
  newBalloon->Init(balloon, systems_->CritterSystem.get());
  balloons_.emplace(balloons_.begin(), newBalloon);
}

void GameboardViewCritters::showCompass(Critter& balloon) {
  SceneObject* root = root_->UIContext->CompassRoot.get();
  // Created with the first balloon and reused for later ones. If the interface has no place for it
  // yet, the next balloon tries again.
  if (!compass_ && root) {
    if (const SceneObject* instance = engine::spawn("city/balloon_compass", root))
      compass_ = instance->get<BalloonCompassViewModel>();
    if (compass_) compass_->Initialize(*root_);
  }
  if (compass_) compass_->OnBalloonSpawned(balloon);
}

// Registers the animal with its park and tells it how the park is laid out.
void GameboardViewCritters::moveIntoPark(Animal& animal, TileCoordinates tile) {
  // This replaces an entry without destroying the animal in it, so callers must make sure that the
  // park is empty first.
  parkAnimals_[tile.index] = engine::Ref<Animal>(&animal);
  const TilePtr data = systems_->GameboardModel->Get(tile);
  if (!data) return animal.SetParkDetails(0, nullptr);
  const ProtoBuilding& building = data->Building(systems_->Session.ProtoDB);
  GameboardRandom random = systems_->GameboardModel->GetRNG(*data);
  // A building can have several looks. The generator for this tile's data picks one, and its
  // prefab's name decides which spot applies.
  const auto prefab = BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random).Prefab;
  for (const ParkSpot& spot : ParkSpots) {
    // The mask keeps the rotation within 0 to 3, so 5 becomes 1. A prefab without a listed spot
    // gets rotation 0 and no offset.
    if (prefab && spot.Building == prefab->name()) return animal.SetParkDetails(data->Rotation & 3, spot.Offset.get());
  }
  animal.SetParkDetails(0, nullptr);
}

void GameboardViewCritters::OnParkTileChanged(TileCoordinates tile) {
  // Takes the entry out before destroying the animal, so the map keeps no dead reference. A tile
  // without an animal yields an empty node, and nothing happens.
  const auto home = parkAnimals_.extract(tile.index);
  if (home && home.mapped()) engine::destroy(home.mapped()->object());
}

// Animals in the row or column of the new building are frightened away, unless the player has won them.
void GameboardViewCritters::OnEmptyTileFilled(TileCoordinates tile) {
  std::erase_if(wildAnimals_, [&](const engine::Ref<Animal>& animal) {
    if (!animal) return true;
    const TileCoordinates animalTile = tileBelow(animal->transform().position());
    // A building at (4, 7) scares off animals at (4, 2) and (9, 7), but not one at (5, 6).
    if ((animalTile.x != tile.x && animalTile.y != tile.y) || animal->IsBoundForPark()) return false;
    engine::destroy(animal->object());
    return true;
  });
}

void GameboardViewCritters::ClearAllCritters() {
  for (const auto& animal : wildAnimals_) {
    // This must happen before `parkAnimals_` is cleared, because `collectUnseen` looks there to
    // see whether the park is taken. Otherwise each park would seem empty.
    if (animal && animal->IsFlyingToPark()) collectUnseen(*animal);
    toDelete_.emplace_back(animal.get());
  }
  for (const auto& [tileIndex, animal] : parkAnimals_) toDelete_.emplace_back(animal.get());
  // Nobody earns anything in a neighbour's city, so balloons must not offer their coins there.
  if (systems_->GameboardModel->IsVisiting()) toDelete_.insert(toDelete_.end(), balloons_.begin(), balloons_.end());
  wildAnimals_.clear();
  parkAnimals_.clear();
  // Waiting claims belong to the city being left and must not be applied to the next board.
  toClaim_.clear();
}

// ---- each frame ----

void GameboardViewCritters::onUpdate() {
  if (!systems_) return;
  const auto seconds = engine::frameSeconds();
  std::erase_if(wildAnimals_, [](const auto& animal) { return !animal; });
  std::erase_if(balloons_, [](const auto& balloon) { return !balloon; });
  // An index stays usable if an update adds an animal to the vector, whereas the iterators of a
  // range loop could become invalid.
  for (size_t i = 0; i < wildAnimals_.size(); ++i) wildAnimals_[i]->OnUpdate(seconds);
  // Claims wait until the loop above is done because `claim` erases from `wildAnimals_`. Emptying
  // the queue first leaves claims added meanwhile for the next frame.
  for (const auto& critter : std::exchange(toClaim_, {}))
    if (critter) claim(*critter);
  for (const auto& [tileIndex, animal] : parkAnimals_)
    if (animal) animal->OnUpdate(seconds);
  for (const auto& balloon : balloons_) balloon->OnUpdate(seconds);
  // Comes after all updates, so no animal is destroyed while its own update is running.
  for (const auto& critter : std::exchange(toDelete_, {}))
    if (critter) engine::destroy(critter->object());
  spawnWhenDue(seconds);
  markAnimalForEmptyPark(seconds);
}

void GameboardViewCritters::spawnWhenDue(float seconds) {
  CritterSystem& system = *systems_->CritterSystem;
  if ((nextAnimalSeconds_ -= seconds) <= 0) {
    system.TrySpawnWildernessCritter();
    // The pause starts again whether or not an animal came, so a refused attempt isn't repeated
    // each frame.
    nextAnimalSeconds_ = static_cast<float>(system.PauseBetweenAnimals());
  }
  // While a balloon exists, the second test isn't reached and the countdown stands still. The
  // pause therefore runs from the moment the last balloon is gone, not from its arrival.
  if (!balloons_.empty() || (nextBalloonSeconds_ -= seconds) > 0) return;
  // Set before the check, so that a refusal is tried again after this minimum. A spawn replaces it
  // with a full pause below.
  nextBalloonSeconds_ = CritterSystem::kMinBetweenBalloonsSeconds;
  if (!CanSpawnHotAirBalloon()) return;
  system.SpawnHotAirBalloon(false);
  nextBalloonSeconds_ = static_cast<float>(CritterSystem::PauseBetweenBalloons());
}

// Marks one of the wild animals as long as a park has none. At the edge of the land, signs and counters would cover the
// bubble: the animal stays away from there, and one that is there already gets some time to leave.
void GameboardViewCritters::markAnimalForEmptyPark(float seconds) {
  constexpr float kLongestAtEdgeSeconds = 20;
  const auto isInland = [this](const engine::Ref<Animal>& animal) {
    return animal && systems_->CritterSystem->IsInland(tileBelow(animal->transform().position()));
  };
  const bool hasEmptyPark = systems_->CritterSystem->HasEmptyPark();
  // The park may have been filled by another animal, so the mark has to go even though its bearer
  // is still wild.
  if (!hasEmptyPark && markedAnimal_) {
    GuitarPick::Kill(markedAnimal_->object());
    markedAnimal_ = nullptr;
  }
  if (!hasEmptyPark || markedAnimal_ || wildAnimals_.empty()) return;
  Animals fitting;
  std::ranges::copy_if(wildAnimals_, std::back_inserter(fitting), isInland);
  // Time counts only while no wild animal is inland. With 19.9 seconds gathered, a frame of 0.2
  // passes the limit, and the choice then falls on any wild animal.
  if (fitting.empty() && (atEdgeSeconds_ += seconds) < kLongestAtEdgeSeconds) return;
  atEdgeSeconds_ = 0;
  if (fitting.empty()) fitting = wildAnimals_;
  const auto chosen = fitting[base::random().index(fitting.size())];
  // Tested again because the fallback may have chosen an animal at the edge, which gets false
  // here.
  chosen->State().StaysInland = isInland(chosen);
  GuitarPick& bubble = GuitarPick::Spawn("EmptyParkGuitarPick");
  bubble.Owner = bubble.Follow = engine::Ref<SceneObject>(&chosen->object());
  markedAnimal_ = engine::Ref<Critter>(chosen.get());
  // The handler holds a reference that can turn null, so a tap after the animal is gone does
  // nothing.
  chosen->object().getOrAdd<TapTarget>().Tapped = [animal = chosen] {
    if (animal) animal->OnPointerClicked();
  };
}

// ---- an animal has found its park ----

static constexpr double kArrivalSeconds = 1;

void GameboardViewCritters::OnZoopStart(const glm::vec3& park, float seconds) {
  root_->GameboardCameraSystem->LookAtMe({park.x, park.z}, seconds);
  // The reveal outlasts the camera's move by a second: a move of 2 seconds keeps the houses down
  // for 3.
  shown_->buildings.RevealPlace(park, seconds + kArrivalSeconds);  // houses fold down to show its new home
}

// The board may already show another city, perhaps a neighbour's, but the park is in the player's own.
void GameboardViewCritters::collectUnseen(Animal& animal) const {
  // The animal is still on its way, so the park is found from its target, not from its position.
  const TileCoordinates park = tileBelow(animal.State().Target);
  if (!systems_->CritterSystem->IsPark(park)) return;
  CommitDetached(
      systems_->Session.Processor,
      std::make_shared<CollectCritter>("0", park.x, park.y, animal.ProtoData().id, !parkAnimals_.contains(park.index)));
}

void GameboardViewCritters::claim(Critter& critter) {
  const TileCoordinates tile = tileBelow(critter.transform().position());
  auto* animal = dynamic_cast<Animal*>(&critter);
  // The park may have been removed during the flight. Returning here keeps the animal in
  // `wildAnimals_`, so it goes on being updated.
  if (animal && !systems_->CritterSystem->IsPark(tile)) return animal->OnParkRemoved();
  const ProtoCritter& kind = critter.ProtoData();
  RaiseAudio("CritterClaim");
  if (markedAnimal_.get() == &critter) {
    GuitarPick::Kill(critter.object());
    markedAnimal_ = nullptr;
  }
  // Must come before `AddCritterXP`: `celebrate` adds the animal's XP to the park's stored value
  // itself, and would otherwise count it twice.
  start(celebrate(tile, kind));
  std::erase_if(wildAnimals_, [&](const auto& entry) { return entry.get() == &critter; });
  const auto resident = parkAnimals_.find(tile.index);
  // An entry whose animal has been destroyed counts as free. If the park is taken, the newcomer
  // disappears but its XP still goes to the park.
  const bool isOccupied = resident != parkAnimals_.end() && resident->second;
  if (animal && !isOccupied) {
    moveIntoPark(*animal, tile);
  } else {
    engine::destroy(critter.object());
  }
  systems_->BuildModeModel->AddCritterXP(tile, kind.id, !isOccupied);
}

// The game may be closed: animals on their way are collected now, and appear in their parks.
void GameboardViewCritters::onPaused(bool paused) {
  if (!paused) return;
  std::erase_if(wildAnimals_, [this](const engine::Ref<Animal>& animal) {
    if (!animal || !animal->IsFlyingToPark()) return false;
    if (!systems_->CritterSystem->IsPark(tileBelow(animal->State().Target))) return false;  // it is looking for another
    collectUnseen(*animal);
    // Destroying it also empties any reference waiting in `toClaim_`, so the animal isn't claimed
    // a second time when the game resumes.
    engine::destroy(animal->object());
    return true;
  });
}

// Null if the tile is empty, the building has no upgrade, or its XP already suffices: with 10
// needed, a park at 10 no longer counts as growing.
const TileData* GameboardViewCritters::growingPark(TileCoordinates tile) const {
  const TilePtr data = systems_->GameboardModel->Get(tile);
  if (!data) return nullptr;
  const auto& construction = data->Building(systems_->Session.ProtoDB).ConstructionData;
  return construction.UpgradeTo.empty() || data->Xp >= construction.UpgradeXp ? nullptr : data.get();
}

engine::Routine GameboardViewCritters::celebrate(TileCoordinates tile, const ProtoCritter& kind) {
  const engine::Ref<SceneObject> object(shown_->buildings.GetBuilding(tile));
  if (!object) co_return;
  Bounce::Welcome(*object);
  const TileData* park = growingPark(tile);
  if (!park) co_return;
  const ProtoBuilding& home = park->Building(systems_->Session.ProtoDB);
  // The figures are copied before the wait below, during which the park's data may change.
  const int32_t currentXp = park->Xp, neededXp = home.ConstructionData.UpgradeXp,
                level = home.Level(systems_->Session.ProtoDB) + 1;
  float waitSeconds = 1;
  if (kind.Xp >= 1) {
    SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", *object).Initialize("CritterXpFlyoff", kind.Xp);
    auto& bar = SpawnFlyoff<FlyOffProgressBar>("ui/flyoff_bar", *object);
    bar.Initialize("RatioSprite", currentXp, neededXp, kind.Xp, level, "xpcritter");
    waitSeconds = bar.durationSeconds;
  }
  // With 8 of 10 XP, an animal worth 1 ends here after the bar, while one worth 2 goes on to the
  // sheen.
  if (currentXp + kind.Xp < neededXp) co_return;
  co_yield engine::Seconds{waitSeconds};
  // During the wait the building may have been removed or replaced, and a new one on the same tile
  // must not get the sheen.
  if (!object || shown_->buildings.GetBuilding(tile) != object.get()) co_return;
  shown_->buildings.ShowSheen(tile, true);
  RaiseAudio("ParkLevelReady");
}

void GameboardViewCritters::OnInspect(std::optional<TileCoordinates> tile) {
  const auto animalAt = [&](const std::optional<TileCoordinates>& coordinates) -> Animal* {
    const auto found = coordinates ? parkAnimals_.find(coordinates->index) : parkAnimals_.end();
    return found == parkAnimals_.end() ? nullptr : found->second.get();
  };
  if (tile != inspectedTile_) {
    if (Animal* before = animalAt(inspectedTile_)) before->StopInspect();
  }
  // Runs even if the tile is unchanged, so an animal that moved in since the last call is told as
  // well. With no tile, only the previous animal is stopped.
  if (Animal* now = animalAt(tile)) now->StartInspect();
  inspectedTile_ = tile;
}

void GameboardViewCritters::AddTappable(std::vector<Tappable>& found) const {
  const auto add = [&](Critter* critter) {
    // The callback keeps a plain pointer, so the list has to be used before any of these critters
    // is destroyed. Park animals aren't offered.
    if (critter && critter->object().active())
      found.push_back({critter->object(), [critter] { critter->OnPointerClicked(); }});
  };
  for (const auto& animal : wildAnimals_) add(animal.get());
  for (const auto& balloon : balloons_) add(balloon.get());
}

}  // namespace game
