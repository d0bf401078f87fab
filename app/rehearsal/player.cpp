#include "app/rehearsal/player.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <iostream>
#include <thread>

#include "app/product.h"
#include "app/rehearsal/mayor.h"
#include "app/rehearsal/moments.h"
#include "base/data/random.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "base/io/quiet.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/canvas.h"
#include "engine/ui/label.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/client_packages.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/social/compliance/consent.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/quests/quest_card.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/performance/frame_rate.h"
#include "game/view/shown_board.h"

namespace app {

using engine::InputEvent;
using engine::SceneObject;

namespace {
struct Left : base::Error {  // the game has been asked to end
  Left() : Error("the game has ended") {}
};

constexpr double kPatience = 5;  // seconds of the game
constexpr uint64_t kLuck = 7;    // the same in every rehearsal
constexpr const char* kEdge = "the edge of the screen";

base::Date beginning() { return base::Date::of(2026, 6, 1, 16, 0, 0, 0, base::DateKind::Utc); }

glm::vec2 middleOf(const engine::Rect& rect) {
  const engine::Box box = rect.box();
  const glm::vec3 middle = rect.transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
  return engine::cameraOf(rect.object())->worldToScreen(middle);
}

const std::string& word(const Step& step, size_t index) {
  if (index >= step.words.size()) throw base::BadFormat("\"" + step.verb + "\" needs more words");
  return step.words[index].text;
}
}  // namespace

Player::Player(const Options& options, const std::string& content, const Look& look, Life& life)
    : life_(life),
      pictures_(look.pictures),
      clock_(std::make_shared<base::ManualClock>(beginning())),
      clockHold_(base::useClock(clock_)),
      run_(options) {
  clock_->advance(base::TimeSpan{life.clock});
  base::chance() = base::Random(kLuck);
  game::AgreesUnasked() = !life.isNew;
  engine::deviceFacts().touchScreen = true;
  engine::deviceFacts().graphics = "Rehearsal";  // pictures show what good phones show, whatever draws them here
  if (look.notch > 0) engine::screen().setInsets({0, look.notch / 3, 0, look.notch});
  if (!look.words.empty()) words_.emplace(look.words, content);
  product_ = std::make_unique<Product>(run_.app(), options, content);
  if (life.offline) product_->cutOff(true);
}

Player::~Player() = default;

void Player::frame(double seconds, bool drawn) {
  if (product_ && !product_->playable()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  base::awaitQuiet();
  clock_->advance(seconds);
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (root && root->FrameRateSystem && seconds > 1.0 / 50) root->FrameRateSystem->IgnoreThisFrame();  // not the game's fault
  run_.frame(seconds, drawn);
  if (words_) words_->speak();
  life_.clock = clock_->steady().ticks;
  ear_.listen(life_.clock);
  if (run_.leaving()) throw Left();
}

void Player::pass(double seconds) {
  const double step = seconds > 20 ? 0.1 : 1.0 / 60;
  for (double passed = 0; passed < seconds; passed += step) frame(step);
}

// The game lies in the background meanwhile.
void Player::leaveFor(double seconds) {
  run_.app().pause(true);
  base::awaitQuiet();  // what it still sends arrives
  clock_->advance(seconds);
  run_.app().pause(false);
  pass(0.1);
}

void Player::post(int kind, glm::vec2 at, int finger) {
  engine::input().post({.kind = static_cast<InputEvent::Kind>(kind), .number = finger, .position = at});
}

// A finger goes for the roof: the ground below may lie behind another house. Who plans means the ground.
static float heightAt(game::TileCoordinates tile) {
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (!root || !root->ShownBoard || root->BuildModeModel->IsBuildPanel.Value()) return 0;
  const SceneObject* building = root->ShownBoard->city.GetBuilding(root->GameboardModel->GetOriginTile(tile));
  const SceneObject* roof = building ? building->find("CoinAnchor") : nullptr;
  return roof ? 0.75f * roof->transform().position().y : 0;
}

std::optional<Player::Place> Player::look(const Step::Word& word) {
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
    const engine::Camera* eye = engine::Camera::main();
    if (!eye) return std::nullopt;
    if (!drags_) high_ = heightAt({x, y});
    return Place{eye->worldToScreen({static_cast<float>(x) + 0.5f, high_, static_cast<float>(y) + 0.5f})};
  }
  if (std::sscanf(word.text.c_str(), "%d%%,%d%%", &x, &y) == 2)
    return Place{screen * glm::vec2(static_cast<float>(x), static_cast<float>(100 - y)) / 100.0f};
  SceneObject* object = run_.app().world().find(word.text);
  if (!object) return std::nullopt;
  if (const auto* rect = object->get<engine::Rect>()) return Place{middleOf(*rect), object};
  const engine::Camera* eye = engine::Camera::main();
  return eye ? std::optional(Place{eye->worldToScreen(object->transform().position()), object}) : std::nullopt;
}

Player::Place Player::find(const Step::Word& word, double patience) {
  std::optional<Place> before;
  for (double waited = 0; waited <= patience; waited += 1.0 / 60) {
    if (!life_.listens) hearOut();
    const auto now = look(word);
    if (now && before && glm::distance(now->point, before->point) < 0.5f) return *now;
    before = now;
    frame();
  }
  if (before) throw base::NotFound(word.text + " never stands still");
  throw base::NotFound("there is no " + word.text);
}

// What a finger would touch instead.
std::optional<std::string> Player::covered(const Place& place) const {
  const glm::vec2 screen(engine::screenSize());
  if (place.point.x < 0 || place.point.y < 0 || place.point.x >= screen.x || place.point.y >= screen.y)
    return kEdge;
  std::vector<engine::Hit> hits;
  engine::EventSystem::current().hits(place.point, hits);
  if (hits.empty()) return std::nullopt;
  SceneObject* top = hits.front().object.get();
  const bool interface = hits.front().distance == 0;
  if (!place.object) return interface && top->get<engine::Rect>() ? std::optional(top->name()) : std::nullopt;
  if (top->isBelow(*place.object) || place.object->isBelow(*top)) return std::nullopt;
  return top->name();
}

void Player::tap(const Place& place) {
  if (const auto other = covered(place)) throw base::BadOperation("it lies under " + *other);
  post(static_cast<int>(InputEvent::Kind::TouchDown), place.point);
  frame();
  frame();
  post(static_cast<int>(InputEvent::Kind::TouchUp), place.point);
  frame();
  frame();
}

void Player::drag(glm::vec2 from, glm::vec2 to, double hold, double rest) {
  constexpr int kSteps = 24;
  post(static_cast<int>(InputEvent::Kind::TouchDown), from);
  frame();
  if (hold > 0) pass(hold);
  for (int i = 1; i <= kSteps; ++i) {
    post(static_cast<int>(InputEvent::Kind::TouchMove), glm::mix(from, to, static_cast<float>(i) / kSteps));
    frame();
  }
  frame();
  pass(rest);
  post(static_cast<int>(InputEvent::Kind::TouchUp), to);
  frame();
  frame();
}

// Touches the next car that drives by in sight, or whatever else goes by such a name and never stands still.
void Player::catchMoving(const std::string& name) {
  constexpr double kLongest = 600;
  const auto next = [&]() -> std::optional<Place> {
    if (!name.empty()) {
      const auto made = look({name + "(Clone)", false});
      return made ? made : look({name, false});
    }
    for (const auto& agent : game::ModelRoot::Instance().CitySim->Agents()) {
      if (agent->Kind() != game::AgentKind::Car || agent->IsHidden()) continue;
      const glm::vec2 at = agent->Sample().position;
      const Place place{engine::Camera::main()->worldToScreen({at.x, 0, at.y})};
      if (!covered(place)) return place;
    }
    return std::nullopt;
  };
  std::string seen = " comes by";
  for (double waited = 0; waited < kLongest; waited += 1.0 / 60, frame()) {
    if (!life_.listens) hearOut();
    const auto place = next();
    if (!place) continue;
    const auto above = covered(*place);
    if (!above) return tap(*place);
    seen = " comes out from under " + *above;
    if (*above == kEdge) follow(place->point);
  }
  throw base::NotFound("no " + (name.empty() ? "car" : name) + seen);
}

// Two fingers around the middle of the screen.
void Player::pinch(float factor) {
  constexpr int kSteps = 20;
  const glm::vec2 middle = glm::vec2(engine::screenSize()) / 2.0f;
  const float wide = middle.x * 0.8f;
  const float from = factor > 1 ? wide / factor : wide, to = factor > 1 ? wide : wide * factor;
  const auto at = [&](float half, int finger) { return middle + glm::vec2(finger == 0 ? -half : half, 0); };
  for (int finger : {0, 1}) post(static_cast<int>(InputEvent::Kind::TouchDown), at(from, finger), finger);
  frame();
  for (int i = 1; i <= kSteps; ++i) {
    const float half = glm::mix(from, to, static_cast<float>(i) / kSteps);
    for (int finger : {0, 1}) post(static_cast<int>(InputEvent::Kind::TouchMove), at(half, finger), finger);
    frame();
  }
  for (int finger : {0, 1}) post(static_cast<int>(InputEvent::Kind::TouchUp), at(to, finger), finger);
  pass(0.5);
}

// A child plays with it: any finger, anywhere, at any time.
void Player::romp(double seconds, uint64_t luck) {
  base::Random random(luck + static_cast<uint64_t>(life_.clock));
  const glm::vec2 screen(engine::screenSize());
  const auto anywhere = [&] {
    return glm::vec2(random.between(0.0f, screen.x - 1), random.between(0.0f, screen.y - 1));
  };
  // Things that can be touched are more fun than the ground.
  const auto something = [&] {
    const auto buttons = run_.app().world().all<engine::Button>();
    if (buttons.empty() || random.between(0, 3) == 0) return anywhere();
    const SceneObject& chosen =
        buttons[static_cast<size_t>(random.between(0, static_cast<int32_t>(buttons.size())))]->object();
    const auto* rect = chosen.get<engine::Rect>();
    return rect ? middleOf(*rect) : anywhere();
  };
  if (life_.rompEnds == 0) life_.rompEnds = clock_->steady().ticks + base::TimeSpan::exact(seconds).ticks;
  while (clock_->steady().ticks < life_.rompEnds) {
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
        pass(random.between(0.0f, 4.0f));
        break;
      case 4:  // two fingers that know nothing of each other
        for (const int finger : {0, 1}) post(static_cast<int>(InputEvent::Kind::TouchDown), something(), finger);
        pass(random.between(0.0f, 0.5f));
        for (const int finger : {1, 0}) post(static_cast<int>(InputEvent::Kind::TouchUp), anywhere(), finger);
        frame();
        break;
      default: {
        const glm::vec2 at = something();
        post(static_cast<int>(InputEvent::Kind::TouchDown), at);
        pass(random.between(0.0f, 0.1f));
        post(static_cast<int>(InputEvent::Kind::TouchUp), at);
        frame();
      }
    }
  }
  life_.rompEnds = 0;
}

void Player::press(engine::Key key) {
  engine::input().post({.kind = InputEvent::Kind::KeyDown, .key = key});
  frame();
  engine::input().post({.kind = InputEvent::Kind::KeyUp, .key = key});
  frame();
}

// Moves the camera by finger towards a place that may lie off the screen.
void Player::follow(glm::vec2 point) {
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * glm::vec2(0.5f, 0.55f), away = middle - point;
  const float most = middle.x * 0.8f;
  const glm::vec2 way = glm::length(away) > most ? away * (most / glm::length(away)) : away;
  drag(middle - way / 2.0f, middle + way / 2.0f, 0, 0.5);  // at rest, the city does not glide on
  pass(0.4);
}

// Until the tile lies where nothing covers it, and so far from the edge: a share of the screen.
void Player::bring(const std::string& tile, float edge) {
  for (int tries = 0; tries < 12; ++tries) {
    const Place place = find({tile, false}, kPatience);
    const glm::vec2 inside = glm::min(place.point, glm::vec2(engine::screenSize()) - place.point) / glm::vec2(engine::screenSize());
    if (!covered(place) && std::min(inside.x, inside.y) >= edge) return;
    follow(place.point);
  }
  throw base::BadOperation(tile + " cannot be brought into view");
}

static game::TileCoordinates tileOf(const std::string& word) {
  int x = 0, z = 0;
  if (std::sscanf(word.c_str(), "@%d,%d", &x, &z) != 2) throw base::BadFormat(word + " is no tile");
  return {x, z};
}

void Player::check(const std::string& building, const std::string& tile) const {
  const game::TilePtr standing = game::ModelRoot::Instance().GameboardModel->Get(tileOf(tile));
  const std::string id = standing ? standing->Id.value_or("") : "";
  if (id != building) throw base::BadOperation("there stands " + id);
}

// Takes the way of the building tools, so the services hear of it as of every other.
void Player::stand(const std::string& building, const std::string& tile) {
  game::BuildModeModel& plan = *game::ModelRoot::Instance().BuildModeModel;
  const game::TileCoordinates place = tileOf(tile);
  plan.Set(place, std::make_shared<game::TileData>(building, place.index));
  plan.ApplyPlanning({});
  bring(tile);
}

// Whoever speaks to the player gets his answer, until nobody has anything left to say.
void Player::hearOut() {
  if (hearing_ || !game::ModelRoot::Current() || !game::QuestViewModel::Instance()) return;
  const base::Hold heard([this] { hearing_ = false; });
  hearing_ = true;
  constexpr const char* kAnswers[] = {"Ask/Sheet/Begin", "Done/Sheet/Done", "Sheet/Go"};
  for (double waited = 0; waited < 60; waited += 1.0 / 60) {
    const auto& world = run_.app().world();
    const auto spoken = std::find_if(std::begin(kAnswers), std::end(kAnswers), [&](const char* one) { return world.find(one); });
    const game::QuestViewModel* card = game::QuestViewModel::Instance();
    if (spoken != std::end(kAnswers)) {
      tap(find({*spoken}, kPatience));
      pass(0.5);
    } else if (game::ToDoList::OuterInstance().Controller()) {  // a tip: any touch will do
      post(static_cast<int>(InputEvent::Kind::TouchDown), glm::vec2(engine::screenSize()) / 2.0f);
      frame();
      post(static_cast<int>(InputEvent::Kind::TouchUp), glm::vec2(engine::screenSize()) / 2.0f);
      frame();
    } else if (!card || !card->IsTelling() || game::ToDoList::Busy()) {
      return;
    } else {
      frame();
    }
  }
}

// Until nothing is left to send, and the services hold the very same save.
void Player::agree() {
  constexpr double kLongest = 300;
  for (double waited = 0; waited < kLongest; waited += 1.0 / 60, frame()) {
    const game::ModelRoot* root = product_->playable() ? game::ModelRoot::Current() : nullptr;
    if (!root || root->TransactionProcessor->Batcher.GetFirstTransaction()) continue;
    const game::PlayerBlob& ours = root->LocalPlayerInfo->Blob;
    game::PlayerBlob theirs(root->ClientPackages->Pid.Value(), root->ProtoDB, nullptr);
    theirs.Deserialize(product_->keptSave(root->ClientPackages->Pid.Value().ToString()), false);
    if (theirs.ComputeChecksum() == ours.ComputeChecksum()) return;
  }
  throw base::BadOperation("the services hold another city");
}

// Plays on until the story has come so far. When nothing comes of it for a while, he goes home and looks again later.
void Player::follow(const std::string& quest, double seconds) {
  constexpr double kPatience = 15 * 60, kAway = 3 * 3600;
  Mayor mayor([this](const Step& step) { does(step); });
  const auto now = [this] { return clock_->steady(); };
  const auto ends = now() + base::TimeSpan::exact(seconds);
  auto since = now();
  for (std::string told; !Mayor::HasComeTo(quest);) {
    if (now() > ends) throw base::BadOperation("he has only come to " + told);
    if (told != Mayor::Quest()) told = Mayor::Quest(), since = now();
    if (now() > since + base::TimeSpan::exact(kPatience)) {
      leaveFor(kAway);
      since = now();
    }
    mayor.Act();
  }
}

void Player::does(const Step& step) {
  const std::string& verb = step.verb;
  if (verb == "listen") {
    life_.listens = true;
    return;
  }
  if (verb == "newcomer") {
    life_.isNew = true;
    game::AgreesUnasked() = false;
    return;
  }
  const bool touches = verb == "tap" || verb == "drag" || verb == "carry" || verb == "hold" || verb == "down" || verb == "look" || verb == "stand" ||
                       verb == "pinch";
  if (touches && !life_.listens) hearOut();
  const auto place = [&](size_t index) {
    word(step, index);
    drags_ = index == 1;
    const base::Hold stopped([this] { drags_ = false; });
    const float edge = verb == "carry" ? 0.15f : 0;  // nearer to it the board would follow the hand
    if (step.words[index].text.front() == '@' && !step.words[index].quoted && index == 0) bring(step.words[index].text, edge);
    return find(step.words[index], kPatience);
  };
  if (verb == "try") {
    try {
      does({step.line, word(step, 0), {step.words.begin() + 1, step.words.end()}});
    } catch (const Left&) {
      throw;
    } catch (const base::Error&) {
    }
  } else if (verb == "tap") {
    tap(place(0));
  } else if (verb == "catch") {
    catchMoving(step.words.empty() ? "" : word(step, 0));
  } else if (verb == "drag" || verb == "carry") {
    const Place from = place(0), to = place(1);
    drag(from.point, to.point, verb == "carry" ? 0.6 : 0);
  } else if (verb == "hold") {
    const Place at = place(0);
    drag(at.point, at.point, step.words.size() > 1 ? readSeconds(word(step, 1)) : 0.6);
  } else if (verb == "down") {
    post(static_cast<int>(InputEvent::Kind::TouchDown), finger_ = place(0).point);
    frame();
  } else if (verb == "another") {
    const glm::vec2 at = find(step.words.at(0), kPatience).point;
    post(static_cast<int>(InputEvent::Kind::TouchDown), at, 1);
    pass(0.2);
    post(static_cast<int>(InputEvent::Kind::TouchUp), at, 1);
    frame();
  } else if (verb == "to") {
    const glm::vec2 from = finger_;
    drags_ = true;
    const base::Hold stopped([this] { drags_ = false; });
    finger_ = find(step.words.at(0), kPatience).point;
    for (int i = 1; i <= 20; ++i) {
      post(static_cast<int>(InputEvent::Kind::TouchMove), glm::mix(from, finger_, static_cast<float>(i) / 20));
      frame();
    }
  } else if (verb == "up") {
    post(static_cast<int>(InputEvent::Kind::TouchUp), finger_);
    frame();
    frame();
  } else if (verb == "look") {
    bring(word(step, 0));
  } else if (verb == "pinch") {
    pinch(std::stof(word(step, 0)));
  } else if (verb == "back") {
    press(engine::Key::Back);
  } else if (verb == "type") {
    engine::input().post({.kind = InputEvent::Kind::Text, .text = word(step, 0)});
    frame();
  } else if (verb == "letter") {
    engine::input().post({.kind = InputEvent::Kind::Text, .text = product_->codeFor(word(step, 0))});
    frame();
  } else if (verb == "offline" || verb == "online") {
    product_->cutOff(life_.offline = verb == "offline");
  } else if (verb == "fault") {
    product_->disturb(word(step, 0), word(step, 1), step.words.size() > 2 ? std::stoi(word(step, 2)) : 1);
  } else if (verb == "agree") {
    agree();
  } else if (verb == "romp") {
    romp(readSeconds(word(step, 0)), step.words.size() > 1 ? std::stoull(word(step, 1)) : kLuck);
  } else if (verb == "follow") {
    follow(word(step, 0), readSeconds(word(step, 1)));
  } else if (verb == "wait") {
    pass(readSeconds(word(step, 0)));
  } else if (verb == "await") {
    find(step.words.at(0), step.words.size() > 1 ? readSeconds(word(step, 1)) : 60);
  } else if (verb == "missing") {
    word(step, 0);
    if (look(step.words[0])) throw base::BadOperation(step.words[0].text + " is there");
  } else if (verb == "show") {
    showMoment(word(step, 0));
    frame();
  } else if (verb == "heard") {
    if (!ear_.heard(word(step, 0))) throw base::BadOperation(word(step, 0) + " has not sounded");
  } else if (verb == "silent") {
    ear_.expectSilence();
  } else if (verb == "home") {
    if (anyScreen()) throw base::BadOperation("a screen is open still");
  } else if (verb == "leave") {
    leaveFor(readSeconds(word(step, 0)));
  } else if (verb == "stand") {
    stand(word(step, 0), word(step, 1));
  } else if (verb == "there") {
    check(word(step, 0), word(step, 1));
  } else if (verb == "picture") {
    frame(0, true);
    if (!pictures_.empty()) run_.keepPicture(base::joinPath(pictures_, word(step, 0) + ".png"));
  } else {
    throw base::BadFormat("nobody knows how to \"" + verb + "\"");
  }
}

Player::End Player::play(const std::vector<Step>& script) {
  while (life_.step < script.size()) {
    const Step& step = script[life_.step++];
    const bool ends = step.verb == "restart" || step.verb == "kill" || step.verb == "phone";
    if (step.verb == "phone") life_.phone = std::stoi(word(step, 0));
    if (ends && !pictures_.empty()) ear_.tell(pictures_);
    if (ends) return step.verb == "kill" ? End::Kill : End::Restart;
    try {
      does(step);
    } catch (const Left&) {
      if (step.verb != "romp") throw;
      --life_.step;
      return End::Restart;
    } catch (const std::exception& error) {
      std::string said = step.verb;
      for (const auto& word : step.words) said += " " + word.text;
      if (!pictures_.empty()) {
        frame(0, true);
        run_.keepPicture(base::joinPath(pictures_, "failed.png"));
      }
      throw base::Error("line " + std::to_string(step.line) + ", " + said + ": " + error.what());
    }
  }
  if (!pictures_.empty()) ear_.tell(pictures_);
  return End::Script;
}

}  // namespace app
