#include "game/play/quests/quest_card.h"

#include <cmath>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/hud/make_room.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/newest_seen.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/words.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board_look.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/shown_board.h"

namespace game {

QuestViewModel* QuestViewModel::Instance() { return engine::singleton<QuestViewModel>.get(); }

void QuestViewModel::onStarted() {
  engine::singleton<QuestViewModel> = this;
  ViewModelBase::Initialize();
  listen(QuestPauseChanged(), [this](bool waits) { waits ? ForceOffscreen() : ForceOnscreen(); });
  if (const auto* rect = object().get<engine::Rect>()) startPosition_ = glm::vec2(rect->anchored());
  const ModelRoot* session = ModelRoot::Current();
  if (!session || !session->City || !session->LocalPlayerInfo) return setUpdates(Updates::None);
  root_ = session;
  const auto onProgress = engine::safely([this] { NotifyProgress(); });
  listen(root_->LocalPlayerInfo->Blob.QuestProgress.Changed, onProgress);
  listen(root_->LocalPlayerInfo->Blob.CompletedQuest.Changed, onProgress);  // a sync passes old quests
  listen(root_->GameboardModel->CityScore.Changed, onProgress);
  listen(root_->CitySimFast->OnReport, onProgress);
  slideOffset_ = slideStart_ = -contentOpenX;
  NotifyPropertyChanged("GetRootPosition");
}

static bool isCompletePending() { return QuestStory::Instance() && QuestStory::Instance()->IsCompletePending(); }

const ProtoQuest* QuestViewModel::currentQuest() const {
  return QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
}

// ---- coming and going ----------------------------------------------------------------------------------------------

void QuestViewModel::SetState(State state) {
  if (state == state_) return;
  isPlaceShown_ = state == State::OPEN || (state == State::COMPLETE && isPlaceShown_);
  state_ = state;
  NotifyPropertyChanged("GetState");
}

void QuestViewModel::ForceOffscreen() {
  if (state_ == State::HIDDEN) return;
  stateBefore_ = state_;
  SetState(State::HIDDEN);
}
void QuestViewModel::ForceOnscreen() {
  if (state_ == State::HIDDEN) SetState(stateBefore_);
}

void QuestViewModel::updateDone() {
  constexpr float kFillSeconds = 0.25f;  // the same as in the template's bar
  fullBarSeconds_ =
      shownQuest_ && GetProgress() >= GetGoal() ? fullBarSeconds_ + static_cast<float>(engine::frameTime().delta) : 0;
  if (std::exchange(isDone_, fullBarSeconds_ >= kFillSeconds) == isDone_) return;
  for (const char* name : {"IsDone", "GetCountAlpha", "GetAdvisorModel"}) NotifyPropertyChanged(name);
}

// The latest building may be behind the card's place, so the card waits until that has been shown and celebrated. The
// same holds for the price that the player has just paid.
void QuestViewModel::onUpdate() {
  updateDone();
  if (const auto now = computeMinutesLeft(); std::exchange(shownMinutesLeft_, now) != now) {
    for (const char* name : {"GetDirectiveKey", "GetExplanationKey", "GetCount", "GetProgressRatio"})
      NotifyPropertyChanged(name);
  }
  const auto canAppear = [this] {
    return IsNewestSeen(root_->ShownBoard) && !ProjectIsCelebrated() && !CoinWalletViewModel::ShowsPayment();
  };
  const bool isVisible = HUDTween::Showing(pieces::kQuestCard),
             slidesIn = isPlaceShown_ && ((slidesIn_ && isVisible) || canAppear());
  if (std::exchange(slidesIn_, slidesIn) != slidesIn) {
    slideSeconds_ = 0;
    slideStart_ = slideOffset_;
  }
  constexpr float kSlideSeconds = 0.2f;  // after that the card is hidden, and can move at once
  hiddenSeconds_ = isVisible ? 0 : hiddenSeconds_ + static_cast<float>(engine::frameTime().delta);
  const float duration = hiddenSeconds_ > kSlideSeconds ? 0
                         : slidesIn                     ? onscreenDurationSeconds
                                                        : offscreenDurationSeconds;
  const float target = slidesIn ? 0 : -contentOpenX, before = slideOffset_;
  if (duration > slideSeconds_) {
    slideSeconds_ = std::min(slideSeconds_ + static_cast<float>(engine::frameTime().delta), duration);
    slideOffset_ = slideStart_ + (target - slideStart_) * (slidesIn ? InCurve : OutCurve).at(slideSeconds_ / duration);
  } else {
    slideOffset_ = slideStart_ = target;
  }
  if (slideOffset_ != before) NotifyPropertyChanged("GetRootPosition");
  arrived_ = slidesIn && isVisible && slideOffset_ == 0;
  if (const int32_t now = arrived_ ? goalProgress() : shownProgress_; std::exchange(shownProgress_, now) != now)
    NotifyProgress();
}

// Between two quests, no advisor speaks and the player may look at buildings.
bool QuestViewModel::AllowsBuildingTaps() const {
  const QuestStory* story = QuestStory::Instance();
  const bool isExplained = story && !story->IsIntroducing() && state_ != State::HIDDEN;
  const bool ready = (isExplained || state_ == State::OPEN || state_ == State::SILENT) && !isCompletePending();
  return !root_ || ready || !currentQuest();
}

// ---- what it shows -------------------------------------------------------------------------------------------------

std::string QuestViewModel::textKey(const char* suffix) const {
  return shownQuest_ ? QuestKey(*shownQuest_, suffix) : "";
}

std::string QuestViewModel::GetAdvisor() const {
  return shownQuest_ ? AdvisorPicture(*root_->ProtoDB, *shownQuest_) : "";
}
std::string QuestViewModel::GetAdvisorModel() const { return AdvisorModelOf(GetAdvisor(), isDone_); }

int32_t QuestViewModel::GetCoinReward() const {
  int32_t coins = 0;
  for (const ProtoQuestReward& reward : shownQuest_ ? shownQuest_->Rewards : std::vector<ProtoQuestReward>())
    coins += reward.coinAmount;
  return coins;
}

bool QuestViewModel::HasRewards() const { return RewardAnchor && !RewardAnchor->children().empty(); }

int32_t QuestViewModel::goalProgress() const {
  if (!shownQuest_) return 0;
  if (shownQuest_ != currentQuest() || isCompletePending()) return GetGoal();
  const PlayerBlob& save = root_->LocalPlayerInfo->Blob;
  const auto& city = root_->GameboardModel->City();
  int32_t progress = save.QuestProgress.Value();
  if (shownQuest_->goalType == QuestGoalType::CITY_SCORE)
    progress = DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, save);
  if (shownQuest_->goalType == QuestGoalType::COINS_PER_HOUR) progress = city ? city->AverageCurrencyPerHour[kCoin] : 0;
  return std::min(progress, GetGoal());
}

// Where the building that the quest asks for is under construction, or waits for a tap to unwrap it. A contest may have
// brought another one: the first that is ready counts. Nothing for what takes less than an hour.
static std::optional<TileCoordinates> siteOf(const ProtoQuest& quest, const ModelRoot& root) {
  constexpr int32_t kHourSeconds = 3600;
  const auto* building = root.ProtoDB->GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
  if (quest.goalType != QuestGoalType::BUILD || !building ||
      building->ConstructionData.ConstructionSeconds < kHourSeconds)
    return {};
  const GameboardModel& board = *root.GameboardModel;
  std::optional<TileCoordinates> first;
  for (const int32_t site : board.constructing) {
    const TilePtr tile = board.Get(site);
    if (tile && tile->Id == building->id && (!first || tile->ConstructionTime < board.Get(*first)->ConstructionTime))
      first = TileCoordinates(site);
  }
  return first;
}

std::optional<int32_t> QuestViewModel::computeMinutesLeft() const {
  const auto site = shownQuest_ && shownQuest_ == currentQuest() ? siteOf(*shownQuest_, *root_) : std::nullopt;
  if (!site) return {};
  const double left = (root_->GameboardModel->Get(*site)->ConstructionTime - base::offsetNow()).totalSeconds();
  return std::max(0, static_cast<int32_t>(std::ceil(left / 60)));
}

std::string QuestViewModel::wordsKey(const char* suffix) const {
  if (!shownMinutesLeft_) return textKey(suffix);
  return (*shownMinutesLeft_ > 0 ? "QuestUnderWay_" : "QuestReady_") + std::string(suffix);
}

std::string QuestViewModel::GetCount() const {
  if (shownMinutesLeft_.value_or(0) > 0) return SecondsAsFormattedString(*shownMinutesLeft_ * 60, 1);
  return BriefNumber(GetProgress()) + "/" + BriefNumber(GetGoal());
}

float QuestViewModel::GetProgressRatio() const {
  if (shownMinutesLeft_.value_or(0) == 0) return static_cast<float>(GetProgress()) / static_cast<float>(GetGoal());
  const auto& site = ProtoBuilding::Find(*root_->ProtoDB, shownQuest_->goalTileId);
  return 1 -
         static_cast<float>(*shownMinutesLeft_ * 60) / static_cast<float>(site.ConstructionData.ConstructionSeconds);
}

void QuestViewModel::SpawnRewards() {
  if (RewardAnchor)
    cells.Show(*root_->ProtoDB, *root_->GameboardModel, *RewardAnchor,
               shownQuest_ ? shownQuest_->Rewards : std::vector<ProtoQuestReward>(),
               shownQuest_ == currentQuest() ? RewardState::Promised : RewardState::Granted);
  NotifyPropertyChanged("HasRewards");
}

// The diagram for a quest about the basics of the game; empty for others.
static std::string_view diagramOf(const ProtoQuest& quest) {
  switch (quest.goalType) {
    using enum QuestGoalType;
    case BUILD:
      return quest.goalTileId == "BuildingRoad_0" ? "ROAD_BUILDING" : "";
    case MERGE_ZONE:
      return quest.GoalZoneType == ZoneType::HOME ? "MERGING" : "";
    case COLLECT:
      return quest.goalItemId == kCoin ? "CAR_ECONOMY" : "";
    case PROJECT_VIEW:
    case PROJECT_COMPLETE:
      return "EP";
    default:
      return "";
  }
}

// The diagram, unless an earlier quest is about the same: then the card's own text says more.
static std::string_view lessonOf(const ProtoQuest& quest, const IProtoDatabase& db) {
  const std::string_view diagram = diagramOf(quest);
  const auto quests = db.GetDataByType<ProtoQuest>();
  const auto first = std::ranges::find(quests, diagram, diagramOf);
  return first != quests.end() && &*first == &quest ? diagram : "";
}

// The building that the quest asks for, or where the player gets the points for it.
static std::optional<TileCoordinates> placeOfQuest(const ProtoQuest& quest, const ModelRoot& root) {
  if (const auto site = siteOf(quest, root)) return site;
  const GameboardModel& board = *root.GameboardModel;
  if (quest.goalType == QuestGoalType::MINIGAME) return board.TryFindBuilding(PlayerNameCache::kMinigameBuilding);
  if (!QuestHelper::AsksForPoints(quest)) return {};
  for (const ProtoBuilding& landmark : root.ProtoDB->GetDataByType<ProtoBuilding>()) {
    const auto& drops = landmark.OutingData.LootDrops;
    if (landmark.ZoneData || std::ranges::find(drops, quest.goalItemId, &ProtoCityLootDrop::ItemId) == drops.end())
      continue;
    if (const auto tile = board.TryFindBuilding(landmark.id)) return tile;
  }
  return {};
}

void QuestViewModel::Explain() {
  if (!shownQuest_) return;
  if (isCompletePending()) return QuestStory::Instance()->AskForReward();
  if (state_ == State::COMPLETE) return;  // the reward is on its way
  const ModelRoot& root = *root_;
  if (const std::string_view lesson = lessonOf(*shownQuest_, *root.ProtoDB); !lesson.empty())
    return ShowDiagram(lesson);
  Tooltip::Show(object(), {0, -152, 0}, "QuestTooltip", "", GetExplanationKey());  // below its rewards
  const auto tile = placeOfQuest(*shownQuest_, root);
  if (!tile) return;
  root.GameboardCameraSystem->LookAtMe(glm::vec2(tile->x, tile->y) + 0.5f, 0.6f);
  constexpr double kFindSeconds = 3;
  if (root.ShownBoard)  // towers in front of it fold down
    root.ShownBoard->city.RevealPlace(MiddleOf(root.ShownBoard->root.transform(), *tile), kFindSeconds);
}

void QuestViewModel::NotifyProgress() {
  for (const char* name : {"GetCount", "GetProgressRatio"}) NotifyPropertyChanged(name);
}

void QuestViewModel::Show(const ProtoQuest& quest) {
  if (std::exchange(shownQuest_, &quest) != &quest) {
    fullBarSeconds_ = 0;
    shownProgress_ = isCompletePending() ? 0 : goalProgress();
    shownMinutesLeft_ = computeMinutesLeft();
  }
  for (const char* name : {"GetCoinReward", "GetDirectiveKey", "GetExplanationKey", "GetNumIcons", "GetIcon",
                           "GetIcon2", "GetAdvisor", "GetAdvisorModel", "GetCount", "GetProgressRatio"})
    NotifyPropertyChanged(name);
  SpawnRewards();
}

void RegisterQuestCard() {
  engine::registerComponents<QuestViewModel, QuestRewardCellItem, QuestRewardCellZone, QuestRewardCellBuilding,
                             FlyingGift>();
}

}  // namespace game
