/*
 * Keeps the quest card in step with the current quest. `Show` stores the quest's record, and each
 * `onUpdate` then compares fresh minutes and progress with the values last shown, notifying the
 * template only of what has changed. Progress stands still while the card is out of sight, so that
 * the bar fills before the player's eyes. The record on show may differ from the current quest's,
 * which means that its quest is over and its bar is full. The state decides whether the card
 * should be open, and `CardSlide` turns that into an offset.
 */
#include "game/play/quests/quest_card.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>
#include <utility>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/quest.h"
#include "game/data/records/tile_coordinates.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/board/into_view.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/quests/advisor.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/quest_payout.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/ui/screens/diagram.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/board_look.h"
#include "game/view/board/shown_board.h"

namespace game {

// Where the building that the quest asks for is under construction, or waits for a tap to unwrap it. A contest may have
// brought another one: the first that is ready counts.
static std::optional<TileCoordinates> siteOfQuest(const ProtoQuest& quest, const IProtoDatabase& db,
                                                  const BoardTiles& board) {
  constexpr int32_t kHourSeconds = 3600;
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(quest.goalTileId);
  // Constructions of less than an hour count as none, so for them the card keeps the quest's own
  // text and count instead of a remaining time.
  if (quest.goalType != QuestGoalType::BUILD || !building ||
      building->ConstructionData.ConstructionSeconds < kHourSeconds)
    return {};
  std::optional<TileCoordinates> first;
  for (const int32_t site : board.constructing) {
    const TilePtr tileData = board.Get(site);
    // `first` is set only after its tile was found, so it can be read again here without a check.
    // Of two sites that end at the same moment, the one met first stays.
    if (tileData && tileData->Id == building->id &&
        (!first || tileData->ConstructionTime < board.Get(*first)->ConstructionTime))
      first = TileCoordinates(site);
  }
  return first;
}

// Until the player can unwrap the building that the quest asks for. Empty if none is under construction, or if that
// takes less than an hour.
static std::optional<int32_t> minutesUntilBuilt(const ProtoQuest& quest, const IProtoDatabase& db,
                                                const BoardTiles& board) {
  const auto site = siteOfQuest(quest, db, board);
  if (!site) return {};
  const double secondsLeft = (board.Get(*site)->ConstructionTime - base::offsetNow()).totalSeconds();
  // Rounded up, so 61 seconds give 2 minutes, and 0 appears only when the time is over. A site
  // that has waited long for its tap has a negative rest, which becomes 0, too; the card reads 0
  // as ready.
  return std::max(0, static_cast<int32_t>(std::ceil(secondsLeft / 60)));
}

// The building that the quest asks for, while it is under construction, or where the player gets the points for it.
static std::optional<TileCoordinates> placeOfQuest(const ProtoQuest& quest, const IProtoDatabase& db,
                                                   const BoardTiles& board) {
  // A site goes first, because a building under construction is what the player waits for. The
  // later cases apply to quests that build nothing.
  if (const auto site = siteOfQuest(quest, db, board)) return site;
  if (quest.goalType == QuestGoalType::MINIGAME) return board.TryFindBuilding(PlayerNameCache::kMinigameBuilding);
  if (!QuestHelper::AsksForPoints(quest)) return {};
  for (const ProtoBuilding& landmark : db.GetDataByType<ProtoBuilding>()) {
    const auto& drops = landmark.OutingData.LootDrops;
    // Only buildings without zone data whose outings drop the wanted item qualify. The first of
    // them in the order of the records that stands on the board is taken, not the nearest.
    if (landmark.ZoneData || std::ranges::find(drops, quest.goalItemId, &ProtoCityLootDrop::ItemId) == drops.end())
      continue;
    if (const auto tile = board.TryFindBuilding(landmark.id)) return tile;
  }
  return {};
}

void CardSlide::Advance(bool isIn, bool isVisible, const Motion& motion) {
  constexpr float kHideSeconds = 0.2f;  // until the last of the card is out of sight
  const auto frameSeconds = engine::frameSeconds();
  // A change of direction starts a new slide from wherever the card is, so it turns round without
  // a jump. If it turns at -100 and the outside is at -400, it is at -250 when the curve gives
  // 0.5.
  if (std::exchange(isIn_, isIn) != isIn) {
    elapsedSeconds_ = 0;
    startOffset_ = offset_;
  }
  elapsedSeconds_ += frameSeconds;
  hiddenSeconds_ = isVisible ? 0 : hiddenSeconds_ + frameSeconds;
  const float target = isIn ? 0 : outsideOffset_;
  // The slide also ends at once when the card has been invisible for longer than `kHideSeconds`,
  // as nobody would see the rest. Setting `startOffset_` as well leaves the card at rest on its
  // target.
  if (elapsedSeconds_ < motion.seconds && hiddenSeconds_ <= kHideSeconds) {
    offset_ = startOffset_ + (target - startOffset_) * motion.curve.at(elapsedSeconds_ / motion.seconds);
  } else {
    offset_ = startOffset_ = target;
  }
}

QuestViewModel* QuestViewModel::Instance() { return engine::singleton<QuestViewModel>.get(); }

void QuestViewModel::onStarted() {
  engine::singleton<QuestViewModel> = this;
  ViewModelBase::Initialize();
  // Comes before the check of the root, so pauses change the state even of a card that has no data
  // and gets no updates.
  listen(QuestPauseChanged(), [this](bool isPaused) {
    if (isPaused) {
      ForceOffscreen();
    } else {
      ForceOnscreen();
    }
  });
  if (const auto* rect = object().get<engine::Rect>()) startPosition_ = glm::vec2(rect->anchored());
  const ModelRoot* root = ModelRoot::Current();
  // From here on `root_` is either complete or null. `onUpdate` and its helpers use it unchecked,
  // so updates must stay off without it.
  if (!root || !root->Systems || !root->LocalPlayerInfo) return setUpdates(Updates::None);
  root_ = root;
  // A new release replaces the record that the card shows.
  listen(root_->ProtoDB->Changed, [this] {
    const ProtoQuest* quest = currentQuest();
    // The ids are compared because a replaced record may have another address. Elsewhere the card
    // compares addresses, and without this call it would take the running quest for a finished
    // one.
    if (quest && shownQuest_ && quest->id == shownQuest_->id) Show(*quest);
  });
  slide_ = CardSlide(-contentOpenX);
  NotifyPropertyChanged("GetRootPosition");
}

static bool isCompletePending() { return QuestStory::Instance() && QuestStory::Instance()->IsCompletePending(); }

const ProtoQuest* QuestViewModel::currentQuest() const {
  return QuestHelper::GetQuest(root_->LocalPlayerInfo->Blob, *root_->ProtoDB);
}

void QuestViewModel::onUpdate() {
  // Uses the progress shown in the previous frame, so the time of a full bar is counted from the
  // frame after it was announced.
  updateDone();
  if (const auto now = minutesLeft(); std::exchange(shownMinutesLeft_, now) != now) {
    NotifyPropertiesChanged({"GetDirectiveKey", "GetExplanationKey", "GetCount", "GetProgressRatio"});
  }
  moveCard();
  if (const int32_t now = GetProgress(); std::exchange(shownProgress_, now) != now) {
    NotifyPropertiesChanged({"GetCount", "GetProgressRatio"});
  }
}

// ---- coming and going ----------------------------------------------------------------------------------------------

void QuestViewModel::SetState(State state) {
  if (state == state_) return;
  // COMPLETE leaves the card as it was: open after OPEN, closed after HIDDEN. Any other state but
  // OPEN closes it.
  isOpen_ = state == State::OPEN || (state == State::COMPLETE && isOpen_);
  state_ = state;
  NotifyPropertyChanged("GetState");
}

void QuestViewModel::ForceOffscreen() {
  // A second call must not store HIDDEN as the state to return to, or `ForceOnscreen` could not
  // bring the card back.
  if (state_ == State::HIDDEN) return;
  stateBeforeHidden_ = state_;
  SetState(State::HIDDEN);
}
void QuestViewModel::ForceOnscreen() {
  // If another state was set during the pause, that one stays.
  if (state_ == State::HIDDEN) SetState(stateBeforeHidden_);
}

// The latest building may be behind the card's place, so the card waits until that has been shown and celebrated. The
// same holds for the price that the player has just paid.
void QuestViewModel::moveCard() {
  const auto canAppear = [this] {
    return IsNewestBuildingSeen(root_->ShownBoard) && !IsCelebrationPending() && !CoinWalletViewModel::ShowsPayment();
  };
  const bool isVisible = HUDTween::Showing(pieces::kQuestCard);
  // The conditions hold back only a card that is coming in. One that is in and visible stays when
  // a new building appears, but has to meet them again after the HUD was hidden. `IsIn` must be
  // read before `Advance`, which overwrites it.
  const bool isIn = isOpen_ && ((slide_.IsIn() && isVisible) || canAppear());
  const float before = slide_.Offset();
  slide_.Advance(isIn, isVisible,
                 isIn ? CardSlide::Motion{InCurve, onscreenDurationSeconds}
                      : CardSlide::Motion{OutCurve, offscreenDurationSeconds});
  if (slide_.Offset() != before) NotifyPropertyChanged("GetRootPosition");
}

// Between two quests, no advisor speaks and the player may look at buildings.
bool QuestViewModel::AllowsBuildingTaps() const {
  const QuestStory* story = QuestStory::Instance();
  const bool isExplained = story && !story->IsIntroducing() && state_ != State::HIDDEN;
  const bool isReady = (isExplained || state_ == State::OPEN || state_ == State::SILENT) && !isCompletePending();
  // `root_` is tested first because `currentQuest` needs it.
  return !root_ || isReady || !currentQuest();
}

// ---- what it shows -------------------------------------------------------------------------------------------------

std::string QuestViewModel::textKey(const char* suffix) const {
  return shownQuest_ ? QuestKey(*shownQuest_, suffix) : "";
}

std::string QuestViewModel::GetAdvisor() const {
  return shownQuest_ ? AdvisorPicture(*root_->ProtoDB, shownQuest_->Advisor) : "";
}
std::string QuestViewModel::GetAdvisorModel() const { return AdvisorModelOf(GetAdvisor(), IsDone()); }

int32_t QuestViewModel::GetCoinReward() const { return shownQuest_ ? CoinsOf(*shownQuest_) : 0; }

bool QuestViewModel::HasRewards() const { return RewardAnchor && !RewardAnchor->children().empty(); }

int32_t QuestViewModel::GetProgress() const {
  // Until the card has arrived and can be seen, the old value is returned, so `onUpdate` finds no
  // change and the bar waits.
  return slide_.HasArrived() && HUDTween::Showing(pieces::kQuestCard) ? goalProgress() : shownProgress_;
}

int32_t QuestViewModel::goalProgress() const {
  if (!shownQuest_) return 0;
  // The stored progress belongs to the current quest, so it says nothing about an earlier one,
  // whose goal was reached.
  if (shownQuest_ != currentQuest() || isCompletePending()) return GetGoal();
  const GameboardModel& board = *root_->GameboardModel;
  int32_t progress = root_->LocalPlayerInfo->Blob.QuestProgress.Value();
  if (shownQuest_->goalType == QuestGoalType::CITY_SCORE) progress = board.CityScore.Value();
  if (shownQuest_->goalType == QuestGoalType::COINS_PER_HOUR)
    progress = board.City() ? board.City()->AverageCurrencyPerHour[kCoin] : 0;
  // A score of 130 for a goal of 100 reads as 100.
  return std::min(progress, GetGoal());
}

static constexpr float kBarFillsSeconds = 0.25f;  // the same as in the template
// Done only after the bar has been full for as long as its filling takes, so the advisor does not
// change while it still moves.
bool QuestViewModel::IsDone() const { return fullBarSeconds_ >= kBarFillsSeconds; }

void QuestViewModel::updateDone() {
  // `wasDone` must be read before the time changes, as `IsDone` is computed from it. Progress that
  // falls below the goal starts the time afresh.
  const bool wasDone = IsDone(), isFull = shownQuest_ && shownProgress_ >= GetGoal();
  fullBarSeconds_ = isFull ? fullBarSeconds_ + engine::frameSeconds() : 0;
  if (IsDone() == wasDone) return;
  NotifyPropertiesChanged({"IsDone", "GetCountAlpha", "GetAdvisorModel"});
}

std::optional<int32_t> QuestViewModel::minutesLeft() const {
  if (!shownQuest_ || shownQuest_ != currentQuest()) return {};
  return minutesUntilBuilt(*shownQuest_, *root_->ProtoDB, *root_->GameboardModel);
}

std::string QuestViewModel::currentTextKey(const char* suffix) const {
  // Three cases: no time leaves the quest's own text, a time above 0 gives the text for a
  // construction under way, and exactly 0 the one for a building that waits for its tap.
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
  // A building of 7200 seconds with 30 minutes left gives 1 - 1800 / 7200 = 0.75. The division
  // cannot meet a zero, since only buildings of at least an hour have minutes left.
  return 1 -
         static_cast<float>(*shownMinutesLeft_ * 60) / static_cast<float>(site.ConstructionData.ConstructionSeconds);
}

void QuestViewModel::SpawnRewards() {
  if (RewardAnchor)
    cells.Show(*root_->ProtoDB, *root_->GameboardModel, *RewardAnchor,
               shownQuest_ ? shownQuest_->Rewards : std::vector<ProtoQuestReward>(),
               shownQuest_ == currentQuest() ? RewardState::Promised : RewardState::Granted);
  // Comes last because `HasRewards` looks at the children of the anchor.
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
static std::string_view diagramToShow(const ProtoQuest& quest, const IProtoDatabase& db) {
  const std::string_view diagram = diagramOf(quest);
  const auto quests = db.GetDataByType<ProtoQuest>();
  const auto first = std::ranges::find(quests, diagram, diagramOf);
  // Compares addresses, so `quest` must be the database's own record. Of two quests that collect
  // coins, only the first in the records gets the diagram; both kinds of project quests share one
  // diagram and so count as the same subject.
  return first != quests.end() && &*first == &quest ? diagram : "";
}

void QuestViewModel::Explain() {
  if (!shownQuest_) return;
  // Asked first, because a tap on a finished quest claims its reward instead of explaining it. It
  // also ensures that the story exists for the call below.
  if (isCompletePending()) {
    if (AreToolsOnTop()) ToDoList::Instance().Controller()->OnBackButton();  // the reward comes once they are closed
    return QuestStory::Instance()->AskForReward();
  }
  if (state_ == State::COMPLETE) return;  // the reward is on its way
  const CityRoot& root = *root_;
  if (const std::string_view diagram = diagramToShow(*shownQuest_, *root.ProtoDB); !diagram.empty())
    return ShowDiagram(diagram);
  Tooltip::Show(object(), {0, -152, 0}, "QuestTooltip", "", GetExplanationKey());  // below its rewards
  const auto tile = placeOfQuest(*shownQuest_, *root.ProtoDB, *root.GameboardModel);
  if (!tile) return;
  const GameboardModel& board = *root.GameboardModel;
  const glm::vec3 middle = FootprintCentre(*tile, board.BuildingAt(*tile), board.Get(*tile)->Rotation);
  ShowBelowWords(root, {middle.x, middle.z});
  constexpr double kFindSeconds = 3;
  // The footprint's middle is in the coordinates of the board, so the root's transform turns it
  // into a place in the world.
  if (root.ShownBoard)  // towers in front of it fold down
    root.ShownBoard->buildings.RevealPlace(root.ShownBoard->root.transform().toWorld(middle), kFindSeconds, {},
                                           GameboardViewCity::Bubbles::MayShow);
}

void QuestViewModel::Show(const ProtoQuest& quest) {
  // `shownQuest_` must be set before the lines below, which compute from it. The same record again
  // keeps its progress and the time of its full bar, and is only announced anew.
  if (std::exchange(shownQuest_, &quest) != &quest) {
    fullBarSeconds_ = 0;
    // A quest that is already complete starts at 0, so with a goal of 5 the card arrives with 0/5
    // and then fills to 5/5. Others start at their real progress.
    shownProgress_ = isCompletePending() ? 0 : goalProgress();
    shownMinutesLeft_ = minutesLeft();
  }
  NotifyPropertiesChanged({"GetCoinReward", "GetDirectiveKey", "GetExplanationKey", "GetNumIcons", "GetIcon",
                           "GetIcon2", "GetAdvisor", "GetAdvisorModel", "GetCount", "GetProgressRatio", "IsDone",
                           "GetCountAlpha"});
  // Also runs for the same quest, since its rewards may have turned from promised to granted.
  SpawnRewards();
}

}  // namespace game
