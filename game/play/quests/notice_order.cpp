#include "game/play/quests/notice_order.h"

#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/critters/balloon.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

bool IsTimeFor(Notice notice, const CityRoot& root) {
  const QuestStory* story = root.QuestStory;
  if (story && !story->HasLookedAround()) return false;
  if (notice == Notice::OfflineEarnings) return true;
  if (root.GameboardModel->AreOfflineEarningsWaiting()) return false;
  if (notice == Notice::Quest) return true;
  const GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  if (notice == Notice::Outro) return !camera.IsPresenting();
  if (story && story->IsPlaying()) return false;
  if (notice == Notice::News) return true;
  if (ToDoList::Busy() || camera.IsPresenting()) return false;
  if (notice == Notice::QuestPoints) return camera.IsFree();
  if (SecondsUntilBuilt(*root.Systems, INFINITY) > 0) return false;  // the player waits for a house
  if (notice == Notice::Lesson) return true;
  return camera.IsFree() && !Flyoff::IsAnyUnread() && !HotAirBalloon::IsWaitingForTap(*root.Systems, *root.UIContext);
}

// An advisor waits for an open lesson, which would block the scene, for the tools, with which the player may be
// building what the advisor asks for, and for what the scene would cover: a balloon in sight and its coins, or a
// building that was just paid for. Then the player must stop touching or moving the city, unless they have asked for
// the reward.
engine::Wait UntilAdvisorMaySpeak(const CityRoot& root) {
  constexpr double kRestSeconds = 0.7, kLongestWaitSeconds = 5,  // the player may continue
      kLongestBuildSeconds = 15, kBalloonSeconds = 6;            // an untapped balloon waits behind the scene
  const GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  const double calledAt = engine::frameTime().now;
  return engine::Wait([&root, &camera, startedAt = calledAt, freeAt = calledAt, focus = camera.FocusPoint.Value(),
                       movedAt = calledAt - kRestSeconds]() mutable {
    const double now = engine::frameTime().now;
    if (std::exchange(focus, camera.FocusPoint.Value()) != camera.FocusPoint.Value()) movedAt = now;
    const bool isBusy = AreToolsOnTop() || root.OuterToDoList->Controller();
    if (isBusy) startedAt = now;
    if (!isBusy && root.QuestStory->IsRewardAsked()) return true;
    const bool balloonInvites =
        now < startedAt + kBalloonSeconds && HotAirBalloon::IsWaitingForTap(*root.Systems, *root.UIContext);
    const bool isBuilding =
        now < startedAt + kLongestBuildSeconds &&
        (SecondsUntilBuilt(*root.Systems, kJustBegunSeconds) > 0 || !IsNewestBuildingSeen(root.ShownBoard));
    if (isBusy || balloonInvites || HotAirBalloon::IsShowingReward(*root.Systems) || isBuilding) {
      freeAt = now;
      return false;
    }
    return now - std::max(movedAt, root.QuestStory->TouchedAt()) >= kRestSeconds || now - freeAt >= kLongestWaitSeconds;
  });
}

// The player sees the city for a moment before the chest covers it. A player who has begun to build since the return is
// not interrupted; tools that were left open do not hold it back.
engine::Wait UntilOfflineEarningsMayShow(const CityRoot& root, std::function<bool()> catchesUp) {
  constexpr double kSeesCitySeconds = 2, kCalmSeconds = 0.6, kLongestWaitSeconds = 4, kServerAnswersSeconds = 7;
  constexpr double kLongestLoadingSeconds = 8;  // until the city is on the screen
  return engine::Wait([&root, catchesUp = std::move(catchesUp), returnedAt = engine::frameTime().now,
                       coveredAt = engine::frameTime().now, wereToolsLeftOpen = true]() mutable {
    const double now = engine::frameTime().now;
    const bool isBuilding = AreToolsOnTop() || IsMergeScreenOnTop();
    wereToolsLeftOpen = wereToolsLeftOpen && isBuilding;
    if (IsAdvisorOnTop() || IsFirstLookPending()) returnedAt = coveredAt = now;
    if (ToDoList::Busy() || root.OuterToDoList->Controller()) coveredAt = now;
    if (isBuilding && !wereToolsLeftOpen)
      returnedAt = coveredAt = now - kSeesCitySeconds + kCalmSeconds;  // they have seen the city
    if (!IsTimeFor(Notice::OfflineEarnings, root)) return now - returnedAt > kLongestLoadingSeconds;
    if (catchesUp() && now - returnedAt < kServerAnswersSeconds) return false;
    return now - coveredAt >= kSeesCitySeconds || now - returnedAt > kLongestWaitSeconds;
  });
}

}  // namespace game
