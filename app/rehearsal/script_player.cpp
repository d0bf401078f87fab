/*
 * Carries out script steps by looking up their verb in a table of small functions, which act
 * through the fingers, the game or its services. play walks through the script and handles the
 * steps that end the process itself; runStep does the others, also for the AutoPlayer and for
 * "try". Failures travel as exceptions up to play, which adds the step's description. The position
 * in the script and the settings that must survive a restart are kept in RehearsalState, so that a
 * new ScriptPlayer can go on from there.
 */
#include "app/rehearsal/script_player.h"

#include <algorithm>
#include <cstdio>
#include <iostream>

#include "app/game_with_services.h"
#include "app/rehearsal/auto_player.h"
#include "app/rehearsal/rare_screens.h"
#include "app/rehearsal/touch_sizes.h"
#include "base/error/error.h"
#include "engine/device/input.h"
#include "engine/scene/assets.h"
#include "engine/ui/canvas.h"
#include "game/account/client_packages.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/social/compliance/consent.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/view/audio/sound_system.h"

namespace app {

// fingers_ works on game_, so game_ has to stay declared before it.
ScriptPlayer::ScriptPlayer(const Options& options, const std::string& content, const RehearsalSetup& setup,
                           RehearsalState& state)
    : state_(state),
      hasNotch_(setup.notch > 0),
      game_(options, content, setup, state),
      fingers_(game_, !state.scriptAnswersSpeakers) {}

// The duration in a word of the step, or `usual` if it has no such word.
static double secondsOf(const Step& step, size_t word, double usual) {
  return step.words.size() > word ? readSeconds(step.text(word)) : usual;
}

static void typeText(RehearsedGame& game, const std::string& text) {
  // The text is only queued here; the frame after it lets the game take it in before the next
  // step.
  engine::input().post({.kind = engine::InputEvent::Kind::Text, .text = text});
  game.runFrame();
}

static game::TileCoordinates tileOf(const std::string& word) {
  int x = 0, z = 0;
  // "@12,-3" gives x = 12 and z = -3. Both numbers are required.
  if (std::sscanf(word.c_str(), "@%d,%d", &x, &z) != 2) throw base::BadFormat(word + " is not a tile");
  return {x, z};
}

static void checkBuilding(const std::string& building, const std::string& tile) {
  const game::TilePtr tileData = game::ModelRoot::Instance().GameboardModel->Get(tileOf(tile));
  // A missing tile and a tile without a building both count as an empty id, so expecting a named
  // building there fails.
  const std::string id = tileData ? tileData->Id.value_or("") : "";
  if (id != building) throw base::BadOperation("the building there is " + id);
}

// Builds through the building tools, so the services learn of it like of any other building.
static void placeBuilding(const std::string& building, const std::string& tile) {
  game::BuildModeModel& plan = *game::ModelRoot::Instance().BuildModeModel;
  const game::TileCoordinates coordinates = tileOf(tile);
  plan.Set(coordinates, std::make_shared<game::TileData>(building, coordinates.index));
  plan.ApplyPlanning({});
}

static void expectCity(RehearsedGame& game, Fingers& fingers) {
  // At 60 frames a second this allows one second for closing; slower frame rates allow more.
  for (int frames = 0; isScreenOpen() && frames < 60; ++frames) game.runFrame();  // it may be closing
  if (isScreenOpen()) throw base::BadOperation("a screen is still open");
  fingers.find({"Build"});  // screens hide the button; it returns a moment after they close
}

// Until nothing is left to send, and the services hold the very same save.
static void waitForEqualSaves(RehearsedGame& game) {
  constexpr double kMaxWaitSeconds = 300;
  // The frame is played in the loop's last clause, so `continue` also lets time pass. The limit is
  // in game time, not real time.
  for (double waitedSeconds = 0; waitedSeconds < kMaxWaitSeconds; waitedSeconds += game.runFrame()) {
    const game::ModelRoot* root = game.services().isPlayable() ? game::ModelRoot::Current() : nullptr;
    // With a transaction still queued, the services cannot have everything yet, and a comparison
    // would come too early.
    if (!root || root->TransactionProcessor->Batcher.GetFirstTransaction()) continue;
    const game::PlayerBlob& ours = root->LocalPlayerInfo->Blob;
    // The stored save is read into a separate blob with the same player id, so the running game is
    // not touched and both checksums are computed in the same way.
    game::PlayerBlob theirs(root->ClientPackages->Pid.Value(), root->ProtoDB, nullptr);
    const std::string saved = game.services().storedSave(root->ClientPackages->Pid.Value().ToString());
    theirs.Deserialize(saved, /*throwIfBadJson=*/false);  // empty until the services have one
    if (theirs.ComputeChecksum() == ours.ComputeChecksum()) return;
  }
  throw base::BadOperation("the services have a different save");
}

// Marks the areas under the camera or the home bar, which a player cannot see.
static void showCutOuts() {
  const game::ModelRoot* root = game::ModelRoot::Current();
  const auto hud = root && root->UIContext ? root->UIContext->HUDRoot : nullptr;
  auto* canvas = hud ? hud->above<engine::Canvas>() : nullptr;
  // Several pictures may be taken of the same canvas; the marks are added once. Without a HUD
  // there is nothing to attach them to, and the picture is taken without them.
  if (!canvas || canvas->object().find("CutOuts")) return;
  engine::copy(*engine::load<engine::SceneObject>("ui/cut_outs"), &canvas->object())
      .setLayers(canvas->object().layer());
}

// After a restart of the program, the touches continue for the rest of the time.
void ScriptPlayer::touchRandomly(double seconds, uint64_t seed) {
  // Zero means that no random touches are under way. The end is stored as a point on the clock,
  // not as a duration: if "random 10m" starts at 0 and the game ends after 4 minutes, the next
  // process finds 10 minutes as the end and touches for the remaining 6.
  if (state_.randomTouchesEndAt == 0)
    state_.randomTouchesEndAt = (base::steadyNow() + base::TimeSpan::exactSeconds(seconds)).ticks;
  fingers_.touchRandomly({state_.randomTouchesEndAt}, seed);
  // Not reached when GameEnded is thrown, which is how the end time survives for the repeated
  // step.
  state_.randomTouchesEndAt = 0;
}

// Plays on until the story has reached `quest`. Without progress for a while, or with nothing to do, the player leaves
// and looks again hours later.
void ScriptPlayer::playUntilQuest(const std::string& quest, double seconds) {
  using base::steadyNow;
  // A visit ends after 15 minutes without a new quest or 3 minutes without an action, and the next
  // begins 8 hours later.
  constexpr double kBoredSeconds = 15 * 60, kIdleSeconds = 3 * 60, kAwaySeconds = 8 * 3600;
  // Its steps go through runStep like those of the script, so dialogue is skipped for them in the
  // same way.
  AutoPlayer autoPlayer([this](const Step& step) { runStep(step); });
  const auto deadline = steadyNow() + base::TimeSpan::exactSeconds(seconds);
  auto progressAt = steadyNow(), actedAt = progressAt;
  int visit = 1;
  for (std::string reachedQuest; !AutoPlayer::hasReached(quest);) {
    // Time spent away counts towards the deadline: two days have room for six absences of 8 hours.
    // It is checked between actions, so an absence can run past it.
    if (steadyNow() > deadline) throw base::BadOperation("the story has only reached " + reachedQuest);
    if (reachedQuest != AutoPlayer::currentQuest()) {
      reachedQuest = AutoPlayer::currentQuest();
      progressAt = steadyNow();
      // Whole days since the beginning, counted from 0: after 30 hours this prints day 1.
      std::cout << reachedQuest << " on day " << steadyNow().ticks / base::TimeSpan::kDay << ", visit " << visit
                << std::endl;
    }
    if (steadyNow() > progressAt + base::TimeSpan::exactSeconds(kBoredSeconds) ||
        steadyNow() > actedAt + base::TimeSpan::exactSeconds(kIdleSeconds)) {
      game_.leaveFor(kAwaySeconds);
      ++visit;
      // What failed on the last visit may work after hours of game time, so it is tried again.
      autoPlayer.forgetFailures();
      // Both times must be reset, as the 8 hours away exceed either limit and would send the
      // player off again at once.
      progressAt = actedAt = steadyNow();
    }
    if (autoPlayer.act()) actedAt = steadyNow();
  }
  autoPlayer.leaveScreens();  // the quest may be reached while a house is still being carried
}

// Explained in tests/rehearsals/README.md, in the same order.
const std::unordered_map<std::string_view, void (*)(ScriptPlayer&, const Step&)> ScriptPlayer::kSteps{
    {"tap", [](auto& player, auto& step) { player.fingers_.tap(step.word(0)); }},
    {"drag", [](auto& player, auto& step) { player.fingers_.drag(step.word(0), step.word(1)); }},
    {"carry", [](auto& player, auto& step) { player.fingers_.carry(step.word(0), step.word(1)); }},
    {"down", [](auto& player, auto& step) { player.fingers_.putDown(step.word(0)); }},
    {"to", [](auto& player, auto& step) { player.fingers_.moveTo(step.word(0)); }},
    {"up", [](auto& player, auto&) { player.fingers_.lift(); }},
    {"enter", [](auto& player, auto& step) { player.fingers_.enter(step.word(0)); }},
    {"catch", [](auto& player, auto& step) { player.fingers_.catchMoving(step.words.empty() ? "" : step.text(0)); }},
    {"another", [](auto& player, auto& step) { player.fingers_.tapWithSecondFinger(step.word(0)); }},
    {"hold",
     [](auto& player, auto& step) { player.fingers_.hold(step.word(0), secondsOf(step, 1, Fingers::kHoldSeconds)); }},
    {"pinch", [](auto& player, auto& step) { player.fingers_.pinch(std::stof(step.text(0))); }},
    {"wheel",
     [](auto& player, auto& step) {
       // The second word, a place for the pointer, is optional; nullptr stands for none.
       player.fingers_.turnWheel(std::stoi(step.text(0)), step.words.size() > 1 ? &step.word(1) : nullptr);
     }},
    {"random",
     [](auto& player, auto& step) {
       // Without a seed in the script the fixed one is used, so that the same touches come again
       // in the next rehearsal.
       player.touchRandomly(readSeconds(step.text(0)),
                            step.words.size() > 1 ? std::stoull(step.text(1)) : RehearsedGame::kRandomSeed);
     }},
    {"look", [](auto& player, auto& step) { player.fingers_.bringIntoView(step.text(0)); }},
    {"follow", [](auto& player, auto& step) { player.playUntilQuest(step.text(0), readSeconds(step.text(1))); }},
    {"place",
     [](auto& player, auto& step) {
       placeBuilding(step.text(0), step.text(1));
       // The building is placed without touches, wherever the camera is; steps that follow can
       // then reach the tile.
       player.fingers_.bringIntoView(step.text(1));
     }},
    {"expect", [](auto&, auto& step) { checkBuilding(step.text(0), step.text(1)); }},
    {"back", [](auto& player, auto&) { player.fingers_.press(engine::Key::Back); }},
    {"type", [](auto& player, auto& step) { typeText(player.game_, step.text(0)); }},
    {"try",
     [](auto& player, auto& step) {
       try {
         // The remaining words become a step of their own: try tap Later runs tap with the word
         // Later. The line number is kept for messages.
         player.runStep({step.line, step.text(0), {step.words.begin() + 1, step.words.end()}});
       } catch (const GameEnded&) {
         // GameEnded is a base::Error too, so without this clause the next one would swallow it
         // and the script would go on in a game that has ended.
         throw;
       } catch (const base::Error&) {
       }
     }},
    {"letter", [](auto& player, auto& step) { typeText(player.game_, player.game_.services().codeFor(step.text(0))); }},
    {"offline", [](auto& player, auto&) { player.game_.setOffline(true); }},
    {"online", [](auto& player, auto&) { player.game_.setOffline(false); }},
    {"fault",
     [](auto& player, auto& step) {
       // The count defaults to 1 and the duration to 0: fault all delay 3 2s asks for three delays
       // of 2 seconds.
       player.game_.services().causeFault(step.text(0), step.text(1),
                                          step.words.size() > 2 ? std::stoi(step.text(2)) : 1, secondsOf(step, 3, 0));
     }},
    {"slow", [](auto& player, auto& step) { player.game_.delayAnswers(secondsOf(step, 0, 1)); }},
    {"synced", [](auto& player, auto&) { waitForEqualSaves(player.game_); }},
    {"wait", [](auto& player, auto& step) { player.game_.passTime(readSeconds(step.text(0))); }},
    {"await", [](auto& player, auto& step) { player.fingers_.find(step.word(0), secondsOf(step, 1, 60)); }},
    {"missing",
     [](auto&, auto& step) {
       // Looks once, at this moment, unlike "await", which gives a place up to 60 seconds to
       // appear by default.
       if (findPlace(step.word(0))) throw base::BadOperation(step.text(0) + " is there");
     }},
    {"show",
     [](auto& player, auto& step) {
       showRareScreen(step.text(0));
       player.game_.runFrame();
     }},
    {"home", [](auto& player, auto&) { expectCity(player.game_, player.fingers_); }},
    {"heard",
     [](auto& player, auto& step) {
       // Asks the log of this process, which starts empty after a restart; "sounds" below asks
       // what is playing right now.
       if (!player.game_.sounds().heard(step.text(0))) throw base::BadOperation(step.text(0) + " has not been played");
     }},
    {"sounds",
     [](auto&, auto& step) {
       const game::ModelRoot* root = game::ModelRoot::Current();
       if (!root || !root->SoundSystem->IsSoundEventPlaying(step.text(0)))
         throw base::BadOperation(step.text(0) + " is not playing");
     }},
    {"silent", [](auto& player, auto&) { player.game_.sounds().expectSilence(); }},
    {"answered", [](auto& player, auto&) { player.game_.sounds().expectAnswers(); }},
    {"leave", [](auto& player, auto& step) { player.game_.leaveFor(readSeconds(step.text(0))); }},
    {"newcomer",
     [](auto& player, auto&) {
       // The state tells the next process, whose constructor sets the flag from it; the line below
       // changes the flag for this one.
       player.state_.isNew = true;
       game::AcceptsTermsUnasked() = false;
     }},
    {"listen",
     [](auto& player, auto&) {
       // Set for the Fingers of later processes, while the call below changes the present ones.
       player.state_.scriptAnswersSpeakers = true;
       player.fingers_.leaveDialogueToScript();
     }},
    {"picture",
     [](auto& player, auto& step) {
       // The marks have to be there before the picture is drawn. The sizes are checked last, so
       // the picture is already saved if that check fails.
       if (player.hasNotch_) showCutOuts();
       player.game_.saveScreenshot(step.text(0));
       if (player.checksTouchSizes_) checkTouchSizes();
     }},
    {"measure", [](auto& player, auto&) { player.checksTouchSizes_ = true; }},
    {"film", [](auto& player, auto& step) { player.game_.film(readSeconds(step.text(0))); }},
};

void ScriptPlayer::runStep(const Step& step) {
  const auto found = kSteps.find(step.verb);
  if (found == kSteps.end()) throw base::BadFormat("unknown step \"" + step.verb + "\"");
  // These begin a new touch or move the view, which an open dialogue would get in the way of. "to"
  // and "up" continue a touch already begun, and "picture" may be meant to show the dialogue, so
  // they leave it alone.
  constexpr std::string_view kSkipDialogueFirst[] = {"tap",  "drag",  "carry", "hold",  "down",
                                                     "look", "place", "pinch", "wheel", "enter"};
  if (std::ranges::find(kSkipDialogueFirst, step.verb) != std::end(kSkipDialogueFirst)) fingers_.skipDialogue();
  found->second(*this, step);
}

ScriptPlayer::End ScriptPlayer::play(const std::vector<Step>& script) {
  while (state_.step < script.size()) {
    // Counted before the step runs, so that a process started after "restart" goes on with the
    // step behind it and does not restart forever.
    const Step& step = script[state_.step++];
    const bool endsGame = step.verb == "restart" || step.verb == "kill" || step.verb == "phone";
    // The new number is in the state before the restart, so the next process can start as the
    // other device.
    if (step.verb == "phone") state_.phone = std::stoi(step.text(0));
    // The sound log ends with this process, so its report is written before leaving.
    if (endsGame) game_.saveSoundReport();
    if (endsGame) return step.verb == "kill" ? End::Kill : End::Restart;
    try {
      runStep(step);
    } catch (const GameEnded&) {
      // Random touches may well hit something that ends the game, so there it is answered with a
      // restart. In other steps the end is unexpected and is passed on.
      if (step.verb != "random") throw;
      // Takes back the count from above, so the next process repeats this step for the time that
      // is left.
      --state_.step;
      return End::Restart;
    } catch (const std::exception& error) {
      // Shows the screen as it was when the step failed, before the error leaves this method.
      if (game_.savesPictures()) game_.saveScreenshot("failed");
      // Something not found while there is no model root yet means that the game is still loading,
      // so the message gets a hint.
      const bool isEarly = dynamic_cast<const base::NoObject*>(&error) && !game::ModelRoot::Current();
      throw base::Error(step.description() + ": " + error.what() +
                        (isEarly ? " Wait for the city first: await Build" : ""));
    }
  }
  game_.saveSoundReport();
  return End::Script;
}

}  // namespace app
