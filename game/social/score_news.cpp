/*
 * Keeps a saved count of score changes and turns it into notification messages in the neighbours'
 * chat. ScoreChanged raises the count and starts SendPending, which calls send until the count is
 * zero. send synchronizes the transactions before it posts the message, so that whoever gets the
 * message finds the new score on the server.
 */
#include "game/social/score_news.h"

#include "game/account/client_packages.h"
#include "game/neighbours/chat/chat_manager.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/task.h"

namespace game {

// Changes that the neighbours have not been told of.
static constexpr PrefKey<int32_t> kUnannouncedScores{"untoldScores"};

void ScoreNews::ScoreChanged() {
  kUnannouncedScores.Set(kUnannouncedScores.Value() + 1);
  sdk::LogExceptions(SendPending());
}

base::Task<> ScoreNews::SendPending() {
  constexpr double kRetrySeconds = 15;
  // A call during a running loop returns at once; that loop reads the count again and so covers
  // the new change.
  if (std::exchange(isSending_, true)) co_return;
  const base::Hold cleanup([this, alive = life_.ref()] {
    if (alive) isSending_ = false;
  });
  while (const int32_t untold = kUnannouncedScores.Value()) {
    const auto sendTask = send();
    if (co_await base::within(life_, sendTask)) {
      // Subtracts instead of writing 0, because more changes may come during the wait: with untold
      // 2 and one new change the count is 3, and the 1 left makes the loop send again.
      kUnannouncedScores.Set(kUnannouncedScores.Value() - untold);
    } else {
      const auto resting = base::delay(kRetrySeconds);
      co_await base::within(life_, resting);
    }
  }
}

base::Task<bool> ScoreNews::send() {
  ChatModel* notices = chats_.GetChat(ChatManager::kTempNotificationConversationId);
  if (!notices || !packages_.IsOnline()) co_return false;
  const auto syncing = processor_.SynchronizeAsync();  // they read it from the server
  const SyncResult synced = co_await base::within(life_, syncing);
  const PushResultType pushed = synced.GetLastPush().ResultType;
  if (pushed != PushResultType::PushedAllChanges && pushed != PushResultType::NoLocalChanges) co_return false;
  const auto sendTask = notices->SendMessage("ScoreChange", ChatMessage::Meta(ChatMessage::MessageType::Notification),
                                             PlayersCulture().language());
  co_return (co_await base::within(life_, sendTask)).IsSuccessful();
}

}  // namespace game
