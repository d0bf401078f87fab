#include "game/social/social_systems.h"

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/facts.h"
#include "engine/scene/safely.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/quests/show.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/words.h"
#include "game/social/app_rating.h"
#include "game/social/show.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/bootstrap/settings.h"
#include "sdk/services/conversation/conversation_client.h"
#include "sdk/services/identity/identity_client.h"
#include "sdk/services/messaging/messaging_service.h"
#include "sdk/services/realtime/package.h"
#include "sdk/tasks/task.h"

namespace game {

static ChatModel::Service serviceOf(const sdk::ZarediVireve& sdk) {
  return sdk.Conversation() ? sdk.Conversation()->Service() : nullptr;
}
static std::shared_ptr<sdk::ConversationNotifierBase> notifierOf(const sdk::ZarediVireve& sdk) {
  return sdk.Conversation() ? sdk.Conversation()->Notifier() : nullptr;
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
                .Identity = packages.Sdk().Identity() ? packages.Sdk().Identity()->Service() : nullptr,
                .Messaging = packages.Sdk().Messaging() ? packages.Sdk().Messaging()->Service() : nullptr,
                .Host = host,
                .FacebookAppId = packages.Sdk().Settings()->FacebookSettings.FacebookAppId,
                .LocalPlayer = [&packages] { return packages.Pid.Value(); }}),
      pictures_(base::joinPath(engine::deviceFacts().dataFolder, "socialimages"), packages.Sdk().Net()->WebClient()),
      friends_(network_, *root.PlayerSummaries, pictures_, host, [&packages] { return packages.Pid.Value(); }) {
  root_.ChatManager = &chats_;
  root_.PlayerNameCache = &players_;
  root_.GameFacebookWrapper = &network_;
  root_.SocialManager = &friends_;
  if (const auto& line = packages.Sdk().Tessel())
    following_ += line->Client()->SessionEstablished.on(engine::safely([this](const auto&) { chats_.CatchUp(); }));
  following_ += root.GameboardModel->ScoreReported.on(engine::safely([this] { sdk::LogExceptions(tellScore()); }));
  following_ += root.GameboardModel->ContestResultsDue.on(engine::safely(ShowContestResults));
  following_ += AskForName().on(engine::safely(ShowNameSet));
  following_ += Celebrated().on(engine::safely([this] { askSomething(); }));
  following_ += root.GameboardModel->VisitFound.on(
      engine::safely([](sdk::Pid host, const std::string& city, const std::string& minigame) {
        ShowVisit(host.Value(), city, minigame);
      }));
}

// One question after a joy, none to somebody who has just begun, and the next not before two days have passed.
void SocialSystems::askSomething() const {
  constexpr int64_t kRest = 2 * 86400;
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  if (root_.IsFirstLoad || now - PlayerPrefsManager::LastQuestion.Value() < kRest) return;
  if (TryPromptForMessages() || AppRatingHelper::TryPromptUserForAppRating(root_))
    PlayerPrefsManager::LastQuestion.Set(now);
}

SocialSystems::~SocialSystems() {
  following_.end();
  chats_.Dispose();
  root_.SocialManager = nullptr;
  root_.GameFacebookWrapper = nullptr;
  root_.PlayerNameCache = nullptr;
  root_.ChatManager = nullptr;
}

// The others read the new score from the server, so it has to be there first.
base::Task<> SocialSystems::tellScore() {
  const auto syncing = root_.TransactionProcessor->SynchronizeAsync();
  co_await base::within(life_, syncing);
  ChatModel* notices = chats_.GetChat(ChatManager::kTempNotificationConversationId);
  if (!notices) co_return;
  const auto sending = notices->SendMessage("ScoreChange", ChatMessage::Meta(ChatMessage::MessageType::Notification),
                                            playersCulture().language());
  (co_await base::within(life_, sending)).PreventUncheckedError();
}

}  // namespace game
