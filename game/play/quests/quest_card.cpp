#include "game/play/quests/quest_card.h"

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/loot/loot_tables.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/quest_hints.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/show.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

static engine::Ref<QuestViewModel>& instance() {
  static engine::Ref<QuestViewModel> instance;
  return instance;
}

QuestViewModel* QuestViewModel::Instance() { return instance().get(); }

void QuestViewModel::onStarted() {
  instance() = this;
  ViewModelBase::Initialize();
  if (const auto* rect = object().get<engine::Rect>()) startPos_ = glm::vec2(rect->anchored());
  const ModelRoot* session = ModelRoot::Current();
  if (!session || !session->City || !session->LocalPlayerInfo) return tick(false, false);
  root_ = session;
  rootX_ = rootStart_ = -contentOpenX;
  NotifyPropertyChanged("GetRootPosition");
}

void QuestViewModel::Begin() {
  if (!root_) return;
  following_.end();
  const PlayerBlob& save = root_->LocalPlayerInfo->Blob;
  following_ += save.CompletedQuest.Changed.on(engine::safely([this] { startIntro(); }));
  following_ += save.QuestProgress.Changed.on(engine::safely([this] {
    for (const char* name : {"GetProgress", "GetProgressRatio"}) NotifyPropertyChanged(name);
    const ProtoQuest* quest = current();
    if (quest && root_->LocalPlayerInfo->Blob.QuestProgress.Value() == quest->goalAmount) goalReached(*quest);
  }));
  const auto grown = [this] {
    for (const char* name : {"GetProgress", "GetProgressRatio"}) NotifyPropertyChanged(name);
    if (!counting_.running()) counting_ = start(countGrown());
  };
  following_ += root_->GameboardModel->CityScore.Changed.on(engine::safely(grown));
  following_ += root_->CitySimFast->OnReport.on(engine::safely(grown));
  following_ += root_->InnerToDoList->OnControllerChanged.on(engine::safely([this] {
    if (ToDoList::Busy()) return;
    nudge();
    // Some screen may have led the eye away, and the player cannot take it back.
    if (holdsCamera()) focus("NewCityStartingCameraFocus");
  }));
  following_ += Told().on(engine::safely([this] {
    if (IsTelling()) return;
    for (const auto& act : std::exchange(onceTold_, {})) act();
  }));
  root_->GameboardCameraSystem->HeldByTutorial = [] { return Instance() && Instance()->holdsCamera(); };
  startIntro();  // of the quest that the player has come to
}

void QuestViewModel::onDestroyed() {
  following_.end();
  LootTables::Withheld.clear();
  if (root_ && root_->GameboardCameraSystem) root_->GameboardCameraSystem->HeldByTutorial = nullptr;
  if (instance().untilBuried() == this) instance() = nullptr;
  ViewModelBase::onDestroyed();
}

const ProtoQuest* QuestViewModel::current() const {
  return QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
}

// A newcomer begins with a view that shows all he needs; looking around is the gift of his first quest. As a guest he
// may do it before.
bool QuestViewModel::holdsCamera() const {
  return cameraLocked_ ||
         (!root_->GameboardModel->visiting() && root_->LocalPlayerInfo->Blob.Flags.Items().valueOr("camera", 0) < 1);
}

int32_t QuestViewModel::score() const {
  return DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, root_->LocalPlayerInfo->Blob);
}

int32_t QuestViewModel::earnsAnHour() const {
  const auto& city = root_->GameboardModel->City();
  return city ? city->AverageCurrencyPerHour[PlayerBlob::Inventory_Gold_ID] : 0;
}

// ---- coming and going ----------------------------------------------------------------------------------------------

static bool onScreen(QuestViewModel::State state) {
  return state == QuestViewModel::State::OPEN || state == QuestViewModel::State::COMPLETE;
}

void QuestViewModel::SetState(State state) {
  if (state == state_) return;
  if (onScreen(state) != onScreen(state_)) {
    rootTime_ = 0;
    rootStart_ = rootX_;
    tick(true, false);
  }
  state_ = state;
  NotifyPropertyChanged("GetState");
}

void QuestViewModel::ForceOffscreen() {
  if (state_ == State::HIDDEN) return;
  before_ = state_;
  SetState(State::HIDDEN);
}
void QuestViewModel::ForceOnscreen() {
  if (state_ == State::HIDDEN) SetState(before_);
}

void QuestViewModel::onUpdate() {
  const bool in = onScreen(state_);
  const float duration = in ? onscreenDurationSeconds : offscreenDurationSeconds, target = in ? 0 : -contentOpenX;
  if (duration > rootTime_) {
    rootTime_ = std::min(rootTime_ + static_cast<float>(engine::frameTime().delta), duration);
    rootX_ = rootStart_ + (target - rootStart_) * (in ? InCurve : OutCurve).at(rootTime_ / duration);
  } else {
    rootX_ = target;
    tick(false, false);
  }
  NotifyPropertyChanged("GetRootPosition");
}

bool QuestViewModel::TakesBuildingTaps() const {
  const bool ready = (state_ == State::OPEN || state_ == State::SILENT) && !completePending_;
  return !root_ || ready || !current();
}

// ---- what it shows -------------------------------------------------------------------------------------------------

std::string QuestViewModel::key(const char* suffix) const { return visible_ ? QuestKey(*visible_, suffix) : ""; }

std::string QuestViewModel::GetAdvisor() const { return AdvisorPicture(visible_); }
std::string QuestViewModel::GetAdvisorModel() const { return AdvisorDoll(GetAdvisor(), completePending_); }

int32_t QuestViewModel::GetCoinReward() const {
  int32_t coins = 0;
  for (const ProtoQuestReward& reward : visible_ ? visible_->Rewards : std::vector<ProtoQuestReward>())
    coins += reward.coinAmount;
  return coins;
}

bool QuestViewModel::HasRewards() const { return RewardAnchor && !RewardAnchor->children().empty(); }

int32_t QuestViewModel::GetProgress() const {
  if (!visible_) return 0;
  if (visible_ != current() || completePending_) return GetGoal();
  const int32_t now = visible_->goalType == QuestGoalType::CITY_SCORE ? score()
                      : visible_->goalType == QuestGoalType::COINS_PER_HOUR
                          ? earnsAnHour()
                          : root_->LocalPlayerInfo->Blob.QuestProgress.Value();
  return std::min(now, GetGoal());
}

void QuestViewModel::SpawnRewards() {
  if (RewardAnchor) cells.Show(*RewardAnchor, visible_ ? visible_->Rewards : std::vector<ProtoQuestReward>());
  NotifyPropertyChanged("HasRewards");
}

// What the whole game is made of is explained in pictures; empty for the rest.
static std::string_view diagramOf(const ProtoQuest& quest) {
  switch (quest.goalType) {
    using enum QuestGoalType;
    case BUILD:
      return quest.goalTileId == "BuildingRoad_0" ? "ROAD_BUILDING" : "";
    case MERGE_ZONE:
      return quest.GoalZoneType == ZoneType::HOME ? "MERGING" : "";
    case COLLECT:
      return quest.goalItemId == PlayerBlob::Inventory_Gold_ID ? "CAR_ECONOMY" : "";
    case PROJECT_VIEW:
    case PROJECT_COMPLETE:
      return "EP";
    default:
      return "";
  }
}

void QuestViewModel::Explain() {
  if (!visible_) return;
  if (const std::string_view diagram = diagramOf(*visible_); !diagram.empty()) return ShowDiagram(diagram);
  Tooltip::Show(object(), {0, -70, 0}, "GenericTooltip", "", GetExplanationKey());
}

void QuestViewModel::show(const ProtoQuest& quest) {
  visible_ = &quest;
  for (const char* name : {"GetCoinReward", "GetDirectiveKey", "GetExplanationKey", "GetNumIcons", "GetIcon",
                           "GetIcon2", "GetAdvisor", "GetAdvisorModel", "GetGoal", "GetProgress", "GetProgressRatio"})
    NotifyPropertyChanged(name);
  SpawnRewards();
}

void QuestViewModel::OnceTold(std::function<void()> act) { IsTelling() ? onceTold_.push_back(std::move(act)) : act(); }

// ---- around it -----------------------------------------------------------------------------------------------------

void QuestViewModel::setHints() const {
  if (QuestHints* hints = QuestHints::Instance()) hints->SetHints();
}

// What was reached before anybody asked for it counts, too, and a score that grew by itself; but only an action can say
// so. An empty plot that stays one is such an action.
void QuestViewModel::countReached() const {
  const ProtoQuest* quest = current();
  if (!quest || !QuestHelper::IsReached(root_->LocalPlayerInfo->Blob, *root_->ProtoDB, *quest)) return;
  const auto& city = root_->GameboardModel->City();
  if (!city || root_->GameboardModel->visiting()) return;
  for (const auto& [index, tile] : city->TileDict) {
    if (!tile->IsEmptyPlot()) continue;
    const TileCoordinates at(index);
    CommitDetached(root_->TransactionProcessor,
                   std::make_shared<ModifyCity>(root_->GameboardModel->CityId.Value(),
                                                std::vector{ModifyCityAction{at.x, at.y, tile->Clone()}}));
    return;
  }
}

// Not in the middle of the action that has changed it: that one counts itself.
engine::Routine QuestViewModel::countGrown() {
  co_yield engine::NextFrame{};
  if (!IsTelling()) countReached();
}

// What the player has already may be all that the new quest asks for.
void QuestViewModel::countWhatIsThere(const ProtoQuest& quest) const {
  countReached();
  if (quest.goalType == QuestGoalType::COINS_PER_HOUR) root_->CitySimFast->Recalculate();
  if (quest.goalType != QuestGoalType::PROJECT_COMPLETE || root_->GameboardModel->visiting()) return;
  if (QuestHelper::OffersProject(root_->LocalPlayerInfo->Blob, *root_->ProtoDB)) return;
  for (const ProtoProjectSchedule& book : root_->ProtoDB->GetDataByType<ProtoProjectSchedule>())
    return CommitDetached(root_->TransactionProcessor, std::make_shared<ViewProject>(book.id));
}

void QuestViewModel::refreshDailyTasks() {
  if (root_->GameboardModel->visiting()) return;
  CommitDetached(root_->TransactionProcessor,
                 std::make_shared<RefreshDailyTasks>(base::OffsetDate::utc(base::utcNow())));
}

// This one teaches to choose a kind of building: after a while, the tool points at itself.
void QuestViewModel::nudge() {
  const ProtoQuest* quest = current();
  if (!quest || quest->id != "Quest005") return;
  nudge_.stop();
  nudge_ = start(remindOfZones());
}

engine::Routine QuestViewModel::remindOfZones() {
  constexpr double kPatience = 6;
  co_yield engine::Seconds{kPatience};
  const ProtoQuest* quest = current();
  QuestHints* hints = QuestHints::Instance();
  if (!quest || quest->id != "Quest005" || ToDoList::Busy() || !hints) co_return;
  const GameboardModel& board = *root_->GameboardModel;
  const auto room = [&](ZoneType zone) { return board.GetZoneLimit(zone) > board.GetZoneCount(zone); };
  if (room(ZoneType::HOME) || room(ZoneType::SHOP))
    hints->HintTool(room(ZoneType::HOME) ? ZoneType::HOME : ZoneType::SHOP, 0);
}

void registerQuestCard() {
  engine::registerComponent<QuestViewModel>();
  engine::registerComponent<QuestRewardCellItem>();
  engine::registerComponent<QuestRewardCellZone>();
  engine::registerComponent<QuestRewardCellBuilding>();
}

}  // namespace game
