// How a rehearsal's player touches the game: finds things, and taps or drags them.
#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "app/rehearsal/moments.h"
#include "app/rehearsal/script_player.h"
#include "base/data/random.h"
#include "base/error/error.h"
#include "engine/draw/camera.h"
#include "engine/ui/canvas.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/input/lets_clicks_pass.h"
#include "game/input/locks.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/model_root.h"
#include "game/ui/widgets/taps.h"
#include "game/view/board_touch.h"

namespace app {

using engine::InputEvent;
using engine::SceneObject;

constexpr const char* kScreenEdge = "the edge of the screen";

static glm::vec2 middleOf(const engine::Rect& rect) {
  const engine::Box box = rect.box();
  const glm::vec3 middle = rect.transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
  const engine::Camera* camera = engine::cameraOf(rect.object());
  return camera ? glm::vec2(camera->worldToScreen(middle)) : glm::vec2(-1);  // no camera between two scenes
}

static glm::vec3 middleOf(game::TileCoordinates tile) {
  return {static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f};
}

// Where to touch what is on the tile, relative to the middle of its ground: the roof, or the part visible behind taller
// houses. With a building tool it is the ground itself.
static glm::vec3 gripOf(game::TileCoordinates tile, const engine::Camera& camera) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (!root || !root->ShownBoard) return {};
  const game::BuildModeModel& plan = *root->BuildModeModel;
  if (plan.IsBuildPanel.Value() && plan.BuildMode.Value() != game::BuildModeType::ERASE) return {};
  const game::TileCoordinates origin = root->GameboardModel->GetOriginTile(tile);
  const SceneObject* building = root->ShownBoard->city.GetBuilding(origin);
  const SceneObject* roof = building ? building->find("CoinAnchor") : nullptr;
  const bool isSign = root->LandSubdivisionSystem->IsActiveSign(tile.index);
  if (!roof && !isSign) return {};
  constexpr float kSignHeight = 0.7f, kHeights[] = {0.75f, 1, 0.5f, 0.25f}, kOffsets[] = {0, -0.3f, 0.3f};
  const float high = roof ? roof->transform().position().y : kSignHeight;
  const game::BoardModels models = game::BoardModelsOf(*root);
  for (const float height : kHeights) {
    for (const float x : kOffsets) {
      for (const float z : kOffsets) {
        const glm::vec3 grip(x, height * high, z);
        const glm::vec2 point = camera.worldToScreen(middleOf(tile) + grip);
        const auto touchedTile = game::TouchedBuildingOrSign(camera.ray(point), *root->ShownBoard, models);
        if (touchedTile && (*touchedTile == origin || *touchedTile == tile)) return grip;
      }
    }
  }
  return {0, kHeights[0] * high, 0};
}

std::optional<ScriptPlayer::Place> ScriptPlayer::findNow(const Step::Word& word) {
  const glm::vec2 screen(engine::screenSize());
  if (word.quoted) {
    for (engine::Label* label : run_.app().world().all<engine::Label>()) {
      if (label->text() != word.text) continue;
      return Place{middleOf(*label->object().get<engine::Rect>()), &label->object()};
    }
    return std::nullopt;
  }
  int x = 0, y = 0;
  if (std::sscanf(word.text.c_str(), "@%d,%d", &x, &y) == 2) {
    const engine::Camera* camera = engine::Camera::main();
    if (!camera) return std::nullopt;
    const glm::vec3 middle = middleOf(game::TileCoordinates(x, y));
    if (isDragging_) return Place{camera->worldToScreen(middle + grip_)};
    const glm::vec2 point = camera->worldToScreen(middle + gripOf({x, y}, *camera));
    const engine::Ray ray = camera->ray(point);
    if (ray.direction.y < 0) grip_ = ray.from - ray.direction * (ray.from.y / ray.direction.y) - middle;
    return Place{point};
  }
  if (std::sscanf(word.text.c_str(), "%d%%,%d%%", &x, &y) == 2)
    return Place{screen * glm::vec2(static_cast<float>(x), static_cast<float>(100 - y)) / 100.0f};
  SceneObject* object = run_.app().world().find(word.text);
  if (!object) return std::nullopt;
  // A book has a button on each page, but only the one on the open page is visible.
  const auto isOnScreen = [&](const SceneObject& target) {
    const auto* rect = target.get<engine::Rect>();
    const glm::vec2 position = rect ? middleOf(*rect) : screen / 2.0f;
    return position.x >= 0 && position.y >= 0 && position.x < screen.x && position.y < screen.y;
  };
  if (!isOnScreen(*object)) {
    for (engine::Button* button : run_.app().world().all<engine::Button>()) {
      if (button->object().name() == word.text && isOnScreen(button->object())) object = &button->object();
    }
  }
  if (const auto* rect = object->get<engine::Rect>()) return Place{middleOf(*rect), object};
  const engine::Camera* camera = engine::Camera::main();
  return camera ? std::optional(Place{camera->worldToScreen(object->transform().position()), object}) : std::nullopt;
}

ScriptPlayer::Place ScriptPlayer::find(const Step::Word& word, double patience) {
  std::optional<Place> before;
  for (double waited = 0; waited <= patience; waited += 1.0 / 60) {
    if (!state_.scriptAnswersSpeakers) answerSpeakers();
    const auto now = findNow(word);
    const bool isStill = now && before && glm::distance(now->point, before->point) < 0.5f;
    if (isStill && !game::InputDisablerSystem::IsDisabled()) return *now;  // touches may be disabled at first
    before = now;
    runFrame();
  }
  if (before) throw base::NotFound(word.text + " never stops moving");
  throw base::NotFound("there is no " + word.text);
}

// What a finger would touch instead.
std::optional<std::string> ScriptPlayer::whatCovers(const Place& place) const {
  const glm::vec2 screen(engine::screenSize());
  if (place.point.x < 0 || place.point.y < 0 || place.point.x >= screen.x || place.point.y >= screen.y)
    return kScreenEdge;
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(place.point, hits);
  if (hits.empty()) return std::nullopt;
  SceneObject* top = hits.front().object.get();
  const bool interface = hits.front().distance == 0;
  if (!place.object) return interface && top->get<engine::Rect>() ? std::optional(top->name()) : std::nullopt;
  if (top->isBelow(*place.object) || place.object->isBelow(*top)) return std::nullopt;
  return top->name();
}

// The widget that a tap at the point of the screen presses; null: none.
static const SceneObject* pressedAt(const glm::vec2& point) {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  for (const engine::Hit& hit : hits) {
    if (!game::InputSystem::Instance().CheckEnabledUI(hit.object.get())) continue;
    if (hit.object->get<engine::IClickHandler>()) return hit.object.get();
    if (hit.object->get<engine::IDragMoveHandler>() && !hit.object->get<game::LetsClicksPass>()) return nullptr;
  }
  return nullptr;
}

// Fails if a finger on a phone would miss something on the screen, or if a text is hard to read: labels may shrink to
// fit. What is partly hidden does not count for fingers, as in lists. Bubbles over the city never count: they move.
void ScriptPlayer::checkTouchSizes() {
  const glm::vec2 screen(engine::screenSize());
  const float unit = screen.x / 800, finger = 104 * unit;  // 107 units are 9 mm; the steps are coarse
  std::string smallTargets;
  for (engine::Graphic* graphic : run_.app().world().all<engine::Graphic>()) {
    SceneObject& object = graphic->object();
    const auto* button = object.get<engine::Button>();
    if (!graphic->touchTarget || !object.get<engine::IClickHandler>() || object.above<game::GuitarPick>()) continue;
    if ((button && button->tapped.empty()) || object.get<game::TapForwarder>()) continue;
    const engine::Rect& rect = *object.get<engine::Rect>();
    const glm::vec2 middle = middleOf(rect), half = rect.size() * 0.45f * unit;
    const auto answers = [&](const glm::vec2& away) { return pressedAt(middle + away) == &object; };
    if (whatCovers({middle, &object}) || !answers({0, half.y}) || !answers({0, -half.y})) continue;
    const auto reach = [&](const glm::vec2& direction) {
      float far = 0;
      while (far < finger && answers(direction * (far + unit))) far += unit;
      return far;
    };
    const glm::vec2 size(reach({1, 0}) + reach({-1, 0}), reach({0, 1}) + reach({0, -1}));
    if (std::min(size.x, size.y) < finger)
      smallTargets += " " + object.name() + " " + std::to_string(std::lround(std::min(size.x, size.y) / unit));
  }
  if (!smallTargets.empty()) throw base::BadOperation("a finger needs 107 units, but these have less:" + smallTargets);
  std::string smallTexts;
  for (engine::Label* label : run_.app().world().all<engine::Label>()) {
    const auto isTiny = [](const engine::PlacedText::Letter& letter) { return letter.size < 23.9f; };
    if (!label->object().above<game::GuitarPick>() && std::ranges::any_of(label->placed().letters, isTiny))
      smallTexts += " \"" + label->text() + "\"";
  }
  if (!smallTexts.empty()) throw base::BadOperation("letters need 24 units, but these have less:" + smallTexts);
}

// Waits for people with a speech bubble to walk past.
void ScriptPlayer::waitForPassersby(const Place& place) {
  constexpr double kMaxWaitSeconds = 30, kCheckSeconds = 0.1;
  for (double waited = 0; waited < kMaxWaitSeconds && whatCovers(place) == "CitizenGuitarPick"; waited += kCheckSeconds)
    passTime(kCheckSeconds);
}

void ScriptPlayer::postTouch(InputEvent::Kind kind, glm::vec2 position, int finger) {
  engine::input().post({.kind = kind, .number = finger, .position = position});
}

void ScriptPlayer::tap(const Place& place) {
  if (const auto other = whatCovers(place)) throw base::BadOperation("it is covered by " + *other);
  const std::string targetName = place.object ? place.object->name() : "the city";
  const size_t sounds = soundLog_.count();
  postTouch(InputEvent::Kind::TouchDown, place.point);
  runFrame();
  runFrame();
  postTouch(InputEvent::Kind::TouchUp, place.point);
  runFrame();
  runFrame();
  soundLog_.touched(targetName, sounds);
}

void ScriptPlayer::drag(glm::vec2 from, glm::vec2 to, double holdSeconds, double restSeconds) {
  constexpr int kSteps = 24;
  postTouch(InputEvent::Kind::TouchDown, from);
  runFrame();
  if (holdSeconds > 0) passTime(holdSeconds);
  for (int i = 1; i <= kSteps; ++i) {
    postTouch(InputEvent::Kind::TouchMove, glm::mix(from, to, static_cast<float>(i) / kSteps));
    runFrame();
  }
  runFrame();
  passTime(restSeconds);
  postTouch(InputEvent::Kind::TouchUp, to);
  runFrame();
  runFrame();
}

// Touches the next visible car, or another moving object of that name.
void ScriptPlayer::catchMoving(const std::string& name) {
  constexpr int64_t kMaxTicks = 10 * base::TimeSpan::kMinute;
  const auto next = [&]() -> std::optional<Place> {
    if (!name.empty()) {
      const auto clone = findNow({name + "(Clone)", false});
      return clone ? clone : findNow({name, false});
    }
    for (const auto& agent : game::ModelRoot::Instance().CitySim->Agents()) {
      if (agent->Kind() != game::AgentKind::Car || agent->IsHidden() || agent->CurrentGate()) continue;
      const glm::vec2 position = agent->Sample().position;
      const Place place{engine::Camera::main()->worldToScreen({position.x, 0, position.y})};
      if (!whatCovers(place)) return place;
    }
    return std::nullopt;
  };
  std::string errorEnding = " comes by";
  // Counts the game's time, as moving the view takes some, too.
  for (const int64_t began = state_.clock; state_.clock < began + kMaxTicks; runFrame()) {
    if (!state_.scriptAnswersSpeakers) answerSpeakers();
    const auto place = next();
    if (!place) continue;
    const auto cover = whatCovers(*place);
    if (!cover) return tap(*place);
    errorEnding = " comes out from under " + *cover;
    if (*cover == kScreenEdge) moveTowards(place->point);
  }
  throw base::NotFound("no " + (name.empty() ? "car" : name) + errorEnding);
}

// Two fingers around the middle of the screen.
void ScriptPlayer::pinch(float factor) {
  constexpr int kSteps = 20;
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f;
  const float widest = std::min(middle.x, middle.y) * 0.8f;
  const float from = factor > 1 ? widest / factor : widest, to = factor > 1 ? widest : widest * factor;
  const auto fingerPosition = [&](float half, int finger) { return middle + glm::vec2(finger == 0 ? -half : half, 0); };
  for (int finger : {0, 1}) postTouch(InputEvent::Kind::TouchDown, fingerPosition(from, finger), finger);
  runFrame();
  for (int i = 1; i <= kSteps; ++i) {
    const float half = glm::mix(from, to, static_cast<float>(i) / kSteps);
    for (int finger : {0, 1}) postTouch(InputEvent::Kind::TouchMove, fingerPosition(half, finger), finger);
    runFrame();
  }
  for (int finger : {0, 1}) postTouch(InputEvent::Kind::TouchUp, fingerPosition(to, finger), finger);
  passTime(0.5);
}

// Random touches, as by a small child.
void ScriptPlayer::romp(double seconds, uint64_t seed) {
  base::Random random(seed + static_cast<uint64_t>(state_.clock));
  const glm::vec2 screen(engine::screenSize());
  const auto anywhere = [&] {
    return glm::vec2(random.between(0.0f, screen.x - 1), random.between(0.0f, screen.y - 1));
  };
  // Prefers things that can be touched to the ground.
  const auto someButton = [&] {
    const auto buttons = run_.app().world().all<engine::Button>();
    if (buttons.empty() || random.between(0, 3) == 0) return anywhere();
    const SceneObject& chosen =
        buttons[static_cast<size_t>(random.between(0, static_cast<int32_t>(buttons.size())))]->object();
    const auto* rect = chosen.get<engine::Rect>();
    return rect ? middleOf(*rect) : anywhere();
  };
  if (state_.rompEnds == 0) state_.rompEnds = clock_->steady().ticks + base::TimeSpan::exactSeconds(seconds).ticks;
  while (clock_->steady().ticks < state_.rompEnds) {
    switch (random.between(0, 10)) {
      case 0:
        drag(anywhere(), anywhere(), random.between(0, 2) == 0 ? 0.6 : 0);
        break;
      case 1:
        pinch(random.between(0.3f, 3.0f));
        break;
      case 2:
        press(engine::Key::Back);
        break;
      case 3:
        passTime(random.between(0.0f, 4.0f));
        break;
      case 4:  // two independent fingers
        for (const int finger : {0, 1}) postTouch(InputEvent::Kind::TouchDown, someButton(), finger);
        passTime(random.between(0.0f, 0.5f));
        for (const int finger : {1, 0}) postTouch(InputEvent::Kind::TouchUp, anywhere(), finger);
        runFrame();
        break;
      default: {
        const glm::vec2 position = someButton();
        postTouch(InputEvent::Kind::TouchDown, position);
        passTime(random.between(0.0f, 0.1f));
        postTouch(InputEvent::Kind::TouchUp, position);
        runFrame();
      }
    }
  }
  state_.rompEnds = 0;
}

void ScriptPlayer::press(engine::Key key) {
  engine::input().post({.kind = InputEvent::Kind::KeyDown, .key = key});
  runFrame();
  engine::input().post({.kind = InputEvent::Kind::KeyUp, .key = key});
  runFrame();
}

// Whether a drag from here would draw a road: with the road tool it does if it begins on a road, else it moves the
// city.
static bool wouldDrawRoad(const glm::vec2& point) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const engine::Camera* camera = engine::Camera::main();
  if (!root || !camera || root->BuildModeModel->BuildMode.Value() != game::BuildModeType::ROAD) return false;
  const engine::Ray ray = camera->ray(point);
  if (ray.direction.y >= 0) return false;
  const glm::vec3 ground = ray.from - ray.direction * (ray.from.y / ray.direction.y);
  const game::TileCoordinates tile(static_cast<int32_t>(std::floor(ground.x)),
                                   static_cast<int32_t>(std::floor(ground.z)));
  const game::TilePtr plannedTile = root->BuildModeModel->Get(tile);
  return plannedTile && plannedTile->ZoneType(*root->ProtoDB) == game::ZoneType::ROAD;
}

// Moves the camera by finger towards a place that may lie off the screen.
void ScriptPlayer::moveTowards(glm::vec2 point) {
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * glm::vec2(0.5f, 0.55f), away = middle - point;
  const float longestDrag = middle.x * 0.8f;
  const glm::vec2 movement = glm::length(away) > longestDrag ? away * (longestDrag / glm::length(away)) : away;
  glm::vec2 from = middle - movement / 2.0f;
  for (const float offset : {0.1f, -0.1f, 0.2f, -0.2f, 0.3f, -0.3f}) {
    if (!wouldDrawRoad(from)) break;
    from = middle - movement / 2.0f +
           glm::vec2(-movement.y, movement.x) / std::max(glm::length(movement), 1.0f) * (offset * middle.x * 2);
  }
  drag(from, from + movement, 0, 0.5);  // at rest, the city does not glide on
  passTime(0.4);
}

// Whether a marker covers the point, such as the coins over a roof.
static bool isMarker(const glm::vec2& point) {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  return !hits.empty() && hits.front().object && hits.front().object->above<game::GuitarPick>();
}

// Moves the camera until the tile is uncovered and at least `edge` from the border, as a share of the screen. Coins
// that cover it are collected first, unless the finger will hold: a hold reaches what is behind them.
void ScriptPlayer::bringIntoView(const std::string& tile, float edge, bool holds) {
  const bool hadScreen = isScreenOpen();
  for (int tries = 0; tries < 12; ++tries) {
    const Place place = find({tile, false}, kPatienceSeconds);
    const glm::vec2 margin =
        glm::min(place.point, glm::vec2(engine::screenSize()) - place.point) / glm::vec2(engine::screenSize());
    if (!whatCovers(place) && std::min(margin.x, margin.y) >= edge) return;
    if (whatCovers(place) && std::min(margin.x, margin.y) >= edge && isMarker(place.point)) {
      if (holds) return;
      waitForPassersby(place);
      if (!whatCovers(place)) return;
      postTouch(InputEvent::Kind::TouchDown, place.point);
      passTime(0.1);
      postTouch(InputEvent::Kind::TouchUp, place.point);
      passTime(1);
      if (!hadScreen && isScreenOpen()) {  // it was no coin, but for instance the question of the fair
        runStep(readStep("back"));
        throw base::BadOperation(tile + " is covered by something that opens a screen");
      }
      continue;
    }
    moveTowards(place.point);
  }
  throw base::BadOperation(tile + " cannot be brought into view: " +
                           whatCovers(find({tile, false}, kPatienceSeconds)).value_or(kScreenEdge) + " covers it");
}

bool ScriptPlayer::runTouchStep(const Step& step) {
  const std::string& verb = step.verb;
  constexpr std::string_view kTouchVerbs[] = {"tap",  "drag",  "carry", "hold",  "down",
                                              "look", "place", "pinch", "wheel", "enter"};
  if (!state_.scriptAnswersSpeakers && std::ranges::find(kTouchVerbs, verb) != std::end(kTouchVerbs)) answerSpeakers();
  const auto findPlace = [&](size_t index) {
    step.text(index);
    isDragging_ = index == 1;
    const base::Hold stopped([this] { isDragging_ = false; });
    const bool holds = verb == "carry" || verb == "hold";
    const float edge = verb == "carry" ? 0.15f : 0;  // closer to the edge, carrying would scroll the board
    if (step.words[index].text.front() == '@' && !step.words[index].quoted && index == 0)
      bringIntoView(step.words[index].text, edge, holds);
    const Place found = find(step.words[index], kPatienceSeconds);
    if (index == 0 && !holds) waitForPassersby(found);
    return found;
  };
  if (verb == "tap") {
    tap(findPlace(0));
  } else if (verb == "enter") {
    const auto& person = game::ModelRoot::Instance().GameboardInputSystem->inspectCitizen;
    for (int tries = 0; tries < 6 && (person.Value() || !isScreenOpen()); ++tries) {
      person.Value() ? press(engine::Key::Back) : tap(findPlace(0));  // the tap may hit a passer-by
      passTime(1);
    }
    if (person.Value() || !isScreenOpen()) throw base::BadOperation(step.text(0) + " opens no screen");
  } else if (verb == "catch") {
    catchMoving(step.words.empty() ? "" : step.text(0));
  } else if (verb == "drag" || verb == "carry") {
    const Place from = findPlace(0), to = findPlace(1);
    drag(from.point, to.point, verb == "carry" ? 0.6 : 0);
  } else if (verb == "hold") {
    const Place target = findPlace(0);
    drag(target.point, target.point, step.words.size() > 1 ? readSeconds(step.text(1)) : 0.6);
  } else if (verb == "down") {
    postTouch(InputEvent::Kind::TouchDown, fingerPosition_ = findPlace(0).point);
    runFrame();
  } else if (verb == "another") {
    const glm::vec2 position = find(step.words.at(0), kPatienceSeconds).point;
    postTouch(InputEvent::Kind::TouchDown, position, 1);
    passTime(0.2);
    postTouch(InputEvent::Kind::TouchUp, position, 1);
    runFrame();
  } else if (verb == "to") {
    const glm::vec2 from = fingerPosition_;
    isDragging_ = true;
    const base::Hold stopped([this] { isDragging_ = false; });
    fingerPosition_ = find(step.words.at(0), kPatienceSeconds).point;
    for (int i = 1; i <= 20; ++i) {
      postTouch(InputEvent::Kind::TouchMove, glm::mix(from, fingerPosition_, static_cast<float>(i) / 20));
      runFrame();
    }
  } else if (verb == "up") {
    postTouch(InputEvent::Kind::TouchUp, fingerPosition_);
    runFrame();
    runFrame();
  } else if (verb == "look") {
    bringIntoView(step.text(0));
  } else if (verb == "pinch") {
    pinch(std::stof(step.text(0)));
  } else if (verb == "wheel") {
    const int steps = std::stoi(step.text(0));
    const glm::vec2 position = step.words.size() > 1 ? findPlace(1).point : glm::vec2(engine::screenSize()) / 2.0f;
    postTouch(InputEvent::Kind::MouseMove, position);
    for (int i = 0; i < std::abs(steps); ++i) {
      engine::input().post({.kind = InputEvent::Kind::Wheel, .wheel = steps > 0 ? 1.0f : -1.0f});
      passTime(0.05);
    }
  } else if (verb == "back") {
    press(engine::Key::Back);
  } else {
    return false;
  }
  return true;
}

}  // namespace app
