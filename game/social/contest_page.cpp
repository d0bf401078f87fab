// Who leads the contest, and who won the last one.
#include <algorithm>
#include <cmath>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/ui/layout_groups.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/chat_row.h"
#include "game/social/social_panel.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/set_last_seen_rank.h"
#include "game/transactions/processor/detached.h"

namespace game {

void ContestPanelViewModel::onEnabled() {
  NeighbourList::onEnabled();
  root_ = ModelRoot::Current();
  if (!root_ || !root_->PlayerNameCache) return;
  contest_ = &root_->PlayerNameCache->CurrentContest();
  // The current contest fills the rows, the previous one the winners. A change in either just sets
  // a mark, and the next late update rebuilds both once.
  for (const Contest* contest : {contest_, &previousContest()}) {
    pageSubscriptions_ += contest->OnContestUpdated.on(engine::safely([this] {
      needsRefresh_ = true;
      setUpdates(Updates::Both);
    }));
  }
  SpawnContents();
  findWinners();
  start(countDown());
}

void ContestPanelViewModel::onDisabled() {
  pageSubscriptions_.end();
  nameSubscriptions_.end();
  contest_ = nullptr;
  winners_.clear();
  NeighbourList::onDisabled();
}

// Many scores may arrive in one frame.
void ContestPanelViewModel::onLateUpdate() {
  setUpdates(Updates::Update);
  if (!needsRefresh_ || !contest_) return;
  SpawnContents();
  findWinners();
}

// Needs `contest_`, so it can be called only while the page has one. During contest 12, this is
// contest 11.
const Contest& ContestPanelViewModel::previousContest() const {
  return root_->PlayerNameCache->GetContest(contest_->contestNum - 1);
}

// Rebuilds the rows from the ranking, tied players one after another, and notes the player's own
// row for scrolling. A player who isn't ranked yet is added at the end.
void ContestPanelViewModel::SpawnContents() {
  needsRefresh_ = false;
  clearRows();
  if (!contest_) return;
  const int64_t self = root_->LocalPlayerInfo->Pid.Value().Value();
  std::optional<size_t> ownRow;
  for (const auto& equal : contest_->Ranking()) {
    for (const int64_t player : equal) {
      if (player == self) ownRow = rows_.size();
      addRow(player, contest_);
    }
  }
  if (!ownRow) addRow(self, contest_);
  // Row 0 exists even when nobody has scored, because the player's own row was added just above.
  start(showRow(rows_[ownRow.value_or(0)]));  // players without points see who leads
  SetLastSeenRank();
}

void ContestPanelViewModel::SetLastSeenRank() {
  // Until the contests are loaded, the rank is provisional and isn't saved. As this runs at each
  // refresh, a rank equal to the saved one isn't committed again.
  if (!contest_ || !root_->PlayerNameCache->AreContestsReady()) return;
  const int32_t rank = contest_->GetRank(root_->LocalPlayerInfo->Pid.Value().Value());
  const int32_t* lastSeen = root_->LocalPlayerInfo->Blob.LastSeenRank.TryGetValue(contest_->contestNum);
  if (!lastSeen || *lastSeen != rank)
    CommitDetached(root_->TransactionProcessor, std::make_shared<game::SetLastSeenRank>(contest_->contestNum, rank));
}

// Shows whole rows only: the room that those leave widens all gaps alike, also the ones above and below the list.
static void fillWithWholeRows(const engine::ScrollView& list, float row) {
  auto* lines = list.content ? list.content->object().get<engine::LineLayout>() : nullptr;
  if (!lines || row <= 0) return;
  // In a list that was widened before, both values contain the same extra, so their difference is
  // the template's gap again and repeated calls don't add up.
  const float gap = lines->spacing - lines->padding->top;  // as in the template
  const float room = list.object().need<engine::Rect>().size().y + gap;
  // For a list 520 high, rows of 90 and a gap of 10, the room is 530 and 5 rows fit. The 30 left
  // over is split among 6 gaps, 5 each: 5 + 5 * 90 + 4 * 15 + 5 is 520 again. The 0.01 keeps a
  // rounding error from losing a row that just fits.
  const float fit = std::max(1.0f, std::floor(room / (row + gap) + 0.01f));
  const float wider = std::max(0.0f, (room - fit * (row + gap)) / (fit + 1));
  lines->spacing = gap + wider;
  lines->padding = engine::Padding{.top = wider, .bottom = wider};
}

engine::Routine ContestPanelViewModel::showRow(engine::Ref<ChatMessageViewModel> row) {
  co_yield engine::AfterDraw{};  // the rows are in place by then
  if (!ScrollView || !row) co_return;
  fillWithWholeRows(*ScrollView, row->object().need<engine::Rect>().size().y);
  // The new spacing moves the rows at the next layout; centring before that would use their old
  // places.
  co_yield engine::AfterDraw{};
  if (!ScrollView || !row) co_return;
  ScrollView->centreOn(row->object());
  const float pitch =
      row->object().need<engine::Rect>().size().y + ScrollView->content->object().need<engine::LineLayout>().spacing;
  const float hidden = ScrollView->content->size().y - ScrollView->object().need<engine::Rect>().size().y;
  // Stops at a whole number of rows. With 15 rows in the example above, the pitch is 105 and 1050
  // is hidden: a position of 0.43 is 4.3 rows, which rounds to 4 and becomes 0.4.
  if (hidden > 0) ScrollView->setPosition(1, std::round(ScrollView->position().y * hidden / pitch) * pitch / hidden);
}

void ContestPanelViewModel::findWinners() {
  PlayerNameCache& players = *root_->PlayerNameCache;
  const auto notify = [this] {
    NotifyPropertiesChanged(
        {"GetPreviousWinners", "GetWinnerLabels", "GetNumPreviousWinners", "GetWinnerFigures", "GetWinnerRanks"});
  };
  // Names may arrive later, so each winner's name is watched. The old subscriptions go first, or
  // every refresh would add to them.
  nameSubscriptions_.end();
  winners_.clear();
  for (const auto& equal : previousContest().Ranking()) {
    // Tested between the groups, so tied players stay together: one first and three tied seconds
    // give four winners.
    if (winners_.size() >= 3) break;
    for (const int64_t player : equal) {
      nameSubscriptions_ += players.GetPlayerName(player).Changed.on(engine::safely(notify));
      winners_.push_back(player);
    }
  }
  notify();
}

std::vector<std::string> ContestPanelViewModel::GetPreviousWinners() const {
  std::vector<std::string> names;
  for (const int64_t player : winners_) names.push_back(root_->PlayerNameCache->GetPlayerName(player).Value());
  return names;
}

std::vector<std::string> ContestPanelViewModel::GetWinnerLabels() const {
  std::vector<std::string> labels = GetPreviousWinners();
  for (size_t i = 0; i < labels.size(); ++i) {
    if (root_->LocalPlayerInfo->IsLocalPlayer(sdk::Pid(winners_[i]))) labels[i] = T("Dialogs", "Contest_You");
  }
  return labels;
}

std::vector<std::string> ContestPanelViewModel::GetWinnerFigures() const {
  std::vector<std::string> figures;
  for (const int64_t player : winners_) figures.push_back(PersonModelOf(player));
  return figures;
}

std::vector<int32_t> ContestPanelViewModel::GetWinnerRanks() const {
  // Three entries in any case: with a single winner, places 2 and 3 keep these defaults, and a
  // fourth, tied winner gets no entry.
  std::vector<int32_t> ranks{1, 2, 3};
  for (size_t i = 0; i < std::min(ranks.size(), winners_.size()); ++i)
    ranks[i] = previousContest().GetRank(winners_[i]);
  return ranks;
}

int32_t ContestPanelViewModel::GetSecondsRemaining() const {
  return contest_ ? contest_->GetSecondsRemaining() : AcknowledgeContest::ContestSeconds;
}

engine::Routine ContestPanelViewModel::countDown() {
  while (true) {
    NotifyPropertyChanged("GetSecondsRemaining");
    // The notification above comes first, so the display still reaches 0. The routine then ends,
    // so the results are asked for once.
    if (contest_ && GetSecondsRemaining() == 0) {
      ShowContestResults();
      if (auto* panel = object().above<SocialPanelViewModel>()) panel->CloseDialog();
      co_return;
    }
    co_yield engine::Seconds{1};
  }
}

}  // namespace game
