/*
 * Brings up screens on request that a player seldom meets, or puts the town into the state that
 * leads to them. A name is tried as the dialogue of a quest, then as a project, and last in a
 * table of fixed names. Helpers that write to the save directly have the changed checksum accepted
 * afterwards, so that the client goes on from there although the server knows nothing of it. All
 * of this works on the running game, so its model has to exist.
 */
#include "app/rehearsal/rare_screens.h"

#include <map>

#include "base/data/per_run.h"
#include "base/error/error.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/entry/game_component.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/hud_screens.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tasks/task_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/social/social_screens.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/minigame_confirm.h"
#include "game/ui/screens/offline.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/ui/screens/save_dialogs.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/tasks/task.h"

namespace app {

using namespace game;

// Numbers of ten digits, to see whether they fit on the screen; each is below 2,147,483,647, the
// largest signed 32-bit number.
static void addFortune() {
  GameboardModel& board = *ModelRoot::Instance().GameboardModel;
  board.AddCurrency("Coin", 2'000'000'000);
  board.Population.SetValue(1'234'567'890);
  board.CityScore.SetValue(1'987'654'321);
}

static void spendCoins() {
  GameboardModel& board = *ModelRoot::Instance().GameboardModel;
  // Adds the difference, which is negative for a fuller purse: 500 coins get -497, so 3 are left.
  board.AddCurrency("Coin", 3 - board.GetInventoryObservable("Coin").Value());
}

// Accepts changes to the save that the server does not know of. Only for the end of a script.
static void acceptChangedSave() {
  try {
    ModelRoot::Instance().TransactionProcessor->InitializeLastProcessedChecksum();
  } catch (const base::Error&) {  // it reports the change, and continues from there
  }
}

// Fills the coins to their limit.
static void fillPurse() {
  const ModelRoot& root = ModelRoot::Instance();
  PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  // The limit depends on the save itself, so it is worked out from the same blob that receives it.
  blob.Inventory.Set(kCoin, BuffHelper::GetMaxGold(*root.ProtoDB, blob));
  acceptChangedSave();
}

// Ends the last contest with this number of good deeds. The server does not know of them, so its answers remove them.
static void endContest(int32_t deeds) {
  const ModelRoot& root = ModelRoot::Instance();
  auto& points = root.LocalPlayerInfo->Blob.Rep;
  // The last contest is the one before the current: with number 12 running, the deeds go to 11. A
  // contest that has an entry already keeps it. This also ends the chain when the handler's own
  // Set reports a change: the second call finds the key.
  const auto earn = [&points, deeds, contest = root.PlayerNameCache->CurrentContestNum.Value() - 1] {
    if (!points.ContainsKey(contest)) points.Set(contest, deeds);
  };
  // Puts the deeds back whenever an answer of the server has removed them. The subscription has to
  // outlive this function, hence the static; PerRun ties it to the run of the game, and a second
  // call replaces the first subscription.
  static base::PerRun<base::Subscription> lossSubscription;
  *lossSubscription = points.CollectionModified.on([earn](const auto&) { earn(); });
  // Comes before the checksum is accepted and the screen opens, as both are to find the deeds in
  // place.
  earn();
  acceptChangedSave();
  ShowContestResults();
}

// Sets coins, books and story as in the fourth week, in the current town; each book still has pages to turn.
static void skipStoryTo(const char* lastQuest, int pagesLeft) {
  const ModelRoot& root = ModelRoot::Instance();
  PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  const auto quests = root.ProtoDB->GetDataByType<ProtoQuest>();
  // Goes through every quest, not just those up to lastQuest, so flags of later rewards are set
  // too.
  for (const ProtoQuest& quest : quests) {
    for (const ProtoQuestReward& reward : quest.Rewards) {
      if (!reward.flag.empty()) blob.Flags.Set(reward.flag, 1);
    }
  }
  for (const ProtoProjectSchedule& book : root.ProtoDB->GetDataByType<ProtoProjectSchedule>()) {
    // The progress counts the pages done: of 12 choices with one page left it becomes 11, and with
    // none left 12, which ends the book.
    blob.ProjectScheduleProgress.Set(book.id, static_cast<int32_t>(book.ProjectChoices.size()) - pagesLeft);
    blob.DiscoveredIds.Add(book.ItemId);
    blob.Inventory.Set(book.ItemId, 212'345);
  }
  blob.CompletedQuest.SetValue(base::OptText(lastQuest));
  // Stays 12,345 below the limit, so that coins earned afterwards still show.
  blob.Inventory.Set(kCoin, BuffHelper::GetMaxGold(*root.ProtoDB, blob) - 12'345);
  acceptChangedSave();
}

static void endQuest() {
  const ModelRoot& root = ModelRoot::Instance();
  const ProtoQuest* quest = nullptr;  // the current quest
  // The null pointer stands for the current quest, so no id has to be looked up here.
  QuestHelper::ForceComplete(root.LocalPlayerInfo->Blob, *root.ProtoDB, quest);
  acceptChangedSave();
}

// Completes today's tasks, without collecting the prizes.
static void finishTasks() {
  // Entries can be null and are skipped. Progress is set to exactly what the task requires;
  // collecting the prize is left to the script.
  for (const auto& task : ModelRoot::Instance().LocalPlayerInfo->Blob.DailyTasks)
    if (task) task->Progress.SetValue(task->Requirement);
  acceptChangedSave();
}

// Simulates a large town's income of one night.
static void earnMillions() {
  const ModelRoot& root = ModelRoot::Instance();
  // Empties the purse and sets rates per hour, not the income itself: at 1,234,567 coins an hour,
  // eight hours come to 9,876,536, before any limit.
  root.LocalPlayerInfo->Blob.Inventory.Set(kCoin, 0);
  for (const char* points : {"EPYellow", "EPGreen", "EPPink"})
    root.GameboardModel->City()->AverageCurrencyPerHour.Set(points, 12'345);
  root.GameboardModel->City()->AverageCurrencyPerHour.Set(kCoin, 1'234'567);
  acceptChangedSave();
}

static void openBook() {
  const auto books = ModelRoot::Instance().ProtoDB->GetDataByType<ProtoProjectSchedule>();
  // Opens with the first book of the definitions; without any book nothing is shown.
  if (!books.empty()) ShowProjectBooks(&books[0]);
}

// Shows a dialogue such as "Quest035_intro".
static bool showScene(const std::string& name) {
  // In "Quest035_intro" the underscore is at 8, which gives the quest "Quest035" and the scene
  // "intro". Without an underscore find returns npos, and min turns it into the length, so the
  // whole name is looked up.
  const size_t end = std::min(name.find('_'), name.size());
  const auto* quest = ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoQuest>(name.substr(0, end));
  if (quest && end < name.size()) ShowAdvisorScene(*quest, name.substr(end + 1));
  return quest;
}

// Shows a project such as "ProjectGoldenTill" as just finished.
static bool celebrate(const std::string& name) {
  // A null result means that no project has this name; the caller then goes on to its table.
  const auto* project = ModelRoot::Instance().ProtoDB->GetDataByTypeAndId<ProtoProject>(name);
  if (project) ShowProjectComplete(*project);
  return project;
}

// Returns a function instead of opening the dialog, so GameComponent is asked when the screen is
// wanted, not when the table is built.
static std::function<void()> contentDialog(DLCDialogState state) {
  return [state] { GameComponent::Instance()->ContentDialog()->OpenDLCDialog(state); };
}

void showRareScreen(const std::string& name) {
  // The definitions come first, so a quest or project would win over an entry of the same name in
  // the table.
  if (showScene(name) || celebrate(name)) return;
  // Captures just the pointer to the subject, which is enough for literals, as they live as long
  // as the program. A text built at run time would not.
  const auto announces = [](AnnouncementType type, const char* subject = "") {
    return [type, subject] { ShowAnnouncement(type, subject); };
  };
  // Built once, at the first call, and kept across restarts of the game within the process.
  // Entries should therefore fetch the model when they run and capture nothing that belongs to one
  // run.
  static const std::map<std::string, std::function<void()>> screens{
      {"Billions", addFortune},
      {"LastCoins", spendCoins},
      {"FourthWeek", [] { skipStoryTo("Quest058", 1); }},
      {"LastSheet", [] { skipStoryTo("Quest059", 0); }},
      {"StoryTold", [] { skipStoryTo("Quest060", 0); }},
      {"QuestDone", endQuest},
      {"Millions", earnMillions},
      {"FullPurse", fillPurse},
      {"Poor", [] { ShowOutOfCurrency(1'234'567'890); }},
      {"Roads", [] { ShowDiagram("ROAD_BUILDING"); }},
      {"Cars", [] { ShowDiagram("CAR_ECONOMY"); }},
      {"Merging", [] { ShowDiagram("MERGING"); }},
      {"Points", [] { ShowDiagram("EP"); }},
      {"Fair", [] { ShowMinigameConfirm("Pachinko", [] {}); }},
      {"Offline", [] { TellIfOffline(false); }},
      {"CityReturned", [] { ShowCityReturned(Accounts::Current()->Owner()); }},
      {"SaveMended", ShowSaveMended},
      {"SaveLost", ShowSaveLost},
      {"DiskFull", [] { ShowLocalSaveFailure(); }},
      {"Recover", [] { AskToRecover(); }},
      {"AccountLost", [] { ShowAccountLost([] {}); }},
      {"People", ShowPopulationInfo},
      {"Tasks", ShowDailyTasks},
      {"TasksDone", finishTasks},
      {"NameChange", [] { ShowNameChange(); }},
      {"NameSet", RequirePlayerName},
      {"Neighbours", [] { ShowSocialPanel(); }},
      {"Contest", [] { endContest(40); }},
      {"ContestWon", [] { endContest(4000); }},
      {"Reminded", [] { ShowDataProtection(GdprState::PendingDeletion); }},
      {"Suspended", [] { ShowDataProtection(GdprState::Suspend); }},
      {"NoPage", ShowDataProtectionError},
      {"Profile", ShowProfileCenter},
      {"Captcha", [] { sdk::LogExceptions(AskCaptcha("How many wheels have two bicycles and a car?")); }},
      {"Score", announces(AnnouncementType::CityScore)},
      {"Milestone", announces(AnnouncementType::CityPopulationMilestone)},
      {"Found", announces(AnnouncementType::BuildingDiscovered, "BuildingShop_1")},
      {"Balloon", announces(AnnouncementType::CritterDiscovered, "hotairballoon_medium")},
      {"Books", openBook},
      {"NewStreets", contentDialog(DLCDialogState::RestartRequired)},
      {"StreetsComing", contentDialog(DLCDialogState::OutOfContent)},
      {"NoRoom", contentDialog(DLCDialogState::OutOfStorage)},
      {"HostAway", contentDialog(DLCDialogState::Offline)},
      {"NoMoreStreets", contentDialog(DLCDialogState::EndOfContent)},
      {"ShownAgain", [] { GameComponent::Instance()->SwitchToNewRelease(); }},
  };
  const auto found = screens.find(name);
  if (found != screens.end()) return found->second();
  // The map is sorted, so the message lists the names in alphabetical order. Quests and projects
  // are not among them.
  std::string names;
  for (const auto& screen : screens) names += " " + screen.first;
  throw base::NotFound("unknown screen " + name + "; available:" + names);
}

// Either sign is enough: a list that is busy, or a controller that is there already. Asking for
// one alone would miss a screen that shows only the other.
bool isScreenOpen() { return ToDoList::Busy() || ToDoList::OuterInstance().Controller(); }

}  // namespace app
