// A contest has ended: shows the player's place. The winner gets a building and can place it at once.
#include "game/social/contest_results.h"
#include "base/tasks/clock.h"
#include "game/account/client_packages.h"
#include "game/city/board/gameboard_model.h"
#include "game/input/input_system.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/hud_room.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/notice_order.h"
#include "game/shell/model_root.h"
#include "game/social/chat_row.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/task.h"

namespace game {

static int32_t rankIn(const ModelRoot& root, int32_t contest) {
  return root.PlayerNameCache->GetContest(contest).GetRank(root.LocalPlayerInfo->Pid.Value().Value());
}

class ContestResultsViewModel final : public ScreenModel {
 public:
  enum class Mode : int32_t { PRIZE, NO_PRIZE };

  int32_t GetRank() const { return rank_; }
  Mode GetMode() const { return rank_ == 1 ? Mode::PRIZE : Mode::NO_PRIZE; }
  std::string GetRankLocKey() const {
    constexpr const char* kRankKeys[] = {"ContestResultRankFirst", "ContestResultRankSecond", "ContestResultRankThird",
                                         "ContestResultRankOther"};
    return kRankKeys[static_cast<int32_t>(ChatMessageViewModel::OrdinalOf(rank_))];
  }
  std::string GetSign() const {
    constexpr const char* kRankIcons[] = {"trophy", "medal_2", "medal_3", "icon_rep"};
    return kRankIcons[std::clamp(rank_, 1, 4) - 1];
  }
  std::string GetPrize() const { return GetMode() == Mode::PRIZE ? AcknowledgeContest::Trophy : ""; }

  using ViewModelBase::Initialize;
  void Initialize(const CityRoot& root, int32_t rank) {
    root_ = &root;
    rank_ = rank;
  }
  void OnButtonPressed() {
    const CityRoot& root = *root_;
    // Not if it was placed on another phone meanwhile.
    const bool hasWon = GetMode() == Mode::PRIZE && AnyCompletedContests(root.LocalPlayerInfo->Blob);
    Close();
    if (hasWon) OfferWonBuilding(root, AcknowledgeContest::Trophy);
  }

 private:
  const CityRoot* root_ = nullptr;
  int32_t rank_ = 1;
};

// Each contest separately, the oldest first.
static void acknowledge(int32_t contest, int32_t last, std::optional<int32_t> lastRank) {
  const ModelRoot* root = ModelRoot::Current();
  if (!root) return;
  while (contest <= last && !root->LocalPlayerInfo->Blob.Rep.ContainsKey(contest)) ++contest;
  if (contest > last) return;
  const int32_t rank = contest == last && lastRank ? *lastRank : rankIn(*root, contest);
  CommitDetached(root->TransactionProcessor, std::make_shared<AcknowledgeContest>(contest, rank, base::offsetNow()),
                 [=] { acknowledge(contest + 1, last, lastRank); });
}

void AcknowledgeContests(const PlayerBlob& blob, int32_t last, std::optional<int32_t> lastRank) {
  acknowledge(FirstOpenContest(blob), last, lastRank);
}

namespace {

class ContestResultsDialogController final : public Screen<ContestResultsViewModel> {
 public:
  explicit ContestResultsDialogController(const ModelRoot& root)
      : Screen({.id = "ContestResultsDialog", .waitsForLessons = true, .makeRoom = makeRoomForResults},
               [this](ContestResultsViewModel& model) {
                 contest_ = CompletedContest(root_.LocalPlayerInfo->Blob);
                 rank_ = rankIn(root_, contest_);
                 model.Initialize(root_, rank_);
               }),
        root_(root) {
    sdk::LogExceptions(gatherFacts());
  }

  // Call it when it is asked for while it waits. True if the player has tapped and it comes at once; otherwise that tap
  // opens something else, and the result must not follow as soon as that is closed.
  bool ComeIfAsked() {
    isAsked_ = isAsked_ || (isKnown() && InputSystem::Instance().IsAnsweringTap());
    return isAsked_ && isKnown();
  }

  State CheckState() override {
    if (!AnyCompletedContests(root_.LocalPlayerInfo->Blob)) return State::ABORT;
    const bool mayOpen = isKnown() && (isAsked_ || turn_.ready()) && !root_.GameboardModel->IsVisiting();
    return mayOpen ? Screen::CheckState() : State::PENDING;
  }
  void Exit() override {
    Screen::Exit();
    AcknowledgeContests(root_.LocalPlayerInfo->Blob, contest_, rank_);
  }

 private:
  // Without the others' scores, this player would win.
  bool isKnown() const { return serverHasAnswered_ && root_.PlayerNameCache->AreContestsReady(); }
  // Asks the server first: the device's clock may be wrong, the player may have seen the result on another phone, and
  // the neighbours get their last points.
  base::Task<> gatherFacts() {
    constexpr double kLoginPauseSeconds = 1, kRetrySeconds = 15;
    for (;;) {
      const bool isOnline = root_.ClientPackages->LoggedIn.Value() && root_.ClientPackages->IsOnline();
      if (isOnline && !serverHasAnswered_) {
        const auto pulling = root_.TransactionProcessor->PullAsync();
        const PullResult pulled = co_await base::within(life_, pulling);
        serverHasAnswered_ = pulled.ResultType <= PullResultType::FastForward;
        if (serverHasAnswered_) root_.PlayerNameCache->ReloadAllPlayers();
      } else if (isOnline) {
        root_.PlayerNameCache->RetryFetch();
      }
      const auto pause = base::delay(isOnline ? kRetrySeconds : kLoginPauseSeconds);
      co_await base::within(life_, pause);
    }
  }
  static base::Hold makeRoomForResults() {
    return HoldRoom(
        {.alsoHidden = {pieces::kTopBar}, .panel = pieces::kNoPanel, .pausesQuests = true, .hidesQuestCard = true});
  }
  const ModelRoot& root_;
  int32_t contest_ = -1, rank_ = 0;  // as shown: points may still arrive while it is open
  bool serverHasAnswered_ = false;
  bool isAsked_ = InputSystem::Instance().IsAnsweringTap();  // the player waits for it
  const engine::Wait turn_ = TurnOf(Notice::ContestResult, root_);
  base::Life life_;
};

}  // namespace

bool AnyCompletedContests(const PlayerBlob& blob) { return CompletedContest(blob) >= 0; }

bool ShowContestResults() {
  static std::weak_ptr<ContestResultsDialogController> waiting;  // one dialog for each contest
  const ModelRoot& root = ModelRoot::Instance();
  if (!AnyCompletedContests(root.LocalPlayerInfo->Blob)) return false;
  if (const auto present = waiting.lock()) return present->ComeIfAsked();
  const auto dialog = std::make_shared<ContestResultsDialogController>(root);
  waiting = dialog;
  root.InnerToDoList->Add(dialog);
  return true;
}

}  // namespace game

template <>
struct base::Names<game::ContestResultsViewModel::Mode> {
  using E = game::ContestResultsViewModel::Mode;
  static constexpr EnumName list[] = {{"PRIZE", E::PRIZE}, {"NO_PRIZE", E::NO_PRIZE}};
};
BINDABLE(ContestResultsViewModel, ScreenModel, GetRank, GetMode, GetRankLocKey, GetSign, GetPrize, OnButtonPressed);

namespace game {

void RegisterContestResults() { engine::registerComponent<ContestResultsViewModel>(); }

}  // namespace game
