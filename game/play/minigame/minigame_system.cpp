/*
 * Reports when minigames become playable and when the day changes. CheckMinigames fills the set of
 * unreported games, and Update, which has to be called regularly, raises OnMinigameReady for those
 * whose cooldown is over and removes them. Playing a game or entering the player's own city fills
 * the set again, so listeners must accept repeated reports.
 */
#include "game/play/minigame/minigame_system.h"

#include "base/tasks/clock.h"
#include "engine/scene/safely.h"
#include "game/data/records/presentation.h"
#include "game/data/save/player_blob.h"
#include "game/play/minigame/minigame_day.h"
#include "game/shell/model_root.h"

namespace game {

static constexpr float kDefaultCooldownSeconds = 7200;

MinigameSystem& MinigameSystem::Instance() { return *ModelRoot::Instance().MinigameSystem; }

// Starting with today's number keeps the first Update from announcing a new day.
MinigameSystem::MinigameSystem(const IProtoDatabase& db, const PlayerBlob& blob, GameboardModel& board)
    : db_(db), blob_(blob), day_(MinigameDay::Today()) {
  boardSubscription_ = board.OnGameboardInitialized.on(engine::safely([this, &board] {
    if (board.City() && !board.IsVisiting()) CheckMinigames();
  }));
}

float MinigameSystem::GetCooldownSeconds(std::string_view minigame) const {
  const auto* record = db_.GetDataByTypeAndId<ProtoMinigame>(minigame);
  const base::OffsetDate* playedAt = blob_.LastMinigameTimes.find(minigame);
  if (!playedAt) return 0;
  const base::TimeSpan passed = base::offsetNow() - *playedAt;
  // Goes below zero once the wait is over: 7200 seconds of cooldown, played 7500 ago, gives -300.
  // Callers therefore test for <= 0.
  return (record ? record->CooldownSeconds : kDefaultCooldownSeconds) - static_cast<float>(passed.totalSeconds());
}

void MinigameSystem::CheckMinigames() {
  unreportedGames_.clear();
  for (const ProtoMinigame& minigame : db_.GetDataByType<ProtoMinigame>()) unreportedGames_.insert(minigame.id);
  // Makes the next Update check at once instead of waiting out the quarter second.
  nextCheckAt_ = 0;
}

void MinigameSystem::MinigamePlayed(const std::string& minigame) {
  OnMinigamePlayed.raise(minigame);
  CheckMinigames();
}

void MinigameSystem::Update() {
  const double now = base::steadyNow().totalSeconds();
  if (now < nextCheckAt_) return;
  nextCheckAt_ = now + 0.25;
  if (const int32_t today = MinigameDay::Today(); std::exchange(day_, today) != today) OnMinigameRollOver.raise();
  std::vector<std::string> ready;
  // Collected first, because a listener may call CheckMinigames and change the set while it is
  // being walked.
  for (const std::string& minigame : unreportedGames_) {
    if (GetCooldownSeconds(minigame) <= 0) ready.push_back(minigame);
  }
  for (const std::string& minigame : ready) {
    if (unreportedGames_.erase(minigame)) OnMinigameReady.raise(minigame);
  }
}

}  // namespace game
