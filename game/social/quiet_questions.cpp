#include "game/social/quiet_questions.h"

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/data/schedule/timeline.h"
#include "game/play/quests/notice_order.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/social/app_rating.h"
#include "game/social/player_name.h"
#include "game/social/social_screens.h"

namespace game {

void QuietQuestions::AskSoon() const {
  constexpr int kPatienceSeconds = 90;
  askWhenQuiet(0, kPatienceSeconds);
}

void QuietQuestions::AskForMissingName() const {
  if (IsNameMissing(*root_.LocalPlayerInfo)) AskSoon();
}

// The question must interrupt neither a dialog nor a tool in use, and not cover what the player is shown.
void QuietQuestions::askWhenQuiet(int quietSeconds, int patienceSeconds) const {
  constexpr int kQuietSeconds = 5;
  constexpr double kAwaySeconds = 30, kRestSeconds = 1;
  if (patienceSeconds <= 0) return;
  root_.BogTimeline->Insert(1, [this, alive = life_.ref(), quietSeconds, patienceSeconds, asked = base::utcNow()] {
    if (!alive) return;
    // After an absence, the player first sees what happened meanwhile.
    const bool wasAway = (base::utcNow() - asked).totalSeconds() > kAwaySeconds;
    const bool isQuiet = !wasAway && IsTimeFor(Notice::Question, root_);
    const bool isTouching = root_.QuestStory && engine::frameTime().now < root_.QuestStory->TouchedAt() + kRestSeconds;
    if (isQuiet && quietSeconds >= kQuietSeconds && !isTouching) return askNextQuestion();
    askWhenQuiet(isQuiet ? quietSeconds + 1 : 0, patienceSeconds - 1);
  });
}

// None but the name for new players, and the next one after two days at the earliest.
void QuietQuestions::askNextQuestion() const {
  if (IsNameMissing(*root_.LocalPlayerInfo)) return RequirePlayerName();
  constexpr int64_t kBetweenQuestionsSeconds = 2 * 86400;
  const auto now = static_cast<int64_t>(base::utcNow().unixSeconds());
  if (root_.IsFirstLoad || now - PlayerPrefsManager::LastQuestion.Value() < kBetweenQuestionsSeconds) return;
  if (TryAskForPushMessages() || AppRatingHelper::TryPromptUserForAppRating(root_))
    PlayerPrefsManager::LastQuestion.Set(now);
}

}  // namespace game
