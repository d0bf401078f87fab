/*
 * Keeps a list of unannounced changes in the preferences and sends it to the neighbours as chat
 * notices. NameChosen and ScoreChanged record the change first and then start SendPending, which
 * calls send until nothing is left. Since the state is stored, a call to SendPending after a
 * restart continues where it stopped.
 */
#include "game/social/player_news.h"

#include "game/account/client_packages.h"
#include "game/neighbours/chat/chat_manager.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/task.h"

namespace game {

// What the neighbours have not been told of.
static constexpr PrefKey<std::string> kUnannouncedName{"untoldName"};
// A count rather than a flag, so that send can tell changes it has announced from those that came
// meanwhile.
static constexpr PrefKey<int32_t> kUnannouncedScores{"untoldScores"};

void PlayerNews::NameChosen(const std::string& name) {
  kUnannouncedName.Set(name);
  sdk::LogExceptions(SendPending());
}

void PlayerNews::ScoreChanged() {
  kUnannouncedScores.Set(kUnannouncedScores.Value() + 1);
  sdk::LogExceptions(SendPending());
}

base::Task<> PlayerNews::SendPending() {
  constexpr double kRetrySeconds = 15;
  // One loop at a time. A second caller may leave at once, because the running loop reads the
  // preferences again in each round.
  if (std::exchange(isSending_, true)) co_return;
  // Frees the loop on every way out, exceptions included, but touches the member only if this
  // object still exists.
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) isSending_ = false;
  });
  while (kUnannouncedScores.Value() != 0 || !kUnannouncedName.Value().empty()) {
    const auto sendTask = send();
    // After a success the condition is checked again at once; after a failure the loop rests 15
    // seconds.
    if (co_await base::within(life_, sendTask)) continue;
    const auto resting = base::delay(kRetrySeconds);
    co_await base::within(life_, resting);
  }
}

base::Task<bool> PlayerNews::send() {
  if (!packages_.IsOnline()) co_return false;
  const std::string name = kUnannouncedName.Value();
  const int32_t scores = kUnannouncedScores.Value();
  const auto syncing = processor_.SynchronizeAsync();  // the neighbours read the score from the server
  const SyncResult synced = co_await base::within(life_, syncing);
  const PushResultType pushed = synced.GetLastPush().ResultType;
  // Anything unsent would let the neighbours read old data, so the notices wait until the push is
  // complete or had nothing to do.
  if (pushed != PushResultType::PushedAllChanges && pushed != PushResultType::NoLocalChanges) co_return false;
  // Not if the server has refused the name, or another phone has a newer one.
  if (!name.empty() && name == processor_.PrimaryPlayerBlob.PlayerName.Value()) {
    const auto sendTask = sendNotice(ChatManager::kTempNameChangeConversationId, "NameChange", name);
    if (!co_await base::within(life_, sendTask)) co_return false;
  }
  // Clears the name whether it was announced or is outdated, but keeps one chosen during the
  // waits. Done before the score notice, so a failure there doesn't repeat the name.
  if (kUnannouncedName.Value() == name) kUnannouncedName.Set("");
  if (scores == 0) co_return true;
  const auto sendTask = sendNotice(ChatManager::kTempNotificationConversationId, "ScoreChange", "");
  if (!co_await base::within(life_, sendTask)) co_return false;
  // Subtracts what was read at the start: with 3 then and 5 now, 2 remain and the loop sends
  // another notice.
  kUnannouncedScores.Set(kUnannouncedScores.Value() - scores);
  co_return true;
}

base::Task<bool> PlayerNews::sendNotice(const char* chat, const char* text, std::string name) {
  ChatModel* notices = chats_.GetChat(chat);
  if (!notices) co_return false;
  base::Value about = ChatMessage::Meta(ChatMessage::MessageType::Notification);
  if (!name.empty()) about.asMap().set(ChatMessage::kMetadataKeyName, name);
  const auto sendTask = notices->SendMessage(text, about, PlayersCulture().language());
  co_return (co_await base::within(life_, sendTask)).IsSuccessful();
}

}  // namespace game
