/*
 * Waits for a quiet moment and then asks the player at most one question. AskSoon starts a routine
 * that checks each frame whether it is the turn of a question, and askNextQuestion picks which.
 */
#include "game/social/quiet_questions.h"

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/city/city_systems.h"
#include "game/play/quests/notice_order.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/app_rating.h"
#include "game/social/player_name.h"
#include "game/social/social_screens.h"

namespace game {

void QuietQuestions::AskSoon() {
  // A newer request replaces the waiting one, so two never ask together and the patience starts
  // afresh.
  routine_.stop();
  routine_ = root_.Systems->Session.StartRoutine(askWhenQuiet());
}

void QuietQuestions::AskForMissingName() {
  if (IsNameMissing(*root_.LocalPlayerInfo)) AskSoon();
}

engine::Routine QuietQuestions::askWhenQuiet() const {
  constexpr double kPatienceSeconds = 90;
  const engine::Wait turn = TurnOf(Notice::Question, root_);
  // After 90 seconds without a turn the routine ends and asks nothing.
  for (const double latestAt = engine::frameTime().now + kPatienceSeconds; engine::frameTime().now < latestAt;) {
    if (turn.ready()) co_return askNextQuestion();
    co_yield engine::NextFrame{};
  }
}

// None but the name for new players, and the next one after two days at the earliest.
void QuietQuestions::askNextQuestion() const {
  if (IsNameMissing(*root_.LocalPlayerInfo)) return RequirePlayerName();
  constexpr int64_t kBetweenQuestionsSeconds = 2 * 86400;
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  if (root_.IsFirstLoad || now - PlayerPrefsManager::LastQuestion.Value() < kBetweenQuestionsSeconds) return;
  // The second question is tried only if the first wasn't shown. If neither was, the time stays
  // unchanged and the next success may try again.
  if (TryAskForPushMessages() || AppRatingHelper::TryPromptUserForAppRating(root_))
    PlayerPrefsManager::LastQuestion.Set(now);
}

}  // namespace game
