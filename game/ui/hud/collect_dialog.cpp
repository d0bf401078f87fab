// Coming back: what the city has earned meanwhile flies to the counters, and then the bank pays it. Whoever is
// interrupted before that finds it again at the next start.
#include "base/tasks/clock.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/ui/hud/collect_score.h"
#include "game/ui/hud/show.h"
#include "game/ui/pickups/reward_run.h"
#include "game/ui/screens/screen.h"
#include "sdk/tasks/continuations.h"

namespace game {

using engine::SceneObject;

class CollectViewModel final : public ScreenModel {
 public:
  enum class State : int32_t { READY, COLLECTING };
  engine::Ref<SceneObject> scoreAnchor;  // the prizes stand below it
  std::string scorePrefab = "ui/prize";

  State GetState() const { return state_; }

  void InitializeForOffline(std::string cityId, DooberWorker::Winnings winnings) {
    cityId_ = std::move(cityId);
    worker_ = std::make_shared<DooberWorker>(std::move(winnings));
    const auto original = engine::load<SceneObject>(scorePrefab);
    if (!original || !scoreAnchor) return;
    for (const auto& [id, amount] : worker_->Amounts()) {
      const Observable<float>* left = worker_->Left(id);
      if (!left) continue;  // nothing that a counter shows
      SceneObject& row = engine::copy(*original, scoreAnchor.get(), engine::Attach::Fresh);
      row.setLayers(scoreAnchor->layer());
      auto* score = row.below<CollectScore>(engine::Search::All);
      if (!score) continue;
      score->Show(id, amount, &worker_->maxAmount, left);
      anchors_[id] = engine::Ref<SceneObject>(&row);
    }
  }

  void OnCollect() {
    if (state_ == State::COLLECTING || !worker_) return;
    SetProperty(state_, State::COLLECTING, "GetState");
    constexpr float kLeast = 1.2f;  // seconds: the best moment of the day is no blink
    const auto from = [anchors = anchors_](const std::string& id) {
      const auto found = anchors.find(id);
      return found == anchors.end() ? nullptr : found->second.get();
    };
    worker_->Run(from, {.least = kLeast}, [screen = Controller, city = cityId_] {
      GameboardModel& board = *ModelRoot::Instance().GameboardModel;
      sdk::LogExceptions(board.CollectBankAction(city, base::OffsetDate::utc(base::utcNow())));
      if (const auto open = screen.lock()) open->Close();
    });
  }

 private:
  State state_ = State::READY;
  std::string cityId_;
  std::shared_ptr<DooberWorker> worker_;
  std::unordered_map<std::string, engine::Ref<SceneObject>> anchors_;
};

namespace {

class CollectOfflineDialogController final : public Screen<CollectViewModel> {
 public:
  explicit CollectOfflineDialogController(std::string cityId)
      : Screen({"CollectDialog", HIGH}, [this](CollectViewModel& model) { fill(model); }), cityId_(std::move(cityId)) {}

  // A visit may have begun, or somebody else has collected, while it waited for its turn.
  State CheckState() override {
    const ModelRoot& root = ModelRoot::Instance();
    const GameboardModel& board = *root.GameboardModel;
    const bool waits = !board.visiting() && board.City() &&
                       CollectBank::AnythingToCollect(*root.ProtoDB, root.LocalPlayerInfo->Blob, *board.City(), now());
    return waits ? State::READY : State::ABORT;
  }
  // The back key takes the money, too: nobody may lose it by leaving.
  bool OnBackButton() override {
    if (model_) model_->OnCollect();
    return true;
  }

 private:
  static base::OffsetDate now() { return base::OffsetDate::utc(base::utcNow()); }
  void fill(CollectViewModel& model) {
    const ModelRoot& root = ModelRoot::Instance();
    model_ = engine::Ref<CollectViewModel>(&model);
    model.InitializeForOffline(
        cityId_, CollectBank::GetBank(*root.ProtoDB, root.LocalPlayerInfo->Blob, *root.GameboardModel->City(), now()));
  }
  const std::string cityId_;
  engine::Ref<CollectViewModel> model_;
};

}  // namespace

void ShowOfflineEarnings(const std::string& cityId) {
  ToDoList::Instance().Add(std::make_shared<CollectOfflineDialogController>(cityId));
}

}  // namespace game

template <>
struct base::Names<game::CollectViewModel::State> {
  using S = game::CollectViewModel::State;
  static constexpr EnumName list[] = {{"READY", S::READY}, {"COLLECTING", S::COLLECTING}};
};
BINDABLE(CollectViewModel, ScreenModel, scoreAnchor, scorePrefab, GetState, OnCollect);

namespace game {

void registerCollectDialog() { engine::registerComponent<CollectViewModel>(); }

}  // namespace game
