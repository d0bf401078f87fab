#include "game/play/quests/notice_order.h"

#include "base/tasks/clock.h"
#include "engine/device/input.h"
#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/input/input_system.h"
#include "game/play/critters/balloon.h"
#include "game/play/hud/hud_room.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

using Root = const CityRoot&;

struct Cause {
  const char* name;
  bool (*holds)(Root);
  // How long a notice waits for it once the causes before it have ended. Notices that hurry ignore causes with a limit.
  double limitSeconds = INFINITY;
};
constexpr Cause withoutLimit(Cause cause) { return {cause.name, cause.holds}; }

// The player looks at the city, then takes what it has earned meanwhile.
bool isVisitBeginning(Root root) {
  return !root.QuestStory || !root.QuestStory->HasLookedAround() || root.GameboardModel->AreOfflineEarningsWaiting();
}

bool isCardHidden(Root) {
  const QuestViewModel* card = QuestViewModel::Instance();
  return card && card->GetState() == QuestViewModel::State::HIDDEN;
}

// The player is building what a quest asks for, or looks for a few points; hundreds take days.
bool isBusyWithQuest(Root root) {
  constexpr int32_t kFewPoints = 10;
  const QuestHints* hints = QuestHints::Instance();
  const ProtoQuest* quest = root.QuestStory->Current();
  return quest && ((hints && hints->IsUnderWay(*quest)) ||
                   (QuestHelper::AsksForPoints(*quest) && quest->goalAmount <= kFewPoints));
}

// The city then loses its earnings, and asks for something to be built where a lesson would explain the hourly rate.
bool isPurseFull(Root root) {
  const PlayerBlob& blob = root.LocalPlayerInfo->Blob;
  return blob.GetInventoryAmount(kCoin) >= BuffHelper::GetMaxGold(*root.ProtoDB, blob);
}

// A complaint, for example. Signs give way to nothing else.
bool isAnythingOpened(Root) {
  constexpr glm::vec2 kAnywhere(1e6f);
  return !OverlayPlace().IsFree(OverlayKind::Sign, {-kAnywhere, kAnywhere});
}

constexpr Cause kStart{"the start of the visit", isVisitBeginning},
    kStory{"the story", [](Root root) { return root.QuestStory->IsPlaying() || root.QuestStory->IsIntroducing(); }},
    kReward{"the joy about a reward", [](Root root) { return root.QuestStory->IsEnjoyingReward(); }, 8},
    kQuest{"the quest", isBusyWithQuest}, kCard{"the quest's card", isCardHidden},
    kScreen{"a screen", [](Root root) { return root.InnerToDoList->Controller() || root.OuterToDoList->Controller(); }},
    kCelebration{"a celebration", [](Root) { return IsCelebrationPending(); }},
    kShow{"what the camera shows", [](Root root) { return root.GameboardCameraSystem->IsPresenting(); }},
    kCamera{"the camera", [](Root root) { return !root.GameboardCameraSystem->IsFree(); }},
    kMove{"the moving camera", [](Root root) { return root.GameboardCameraSystem->IsMoving(); }, 5},
    kHands{"the player's hands", [](Root root) { return engine::frameTime().now < root.InputSystem->TouchedAt + 0.7; },
           60},
    kBalloon{"a balloon", [](Root root) { return HotAirBalloon::IsWaitingForTap(*root.Systems, *root.UIContext); }, 6},
    kCoins{"a balloon's coins", [](Root root) { return HotAirBalloon::IsShowingReward(*root.Systems); }, 6},
    kSites{"a construction", [](Root root) { return SecondsUntilBuilt(*root.Systems, INFINITY) > 0; }},
    kNewSite{"a new construction", [](Root root) { return SecondsUntilBuilt(*root.Systems, kJustBegunSeconds) > 0; },
             15},
    kBuilding{"a new building", [](Root root) { return !IsNewestBuildingSeen(root.ShownBoard); }, 15},
    kText{"a rising text", [](Root) { return Flyoff::IsAnyRising(); }, 2.4},
    kUnread{"an unread text", [](Root) { return Flyoff::IsAnyUnread(); }, 3.6},
    kFullPurse{"room in the purse", isPurseFull}, kOpened{"what the player has opened", isAnythingOpened},
    kTaskButton{"the button of the tasks", [](Root) { return !IsTaskButtonVisible(); }};

// No notice comes while a finger is down.
constexpr struct Row {
  Notice notice;
  const char* name;
  double calmSeconds;  // without a touch or any of the causes
  Cause causes[10];    // in their order
} kRows[] = {
    {Notice::NextQuest, "The next quest", 0, {kStart, kShow, kCard, kReward}},
    {Notice::QuestEnd, "The end of a quest", 0, {kStart, kShow, kCard}},
    {Notice::QuestEndWhenIdle, "The end of a quest", 0, {kStart, kShow, kCard, kScreen, kCelebration}},
    {Notice::QuestBuilding, "A quest's building", 0, {kBuilding, kText, kUnread}},
    {Notice::QuestGift, "A quest's gift", 0, {kScreen}},
    {Notice::Advisor, "An advisor", 0, {kScreen, kShow, kBalloon, kCoins, kNewSite, kBuilding, kMove, kHands}},
    {Notice::Discovery, "A discovery", 0, {kScreen, kShow, kBuilding, kText, kUnread, kMove, kHands}},
    {Notice::DiscoveredAnimal, "A discovered animal", 0, {kScreen, kShow, kText, kUnread, kMove, kHands}},
    {Notice::NewLand, "New land", 1.6, {kStart, kStory, kScreen, kCelebration, kShow, kBuilding, kText, kUnread}},
    {Notice::TaskNote,
     "A task's note",
     0.4,
     {kStart, kStory, kScreen, kCelebration, kShow, kTaskButton, kBuilding, kText, kUnread}},
    {Notice::YesterdaysPrizes, "A list of prizes", 1, {kStart, kScreen, kShow, kTaskButton, kBuilding, kText, kUnread}},
    {Notice::WantedPoint, "A wanted point", 3, {kStart, kStory, kScreen, kCamera}},
    {Notice::ContestResult, "The result of a contest", 0, {kStart, kStory, kScreen, kShow, kHands}},
    {Notice::Lesson, "A lesson", 14, {kStart, kStory, kScreen, kShow, kSites, kQuest, kFullPurse, kOpened}},
    {Notice::Question,
     "A question",
     6,
     {kStart, kStory, kScreen, kCamera, kSites, kOpened, withoutLimit(kUnread), withoutLimit(kBalloon)}}};

class NoticeTurn {
 public:
  NoticeTurn(Notice notice, const CityRoot& root)
      : row_(*std::ranges::find(kRows, notice, &Row::notice)), root_(root) {}

  bool hasCome() {
    const double now = engine::frameTime().now;
    const bool isAsked = row_.notice <= Notice::DiscoveredAnimal && root_.QuestStory->IsRewardAsked();
    // After an absence, the player first sees what has happened meanwhile, so the calm begins again.
    constexpr double kAwaySeconds = 5;
    const base::TimeSpan clock = base::steadyNow();
    if ((clock - std::exchange(askedAt_, clock)).totalSeconds() > kAwaySeconds) startedAt_ = now;
    double endedAt = startedAt_;  // when the causes so far have ended
    const char* reason = nullptr;
    for (size_t i = 0; i < heldAt_.size() && row_.causes[i].holds && !reason; ++i) {
      const Cause& cause = row_.causes[i];
      const bool counts = cause.limitSeconds == INFINITY || (!isAsked && now - endedAt < cause.limitSeconds);
      if (counts && cause.holds(root_)) reason = cause.name, heldAt_[i] = now;
      endedAt = std::max(endedAt, heldAt_[i]);
    }
    if (!reason &&
        (engine::input().isTouched() || now - std::max(endedAt, root_.InputSystem->TouchedAt) < row_.calmSeconds))
      reason = "a calm moment";
    if (std::exchange(reason_, reason) != reason && reason)
      sdk::Log<Notice>::Info("{0} waits for {1}.", row_.name, reason);
    return !reason;
  }

 private:
  const Row& row_;
  const CityRoot& root_;
  double startedAt_ = engine::frameTime().now;
  std::array<double, std::size(Row().causes)> heldAt_{};  // when each cause last kept the notice waiting
  base::TimeSpan askedAt_ = base::steadyNow();
  const char* reason_ = nullptr;
};

}  // namespace

engine::Wait TurnOf(Notice notice, const CityRoot& root) {
  return engine::Wait([turn = std::make_shared<NoticeTurn>(notice, root)] { return turn->hasCome(); });
}

// The player sees the city for a moment before the chest covers it. A player who has begun to build since the return is
// not interrupted; tools that were left open do not hold it back.
engine::Wait UntilOfflineEarningsMayShow(const CityRoot& root, std::function<bool()> catchesUp) {
  constexpr double kSeesCitySeconds = 2, kCalmSeconds = 0.6, kLongestWaitSeconds = 4, kServerAnswersSeconds = 7;
  constexpr double kLongestLoadingSeconds = 8;  // until the city is on the screen
  return engine::Wait([&root, catchesUp = std::move(catchesUp), returnedAt = engine::frameTime().now,
                       coveredAt = engine::frameTime().now, wereToolsLeftOpen = true]() mutable {
    if (engine::input().isTouched()) return false;
    const double now = engine::frameTime().now;
    const bool isBuilding = AreToolsOnTop() || IsMergeScreenOnTop();
    wereToolsLeftOpen = wereToolsLeftOpen && isBuilding;
    if (IsAdvisorOnTop() || IsFirstLookPending()) returnedAt = coveredAt = now;
    if (ToDoList::Busy() || root.OuterToDoList->Controller()) coveredAt = now;
    if (isBuilding && !wereToolsLeftOpen)
      returnedAt = coveredAt = now - kSeesCitySeconds + kCalmSeconds;  // they have seen the city
    if (root.QuestStory && !root.QuestStory->HasLookedAround()) return now - returnedAt > kLongestLoadingSeconds;
    if (catchesUp() && now - returnedAt < kServerAnswersSeconds) return false;
    return now - coveredAt >= kSeesCitySeconds || now - returnedAt > kLongestWaitSeconds;
  });
}

}  // namespace game
