#include "app/rehearsal/script_player.h"

#include <algorithm>
#include <cstdio>
#include <iostream>
#include <thread>

#include "app/game_with_services.h"
#include "app/rehearsal/auto_player.h"
#include "app/rehearsal/moments.h"
#include "base/data/random.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "base/io/idle.h"
#include "engine/device/console.h"
#include "engine/device/facts.h"
#include "engine/device/input.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text/glyph_atlas.h"
#include "game/account/client_packages.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/performance/frame_rate.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/social/compliance/consent.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/audio/sound_system.h"
#include "sdk/device/console_appender.h"

namespace app {

using engine::InputEvent;

namespace {
struct GameEnded : base::Error {  // the game has been asked to end
  GameEnded() : Error("the game has ended") {}
};

constexpr uint64_t kUsualSeed = 7;  // the same in every rehearsal

// A fault in the scene ends only its hook, and the game continues. The line says "ERROR" so that main.cpp counts it.
base::Subscription printFaults() {
  return engine::consoleWritten().on([](const std::string& text, const std::string& trace, engine::ConsoleKind kind) {
    const bool isFault = kind == engine::ConsoleKind::Exception || kind == engine::ConsoleKind::Error;
    if (isFault && !trace.starts_with(sdk::KilnConsoleAppender::FullName)) std::cerr << "ERROR " << text << std::endl;
  });
}

// The duration in a word of the step, or `usual` if it has no such word.
double secondsOf(const Step& step, size_t word, double usual) {
  return step.words.size() > word ? readSeconds(step.text(word)) : usual;
}

base::Date beginning() { return base::Date::of(2026, 6, 1, 16, 0, 0, 0, base::DateKind::Utc); }
}  // namespace

ScriptPlayer::ScriptPlayer(const Options& options, const std::string& content, const Setup& setup,
                           RehearsalState& state)
    : state_(state),
      pictures_(setup.pictures),
      hasNotch_(setup.notch > 0),
      clock_(std::make_shared<base::ManualClock>(beginning())),
      clockHold_(base::useClock(clock_)),
      run_(options) {
  clock_->advance(base::TimeSpan{state.clock});
  base::random() = base::Random(kUsualSeed);
  game::AcceptsTermsUnasked() = !state.isNew;
  engine::deviceFacts().touchScreen = true;
  engine::deviceFacts().graphics = "Rehearsal";  // pictures show what good phones show, whatever draws them here
  if (setup.notch > 0) engine::screen().setInsets({0, setup.notch / 3, 0, setup.notch});
  if (!setup.words.empty()) pseudoLocalization_.emplace(setup.words, content);
  faults_ = printFaults();
  game_ = std::make_unique<GameWithServices>(run_.app(), options, content);
  if (state.offline) game_->setOffline(true);
  if (setup.tape > 0 && !pictures_.empty())
    tape_.emplace(base::joinPath(pictures_, "tape" + std::to_string(state.step) + ".wav"), setup.tape);
  if (state.answerDelaySeconds > 0) delayAnswers();
}

void ScriptPlayer::delayAnswers() const {
  game_->causeFault("all", "delay", state_.answerDelaySeconds > 0 ? -1 : 0, state_.answerDelaySeconds);
  game_->causeFault("content", "delay", 0);  // threads wait for its files, and time would wait for them
}

ScriptPlayer::~ScriptPlayer() {
  if (tape_)
    std::cout << "Loudest moment: " << tape_->peak() << " dBFS, lowered by " << tape_->lowered() << " dB" << std::endl;
}

void ScriptPlayer::runFrame(double seconds, bool drawn) {
  if (game_ && !game_->isPlayable()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  base::waitUntilIdle();
  clock_->advance(seconds);
  const game::ModelRoot* root = game::ModelRoot::Current();
  if (root && root->FrameRateSystem && seconds > 1.0 / 50)
    root->FrameRateSystem->IgnoreThisFrame();  // a long step is not a slow frame
  if (tape_) tape_->advance(seconds);
  run_.frame(seconds, drawn);
  ++state_.frames;
  if (pseudoLocalization_) pseudoLocalization_->applyTexts();
  state_.clock = clock_->steady().ticks;
  soundLog_.listen(state_.clock);
  if (run_.leaving()) throw GameEnded();
  if (filmIntervalSeconds_ > 0 && !drawn) film(seconds);
}

// Draws until no letters are missing: after steps without drawing, many are new and need several frames.
void ScriptPlayer::saveScreenshot(const std::string& name) {
  const engine::GlyphAtlas& letters = engine::GlyphAtlas::shared();
  uint32_t missed = 0;
  for (int tries = 0; tries == 0 || (tries < 20 && missed != letters.missingLetters()); ++tries) {
    missed = letters.missingLetters();
    runFrame(0, true);
  }
  if (!pictures_.empty()) run_.saveScreenshot(base::joinPath(pictures_, name + ".png"));
}

// Each picture is named by the second in which it was taken.
void ScriptPlayer::film(double seconds) {
  secondsSinceFilmPicture_ += seconds;
  if (secondsSinceFilmPicture_ < filmIntervalSeconds_ || pictures_.empty()) return;
  secondsSinceFilmPicture_ = 0;
  char name[32];
  std::snprintf(name, sizeof name, "film_%07.2f", static_cast<double>(state_.clock) / base::TimeSpan::kSecond);
  saveScreenshot(name);
}

void ScriptPlayer::passTime(double seconds) {
  const double step = seconds > 20 ? 0.1 : 1.0 / 60;
  for (double passed = 0; passed < seconds; passed += step) runFrame(step);
}

// Puts the game in the background for some time.
void ScriptPlayer::leaveFor(double seconds) {
  run_.app().pause(true);
  base::waitUntilIdle();  // lets requests already sent be answered
  clock_->advance(seconds);
  run_.app().pause(false);
  passTime(0.1);
}

static game::TileCoordinates tileOf(const std::string& word) {
  int x = 0, z = 0;
  if (std::sscanf(word.c_str(), "@%d,%d", &x, &z) != 2) throw base::BadFormat(word + " is not a tile");
  return {x, z};
}

void ScriptPlayer::checkBuilding(const std::string& building, const std::string& tile) const {
  const game::TilePtr tileData = game::ModelRoot::Instance().GameboardModel->Get(tileOf(tile));
  const std::string id = tileData ? tileData->Id.value_or("") : "";
  if (id != building) throw base::BadOperation("the building there is " + id);
}

// Builds through the building tools, so the services learn of it like of any other building.
void ScriptPlayer::placeBuilding(const std::string& building, const std::string& tile) {
  game::BuildModeModel& plan = *game::ModelRoot::Instance().BuildModeModel;
  const game::TileCoordinates coordinates = tileOf(tile);
  plan.Set(coordinates, std::make_shared<game::TileData>(building, coordinates.index));
  plan.ApplyPlanning({});
  bringIntoView(tile);
}

// Answers people who speak to the player, until all have finished.
void ScriptPlayer::answerSpeakers() {
  if (isAnswering_ || !game::ModelRoot::Current() || !game::QuestStory::Instance()) return;
  const base::Hold cleanup([this] { isAnswering_ = false; });
  isAnswering_ = true;
  constexpr const char* kAnswerButtons[] = {"Ask/Sheet/Begin", "Done/Sheet/Done", "Sheet/Go"};
  for (double waited = 0; waited < 60; waited += 1.0 / 60) {
    const auto& world = run_.app().world();
    const auto answerButton = std::find_if(std::begin(kAnswerButtons), std::end(kAnswerButtons),
                                           [&](const char* name) { return world.find(name); });
    const game::QuestStory* story = game::QuestStory::Instance();
    if (answerButton != std::end(kAnswerButtons)) {
      tap(find({*answerButton}, kPatienceSeconds));
      passTime(0.5);
      waited += 0.5;                                            // another dialog may cover it and take every touch
    } else if (game::ToDoList::OuterInstance().Controller()) {  // a tip: any touch will do
      postTouch(InputEvent::Kind::TouchDown, glm::vec2(engine::screenSize()) / 2.0f);
      runFrame();
      postTouch(InputEvent::Kind::TouchUp, glm::vec2(engine::screenSize()) / 2.0f);
      runFrame();
    } else if (!story || !story->IsPlaying() || game::ToDoList::Busy()) {
      return;
    } else {
      runFrame();
    }
  }
}

// Until nothing is left to send, and the services hold the very same save.
void ScriptPlayer::waitForEqualSaves() {
  constexpr double kMaxWaitSeconds = 300;
  for (double waited = 0; waited < kMaxWaitSeconds; waited += 1.0 / 60, runFrame()) {
    const game::ModelRoot* root = game_->isPlayable() ? game::ModelRoot::Current() : nullptr;
    if (!root || root->TransactionProcessor->Batcher.GetFirstTransaction()) continue;
    const game::PlayerBlob& ours = root->LocalPlayerInfo->Blob;
    game::PlayerBlob theirs(root->ClientPackages->Pid.Value(), root->ProtoDB, nullptr);
    theirs.Deserialize(game_->storedSave(root->ClientPackages->Pid.Value().ToString()), false);
    if (theirs.ComputeChecksum() == ours.ComputeChecksum()) return;
  }
  throw base::BadOperation("the services have a different save");
}

// Plays on until the story has reached `quest`. Without progress for a while, or with nothing to do, the player leaves
// and looks again hours later.
void ScriptPlayer::follow(const std::string& quest, double seconds) {
  constexpr double kBoredSeconds = 15 * 60, kIdleSeconds = 3 * 60, kAwaySeconds = 8 * 3600;
  AutoPlayer autoPlayer([this](const Step& step) { runStep(step); });
  const auto now = [this] { return clock_->steady(); };
  const auto deadline = now() + base::TimeSpan::exactSeconds(seconds);
  auto progressAt = now(), actedAt = now();
  int visit = 1;
  for (std::string reachedQuest; !AutoPlayer::hasComeTo(quest);) {
    if (now() > deadline) throw base::BadOperation("the story has only reached " + reachedQuest);
    if (reachedQuest != AutoPlayer::currentQuest()) {
      reachedQuest = AutoPlayer::currentQuest(), progressAt = now();
      std::cout << reachedQuest << " on day " << state_.clock / base::TimeSpan::kDay << ", visit " << visit
                << std::endl;
    }
    if (now() > progressAt + base::TimeSpan::exactSeconds(kBoredSeconds) ||
        now() > actedAt + base::TimeSpan::exactSeconds(kIdleSeconds)) {
      leaveFor(kAwaySeconds);
      ++visit;
      autoPlayer.forgetFailures();
      progressAt = actedAt = now();
    }
    if (autoPlayer.act()) actedAt = now();
  }
  autoPlayer.leaveScreens();  // the quest may be reached while a house is still being carried
}

// Marks the areas under the camera or the home bar, which a player cannot see.
static void showCutOuts() {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const auto hud = root && root->UIContext ? root->UIContext->HUDRoot : nullptr;
  auto* canvas = hud ? hud->above<engine::Canvas>() : nullptr;
  if (!canvas || canvas->object().find("CutOuts")) return;
  engine::copy(*engine::load<engine::SceneObject>("ui/cut_outs"), &canvas->object())
      .setLayers(canvas->object().layer());
}

// What each step does; touches are in fingers.cpp.
const std::unordered_map<std::string_view, void (*)(ScriptPlayer&, const Step&)> ScriptPlayer::kSteps{
    {"listen", [](ScriptPlayer& player, const Step&) { player.state_.scriptAnswersSpeakers = true; }},
    {"newcomer",
     [](ScriptPlayer& player, const Step&) {
       player.state_.isNew = true;
       game::AcceptsTermsUnasked() = false;
     }},
    {"try",
     [](ScriptPlayer& player, const Step& step) {
       try {
         player.runStep({step.line, step.text(0), {step.words.begin() + 1, step.words.end()}});
       } catch (const GameEnded&) {
         throw;
       } catch (const base::Error&) {
       }
     }},
    {"type",
     [](ScriptPlayer& player, const Step& step) {
       engine::input().post({.kind = InputEvent::Kind::Text, .text = step.text(0)});
       player.runFrame();
     }},
    {"letter",
     [](ScriptPlayer& player, const Step& step) {
       engine::input().post({.kind = InputEvent::Kind::Text, .text = player.game_->codeFor(step.text(0))});
       player.runFrame();
     }},
    {"offline", [](ScriptPlayer& player, const Step&) { player.game_->setOffline(player.state_.offline = true); }},
    {"online", [](ScriptPlayer& player, const Step&) { player.game_->setOffline(player.state_.offline = false); }},
    {"fault",
     [](ScriptPlayer& player, const Step& step) {
       player.game_->causeFault(step.text(0), step.text(1), step.words.size() > 2 ? std::stoi(step.text(2)) : 1,
                                secondsOf(step, 3, 0));
     }},
    {"slow",
     [](ScriptPlayer& player, const Step& step) {
       player.state_.answerDelaySeconds = secondsOf(step, 0, 1);
       player.delayAnswers();
     }},
    {"synced", [](ScriptPlayer& player, const Step&) { player.waitForEqualSaves(); }},
    {"romp",
     [](ScriptPlayer& player, const Step& step) {
       player.romp(readSeconds(step.text(0)), step.words.size() > 1 ? std::stoull(step.text(1)) : kUsualSeed);
     }},
    {"follow", [](ScriptPlayer& player, const Step& step) { player.follow(step.text(0), readSeconds(step.text(1))); }},
    {"wait", [](ScriptPlayer& player, const Step& step) { player.passTime(readSeconds(step.text(0))); }},
    {"await", [](ScriptPlayer& player, const Step& step) { player.find(step.words.at(0), secondsOf(step, 1, 60)); }},
    {"missing",
     [](ScriptPlayer& player, const Step& step) {
       step.text(0);
       if (player.findNow(step.words[0])) throw base::BadOperation(step.words[0].text + " is there");
     }},
    {"show",
     [](ScriptPlayer& player, const Step& step) {
       showMoment(step.text(0));
       player.runFrame();
     }},
    {"heard",
     [](ScriptPlayer& player, const Step& step) {
       if (!player.soundLog_.heard(step.text(0))) throw base::BadOperation(step.text(0) + " has not been played");
     }},
    {"sounds",
     [](ScriptPlayer&, const Step& step) {
       const game::ModelRoot* root = game::ModelRoot::Current();
       if (!root || !root->SoundSystem->IsSoundEventPlaying(step.text(0)))
         throw base::BadOperation(step.text(0) + " is not playing");
     }},
    {"answered", [](ScriptPlayer& player, const Step&) { player.soundLog_.expectAnswers(); }},
    {"silent", [](ScriptPlayer& player, const Step&) { player.soundLog_.expectSilence(); }},
    {"home",
     [](ScriptPlayer& player, const Step&) {
       for (int frames = 0; isScreenOpen() && frames < 60; ++frames) player.runFrame();  // it may be closing
       if (isScreenOpen()) throw base::BadOperation("a screen is still open");
       // Screens hide the button; it returns a moment after they close.
       player.find({"Build"}, kPatienceSeconds);
     }},
    {"leave", [](ScriptPlayer& player, const Step& step) { player.leaveFor(readSeconds(step.text(0))); }},
    {"place", [](ScriptPlayer& player, const Step& step) { player.placeBuilding(step.text(0), step.text(1)); }},
    {"expect", [](ScriptPlayer& player, const Step& step) { player.checkBuilding(step.text(0), step.text(1)); }},
    {"film", [](ScriptPlayer& player, const Step& step) { player.filmIntervalSeconds_ = readSeconds(step.text(0)); }},
    {"picture",
     [](ScriptPlayer& player, const Step& step) {
       if (player.hasNotch_) showCutOuts();
       player.saveScreenshot(step.text(0));
       if (player.checksTouchSizes_) player.checkTouchSizes();
     }},
    {"measure", [](ScriptPlayer& player, const Step&) { player.checksTouchSizes_ = true; }},
};

void ScriptPlayer::runStep(const Step& step) {
  if (runTouchStep(step)) return;
  const auto found = kSteps.find(step.verb);
  if (found == kSteps.end()) throw base::BadFormat("unknown step \"" + step.verb + "\"");
  found->second(*this, step);
}

ScriptPlayer::End ScriptPlayer::play(const std::vector<Step>& script) {
  while (state_.step < script.size()) {
    const Step& step = script[state_.step++];
    const bool endsGame = step.verb == "restart" || step.verb == "kill" || step.verb == "phone";
    if (step.verb == "phone") state_.phone = std::stoi(step.text(0));
    if (endsGame && !pictures_.empty()) soundLog_.writeReport(pictures_);
    if (endsGame) return step.verb == "kill" ? End::Kill : End::Restart;
    try {
      runStep(step);
    } catch (const GameEnded&) {
      if (step.verb != "romp") throw;
      --state_.step;
      return End::Restart;
    } catch (const std::exception& error) {
      if (!pictures_.empty()) saveScreenshot("failed");
      const bool isEarly = dynamic_cast<const base::NoObject*>(&error) && !game::ModelRoot::Current();
      throw base::Error(step.description() + ": " + error.what() +
                        (isEarly ? " Wait for the city first: await Build" : ""));
    }
  }
  if (!pictures_.empty()) soundLog_.writeReport(pictures_);
  return End::Script;
}

}  // namespace app
