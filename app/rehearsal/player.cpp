/*
 * Plays a script against the real game, on a clock that moves only when told to. Steps are taken
 * one after the other, and the verb of each decides what is done: fingers post input events, other
 * verbs turn to the services or the model, and frames let the game react. What has to survive a
 * restart is written to the Life that the caller owns, so the next Player goes on with the
 * following step at the same time. When the game ends itself, an exception carries that from the
 * frame up to the loop over the script.
 */
#include "app/rehearsal/player.h"

#include <algorithm>
#include <glm/common.hpp>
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

namespace app {

using engine::InputEvent;

namespace {
// Derives from base::Error, so a handler for it has to stand before one for base::Error, or the
// end of the game would pass for an ordinary failure.
struct Left : base::Error {  // the game has been asked to end
  Left() : Error("the game has ended") {}
};

constexpr uint64_t kLuck = 7;  // the same in every rehearsal

base::Date beginning() { return base::Date::of(2026, 6, 1, 16, 0, 0, 0, base::DateKind::Utc); }

// Some callers use it for the check alone and then read step.words themselves.
const std::string& word(const Step& step, size_t index) {
  if (index >= step.words.size()) throw base::BadFormat("\"" + step.verb + "\" needs more words");
  return step.words[index].text;
}
}  // namespace

// Members are initialised as they are declared, so the manual clock is in use before run_ builds
// the game, whatever the game reads from it at its start.
Player::Player(const Options& options, const std::string& content, const Look& look, Life& life)
    : life_(life),
      pictures_(look.pictures),
      clock_(std::make_shared<base::ManualClock>(beginning())),
      clockHold_(base::useClock(clock_)),
      run_(options) {
  // Goes on where the last start stopped: life.clock holds the ticks since beginning().
  clock_->advance(base::TimeSpan{life.clock});
  base::chance() = base::Random(kLuck);
  game::AgreesUnasked() = !life.isNew;
  engine::deviceFacts().touchScreen = true;
  engine::deviceFacts().graphics = "Rehearsal";  // pictures show what good phones show, whatever draws them here
  // A notch of 90 pixels takes 90 at the top and 30 at the bottom.
  if (look.notch > 0) engine::screen().setInsets({0, look.notch / 3, 0, look.notch});
  if (!look.words.empty()) words_.emplace(look.words, content);
  product_ = std::make_unique<Product>(run_.app(), options, content);
  // The services come up connected to a new Product, so a script that was offline before a restart
  // has to be cut off again.
  if (life.offline) product_->cutOff(true);
}

// Stands here because the header only declares Product, and unique_ptr needs the whole class to
// delete it.
Player::~Player() = default;

void Player::frame(double seconds, bool drawn) {
  // Real time, which the manual clock does not count: loading goes on meanwhile without using up
  // the seconds of the script.
  if (product_ && !product_->playable()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  base::awaitQuiet();
  clock_->advance(seconds);
  const game::ModelRoot* root = game::ModelRoot::Current();
  // Steps of 0.1 seconds, as pass makes them for long waits, would look like a slow device to the
  // meter.
  if (root && root->FrameRateSystem && seconds > 1.0 / 50)
    root->FrameRateSystem->IgnoreThisFrame();  // not the game's fault
  run_.frame(seconds, drawn);
  if (words_) words_->speak();
  // Written down before Left can be thrown below, so that the next start knows the time of this
  // last frame too.
  life_.clock = clock_->steady().ticks;
  ear_.listen(life_.clock);
  if (run_.leaving()) throw Left();
}

void Player::pass(double seconds) {
  // Long waits take coarser steps: a minute needs about 600 frames instead of 3600, while 2
  // seconds still get about 120.
  const double step = seconds > 20 ? 0.1 : 1.0 / 60;
  for (double passed = 0; passed < seconds; passed += step) frame(step);
}

// The game lies in the background meanwhile.
void Player::leaveFor(double seconds) {
  // The order matters: pending work ends at the old time, then the clock jumps in one go without
  // any frame, and the game meets the new time when it wakes. The short pass lets it react before
  // the next step.
  run_.app().pause(true);
  base::awaitQuiet();  // what it still sends arrives
  clock_->advance(seconds);
  run_.app().pause(false);
  pass(0.1);
}

static game::TileCoordinates tileOf(const std::string& word) {
  int x = 0, z = 0;
  if (std::sscanf(word.c_str(), "@%d,%d", &x, &z) != 2) throw base::BadFormat(word + " is no tile");
  return {x, z};
}

void Player::check(const std::string& building, const std::string& tile) const {
  // An empty tile or a building without an id yields an empty text, which differs from any
  // building that the script names.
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
  // does calls this before each touch unless the script listens. The flag keeps it from being
  // entered again while it is answering, and the Hold clears it on every way out, also when a
  // frame throws.
  if (hearing_ || !game::ModelRoot::Current() || !game::QuestViewModel::Instance()) return;
  const base::Hold heard([this] { hearing_ = false; });
  hearing_ = true;
  constexpr const char* kAnswers[] = {"Ask/Sheet/Begin", "Done/Sheet/Done", "Sheet/Go"};
  // Counts rounds, not time: each is taken as 1/60 second even if it taps and waits half a second,
  // so it ends after about 3600 rounds.
  for (double waited = 0; waited < 60; waited += 1.0 / 60) {
    const auto& world = run_.app().world();
    const auto spoken =
        std::find_if(std::begin(kAnswers), std::end(kAnswers), [&](const char* one) { return world.find(one); });
    const game::QuestViewModel* card = game::QuestViewModel::Instance();
    if (spoken != std::end(kAnswers)) {
      tap(find({*spoken}, kPatience));
      pass(0.5);
    } else if (game::ToDoList::OuterInstance().Controller()) {  // a tip: any touch will do
      // Down and up get a frame each, so that the game sees a finger that rests and then leaves.
      post(InputEvent::Kind::TouchDown, glm::vec2(engine::screenSize()) / 2.0f);
      frame();
      post(InputEvent::Kind::TouchUp, glm::vec2(engine::screenSize()) / 2.0f);
      frame();
    } else if (!card || !card->IsTelling() || game::ToDoList::Busy()) {
      return;
    } else {
      // Somebody is still telling, but there is no button yet, so the text gets another frame.
      frame();
    }
  }
}

// Until nothing is left to send, and the services hold the very same save.
void Player::agree() {
  constexpr double kLongest = 300;
  // The frame sits in the loop header, so `continue` plays one as well; without it nothing would
  // be sent and the wait could not end.
  for (double waited = 0; waited < kLongest; waited += 1.0 / 60, frame()) {
    const game::ModelRoot* root = product_->playable() ? game::ModelRoot::Current() : nullptr;
    if (!root || root->TransactionProcessor->Batcher.GetFirstTransaction()) continue;
    const game::PlayerBlob& ours = root->LocalPlayerInfo->Blob;
    // A blob of its own takes the kept save, so the comparison leaves the player's untouched.
    game::PlayerBlob theirs(root->ClientPackages->Pid.Value(), root->ProtoDB, nullptr);
    theirs.Deserialize(product_->keptSave(root->ClientPackages->Pid.Value().ToString()), false);
    if (theirs.ComputeChecksum() == ours.ComputeChecksum()) return;
  }
  throw base::BadOperation("the services hold another city");
}

// Plays on until the story has come so far. When nothing comes of it for a while, he goes home and looks again later.
void Player::follow(const std::string& quest, double seconds) {
  // Both are seconds on the game's clock, and the time away counts towards `seconds`. With a limit
  // of 4 hours he leaves after 15 minutes without progress, is back at 3:15, leaves again at 3:30
  // and is over the limit at 6:30.
  constexpr double kBored = 15 * 60, kAway = 3 * 3600;
  // The mayor acts through does, so his touches meet the same waiting, covering and dialogues as
  // those of a script.
  Mayor mayor([this](const Step& step) { does(step); });
  const auto now = [this] { return clock_->steady(); };
  const auto ends = now() + base::TimeSpan::exact(seconds);
  auto since = now();
  for (std::string told; !Mayor::HasComeTo(quest);) {
    if (now() > ends) throw base::BadOperation("he has only come to " + told);
    // A new quest starts the patience afresh; the same one lets it run on.
    if (told != Mayor::Quest()) told = Mayor::Quest(), since = now();
    if (now() > since + base::TimeSpan::exact(kBored)) {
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
  constexpr std::string_view kTouches[] = {"tap", "drag", "carry", "hold", "down", "look", "stand", "pinch"};
  // A dialogue would cover what the step wants to touch, so it is answered first, unless the
  // script does that itself.
  if (!life_.listens && std::ranges::find(kTouches, verb) != std::end(kTouches)) hearOut();
  const auto place = [&](size_t index) {
    word(step, index);
    // The second word is the target of a drag, and find may have to aim by the roof for it. The
    // Hold resets this even when find throws.
    drags_ = index == 1;
    const base::Hold stopped([this] { drags_ = false; });
    const float edge = verb == "carry" ? 0.15f : 0;  // nearer to it the board would follow the hand
    if (step.words[index].text.front() == '@' && !step.words[index].quoted && index == 0)
      bring(step.words[index].text, edge);
    return find(step.words[index], kPatience);
  };
  if (verb == "try") {
    try {
      // The words move up by one: "try tap Shop" becomes the verb "tap" with the word "Shop", and
      // keeps its line for messages.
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
    // The start is found first, then the target, since declarators are evaluated from left to
    // right; the other way round the target would be sought before anything is taken.
    const Place from = place(0), to = place(1);
    drag(from.point, to.point, verb == "carry" ? 0.6 : 0);
  } else if (verb == "hold") {
    const Place at = place(0);
    // A hold is a drag from a point to itself.
    drag(at.point, at.point, step.words.size() > 1 ? readSeconds(word(step, 1)) : 0.6);
  } else if (verb == "down") {
    post(InputEvent::Kind::TouchDown, finger_ = place(0).point);
    frame();
  } else if (verb == "another") {
    // The second finger has number 1, so a finger put down by "down", which has number 0, can stay
    // where it is.
    const glm::vec2 at = find(step.words.at(0), kPatience).point;
    post(InputEvent::Kind::TouchDown, at, 1);
    pass(0.2);
    post(InputEvent::Kind::TouchUp, at, 1);
    frame();
  } else if (verb == "to") {
    const glm::vec2 from = finger_;
    drags_ = true;
    const base::Hold stopped([this] { drags_ = false; });
    finger_ = find(step.words.at(0), kPatience).point;
    // Twenty moves, one a frame, take a third of a second: from x = 100 to 300 the finger goes 10
    // pixels each time, and the last lands exactly on the target.
    for (int i = 1; i <= 20; ++i) {
      post(InputEvent::Kind::TouchMove, glm::mix(from, finger_, static_cast<float>(i) / 20));
      frame();
    }
  } else if (verb == "up") {
    post(InputEvent::Kind::TouchUp, finger_);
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
    // The assignment inside also records the state in life_, which the constructor reads after a
    // restart.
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
    // Called for its check alone. look does not wait, so the thing has to be gone at this very
    // moment.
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
    // Zero seconds: the frame is drawn without the game moving on, even if no folder is set and
    // nothing is kept.
    frame(0, true);
    if (!pictures_.empty()) run_.keepPicture(base::joinPath(pictures_, word(step, 0) + ".png"));
  } else {
    throw base::BadFormat("nobody knows how to \"" + verb + "\"");
  }
}

Player::End Player::play(const std::vector<Step>& script) {
  while (life_.step < script.size()) {
    // Counted before it is played, so after "restart", "kill" or "phone" the next start begins
    // with the step behind it.
    const Step& step = script[life_.step++];
    const bool ends = step.verb == "restart" || step.verb == "kill" || step.verb == "phone";
    if (step.verb == "phone") life_.phone = std::stoi(word(step, 0));
    if (ends && !pictures_.empty()) ear_.tell(pictures_);
    if (ends) return step.verb == "kill" ? End::Kill : End::Restart;
    try {
      does(step);
    } catch (const Left&) {
      if (step.verb != "romp") throw;
      // In a romp the game may be left at random. The step is taken back, so the next start
      // continues the same romp.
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
