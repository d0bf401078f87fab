#include "game/play/city/city_life.h"

#include <algorithm>
#include <glm/geometric.hpp>

#include "base/data/random.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/city/agents/car_tap.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/citizen.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/tap_target.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/open_screens.h"
#include "game/view/animation/reactions.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/blips.h"
#include "game/view/life/car_building_interaction.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mover.h"

namespace game {

using engine::SceneObject;

namespace {
constexpr float kFlashSeconds = 0.5f;  // must end before the truck may disappear

enum class Place : uint8_t { Inside, Outside };

}  // namespace

void CityLife::Initialize(CityRoot& root) {
  root_ = &root;
  listen(root.CitySim->OnAgentGone, [this](const Agent& agent) { forget(agent); });
  gates_.emplace(*root.GameboardModel, root.ShownBoard->buildings, object());
  root.CitySim->HasGate = [life = engine::Ref<CityLife>(this)](TileCoordinates road, TileCoordinates plot,
                                                               bool drives) {
    return !life || life->gates_->FitsBetween(road, plot, drives);
  };
}

// Heroes and the cars of a house always look the same; people from a moving truck look random.
uint64_t CityLife::appearanceSeedOf(const Agent& agent) const {
  if (agent.Kind() == AgentKind::Hero) return static_cast<uint64_t>(static_cast<const Citizen&>(agent).Number());
  if (agent.Kind() == AgentKind::Walker) return static_cast<uint64_t>(base::random().between(0, 1 << 30));
  return static_cast<uint64_t>(root_->GameboardModel->GetRNG(agent.HomeCoord()).Next());
}

void CityLife::onLateUpdate() {
  if (!root_) return;
  const GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  for (const CitySim::AgentPtr& agent : root_->CitySim->Agents()) {
    const auto [it, isNew] = views_.try_emplace(&*agent);
    if (isNew) it->second = pool_.Get(agent->TemplatePath(), object());
    SceneObject* view = it->second.get();
    auto* mover = view ? view->get<Mover>() : nullptr;
    if (!mover) continue;
    if (isNew) {
      mover->ChooseLook(appearanceSeedOf(*agent));
      prepareInteractions(*agent, *view);
    }
    const bool isWatched =
        camera.followTransform.get() == view || root_->GameboardInputSystem->inspectCar.Value() == agent;
    // A hero who is talking to the player stays outside until the conversation ends.
    const bool isInspected = root_->GameboardInputSystem->inspectCitizen.Value() == agent;
    if (isInspected) {
      mover->FacePlayer();
      mover->HideBeyondGate({});
    } else {
      passGate(*agent, *mover);
    }
    mover->Show(isInspected || !(isWatched ? agent->IsInside() : agent->IsHidden()) ||
                (agent->Kind() == AgentKind::MovingTruck && mover->IsJumping()));
    const Trip::Pose pose = agent->Sample();
    mover->Place(pose.position, pose.heading);
    if (camera.followTransform.get() == view) keepInSight(pose.position);
    updateOfferBubble(agent, *view);
    showMoney(*agent, *view);
  }
  gates_->Update();
}

// A house may be folded while an agent is on the way there: then the agent folds, too.
void CityLife::passGate(const Agent& agent, Mover& mover) {
  constexpr float kGapOverRoof = 0.03f, kHighestGate = 0.24f;  // fits under an awning
  constexpr float kInsideWallTiles = 0.02f;                    // what is too high disappears in the wall
  constexpr float kFoldsWithinTiles = 0.3f;
  const Agent::GatePassage* passage = root_->ShownBoard ? agent.CurrentGate() : nullptr;
  const std::optional<float> gateDistance = passage
                                                ? gates_->Open(*passage, dynamic_cast<const Car*>(&agent),
                                                               std::min(mover.Height() + kGapOverRoof, kHighestGate))
                                                : std::nullopt;
  if (agent.IsOutOfSight(agent.SecondsUnderWay())) return mover.Fold(0);  // the gate may open already
  if (!passage) return mover.HideBeyondGate({});
  const Trip::Pose pose = agent.Sample();
  if (!gateDistance)
    return mover.Fold(1 - glm::dot(pose.position - passage->edge, passage->inside) / kFoldsWithinTiles);
  const glm::vec2 gate = passage->edge + passage->inside * (*gateDistance + kInsideWallTiles);
  mover.HideBeyondGate(
      Mover::Gate{.ahead = glm::dot(gate - pose.position, glm::normalize(pose.heading)), .enters = passage->enters});
}

// The camera follows until the player opens another screen.
void CityLife::keepInSight(const glm::vec2& position) {
  GameboardCameraSystem& camera = *root_->GameboardCameraSystem;
  const GameController* top = root_->InnerToDoList->Controller();
  const auto* screen = dynamic_cast<const InspectScreen*>(top);
  if (top && !IsVisitOnTop() && !(screen && screen->IsClosing())) return camera.StopFollowing();
  camera.Follow(camera.ClampFocusPoint ? camera.ClampFocusPoint(position) : position);
}

// Whether the agent stays there for a while.
static bool staysThere(const Agent& agent, Place place) {
  constexpr float kWhileSeconds = 2, kStepSeconds = 0.05f;
  float secondsAhead = 0;
  while (secondsAhead < kWhileSeconds &&
         agent.IsOutOfSight(agent.SecondsUnderWay() + secondsAhead) == (place == Place::Inside))
    secondsAhead += kStepSeconds;
  return secondsAhead >= kWhileSeconds;
}

// Shows a bubble over a hero who has an offer. It ignores short stays inside or outside, or it would blink: it stays
// over the door while the hero looks into a building, and does not appear just before the hero goes home.
void CityLife::updateOfferBubble(const CitySim::AgentPtr& agent, SceneObject& view) {
  constexpr float kHeightOverHead = 0.25f;
  const auto* citizen =
      agent->Kind() == AgentKind::Hero && root_->UIContext ? dynamic_cast<const Citizen*>(&*agent) : nullptr;
  if (!citizen || citizen->OffersErrands() == markedHeroes_.contains(&*agent)) return;
  if (!citizen->OffersErrands()) {
    markedHeroes_.erase(&*agent);
    if (auto* mover = view.get<Mover>()) mover->Touch(agent->TapSound());  // leaves
    return GuitarPick::Kill(view);
  }
  markedHeroes_.insert(&*agent);
  const engine::Ref<SceneObject> carrier(&view);
  GuitarPick& bubble = GuitarPick::Spawn("CitizenGuitarPick");
  bubble.Owner = bubble.Follow = carrier;
  bubble.FollowOffset = {0, kHeightOverHead, 0};
  bubble.isVisible = [carrier, who = std::weak_ptr(agent), wasOutside = false, isShown = false]() mutable {
    const auto hero = who.lock();
    if (!hero || !carrier) return false;
    const bool isOutside = carrier->active() || !hero->IsOutOfSight(hero->SecondsUnderWay());
    if (std::exchange(wasOutside, isOutside) != isOutside &&
        staysThere(*hero, isOutside ? Place::Outside : Place::Inside))
      isShown = isOutside;
    return isShown && !MergeHandleViewModel::Active();
  };
  view.getOrAdd<TapTarget>().Tapped = [this, carrier, who = std::weak_ptr(agent)] {
    if (const auto hero = who.lock(); hero && carrier && carrier->active()) reactToTap(*hero, *carrier);
  };
}

// Shows a coin over each car that is worth a tap; after the tap, a faded coin goes home with the car. A moving truck
// only sparkles until its people are out.
void CityLife::showMoney(const Agent& agent, const SceneObject& view) {
  constexpr float kHeightOverRoof = 0.08f;
  const auto* car = dynamic_cast<const Car*>(&agent);
  const auto* mover = view.get<Mover>();
  if (!car || !mover) return;
  const GameboardModel& board = *root_->GameboardModel;
  const bool isTruck = agent.Kind() == AgentKind::MovingTruck, wasTapped = car->VisualState() == Car::State::TAPPED;
  const bool isWorthATap =
      isTruck ? !mover->IsJumping()
              : (wasTapped || car->VisualState() == Car::State::MONEY) && root_->CitySim->CarBlingEnabled;
  const bool hasBubble = root_->Systems && root_->Systems->CarTapReminder->TaggedCar() == car;
  const bool showsCoin = isWorthATap && !hasBubble && view.active() && !board.IsVisiting() && board.AreCarTapsEnabled();
  engine::Ref<SceneObject>& coin = coins_[&agent];
  if (showsCoin && !coin) coin = engine::spawn(isTruck ? "city/truck_sparks" : "city/car_coin", &object());
  if (!coin) return;
  coin->setActive(showsCoin);
  coin->transform().setLocalPosition(view.transform().localPosition() +
                                     glm::vec3(0, mover->Height() + kHeightOverRoof, 0));
  if (auto* load = coin->get<CarLoad>()) load->Show(wasTapped, mover->Opacity());
}

// Prepares all interactions between the car and the buildings on its way.
void CityLife::prepareInteractions(Agent& agent, SceneObject& view) {
  const auto* car = dynamic_cast<const Car*>(&agent);
  if (!car) return;
  for (const Car::Interaction& interaction : car->Interactions()) {
    if (interaction.time < agent.SecondsUnderWay()) continue;  // happened before the car was shown
    const auto original = engine::load<SceneObject>(interaction.prefab);
    if (!original || !original->get<CarBuildingInteraction>()) continue;
    SceneObject* object =
        root_->ShownBoard
            ? root_->ShownBoard->buildings.GetBuilding(root_->GameboardModel->GetOriginTile(interaction.building))
            : nullptr;
    if (!object) continue;
    SceneObject* roof = RoofAnchor(object);  // a child of the building, so that both are removed together
    SceneObject& instance = engine::copy(*original, roof ? roof : object, engine::Attach::Fresh);
    instance.transform().setEuler({0, 0, 0});
    auto& component = *instance.get<CarBuildingInteraction>();
    component.Initialize(view);
    interactions_.emplace(&agent, &instance);
    agent.Timeline.Insert(interaction.time - agent.SecondsUnderWay() - component.leadTimeSeconds,
                          [component = engine::Ref<CarBuildingInteraction>(&component)] {
                            if (component) component->Trigger();
                          });
  }
}

void CityLife::forget(const Agent& agent) {
  const auto [first, last] = interactions_.equal_range(&agent);
  for (auto it = first; it != last; ++it) engine::destroy(it->second);
  interactions_.erase(first, last);
  if (const auto coin = coins_.extract(&agent)) engine::destroy(coin.mapped());
  const auto viewNode = views_.extract(&agent);
  if (markedHeroes_.erase(&agent) && viewNode && viewNode.mapped()) GuitarPick::Kill(*viewNode.mapped());
  // Its object goes back to the pool and will show another agent.
  if (viewNode && viewNode.mapped() && root_->GameboardCameraSystem->followTransform == viewNode.mapped())
    root_->GameboardCameraSystem->StopFollowing();
  if (viewNode && viewNode.mapped()) pool_.Release(agent.TemplatePath(), *viewNode.mapped());
}

void CityLife::AddTappable(std::vector<Tappable>& found) {
  for (const CitySim::AgentPtr& agent : root_->CitySim->Agents()) {
    const auto* citizen = dynamic_cast<const Citizen*>(&*agent);
    SceneObject* view = citizen && citizen->IsRunning() ? nullptr : ViewOf(*agent);  // a running hero can't be tapped
    if (view && view->active()) found.push_back({*view, [this, agent, view] { reactToTap(*agent, *view); }});
  }
}

void CityLife::Tap(const Agent& agent) {
  const auto& agents = root_->CitySim->Agents();
  const auto tapped = std::ranges::find(agents, &agent, [](const CitySim::AgentPtr& entry) { return entry.get(); });
  SceneObject* view = ViewOf(agent);
  if (tapped != agents.end() && view) reactToTap(*CitySim::AgentPtr(*tapped), *view);
}

// People do not stop for the player in front of a car or right before a door.
static bool mayStop(const CitySim& sim, const Agent& agent) {
  constexpr float kSoonSeconds = 1, kStepSeconds = 0.1f, kClearTiles = 0.3f;
  const glm::vec2 position = agent.Sample().position;
  const auto passesSoon = [&](const CitySim::AgentPtr& other) {
    if (other->Kind() != AgentKind::Car && other->Kind() != AgentKind::MovingTruck) return false;
    for (float secondsAhead = 0; secondsAhead < kSoonSeconds; secondsAhead += kStepSeconds)
      if (glm::distance(other->PoseAt(other->SecondsUnderWay() + secondsAhead).position, position) < kClearTiles)
        return true;
    return false;
  };
  return staysThere(agent, Place::Outside) && std::ranges::none_of(sim.Agents(), passesSoon);
}

void CityLife::reactToTap(Agent& agent, SceneObject& view) {
  if (auto* mover = view.get<Mover>()) {
    const bool walks = agent.Kind() == AgentKind::Hero || agent.Kind() == AgentKind::Walker;
    mover->Touch(agent.TapSound(), walks && mayStop(*root_->CitySim, agent));
  }
  agent.OnTap();
  if (agent.Kind() == AgentKind::Hero) return root_->GameboardInputSystem->InspectCitizen(agent.shared_from_this());
  auto* car = dynamic_cast<Car*>(&agent);
  if (!car) return;
  if (car->VisualState() == Car::State::MONEY) root_->Systems->CarTapReminder->ConsumeCarTapReminder();
  const CarTapResult result = TapCar(*root_->CitySim, *car);
  if (result.outcome == CarTapOutcome::Inspect)
    return root_->GameboardInputSystem->InspectCar(agent.shared_from_this());
  if (result.outcome == CarTapOutcome::PeopleOut) {
    agent.Timeline.Insert(Mover::kAnswerSeconds, nullptr);  // keeps it until its jump has been shown
    view.start(FlashReact(&view, kFlashSeconds));
  }
  // Starts at the car's current position, as the car drives on and may disappear before the icons do.
  DooberWorker::Winnings winnings;
  for (const auto& [item, amount] : result.collected) {
    winnings.set(item->id, winnings.valueOr(item->id, 0) + amount);
    const auto tell = [car = engine::Ref<SceneObject>(&view), text = root_->Purse->TextForEarnings(item->id, amount)] {
      if (car) ShowEarnings(*car, text);
    };
    BlipQueue::Of(view).AddBlip(*item, amount, tell);  // one after the other
  }
  if (winnings.empty()) return;
  std::make_shared<DooberWorker>(*root_->Systems, std::move(winnings))->FlyWithoutCounting([&](const std::string&) {
    return &view;
  });
}

}  // namespace game
