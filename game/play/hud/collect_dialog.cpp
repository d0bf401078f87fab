// Offline earnings and minigame winnings fly from the chest to the counters. Once the last has left the card, they are
// booked and the player can go on. If this is interrupted before booking, they are offered again.
#include "base/tasks/clock.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/layout_groups.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/input/input_system.h"
#include "game/play/hud/collect_score.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/screen.h"
#include "game/ui/screens/scrim.h"
#include "game/ui/widgets/model_view.h"
#include "sdk/tasks/task.h"

namespace game {

using engine::SceneObject;

class CollectViewModel final : public ScreenModel {
 public:
  enum class State : int32_t { READY, COLLECTING };
  // Selects the text. The last two apply when no coin fits into the purse: offline earnings are lost, a prize waits on
  // a roof.
  enum class Mode : int32_t { OFFLINE, MINIGAME, NO_ROOM, ON_A_ROOF };
  engine::Ref<SceneObject> scoreAnchor;   // parent of the prizes
  engine::Ref<SceneObject> centerAnchor;  // they move here before they fly
  engine::Ref<SceneObject> chestAnchor;   // from here they fly
  engine::Ref<ModelView> chest;           // its part "Coins" sinks meanwhile
  engine::Ref<SceneObject> answer;        // the button, which makes way for the prizes
  std::string scorePrefab = "ui/prize", manyPrefab = "ui/prize_low";

  State GetState() const { return state_; }
  Mode GetMode() const { return !nothingFits_ ? mode_ : mode_ == Mode::MINIGAME ? Mode::ON_A_ROOF : Mode::NO_ROOM; }
  int32_t GetLost() const { return lostCoins_; }
  bool IsTooMuch() const { return lostCoins_ > 0 && !nothingFits_; }
  // Why coins did not fit. Players who left with a nearly empty purse could not have spent more.
  std::string GetLostLocKey() const {
    return mode_ == Mode::MINIGAME ? "Gift_TooMuch" : hadSpent_ ? "Collect_SmallPurse" : "Collect_TooMuch";
  }
  bool KeepsPoints() const { return keepsPoints_; }

  using CreditWinnings = std::function<void()>;  // gives the player the winnings and ends the dialog
  void InitializeFor(const CityRoot& root, Mode mode, DooberWorker::Winnings winnings, CreditWinnings creditWinnings) {
    root_ = &root;
    mode_ = mode;
    creditWinnings_ = std::move(creditWinnings);
    const int32_t room = root.Purse->RoomForGift();
    hadSpent_ = room > root.Purse->Limit() / 4 * 3;
    keepWhatFits(winnings, room);
    // For offline earnings only the points that the next project page needs are shown; a game shows all, as the player
    // saw them counted.
    const DooberWorker::Winnings minigameWinnings = mode == Mode::MINIGAME ? winnings : DooberWorker::Winnings();
    keepsPoints_ = std::ranges::any_of(
        minigameWinnings, [&](const auto& kind) { return kind.second > 0 && waitsForBook(*root.Systems, kind.first); });
    worker_ = std::make_shared<DooberWorker>(*root.Systems, std::move(winnings));
    showPrizes(minigameWinnings);
    track("view");
  }

  void OnClose() { Close(); }  // closing collects too
  bool IsAnswered() const { return isAnswered_; }
  void OnCollect() {
    if (!worker_ || std::exchange(isAnswered_, true)) return;
    track("close");
    if (nothingFits_) return creditWinnings_();
    root_->UIContext->DooberRoot->root().start(
        fly(*root_->BuildModeModel, this, engine::Ref<engine::Rect>(scoreAnchor->get<engine::Rect>()),
            engine::Ref<engine::Rect>(centerAnchor ? centerAnchor->get<engine::Rect>() : nullptr), worker_, anchors_,
            creditWinnings_));
  }

 private:
  using Anchors = std::unordered_map<std::string, engine::Ref<SceneObject>>;
  void showPrizes(const DooberWorker::Winnings& minigameWinnings) {
    constexpr float kBetweenPrizesSeconds = 0.12f;
    // Two rows of tall cards would cover the project books, to which the points fly.
    constexpr int kPrizesPerRow = 4;
    const auto isShown = [this](const auto& kind) { return worker_->ShareToStart(kind.first) != nullptr; };
    const bool hasManyPrizes = std::ranges::count_if(worker_->Amounts(), isShown) > kPrizesPerRow;
    const auto original = engine::load<SceneObject>(hasManyPrizes ? manyPrefab : scorePrefab);
    if (!original || !scoreAnchor) return;
    if (auto* grid = hasManyPrizes ? scoreAnchor->get<engine::GridLayout>() : nullptr)
      grid->cellSize = original->need<engine::LayoutWish>().least;
    for (const auto& [id, amount] : worker_->Amounts()) {
      const Observable<float>* left = worker_->ShareToStart(id);
      if (!left) continue;  // no counter shows it
      SceneObject& row = engine::copy(*original, scoreAnchor.get(), engine::Attach::Fresh);
      auto* arrival = row.get<Arrives>();
      if (arrival) arrival->delay += kBetweenPrizesSeconds * static_cast<float>(anchors_.size());
      auto* score = row.below<CollectScore>(engine::Search::All);
      if (!score) continue;
      score->Initialize(id, minigameWinnings.valueOr(id, amount), &worker_->maxAmount, left);
      const float delaySeconds = arrival ? arrival->delay : 0;
      score->CountUp(delaySeconds);
      lastPrizeAt_ = engine::frameTime().now + delaySeconds;
      anchors_[id] = chestAnchor           ? chestAnchor
                     : score->DooberAnchor ? score->DooberAnchor
                                           : engine::Ref<SceneObject>(&row);
    }
    nothingFits_ = lostCoins_ > 0 && anchors_.empty();
  }
  // The prizes slide to the middle and fly off. They are booked even if the dialog is gone by then. If the player taps
  // before the prizes are shown, this waits for them.
  static engine::Routine fly(const BuildModeModel& plan, engine::Ref<CollectViewModel> self,
                             engine::Ref<engine::Rect> row, engine::Ref<engine::Rect> middle,
                             std::shared_ptr<DooberWorker> worker, Anchors anchors, CreditWinnings creditWinnings) {
    constexpr float kMinSeconds = 2;  // long enough to enjoy it
    constexpr float kSlideSeconds = 0.5f, kNextKindSeconds = 0.25f, kCountingSeconds = 0.5f;
    while (self && engine::frameTime().now < self->lastPrizeAt_ + kCountingSeconds) co_yield engine::NextFrame{};
    auto* hud = UIRootViewModel::Instance();
    if (hud && !plan.IsBuildPanel.Value())  // the player holds no building
      hud->ShowCityPanel();                 // points fly to the books there
    if (self) self->lighterScrim_ = DialogScrimSystem::Lighten();
    if (self) self->SetProperty(self->state_, State::COLLECTING, "GetState");
    if (self && self->answer) PlayExits(*self->answer, 0.15f);
    if (row && middle) {
      detachFromLayout(*row);
      const glm::vec3 from = row->anchored();
      const engine::Transform& parent = row->object().parent()->transform();
      const glm::vec3 toMiddle = parent.toLocal(middle->transform().position()) -
                                 parent.toLocal(row->transform().toWorld(glm::vec3(row->box().centre(), 0)));
      for (float elapsedSeconds = 0; row && elapsedSeconds < kSlideSeconds; elapsedSeconds += engine::frameSeconds()) {
        const float share = elapsedSeconds / kSlideSeconds;
        row->setAnchored(from + toMiddle * (2 * share - share * share));
        co_yield engine::NextFrame{};
      }
      if (row) row->setAnchored(from + toMiddle);
    }
    auto dialogDelay = std::make_shared<const Flyoff::DialogDelay>();  // until the last has arrived
    const std::weak_ptr<const Flyoff::DialogDelay> flight = dialogDelay;
    worker->Run(
        [anchors = std::move(anchors)](const std::string& id) {
          const auto found = anchors.find(id);
          return found == anchors.end() ? nullptr : found->second.get();
        },
        {.minimum = kMinSeconds, .between = kNextKindSeconds}, [dialogDelay = std::move(dialogDelay)] {});
    // A player who touches the screen wants to play on: the dialog makes way, and the rest flies without it.
    bool isTouched = false;
    const base::Subscription touch = InputSystem::Instance().AnyTouch.on([&](const auto&) { isTouched = true; });
    for (double elapsedSeconds = 0;
         (elapsedSeconds < kMinSeconds || !worker->HaveAllStarted()) && !flight.expired() && !isTouched;
         elapsedSeconds += engine::frameTime().delta) {
      if (self) self->emptyChest();
      co_yield engine::NextFrame{};
    }
    creditWinnings();
  }
  void emptyChest() const {
    constexpr float kChestDepth = 0.36f;
    SceneObject* coins = chest && chest->Model() ? chest->Model()->find("Coins") : nullptr;
    if (!coins || anchors_.empty()) return;
    float left = 0;
    for (const auto& [id, from] : anchors_) left = std::max(left, worker_->ShareToStart(id)->Value());
    coins->transform().setLocalPosition({0, -kChestDepth * (1 - left), 0});
    coins->setActive(left > 0);
  }
  // Keeps the row's place in the layout while it moves.
  static void detachFromLayout(engine::Rect& row) {
    SceneObject& gap = engine::makeObject("Gap", row.object().parent());
    gap.add<engine::Rect>();
    gap.add<engine::LayoutWish>().least = row.box().size();
    gap.setSiblingIndex(row.object().siblingIndex());
    row.object().getOrAdd<engine::LayoutWish>().ignored = true;
  }
  // Points whose book is not on the screen yet fly to an empty corner.
  static bool waitsForBook(const CitySystems& systems, const std::string& item) {
    const bool hasBooks = systems.GameboardModel->AreProjectBooksOpen();
    return std::ranges::any_of(systems.Session.ProtoDB.GetDataByType<ProtoProjectSchedule>(), [&](const auto& book) {
      return book.ItemId == item && (!hasBooks || !systems.ProjectMonitoringSystem->IsUnlocked(book));
    });
  }
  // Does not promise coins that do not fit into the purse.
  void keepWhatFits(DooberWorker::Winnings& winnings, int32_t room) {
    int32_t* coins = winnings.find(kCoin);
    if (!coins) return;
    const int32_t fits = std::clamp(room, 0, std::max(*coins, 0));
    lostCoins_ = *coins - fits;
    *coins = fits;
  }
  void track(const char* event) const {
    if (mode_ != Mode::OFFLINE) return;
    const int32_t score = DailyTaskHelper::CalculateCityScore(*root_->ProtoDB, root_->LocalPlayerInfo->Blob);
    TrackCount(
        {.counter = "dialog", .kingdom = "session_start_autocollect", .phylum = event, .genus = std::to_string(score)});
  }
  const CityRoot* root_ = nullptr;
  State state_ = State::READY;
  bool isAnswered_ = false;
  double lastPrizeAt_ = 0;
  Mode mode_ = Mode::OFFLINE;
  int32_t lostCoins_ = 0;  // coins that do not fit into the purse
  bool nothingFits_ = false, keepsPoints_ = false, hadSpent_ = false;
  CreditWinnings creditWinnings_;
  std::shared_ptr<DooberWorker> worker_;
  Anchors anchors_;
  base::Hold lighterScrim_;
};

namespace {

// The back key collects too, so that leaving loses nothing.
class CollectDialogController : public Screen<CollectViewModel> {
 public:
  CollectDialogController(CityRoot& root, int32_t priority, std::string cityId)
      : Screen({.id = "CollectDialog",
                .priority = priority,
                .makeRoom =
                    [] {
                      return HoldRoom(
                          {.hiddenButtons = {pieces::kBuildButton}, .panel = pieces::kNoPanel, .hidesQuestCard = true});
                    }},
               [this](CollectViewModel& model) {
                 model_ = engine::Ref<CollectViewModel>(&model);
                 fill(model);
               }),
        root_(root),
        cityId_(std::move(cityId)) {}
  bool OnBackButton() override {
    if (model_) model_->OnCollect();
    return true;
  }

 protected:
  virtual void fill(CollectViewModel& model) = 0;
  bool isUnanswered() const { return model_ && !model_->IsAnswered(); }
  CityRoot& root_;
  const std::string cityId_;

 private:
  engine::Ref<CollectViewModel> model_;
};

class CollectOfflineDialogController final : public CollectDialogController {
 public:
  CollectOfflineDialogController(CityRoot& root, std::string cityId)
      : CollectDialogController(root, HIGH, std::move(cityId)),
        newEarningsSubscription_(root.GameboardModel->OfflineEarningsFound.on([this](const std::string&) {
          isOutdated_ = isOutdated_ || isCredited_ || isUnanswered();
          if (isUnanswered()) Close();
        })) {}

  State CheckState() override {
    return !hasUncollectedEarnings() ? State::ABORT : IsAdvisorOnTop() ? State::PENDING : State::READY;
  }
  // During a lesson no dialog opens, but the earnings are booked.
  void Cleanup() override {
    CollectDialogController::Cleanup();
    if (isOutdated_) return;
    if (!isCredited_ && hasUncollectedEarnings()) creditEarnings(*root_.GameboardModel, cityId_);
    root_.GameboardModel->EndOfflineWait();
  }

 private:
  // A visit may have begun, or the earnings may have been collected, while this was queued. A sync that takes the
  // server's save finds old earnings again, until it has repeated what the player has done since.
  bool hasUncollectedEarnings() const {
    const GameboardModel& board = *root_.GameboardModel;
    if (!board.AreOfflineEarningsWaiting() || board.IsVisiting()) return false;
    const base::OffsetDate now = base::offsetNow();
    return now - board.City()->LastBankTime.Value() > GameboardModel::OfflineCollectMinimumDuration &&
           CollectBank::AnythingToCollect(*root_.ProtoDB, root_.LocalPlayerInfo->Blob, *board.City(), now);
  }
  static void creditEarnings(GameboardModel& board, const std::string& cityId) {
    sdk::LogExceptions(board.CollectBankAction(cityId, base::offsetNow()));
  }
  void fill(CollectViewModel& model) override {
    const PlayerBlob& blob = root_.LocalPlayerInfo->Blob;
    // Includes points that need a tap by day, but no item the player has not discovered yet.
    DooberWorker::Winnings bank;
    for (const auto& [id, amount] : CollectBank::GetEarned(blob, *root_.GameboardModel->City(), base::offsetNow())) {
      if (!isLeftOver(id) &&
          (blob.DiscoveredIds.Contains(id) || CollectBank::IsAutoCollectEnabled(*root_.ProtoDB, blob, id)))
        bank.set(id, amount);
    }
    model.InitializeFor(root_, CollectViewModel::Mode::OFFLINE, std::move(bank),
                        [&board = *root_.GameboardModel, screen = weak_from_this(), cityId = cityId_] {
                          creditEarnings(board, cityId);
                          const auto open = std::static_pointer_cast<CollectOfflineDialogController>(screen.lock());
                          if (!open) return;
                          open->isCredited_ = true;
                          open->Close();
                        });
  }
  // Points of a finished book. The player gets them, but nothing needs them any more.
  bool isLeftOver(const std::string& item) const {
    return GetDynamicQuestItemCap(*root_.Systems, item) < 1 &&
           std::ranges::any_of(root_.ProtoDB->GetDataByType<ProtoProjectSchedule>(), [&](const auto& book) {
             return book.ItemId == item && root_.ProjectMonitoringSystem->IsComplete(book);
           });
  }
  bool isCredited_ = false;
  // The player has been away again before this dialog was gone: another chest follows, with all that is unpaid.
  bool isOutdated_ = false;
  const base::Subscription newEarningsSubscription_;
};

class CollectMinigameDialogController final : public CollectDialogController {
 public:
  CollectMinigameDialogController(CityRoot& root, std::string cityId, std::string minigame,
                                  std::function<void()> collected)
      : CollectDialogController(root, MID, std::move(cityId)),
        minigame_(std::move(minigame)),
        onCollected_(std::move(collected)) {}
  // The prizes fly to the player's own counters, so a chest won at a neighbour's opens at home.
  State CheckState() override {
    return !storedWinnings() ? State::ABORT : root_.GameboardModel->IsVisiting() ? State::PENDING : State::READY;
  }

 private:
  const std::shared_ptr<MinigameWinnings>* storedWinnings() const {
    return root_.LocalPlayerInfo->Blob.Minigames.TryGetValue(minigame_);
  }
  void fill(CollectViewModel& model) override {
    DooberWorker::Winnings winnings;
    for (const auto& [item, amount] : **storedWinnings()) winnings.set(item, amount.Value());
    const auto self = std::static_pointer_cast<CollectMinigameDialogController>(shared_from_this());
    model.InitializeFor(
        root_, CollectViewModel::Mode::MINIGAME, std::move(winnings),
        [&root = root_, weak = std::weak_ptr(self), cityId = cityId_, id = minigame_, whenCollected = onCollected_] {
          root.GameboardModel->BankEarnings();  // first, so that recent earnings stay on the counter
          const auto paused = std::make_shared<base::Hold>(root.GameboardModel->PauseGoldAccumulation());
          CommitDetached(root.TransactionProcessor,
                         std::make_shared<AcknowledgeMinigameResult>(cityId, id, base::offsetNow()),
                         [weak, paused, whenCollected] {
                           paused->release();
                           if (whenCollected) whenCollected();
                           if (const auto open = weak.lock()) open->Close();
                         });
        });
  }
  const std::string minigame_;
  const std::function<void()> onCollected_;
};

}  // namespace

void ShowOfflineEarnings(const std::string& cityId) {
  ToDoList::Instance().Add(std::make_shared<CollectOfflineDialogController>(ModelRoot::Instance(), cityId));
}

void ShowMinigameWinnings(const std::string& cityId, const std::string& minigame, std::function<void()> collected) {
  ToDoList::Instance().Add(
      std::make_shared<CollectMinigameDialogController>(ModelRoot::Instance(), cityId, minigame, std::move(collected)));
}

}  // namespace game

template <>
struct base::Names<game::CollectViewModel::Mode> {
  using M = game::CollectViewModel::Mode;
  static constexpr EnumName list[] = {
      {"OFFLINE", M::OFFLINE}, {"MINIGAME", M::MINIGAME}, {"NO_ROOM", M::NO_ROOM}, {"ON_A_ROOF", M::ON_A_ROOF}};
};
template <>
struct base::Names<game::CollectViewModel::State> {
  using S = game::CollectViewModel::State;
  static constexpr EnumName list[] = {{"READY", S::READY}, {"COLLECTING", S::COLLECTING}};
};
BINDABLE(CollectViewModel, ScreenModel, scoreAnchor, centerAnchor, chestAnchor, chest, answer, scorePrefab, GetState,
         GetMode, GetLost, IsTooMuch, GetLostLocKey, KeepsPoints, OnCollect, OnClose);

namespace game {

void RegisterCollectDialog() { engine::registerComponent<CollectViewModel>(); }

}  // namespace game
