#include "game/social/social_systems.h"

#include <cmath>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/facts.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/account/incentive_chest.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/schedule/timeline.h"
#include "game/play/critters/balloon.h"
#include "game/play/merge/show.h"
#include "game/play/minigame/day.h"
#include "game/play/minigame/minigame.h"
#include "game/play/quests/newest_seen.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/show.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/words.h"
#include "game/social/app_rating.h"
#include "game/social/network/graph_stand_in.h"
#include "game/social/show.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/realtime/package.h"
#include "sdk/tasks/task.h"

namespace game {

// Changes of the player's score that the other players have not been told of.
static constexpr PrefKey<int32_t> kUnannouncedScores{"untoldScores"};
static constexpr int kPatienceSeconds = 90;  // for a calm moment; the next success is another chance

static ChatModel::Service serviceOf(const sdk::ZarediVireve& sdk) {
  return sdk.Conversation() ? sdk.Conversation()->Service() : nullptr;
}
static std::shared_ptr<sdk::ConversationNotifierBase> notifierOf(const sdk::ZarediVireve& sdk) {
  return sdk.Conversation() ? sdk.Conversation()->Notifier() : nullptr;
}

// The network of the local services; on a phone its own library is used.
static std::shared_ptr<SocialGraph> graphOf(ClientPackages& packages) {
  const auto graph =
      std::make_shared<SocialGraphStandIn>(packages.Web(), packages.Client()->Settings()->QorvaneServiceUrl,
                                           packages.Sdk().Settings()->FacebookSettings.FacebookWrapper);
  graph->AskPlayer = [](const SocialGraph::Invitation&) {
    const base::TaskSource<bool> answered;
    ShowDialog({.TextBundle = "Dialogs",
                .TitleKey = "MFS_SendInvite_title",
                .BodyKey = "MFS_SendInvite_subtitle",
                .Buttons = {{"Dialogs", "MFS_SendInvite_yes", [answered] { answered.tryDone(true); }},
                            {"Dialogs", "MFS_SendInvite_no", [answered] { answered.tryDone(false); }}},
                .BackButton = 1});
    return answered.task();
  };
  return graph;
}

SocialSystems::SocialSystems(ModelRoot& root, ClientPackages& packages, engine::SceneObject& host)
    : root_(root),
      chats_(packages.Pid, serviceOf(packages.Sdk()), notifierOf(packages.Sdk())),
      players_({.ProtoDB = *root.ProtoDB,
                .LocalPlayer = *root.LocalPlayerInfo,
                .Storage = packages.Storage(),
                .Board = *root.GameboardModel,
                .Chats = chats_,
                .Host = host}),
      network_({.Facebook = packages.Sdk().Settings()->FacebookSettings.FacebookWrapper,
                .Graph = graphOf(packages),
                .Identity = packages.Sdk().Identity() ? packages.Sdk().Identity()->Service() : nullptr,
                .Messaging = packages.Sdk().Messaging() ? packages.Sdk().Messaging()->Service() : nullptr,
                .Host = host,
                .FacebookAppId = packages.Sdk().Settings()->FacebookSettings.FacebookAppId,
                .LocalPlayer = [&packages] { return packages.Pid.Value(); }}),
      pictures_(base::joinPath(engine::deviceFacts().dataFolder, JXSocialPictureCache::kImagePath), packages.Web()),
      friends_(
          network_, *root.PlayerSummaries, pictures_, host,
          {.Pid = [&packages] { return packages.Pid.Value(); },
           .Account =
               [&packages] {
                 const auto& package = packages.Sdk().Authentication();
                 return package ? package->Flow()->Account() : nullptr;
               },
           .ChestWaits = [&root] { return IncentiveChest(root, NewPlayer::Setting_FBConnect_Chest).IsWaiting(); }}) {
  root_.ChatManager = &chats_;
  root_.PlayerNameCache = &players_;
  root_.GameFacebookWrapper = &network_;
  root_.SocialManager = &friends_;
  if (const auto& line = packages.Sdk().Tessel()) {
    following_ += line->Client()->SessionEstablished.on(engine::safely([this, &packages](const auto&) {
      if (!packages.Client()->HasUserAuth()) return;  // the player may have logged out meanwhile
      chats_.CatchUp();
      players_.RetryFetch();
    }));
  }
  if (const ChatModel* names = chats_.GetChat(ChatManager::kTempNameChangeConversationId))
    following_ += names->LastFetchSucceeded.Changed.on(engine::safely([&root] { AnnounceMissedName(root); }));
  following_ += root.GameboardModel->ScoreReported.on(engine::safely([this] {
    kUnannouncedScores.Set(kUnannouncedScores.Value() + 1);
    sdk::LogExceptions(announceScore());
  }));
  if (const ChatModel* notices = chats_.GetChat(ChatManager::kTempNotificationConversationId))
    following_ +=
        notices->LastFetchSucceeded.Changed.on(engine::safely([this] { sdk::LogExceptions(announceScore()); }));
  if (root.ProtoDB->SettingAsBool("fb_friends_onoff")) {
    const auto load = [this, &packages] {
      if (packages.LoggedIn.Value()) network_.Initialize(true);
    };
    load();  // the player is usually logged in before there is a session
    following_ += packages.LoggedIn.Changed.on(engine::safely(load));
  }
  following_ += root.GameboardModel->ContestResultsDue.on(engine::safely(ShowContestResults));
  following_ += NameRequested().on(engine::safely(ShowNameSet));
  following_ += root.GameboardModel->SocialFeaturesStart.on(engine::safely([] {
    if (PlayerPrefsManager::PreferredName.Value().empty()) ShowNameSet();
  }));
  following_ += MilestoneCelebrated().on(engine::safely([this] { askWhenQuiet(0, kPatienceSeconds); }));
  const auto remind = [this] {
    if (IsNameMissing(*root_.LocalPlayerInfo)) askWhenQuiet(0, kPatienceSeconds);
  };
  remind();
  following_ += packages.Pid.Changed.on(engine::safely(remind));  // the player may log in later
  following_ += root.GameboardModel->UnfinishedVisitFound.on(
      engine::safely([&root](sdk::Pid, const std::string& city, const std::string&) {
        for (const std::string& minigame : MinigameDay::MinigameIds()) {
          const int64_t host = root.GameboardModel->City()->MinigameHosts.valueOr(minigame, 0);
          if (host < 1 || WasClosedToday(minigame)) continue;
          if (!root.InnerToDoList->Contains(screens::kVisit))
            ShowVisit(host, city, minigame, false);  // a newer save came
          return;
        }
        ShowContestResults();
      }));
}

// One question after a success, none for new players, and the next one after two days at the earliest.
void SocialSystems::askNextQuestion() const {
  if (IsNameMissing(*root_.LocalPlayerInfo)) return ShowNameSet();
  constexpr int64_t kBetweenQuestionsSeconds = 2 * 86400;
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  if (root_.IsFirstLoad || now - PlayerPrefsManager::LastQuestion.Value() < kBetweenQuestionsSeconds) return;
  if (TryPromptForMessages() || AppRatingHelper::TryPromptUserForAppRating(root_))
    PlayerPrefsManager::LastQuestion.Set(now);
}

// Waits for a calm moment: the question must interrupt neither a dialog nor a tool in use, and not cover what the
// player is shown.
void SocialSystems::askWhenQuiet(int calmSeconds, int patienceSeconds) const {
  constexpr int kCalmSeconds = 5;
  constexpr double kAwaySeconds = 30;
  if (patienceSeconds <= 0) return;
  root_.BogTimeline->Insert(1, [this, alive = life_.ref(), calmSeconds, patienceSeconds, asked = base::utcNow()] {
    if (!alive) return;
    // After an absence, the player first sees what happened meanwhile.
    const bool wasAway = (base::utcNow() - asked).totalSeconds() > kAwaySeconds;
    const bool isQuiet = !wasAway && !root_.GameboardModel->AreOfflineEarningsWaiting() && !ToDoList::Busy() &&
                         !Flyoff::IsAnyToBeRead() && !root_.QuestStory->IsPlaying() && !TwinsAreShown() &&
                         root_.GameboardCameraSystem->IsFree() && !HotAirBalloon::IsWaitingForTap(root_) &&
                         SecondsUntilBuilt(root_, INFINITY) <= 0;  // the player waits for a house
    if (isQuiet && calmSeconds >= kCalmSeconds) return askNextQuestion();
    askWhenQuiet(isQuiet ? calmSeconds + 1 : 0, patienceSeconds - 1);
  });
}

SocialSystems::~SocialSystems() {
  following_.end();
  chats_.Dispose();
  root_.SocialManager = nullptr;
  root_.GameFacebookWrapper = nullptr;
  root_.PlayerNameCache = nullptr;
  root_.ChatManager = nullptr;
}

// Tells other players to read the new score. Tries again until the services have taken it.
base::Task<> SocialSystems::announceScore() {
  constexpr double kRetrySeconds = 15;
  if (std::exchange(isAnnouncing_, true)) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) isAnnouncing_ = false;
  });
  while (const int32_t untold = kUnannouncedScores.Value()) {
    const auto sendTask = sendScore();
    if (co_await base::within(life_, sendTask)) {
      kUnannouncedScores.Set(kUnannouncedScores.Value() - untold);
    } else {
      const auto resting = base::delay(kRetrySeconds);
      co_await base::within(life_, resting);
    }
  }
}

base::Task<bool> SocialSystems::sendScore() {
  ChatModel* notices = chats_.GetChat(ChatManager::kTempNotificationConversationId);
  if (!notices || !root_.ClientPackages->IsOnline()) co_return false;
  const auto syncing = root_.TransactionProcessor->SynchronizeAsync();  // they read it from the server
  const SyncResult synced = co_await base::within(life_, syncing);
  const PushResultType pushed = synced.GetLastPush().ResultType;
  if (pushed != PushResultType::PushedAllChanges && pushed != PushResultType::NoLocalChanges) co_return false;
  const auto sendTask = notices->SendMessage("ScoreChange", ChatMessage::Meta(ChatMessage::MessageType::Notification),
                                             PlayersCulture().language());
  co_return (co_await base::within(life_, sendTask)).IsSuccessful();
}

}  // namespace game
