/*
 * Turns the names in a script into points on the screen and posts touch, key and wheel events
 * there, running the game's frames in between so that it can react. A touch on a named target
 * first goes through the search, which answers open dialogue and waits for the target to stand
 * still; for a tile, the camera is moved beforehand. Taps also refuse a covered point, while drags
 * and the second finger do not check for one. Events take effect as frames run, so posting and
 * passing time alternate throughout. What cannot be done is thrown as an error for the script's
 * step.
 */
#include "app/rehearsal/fingers.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "app/rehearsal/rare_screens.h"
#include "app/rehearsal/rehearsed_game.h"
#include "base/data/random.h"
#include "base/error/error.h"
#include "engine/draw/camera.h"
#include "engine/scene/world.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"

namespace app {

using engine::InputEvent;

static void postTouch(InputEvent::Kind kind, glm::vec2 position, int finger = 0) {
  engine::input().post({.kind = kind, .number = finger, .position = position});
}

static glm::vec2 middleOfScreen() { return glm::vec2(engine::screenSize()) / 2.0f; }

// ---- finding --------------------------------------------------------------------------------------------------------

Place Fingers::find(const Target& target, double patience, std::optional<glm::vec3> grip) {
  // Holds the place seen one frame earlier. A target that vanishes resets it, so success needs two
  // sightings in consecutive frames, less than half a pixel apart.
  std::optional<Place> before;
  for (double waitedSeconds = 0; waitedSeconds <= patience; waitedSeconds += game_.runFrame()) {
    // Comes before the look, because answering a dialogue runs frames and may change what is on
    // the screen.
    skipDialogue();
    const auto now = findPlace(target, grip);
    const bool isStill = now && before && glm::distance(now->point, before->point) < 0.5f;
    // A target at rest is not enough: while the game takes no touches, the search goes on until
    // patience runs out.
    if (isStill && game::InputSystem::Instance().TakesTouches()) return *now;
    before = now;
  }
  if (before) throw base::NotFound(target.text + " never stops moving");
  throw base::NotFound("there is no " + target.text);
}

// Finds what a finger is going to touch. The camera first moves to a tile.
Place Fingers::reach(const Target& target, Touch touch) {
  // Only an unquoted word beginning with "@" is a tile; a quoted one is looked up as it stands.
  // The search below must come after the camera has moved, since that changes the tile's point.
  if (target.text.starts_with('@') && !target.isQuoted) bringIntoView(target.text, touch);
  const Place place = find(target);
  waitForPassersby(place);
  return place;
}

// Waits for people with a speech bubble to walk past.
void Fingers::waitForPassersby(const Place& place) {
  constexpr double kMaxWaitSeconds = 30, kCheckSeconds = 0.1;
  // Any other cover ends the wait at once, and so does the time limit, both without an error. The
  // caller has to check again whether the place is free.
  for (double waitedSeconds = 0; waitedSeconds < kMaxWaitSeconds && whatCovers(place) == "CitizenGuitarPick";
       waitedSeconds += kCheckSeconds)
    game_.passTime(kCheckSeconds);
}

// Whether a marker covers the point, such as the coins over a roof.
static bool isMarker(const glm::vec2& point) {
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().findHits(point, hits);
  // Only the first hit counts, so a marker that lies beneath something else does not.
  return !hits.empty() && hits.front().object && hits.front().object->above<game::GuitarPick>();
}

// Moves the camera until the tile is uncovered. Coins that cover it are collected first, unless the finger will hold: a
// hold reaches what is behind them.
void Fingers::bringIntoView(const std::string& tile, Touch touch) {
  const float edge = touch == Touch::Carry ? 0.15f : 0;  // share of the screen; closer, carrying would scroll the board
  // Remembered before any touch, so that a screen which was already open is not blamed on the tap
  // below.
  const bool hadScreen = isScreenOpen();
  for (int tries = 0; tries < 12; ++tries) {
    const Place place = find({tile});
    // The margin is the share of the screen between the point and its nearest edge on each axis.
    // At x = 108 on a screen 1080 wide it is 0.1, too little for carrying, which asks for 0.15.
    // Off the screen it is negative and fails even the limit of 0.
    const glm::vec2 screen(engine::screenSize()), margin = glm::min(place.point, screen - place.point) / screen;
    const bool isFarFromEdge = std::min(margin.x, margin.y) >= edge;
    if (!isFarFromEdge || (whatCovers(place) && !isMarker(place.point))) {
      moveTowards(place.point);
      continue;
    }
    // Past this line only a marker can still cover the tile. Holding and carrying accept it; a tap
    // has to clear it first.
    if (!whatCovers(place) || touch != Touch::Tap) return;
    waitForPassersby(place);
    if (!whatCovers(place)) return;
    touchBriefly(place.point, 0.1);
    // Gives the coins time to go, or a screen time to open. The next try then looks at the tile
    // afresh.
    game_.passTime(1);
    if (!hadScreen && isScreenOpen()) {  // it was no coin, but for instance the question of the fair
      press(engine::Key::Back);
      throw base::BadOperation(tile + " is covered by something that opens a screen");
    }
  }
  // With no cover left to name, the tile was still too close to the edge, so the edge is named
  // instead.
  throw base::BadOperation(tile + " cannot be brought into view: " + whatCovers(find({tile})).value_or(kScreenEdge) +
                           " covers it");
}

// Whether a drag from here would draw a road: with the road tool it does if it begins on a road, else it moves the
// city.
static bool wouldDrawRoad(const glm::vec2& point) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const engine::Camera* camera = engine::Camera::main();
  if (!root || !camera || root->BuildModeModel->BuildMode.Value() != game::BuildModeType::ROAD) return false;
  const engine::Ray ray = camera->ray(point);
  // A ray that is level or points upwards does not meet the ground ahead of the camera, and a
  // level one would divide by zero below.
  if (ray.direction.y >= 0) return false;
  // Follows the ray to height 0. From height 10 with a downward direction of -0.5 the quotient is
  // -20, so the point lies 20 directions ahead.
  const glm::vec3 ground = ray.from - ray.direction * (ray.from.y / ray.direction.y);
  // Rounds down before the cast, which alone would cut towards zero: -0.3 belongs to tile -1, not
  // to tile 0.
  const game::TileCoordinates tile(static_cast<int32_t>(std::floor(ground.x)),
                                   static_cast<int32_t>(std::floor(ground.z)));
  const game::TilePtr plannedTile = root->BuildModeModel->Get(tile);
  return plannedTile && plannedTile->ZoneType(*root->ProtoDB) == game::ZoneType::ROAD;
}

// Moves the camera by finger towards a place that may lie off the screen.
void Fingers::moveTowards(glm::vec2 point) {
  // The city follows the finger, so the drag runs from the point towards the middle, not the other
  // way round.
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * glm::vec2(0.5f, 0.55f), away = middle - point;
  const float longestDrag = middle.x * 0.8f;
  // Shortens a long way but keeps its direction. On a screen 1080 wide the limit is 432 pixels, so
  // a place 1000 pixels away needs several calls, which the callers' loops provide.
  const glm::vec2 movement = glm::length(away) > longestDrag ? away * (longestDrag / glm::length(away)) : away;
  // Half of the movement lies on each side of the middle, which keeps both ends of the drag on the
  // screen.
  glm::vec2 from = middle - movement / 2.0f;
  for (const float offset : {0.1f, -0.1f, 0.2f, -0.2f, 0.3f, -0.3f}) {
    if (!wouldDrawRoad(from)) break;
    // Shifts the start sideways, at right angles to the movement, so the city still moves the same
    // way. An offset of 0.1 is a tenth of the screen's width, to alternating sides. The lower
    // bound of 1 avoids dividing by zero when there is no movement.
    from = middle - movement / 2.0f +
           glm::vec2(-movement.y, movement.x) / std::max(glm::length(movement), 1.0f) * (offset * middle.x * 2);
  }
  drag(from, from + movement, 0, 0.5);  // at rest, the city does not glide on
  game_.passTime(0.4);
}

// ---- touching -------------------------------------------------------------------------------------------------------

void Fingers::tap(const Place& place) {
  if (const auto coverName = whatCovers(place)) throw base::BadOperation("it is covered by " + *coverName);
  const std::string targetName = place.object ? place.object->name() : "the city";
  // Counted before the touch, so that sounds which begin with it can be told from earlier ones.
  const size_t soundsBefore = game_.sounds().count();
  touchBriefly(place.point, 2 * kTickSeconds);
  game_.runFrame();
  game_.runFrame();
  game_.sounds().touched(targetName, soundsBefore);
}

// Touches whatever is there. The finger is lifted in the next frame.
void Fingers::touchBriefly(glm::vec2 point, double seconds, int finger) {
  postTouch(InputEvent::Kind::TouchDown, point, finger);
  game_.passTime(seconds);
  // This only posts the event; each caller runs a frame or passes time afterwards so that the game
  // sees the finger leave.
  postTouch(InputEvent::Kind::TouchUp, point, finger);
}

void Fingers::enter(const Target& building) {
  const auto& person = game::ModelRoot::Instance().GameboardInputSystem->inspectCitizen;
  // An inspected citizen also counts as an open screen here, so the loop goes on until a screen is
  // open and no citizen is inspected. Closing a citizen uses up one of the six tries.
  for (int tries = 0; tries < 6 && (person.Value() || !isScreenOpen()); ++tries) {
    if (person.Value())
      press(engine::Key::Back);  // the last tap has hit a passer-by
    else
      tap(building);
    game_.passTime(1);
  }
  if (person.Value() || !isScreenOpen()) throw base::BadOperation(building.text + " opens no screen");
}

void Fingers::tapWithSecondFinger(const Target& target) {
  // Uses the plain search, as moving the camera would need the first finger, which may be holding
  // something.
  touchBriefly(find(target).point, 0.2, 1);
  game_.runFrame();
}

static std::optional<Place> nextVisibleCar() {
  for (const auto& agent : game::ModelRoot::Instance().CitySim->Agents()) {
    if (agent->Kind() != game::AgentKind::Car || agent->IsHidden() || agent->CurrentGate()) continue;
    // The sampled position is flat: its y becomes the depth in the world, at ground height 0.
    const glm::vec2 position = agent->Sample().position;
    const Place place{engine::Camera::main()->worldToScreen({position.x, 0, position.y})};
    if (!whatCovers(place)) return place;
  }
  return std::nullopt;
}

// Taps at the first uncovered sight, without the usual search, which would wait for the object to
// stand still.
void Fingers::catchMoving(const std::string& name) {
  const auto findNext = [&] {
    if (name.empty()) return nextVisibleCar();
    const auto clone = findPlace({name + "(Clone)"});
    return clone ? clone : findPlace({name});
  };
  std::string errorEnding = " comes by";
  // Counts the game's time, as moving the view takes some, too.
  const base::TimeSpan end = base::steadyNow() + base::TimeSpan::exactSeconds(10 * 60);
  for (; base::steadyNow() < end; game_.runFrame()) {
    skipDialogue();
    const auto place = findNext();
    if (!place) continue;
    const auto cover = whatCovers(*place);
    if (!cover) return tap(*place);
    // Kept for the error at the end, which then tells what was last in the way. Only the screen's
    // edge can be helped by moving the view; under other covers it waits.
    errorEnding = " comes out from under " + *cover;
    if (*cover == kScreenEdge) moveTowards(place->point);
  }
  throw base::NotFound("no " + (name.empty() ? "car" : name) + errorEnding);
}

void Fingers::slide(glm::vec2 from, glm::vec2 to, int steps) {
  // Starts at 1 because the finger is already at the beginning; the last step lands exactly on the
  // end.
  for (int i = 1; i <= steps; ++i) {
    postTouch(InputEvent::Kind::TouchMove, glm::mix(from, to, static_cast<float>(i) / static_cast<float>(steps)));
    game_.passTime();
  }
}

void Fingers::drag(glm::vec2 from, glm::vec2 to, double holdSeconds, double restSeconds) {
  postTouch(InputEvent::Kind::TouchDown, from);
  game_.passTime();
  game_.passTime(holdSeconds);
  slide(from, to, 24);
  game_.passTime();
  game_.passTime(restSeconds);
  postTouch(InputEvent::Kind::TouchUp, to);
  game_.runFrame();
  game_.runFrame();
}

void Fingers::hold(const Target& target, double seconds) {
  const Place place = reach(target, Touch::Hold);
  // A drag that ends where it began: the finger stays down for the given time and also for the
  // moves, which go nowhere.
  drag(place.point, place.point, seconds);
}

void Fingers::drag(const Target& from, const Target& to) {
  const Place start = reach(from, Touch::Tap);
  // The destination is found before the finger goes down and must already be in view: moving the
  // camera for it would make the starting point wrong.
  drag(start.point, find(to, kPatienceSeconds, start.grip).point, 0);
}

void Fingers::carry(const Target& from, const Target& to) {
  constexpr double kLookSeconds = 0.1;  // people look where the building is before they let it go
  const Place start = reach(from, Touch::Carry);
  drag(start.point, find(to, kPatienceSeconds, start.grip).point, kHoldSeconds, kLookSeconds);
}

void Fingers::putDown(const Target& target) {
  held_ = reach(target, Touch::Tap);
  postTouch(InputEvent::Kind::TouchDown, held_.point);
  game_.runFrame();
}

void Fingers::moveTo(const Target& target) {
  // The new point is searched with the grip taken at the start. If that fails, the held point
  // stays unchanged, so the finger can still be lifted where it is.
  const glm::vec2 from = std::exchange(held_.point, find(target, kPatienceSeconds, held_.grip).point);
  slide(from, held_.point, 20);
}

void Fingers::lift() {
  postTouch(InputEvent::Kind::TouchUp, held_.point);
  game_.runFrame();
  game_.runFrame();
}

void Fingers::pinch(float factor) {
  constexpr int kSteps = 20;
  const glm::vec2 middle = middleOfScreen();
  const float widest = std::min(middle.x, middle.y) * 0.8f;
  // Half distances between the fingers; the wider end is the same either way. With a half width of
  // 540 the widest is 432, so a factor of 2 spreads from 216 to 432, and 0.5 closes from 432 to
  // 216.
  const float from = factor > 1 ? widest / factor : widest, to = factor > 1 ? widest : widest * factor;
  const auto postBoth = [&](InputEvent::Kind kind, float half) {
    for (const int finger : {0, 1}) postTouch(kind, middle + glm::vec2(finger == 0 ? -half : half, 0), finger);
  };
  postBoth(InputEvent::Kind::TouchDown, from);
  game_.passTime();
  for (int i = 1; i <= kSteps; ++i) {
    postBoth(InputEvent::Kind::TouchMove, glm::mix(from, to, static_cast<float>(i) / kSteps));
    game_.passTime();
  }
  postBoth(InputEvent::Kind::TouchUp, to);
  game_.passTime(0.5);
}

void Fingers::turnWheel(int steps, const Target* target) {
  // The pointer goes there first, since the wheel events carry no position of their own.
  postTouch(InputEvent::Kind::MouseMove, target ? find(*target).point : middleOfScreen());
  for (int i = 0; i < std::abs(steps); ++i) {
    engine::input().post({.kind = InputEvent::Kind::Wheel, .wheel = steps > 0 ? 1.0f : -1.0f});
    game_.passTime(0.05);
  }
}

void Fingers::press(engine::Key key) {
  engine::input().post({.kind = InputEvent::Kind::KeyDown, .key = key});
  // Down and up get a frame each, so the game sees the key held for one frame.
  game_.runFrame();
  engine::input().post({.kind = InputEvent::Kind::KeyUp, .key = key});
  game_.runFrame();
}

void Fingers::touchRandomly(base::TimeSpan until, uint64_t seed) {
  // The game's clock is mixed in, so the same seed repeats its touches only when it starts at the
  // same moment.
  base::Random random(seed + static_cast<uint64_t>(base::steadyNow().ticks));
  const glm::vec2 screen(engine::screenSize());
  const auto anywhere = [&] {
    return glm::vec2(random.between(0.0f, screen.x - 1), random.between(0.0f, screen.y - 1));
  };
  // Prefers things that can be touched to the ground.
  const auto someButton = [&] {
    const auto buttons = engine::World::current().all<engine::Button>();
    // The check for an empty list must come first, as an index is drawn from its size below.
    if (buttons.empty() || random.between(0, 3) == 0) return anywhere();
    const engine::SceneObject& chosen = buttons[random.index(buttons.size())]->object();
    const auto* rect = chosen.get<engine::Rect>();
    return rect ? middleOf(*rect) : anywhere();
  };
  // The time is checked only between actions, so the last one may run past the end.
  while (base::steadyNow() < until) {
    switch (random.between(0, 10)) {
      case 0:
        drag(anywhere(), anywhere(), random.between(0, 2) == 0 ? kHoldSeconds : 0);
        break;
      case 1:
        pinch(random.between(0.3f, 3.0f));
        break;
      case 2:
        press(engine::Key::Back);
        break;
      case 3:
        game_.passTime(random.between(0.0f, 4.0f));
        break;
      case 4:  // two independent fingers
        for (const int finger : {0, 1}) postTouch(InputEvent::Kind::TouchDown, someButton(), finger);
        game_.passTime(random.between(0.0f, 0.5f));
        // Both fingers lift in reverse order and at new random points, without any move in
        // between.
        for (const int finger : {1, 0}) postTouch(InputEvent::Kind::TouchUp, anywhere(), finger);
        game_.runFrame();
        break;
      default: {
        const glm::vec2 point = someButton();
        touchBriefly(point, random.between(0.0f, 0.1f));
        game_.runFrame();
      }
    }
  }
}

// ---- dialogue -------------------------------------------------------------------------------------------------------

// Answers until all have finished.
void Fingers::skipDialogue() {
  // Tapping an answer searches for its button, and that search calls this method again; the flag
  // ends the inner call at once.
  if (!skipsDialogue_ || isSkipping_ || !game::ModelRoot::Current() || !game::QuestStory::Instance()) return;
  // Resets the flag on every way out, including when a tap throws; otherwise no later dialogue
  // would be answered.
  const base::Hold cleanup([this] { isSkipping_ = false; });
  isSkipping_ = true;
  constexpr const char* kAnswerButtons[] = {"Ask/Sheet/Begin", "Done/Sheet/Done", "Sheet/Go"};
  for (double waitedSeconds = 0; waitedSeconds < 60;) {
    const auto answerButton = std::ranges::find_if(
        kAnswerButtons, [](const char* name) { return engine::World::current().find(name) != nullptr; });
    // Fetched anew in each round, since frames have run in the meantime.
    const game::QuestStory* story = game::QuestStory::Instance();
    if (answerButton != std::end(kAnswerButtons)) {
      tap(find({*answerButton}));
      game_.passTime(0.5);
      waitedSeconds += 0.5;                                     // another dialog may cover it and take every touch
    } else if (game::ToDoList::OuterInstance().Controller()) {  // a tip: any touch will do
      touchBriefly(middleOfScreen(), kTickSeconds);
      waitedSeconds += game_.runFrame();
    } else if (!story || !story->IsPlaying() || game::ToDoList::Busy()) {
      return;
    } else {
      // The story is still playing but offers nothing to touch yet, so it gets another frame.
      // After 60 counted seconds the loop gives up without an error.
      waitedSeconds += game_.runFrame();
    }
  }
}

}  // namespace app
