/*
 * Builds the chat, the neighbours' names, the social network, friends and news from the client's
 * packages, and ties them to the rest of the game by events. The constructor creates the members,
 * enters four of them in the ModelRoot and then calls the follow, ask and answer methods, which
 * add their listeners to subscriptions_. From then on events drive the work, such as a new
 * session, a chosen name, changed points or a request for a screen. The destructor ends the
 * listeners before it disposes of the chats.
 */
#include "game/social/social_systems.h"

#include "base/io/files.h"
#include "engine/device/facts.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/account/incentive_chest.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/minigame/minigame.h"
#include "game/play/minigame/minigame_day.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_screens.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/contest_results.h"
#include "game/social/network/graph_stand_in.h"
#include "game/social/player_name.h"
#include "game/social/social_button.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/new_player.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/simple_dialog.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/realtime/package.h"
#include "sdk/tasks/task.h"

namespace game {

// The SDK may come without a conversation part; this function and the next then give null instead
// of reaching through it.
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
  // The task is returned before the player has answered. Each button holds a copy of `answered`
  // and completes that task later with true or false.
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

// Later members are given earlier ones: players_ and news_ need chats_, and friends_ needs
// network_ and pictures_. Members are created in the order of their declaration, not of this list,
// so the class has to declare them in a fitting order.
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
      friends_(network_, *root.PlayerSummaries, pictures_, host,
               {.Pid = [&packages] { return packages.Pid.Value(); },
                .Account =
                    [&packages] {
                      // Looked up at each call, so that an account which appears after
                      // construction is found; without an authentication package the answer is
                      // null. `packages` is captured by reference and must outlive friends_.
                      const auto& package = packages.Sdk().Authentication();
                      return package ? package->Flow()->Account() : nullptr;
                    },
                .IsRewardWaiting =
                    [&processor = *root.TransactionProcessor] {
                      return IncentiveChest(processor, NewPlayer::Setting_FBConnect_Chest).IsWaiting();
                    }}),
      news_(chats_, packages, *root.TransactionProcessor),
      questions_(root) {
  // Comes before the methods below, because their listeners may open screens that find the chats
  // and names through ModelRoot; SocialPanelViewModel::Open uses its ChatManager without a check.
  entries_.Add(root_.ChatManager, &chats_);
  entries_.Add(root_.PlayerNameCache, &players_);
  entries_.Add(root_.GameFacebookWrapper, &network_);
  entries_.Add(root_.SocialManager, &friends_);
  followChats(packages);
  // With the setting off, friends_ still exists and can be found through the root, but nothing
  // here loads it.
  if (root.ProtoDB->SettingAsBool("fb_friends_onoff")) followNetwork(packages);
  askForName(packages);
  answerScreenRequests(packages);
  subscriptions_ += MilestoneCelebrated().on(engine::safely([this] { questions_.AskSoon(); }));
  subscriptions_ += root.GameboardModel->ContestResultsDue.on(engine::safely(ShowContestResults));
  subscriptions_ += root.GameboardModel->UnfinishedVisitFound.on(
      engine::safely([this](sdk::Pid, const std::string& city, const std::string&) { continueVisit(city); }));
}

void SocialSystems::followChats(ClientPackages& packages) {
  if (const auto& line = packages.Sdk().Tessel()) {
    subscriptions_ += line->Client()->SessionEstablished.on(engine::safely([this, &packages](const auto&) {
      if (!packages.Client()->HasUserAuth()) return;  // the player may have logged out meanwhile
      chats_.CatchUp();
      players_.RetryFetch();
    }));
  }
  subscriptions_ += OwnNameChosen().on(engine::safely([this](const std::string& name) { news_.NameChosen(name); }));
  subscriptions_ += root_.GameboardModel->ContestPointsChanged.on(engine::safely([this] { news_.ScoreChanged(); }));
  // A changed fetch result may mean that the services can be reached again, so waiting news gets
  // another try. This needs no new score or name, and thus also serves news left from before a
  // restart. If there is no such chat, this trigger is missing.
  if (const ChatModel* notices = chats_.GetChat(ChatManager::kTempNotificationConversationId))
    subscriptions_ +=
        notices->LastFetchSucceeded.Changed.on(engine::safely([this] { sdk::LogExceptions(news_.SendPending()); }));
}

void SocialSystems::followNetwork(const ClientPackages& packages) {
  // Serves both the first call and each later change of LoggedIn; a change to logged out loads
  // nothing.
  const auto load = [this, &packages] {
    if (packages.LoggedIn.Value()) friends_.Load();
  };
  load();  // the player is usually logged in before there is a session
  subscriptions_ += packages.LoggedIn.Changed.on(engine::safely(load));
}

void SocialSystems::askForName(const ClientPackages& packages) {
  subscriptions_ += NameRequested().on(engine::safely(RequirePlayerName));
  subscriptions_ += root_.GameboardModel->OfflineEarningsSettled.on(engine::safely([this] {
    if (root_.GameboardModel->IsSocialEnabled() && PlayerPrefsManager::PreferredName.Value().empty())
      RequirePlayerName();
  }));
  // Asks once now, since the listener below hears only of later changes and the Pid may be there
  // already.
  questions_.AskForMissingName();
  // The player may log in later.
  subscriptions_ += packages.Pid.Changed.on(engine::safely([this] { questions_.AskForMissingName(); }));
}

void SocialSystems::answerScreenRequests(const ClientPackages& packages) {
  subscriptions_ += root_.ScreenRequests->TeamRequested.on(engine::safely([&packages] {
    // Results that are due take the place of the panel. Offline they are not even asked for, and
    // if ShowContestResults returns false the panel opens as usual.
    if (packages.IsOnline() && ShowContestResults()) return;
    if (IsSocialPanelOnTop()) return;
    const SocialButtonViewModel* button = SocialButtonViewModel::Instance();
    // GetBadge is above 0 only if unread messages are the sole news. So 3 messages open the chat,
    // while 3 messages and a changed rank, or no news at all, open the page used last.
    const bool showsMessageCount = button && button->GetBadge() > 0;
    ShowSocialPanel(showsMessageCount ? std::optional(SocialPage::CHAT) : std::nullopt);
  }));
  subscriptions_ +=
      root_.ScreenRequests->TeamGamesRequested.on(engine::safely([] { ShowSocialPanel(SocialPage::GAMES); }));
}

// Returns to the neighbour whose game the player has left. Without one, the contest's results may be due.
void SocialSystems::continueVisit(const std::string& city) const {
  // The first minigame with a host that was not closed today decides. If the first has no entry,
  // its host is 0 and it is skipped; if the second has host 77, the visit goes to 77 and the
  // search ends. It ends too if a visit is in the list already, so that neither a second visit nor
  // the contest's results are added.
  for (const std::string& minigame : MinigameDay::MinigameIds()) {
    const int64_t host = root_.GameboardModel->City()->MinigameHosts.valueOr(minigame, 0);
    if (host < 1 || WasClosedToday(minigame)) continue;
    const bool isThere = root_.InnerToDoList->Contains(screens::kVisit);  // if a newer save came
    // Marked as begun by the game, so the player gets no message if the city cannot be reached.
    if (!isThere) ShowVisit(host, city, minigame, VisitBegunBy::Game);
    return;
  }
  ShowContestResults();
}

SocialSystems::~SocialSystems() {
  // The listeners capture `this` and use chats_, players_ and news_, so they have to end before
  // the chats are disposed of and the members destroyed.
  subscriptions_.end();
  chats_.Dispose();
}

}  // namespace game
