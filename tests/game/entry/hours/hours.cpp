/*
 * Runs a whole game against its own services, with both kept in one temporary folder: "phone" for
 * the player's files and "services" for the backend. The folder can therefore be copied to pass a
 * town on, or put back to imitate a killed game. After open() has set root, time moves either
 * frame by frame in pass() or in one jump in leave(), and the screen helpers are built on these.
 * foundTown() uses the same class to prepare the folder that later runs start from, and count()
 * sums up what the player owns at the end.
 */
#include "tests/game/entry/hours/hours.h"

#include <filesystem>

#include "base/io/idle.h"
#include "game/account/client_packages.h"
#include "game/city/agents/citizen.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/quest.h"
#include "game/data/records/tutorial.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/shell/local_player_info.h"
#include "game/social/social_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/game_server/link.h"

namespace game {

// Removes the target first, so files that exist only there don't survive the copy. kill() relies
// on this to drop what the ending game wrote.
static void copyFolder(const std::string& from, const std::string& to) {
  std::filesystem::remove_all(to);
  std::filesystem::copy(from, to, std::filesystem::copy_options::recursive);
}

// The order matters: copying replaces the whole folder, so the parts are made afterwards, and the
// clock moves on 8 hours before the services start, so they and the game wake up in the same
// morning.
Hours::Hours(const base::TempFolder* town) {
  if (town) copyFolder(town->path(), folder.path());
  for (const char* part : {"phone", "services"}) base::makeFolder(folder.file(part));
  if (town) game.stage.clock->advance(8 * kHour);
  services.emplace(backend::Options{.folder = folder.file("services"), .definitions = kit::shippedDefinitions()},
                   backend::allServices());
  game.locations.player = folder.file("phone");
  game.locations.services = services->address();
}

// The preferences are opened before the game starts and lie in the phone folder, so kill() winds
// them back together with the save.
void Hours::open() {
  engine::openPreferences(folder.file("phone/preferences.json"));
  root = &game.play();
  game.run([&] { return root->ClientPackages->LoggedIn.Value(); });
}

// Runs again from the destructor after close(), so both steps must bear repetition. The
// preferences are detached because their folder is deleted along with this object.
void Hours::end() {
  game.end();
  engine::openPreferences({});
}

void Hours::close() {
  game.stage.app->quit();
  end();
}

// Imitates a sudden end: the phone's files are copied once pending work is done, the game ends
// normally without reaching the services, and the copy then replaces whatever it wrote meanwhile.
// The services' own folder is not wound back, so they keep what they had already received.
void Hours::kill() {
  base::waitUntilIdle();
  const base::TempFolder disk;
  copyFolder(folder.file("phone"), disk.path());
  services->setUnreachable(true);  // whatever the game still does while it ends, as it can't be killed alone
  end();
  services->setUnreachable(false);
  copyFolder(disk.path(), folder.file("phone"));
  open();
}

// Runs whole frames only, so the last one may overshoot: 0.5 seconds with the default frame take a
// full second. Waiting for idle before each frame keeps the result independent of the speed of the
// disk.
void Hours::pass(double seconds, double frameSeconds) {
  for (; seconds > 0; seconds -= frameSeconds) {
    base::waitUntilIdle();
    // Raised to the frame's length, so that a long frame counts in full.
    game.stage.app->time().maxAdvance = frameSeconds;
    game.stage.frame(frameSeconds);
  }
}

// No frame runs while the clock jumps, so the game learns of the lost time only when it resumes.
void Hours::leave(double seconds) {
  game.stage.app->setPaused(true);
  base::waitUntilIdle();
  game.stage.clock->advance(seconds);
  game.stage.app->setPaused(false);
}

void Hours::awaitScreen(std::string_view name, kit::Place place) {
  for (int frames = 0; !root->InnerToDoList->IsOnTop(name); ++frames) {
    if (frames > 600)
      throw base::BadOperation("What the test waits for at " + place.text() + " never came. " +
                               kit::Start::describeScreen());
    pass(0.1, 0.1);
  }
}

// Only one screen gets the key, and the outer list goes first. With nothing open, nothing happens.
void Hours::back() {
  for (const ToDoList* list : {root->OuterToDoList, root->InnerToDoList})
    if (GameController* screen = list->Controller()) return void(screen->OnBackButton());
}

// Ends once the city has been free for 10 seconds in a row, about 50 frames of 0.2; a single busy
// frame starts the count anew. A screen gets the back key after one second, and again each further
// second if it stays.
void Hours::closeScreens() {
  constexpr double kFrameSeconds = 0.2, kReadingSeconds = 1, kCalmSeconds = 10, kLongestSeconds = 600;
  double openSeconds = 0, calmSeconds = 0;
  for (double passed = 0; calmSeconds < kCalmSeconds; passed += kFrameSeconds) {
    if (passed > kLongestSeconds)
      throw base::BadOperation("The city does not come to rest. " + kit::Start::describeScreen());
    pass(kFrameSeconds, kFrameSeconds);
    root->FTUESystem->SkipActiveFTUE();
    const bool isOpen = ToDoList::Busy() || root->OuterToDoList->Controller();
    // Waiting earnings and a playing story only delay the end. They are not screens, so they get
    // no back key.
    const bool isBusy = isOpen || root->GameboardModel->AreOfflineEarningsWaiting() || root->QuestStory->IsPlaying();
    calmSeconds = isBusy ? 0 : calmSeconds + kFrameSeconds;
    openSeconds = isOpen ? openSeconds + kFrameSeconds : 0;
    if (openSeconds < kReadingSeconds) continue;
    openSeconds = 0;
    back();
  }
}

// Makes a citizen of its own, since foundTown() removes those in the save. The two tiles must be
// connected, because the route is used unchecked.
void Hours::openCitizensCard() {
  CitySim& sim = *root->CitySim;
  const auto data = std::make_shared<CitizenData>();
  data->Id = "CitizenGardener", data->Number = 1, data->Level = 1;
  const int32_t home = TileCoordinates(-5, 2).index, shop = TileCoordinates(-8, -2).index;
  const RoutingCoord* way = sim.Trips.Routing.Route(home)->find(shop);
  root->GameboardInputSystem->InspectCitizen(Citizen::Make(sim, sim.Heroes, data, {way->Walk(), {}, {}}, 0));
  awaitScreen("CitizenInspect");
}

void Hours::openFairsChest() {
  constexpr const char* kFair = "Pachinko";
  if (root->LocalPlayerInfo->Blob.Minigames.ContainsKey(kFair)) ShowMinigameWinnings("0", kFair, {});
}

void Hours::visitNeighbour(double seconds) {
  constexpr int64_t kNeighbour = 30000000003;  // played by the computer
  closeScreens();
  ShowVisit(kNeighbour, "0", "");
  const auto run = [&](const auto& isDone) { game.run(isDone); };
  run([&] { return root->GameboardModel->IsVisiting(); });
  // Going back too early would meet the loading screen instead of the visit.
  run([&] { return root->InnerToDoList->Controller()->EnabledUI() == nullptr; });  // the loading screen is gone
  pass(seconds);
  back();
  run([&] { return !root->GameboardModel->IsVisiting(); });
}

// Banks the earnings first, so it changes the board although it is const. Coins count the same in
// the purse and on a roof, so it doesn't matter which have been collected.
Belongings Hours::count() const {
  GameboardModel& board = *root->GameboardModel;
  board.BankEarnings();
  const PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  Belongings result{blob.GetInventoryAmount(kCoin), blob.GetInventoryAmount("EPYellow"), 0, {}};
  for (const auto& [tile, waiting] : board.City()->TapToCollect) {
    result.coins += waiting->Payload.valueOr(kCoin, 0);
    result.points += waiting->Payload.valueOr("EPYellow", 0);
    const auto* shown = board.TapToCollectData.TryGetValue(tile);
    // Of 20 points waiting with 15 shown, 5 are hidden; a tile that shows nothing counts in full.
    for (const auto& [id, amount] : waiting->Payload)
      result.hidden += amount - (shown ? (*shown)->Items().valueOr(id, 0) : 0);
  }
  result.goals = blob.CompletedQuest.Value().value_or("") + " " + std::to_string(blob.QuestProgress.Value());
  for (const auto& task : blob.DailyTasks)
    result.goals += ", " + task->GoalId.value_or("") + " " + std::to_string(task->Progress.Value()) +
                    (task->Collected.Value() ? " paid" : "");
  return result;
}

std::unique_ptr<base::TempFolder> foundTown(bool hasFullPurse) {
  Hours evening;
  evening.open();
  const ModelRoot& root = *evening.root;
  evening.game.run([&] { return !root.TransactionProcessor->Batcher.GetFirstTransaction(); });
  const ProtoDatabase& db = *root.ProtoDB;
  kit::editSave(*evening.services, root.ClientPackages->Pid.Value(), [&](PlayerBlob& blob) {
    for (const ProtoFTUE& lesson : db.GetDataByType<ProtoFTUE>()) blob.CompletedFTUEs.Add(lesson.id);
    const auto quests = db.GetDataByType<ProtoQuest>();
    // Completes the quests in front of Quest012, which itself stays open. The player's current
    // quest must not lie beyond it, or the loop would miss its end. The flags are set by hand
    // because no reward is paid here.
    for (const ProtoQuest* quest = QuestHelper::GetQuest(blob, db); quest->id != "Quest012";
         quest = quests.find(quest->nextQuestId)) {
      for (const ProtoQuestReward& reward : quest->Rewards)
        if (!reward.flag.empty()) blob.Flags.Set(reward.flag, 1);
      blob.CompletedQuest.SetValue(quest->id);
    }
    blob.QuestProgress.SetValue(2);
    blob.Citizens.Clear();  // each of their walks earns something, so luck would decide
    blob.DiscoveredIds.Add("EPYellow");
    // With a requirement of 3, the first task is unfinished and the other two are complete but
    // unpaid.
    for (const int32_t done : {1, 3, 3}) {
      const auto task = std::make_shared<DailyTaskData>();
      task->GoalId = "task_merge", task->Requirement = 3, task->RewardId = "reward_coins_250";
      task->Progress.SetValue(done);
      blob.DailyTasks.push_back(task);
    }
    // 20 hours old now and 28 after the night, so the day of these tasks is over by the morning.
    blob.DailyTaskStartTime.SetValue(base::offsetNow().plusSeconds(-20 * kHour));
    const auto winnings = std::make_shared<MinigameWinnings>();
    (*winnings)[kCoin].SetValue(400);
    blob.Minigames.Set("Pachinko", winnings);
    // Comes after the other edits, as the limit is computed from the blob.
    blob.Inventory.Set(kCoin, hasFullPurse ? BuffHelper::GetMaxGold(db, blob) : 100);
  });
  evening.close();
  evening.open();
  evening.closeScreens();
  // With 20 minutes to go, it is finished during the 8 hours away.
  evening.place({-5, 4}, "BuildingHomeBasic_0", 20 * 60);  // the last one for the quest
  evening.close();
  // The services must be gone before their folder is copied, so that nothing writes to it
  // meanwhile.
  evening.services.reset();
  auto town = std::make_unique<base::TempFolder>();
  copyFolder(evening.folder.path(), town->path());
  return town;
}

}  // namespace game
