/*
 * Carries out requests about the shown city: it looks up tiles, palettes and buildings, passes
 * taps on, and finds cameras and objects for pictures. The view models are thin wrappers without a
 * copy of the game's state; many reach it through ModelRoot::Instance(), which must be set up
 * before they are used. Requests to a car, citizen or mood that has no view at the moment do
 * nothing. Timeline actions are wrapped in a function object, from which the action can be found
 * again later.
 */
#include "game/play/forms/board_forms.h"

#include "base/error/demangled.h"
#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "game/city/agents/city_sim.h"
#include "game/city/loot/loot_tables.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/presentation.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/city/city_life.h"
#include "game/play/forms/shown_city.h"
#include "game/play/markers/building_markers.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/ui/context/ui_context.h"
#include "game/view/animation/reactions.h"
#include "game/view/board/board_look.h"
#include "game/view/buildings/i_building_action.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mood.h"
#include "game/view/life/mover.h"

namespace game::forms {

using engine::SceneObject;

// Asks for the palettes of the zone with the record's own subtype and keeps the record if it is
// among them. The result therefore follows the order of the database and carries the subtype of
// its record.
std::vector<ColorPaletteManager::PaletteDetails> ColorPaletteManager::GetPalettesForBuilding(ZoneType zone) const {
  std::vector<PaletteDetails> found;
  for (const ProtoColorPalette& record : db.GetDataByType<ProtoColorPalette>()) {
    const auto alike = game::GetPalettesForBuilding(db, zone, record.SubType);
    if (std::ranges::find(alike, record.id) != alike.end())
      found.push_back({GetPaletteByProtoId(record.id), record.SubType});
  }
  return found;
}

// ---- the surroundings of a tile

template <class Test>
static bool anyAround(TileCoordinates coord, int32_t xRange, int32_t zRange, const Test& test) {
  // Both ends are included, and so is the tile itself: ranges 1 and 2 cover 3 x 5 = 15 tiles,
  // ranges 0 and 0 just the one. The search stops at the first hit.
  for (int32_t x = -xRange; x <= xRange; ++x) {
    for (int32_t z = -zRange; z <= zRange; ++z) {
      if (test(coord + TileCoordinates(x, z))) return true;
    }
  }
  return false;
}

bool GameboardHelper::Exists(TileCoordinates coord, int32_t xRange, int32_t zRange, ZoneType zone) const {
  return anyAround(coord, xRange, zRange, [&](TileCoordinates near) {
    const TilePtr tile = tiles.Get(near);
    return tile && tile->ZoneType(db) == zone;
  });
}

bool GameboardHelper::ExistsOther(TileCoordinates coord, int32_t xRange, int32_t zRange, ZoneType zone) const {
  return anyAround(coord, xRange, zRange, [&](TileCoordinates near) {
    // The tile itself is treated like a missing one, and a missing tile doesn't count as another
    // zone.
    const TilePtr tile = near == coord ? nullptr : tiles.Get(near);
    return tile && tile->ZoneType(db) != zone;
  });
}

bool GameboardHelper::CheckItemUnlocked(std::string_view itemId) {
  const ModelRoot& root = ModelRoot::Instance();
  // The tables are built anew for this call, so the answer follows the player's present progress
  // and the item withheld now.
  return LootTables(*root.ProtoDB, root.LocalPlayerInfo->Blob, root.GameboardModel->WithheldItem).FindUnlocked(itemId);
}

// ---- a building

TileCoordinates BuildingViewModel::Tile() const {
  // Derived from where the model stands, so it changes when the model is moved.
  const glm::vec3 at = building.transform().position();
  return TileCoordinates::At(at.x, at.z);
}

void BuildingViewModel::SetId(std::string_view id) {
  // Keeps a pointer to the database's record, which must outlive this view model.
  ownData = &ProtoBuilding::Find(*ModelRoot::Instance().ProtoDB, id);
}

const ProtoBuilding& BuildingViewModel::buildingData() const {
  // Data set by SetId goes first. Without it the board is asked again on each call, so a replaced
  // building is noticed.
  if (ownData) return *ownData;
  const ModelRoot& root = ModelRoot::Instance();
  return root.GameboardModel->BuildingAt(Tile());
}

float BuildingViewModel::InspectYOffset() const {
  // This is a height in the world, not above the building's own base; a model without a roof
  // anchor gives 0.
  const SceneObject* roof = CoinAnchor();
  return roof ? roof->transform().position().y : 0;
}

void BuildingViewModel::SetHappiness(int32_t happiness, float delay, bool animate) const {
  // A model without a Mood below it ignores this.
  if (auto* mood = building.below<Mood>(engine::Search::All)) mood->SetHappiness(happiness, delay, animate);
}

void BuildingViewModel::AddBlip(const ProtoCityItem& itemData, int32_t num, std::function<void()> callback) const {
  BlipQueue::Of(building).AddBlip(itemData, num, std::move(callback));
}

void BuildingViewModel::OnCritterClaimed() const { Bounce::Welcome(building); }
void BuildingViewModel::OnCitizenMovedIn(int32_t populationAmount) const {
  const ModelRoot& root = ModelRoot::Instance();
  // Listeners get the origin tile, whichever tile of a larger building the model's position falls
  // on.
  root.CitySim->Walkers.MovedIn.raise(root.GameboardModel->GetOriginTile(Tile()), populationAmount);
}

// Offers the tap in a fixed order and stops at the first taker: the building's own action, the
// input system, then the markers. If none takes it, the tile is inspected.
void BuildingViewModel::OnPointerClicked() const {
  const TileCoordinates tile = ModelRoot::Instance().GameboardModel->GetOriginTile(Tile());
  auto* action = building.get<IBuildingAction>();
  if ((action && action->HandleTap(tile)) || GameboardInputSystem::Instance().PointerClicked(tile)) return;
  auto* markers = engine::World::current().first<BuildingMarkers>();
  if (!markers || !markers->HandleTap(tile)) GameboardInputSystem::Instance().Inspect(tile);
}

// ---- the sign of a piece of land

using Sign = game::SubdivisionSign::SignState;

void SubdivisionSign::StartForGameboard(bool isReady) const { sign.Show(isReady ? Sign::Unlocked : Sign::Locked); }

void SubdivisionSign::UpdateState(bool isReady) const {
  // Acts when readiness and sign disagree: ready with a locked sign presents the land as new,
  // while ready with an unlocked sign changes nothing, so the presentation isn't repeated.
  if (isReady == (sign.GetState() == Sign::Locked)) sign.Show(isReady ? Sign::Newly_Unlocked : Sign::Locked);
}

void SubdivisionSign::Purchase() const {
  // The state shown by the last line is what stops a second call.
  if (sign.GetState() == Sign::Purchase) return;
  for (const char* sound : {"SubdivisionUnlock", "Fireworks01"}) RaiseAudio(sound);
  sign.Show(Sign::Purchase);
}

void SubdivisionSign::Focus() const {
  const glm::vec3 at = sign.transform().position();
  ModelRoot::Instance().GameboardCameraSystem->LookAtMe({at.x, at.z}, 0.5f);
}

// ---- cars and citizens

std::string CarViewModel::GetState() const {
  // Indexed by the value of Car::State, so the names must keep the order of that enum. A tapped
  // car gives "MONEY", because GetVisualState hides the tap.
  constexpr const char* kStateNames[] = {"EMPTY_OUT", "EMPTY_BACK", "MONEY", "TAPPED"};
  return kStateNames[static_cast<size_t>(GetVisualState())];
}

bool CarViewModel::CanTap() const {
  const ModelRoot& root = ModelRoot::Instance();
  // A car that was tapped still counts as rich here. A moving truck needs no money, but the
  // board's switch for car taps holds for both.
  const bool rich = GetVisualState() == Car::State::MONEY && root.CitySim->CarBlingEnabled;
  return root.GameboardModel->AreCarTapsEnabled() && (rich || Model->Kind() == AgentKind::MovingTruck);
}

float CarViewModel::GetSparkleEmissionRate() const {
  // Reads the model's own state, since GetVisualState would report MONEY after a tap and the
  // sparks would go on.
  const bool wasTapped = Model->VisualState() == Car::State::TAPPED;
  return CanTap() && !wasTapped && !Model->IsHidden() ? CarLoad::kSparks : 0;
}

std::string CarViewModel::GetNameKey() const { return Model->Data().id + "_name"; }

sdk::localization::TokenPtr CarViewModel::GetJobToBuilding() const {
  return TK("Dialogs", Model->CurrentJob().toId + "_name", 1);
}
sdk::localization::TokenPtr CarViewModel::GetJobFromBuilding() const {
  return TK("Dialogs", Model->CurrentJob().fromId + "_name", 1);
}

static SceneObject* viewOf(const Agent& agent) {
  // Null while the city isn't shown or the agent has no view, so callers must check.
  const auto* life = engine::World::current().first<CityLife>();
  return life ? life->ViewOf(agent) : nullptr;
}

void CarViewModel::PopulationBurstReact(float duration) const {
  SceneObject* view = viewOf(*Model);
  if (!view) return;
  // The flash runs on over several frames and therefore holds a Ref to the view. Without a
  // positive duration there is just the sparkle.
  if (duration > 0) view->start(FlashReact(engine::Ref<SceneObject>(view), duration));
  const glm::vec3 place = view->transform().position();
  ShownCity::Sparkle(TileCoordinates::At(place.x, place.z));
}

void CitizenViewModel::Jump() const {
  SceneObject* view = viewOf(*Model);
  if (auto* mover = view ? view->get<Mover>() : nullptr) mover->Touch();
}

// ---- timeline actions

std::string ITimelineAction::DebugString() const { return base::shortName(typeid(*this)); }

std::string KillableTimelineAction::DebugString() const {
  // Gives the tile, the class name and then either "killed" or the details of the subclass.
  return TileCoordinates(coord).ToString() + " " + ITimelineAction::DebugString() + " " +
         (killed ? "killed" : DebugDetails());
}

namespace {
// A named type rather than a lambda, because ActionOf must name it to get the action back out of
// the event. It shares ownership, so the action lives at least as long as its event.
struct Run {
  std::shared_ptr<ITimelineAction> action;
  void operator()() const { action->TimelineAction(); }
};
}  // namespace

ITimelineAction* Timeline::ActionOf(const TimelineEvent& event) {
  const Run* run = event.action.target<Run>();
  return run ? run->action.get() : nullptr;
}

void Timeline::Insert(float timeFromNow, const std::shared_ptr<ITimelineAction>& action) {
  if (!action) return Insert(timeFromNow, game::Timeline::Action());
  // The text is made when it is asked for, so an action killed after its insertion shows up as
  // killed.
  Insert(timeFromNow, Run{action}, [action] { return action->DebugString(); });
}

// ---- pictures of the city

engine::Camera* ViewportFollower::FindCamera(const SceneObject& object) {
  // The layer of the canvas above the object counts before the object's own.
  const auto* canvas = object.above<engine::Canvas>();
  const int layer = canvas ? canvas->object().layer() : object.layer();
  engine::Camera* screen = UIContext::Instance().UICamera.get();
  if (screen && screen->draws(layer)) return screen;
  // Several cameras may draw the layer; the first in the engine's list is taken, and null is
  // returned if there is none.
  const auto cameras = engine::Camera::all();
  const auto found = std::ranges::find_if(cameras, [&](const engine::Camera* camera) { return camera->draws(layer); });
  return found == cameras.end() ? nullptr : *found;
}

void RenderTextureUtils::ScaleQuadToScreenSize(const engine::Camera& camera, engine::Transform& quad) {
  const glm::vec2 screen(engine::screenSize());
  // Width follows from the shape of the screen: a height of 10 on 1920 x 1080 pixels gives about
  // 17.8. The size is converted to float first, as whole numbers would cut the ratio to 1.
  quad.setLocalScale({camera.height * screen.x / screen.y, camera.height, 1});
}

void RenderTextureUtils::RestartParticleSystems(const SceneObject& object, float seconds) {
  object.each<engine::ParticleSystem>([seconds](engine::ParticleSystem& system) {
    // Systems that don't emit are left as they are.
    if (!system.emits) return;
    system.stop();
    system.clear();
    // The fixed seed makes the random draws repeat. It is set after old particles are gone and
    // before play, so that none comes from an earlier seed.
    system.setSeed(0);
    system.play();
    system.simulate(seconds);
  });
}

// Searches depth first, starting with the object itself: a match deep below the first child wins
// over the second child.
SceneObject* RenderTextureUtils::FindByName(SceneObject& object, std::string_view name) {
  if (object.name() == name) return &object;
  for (SceneObject* child : object.children()) {
    if (SceneObject* found = FindByName(*child, name)) return found;
  }
  return nullptr;
}

}  // namespace game::forms
