// A citizen has run an errand: its timer is shown over the building, then a tap collects the reward.
#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/loot.h"
#include "game/data/save/player_records.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/marker_types.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/citizens.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using engine::SceneObject;

// Lives on the anchor and takes one errand through its states: WAITING while the citizen is still
// wandering, COOLDOWN while the timer runs, READY for a tap, COLLECTING once the reward is on its
// way. An errand without a duration goes from WAITING straight to COLLECTING. The view model only
// watches the observables, so the errand runs on without a bubble.
class CitizenActionDataController final : public engine::Component, public engine::IClickHandler {
 public:
  // The order matters: onUpdate stops from READY onwards, IsReady counts COLLECTING as ready, and
  // GetState hands out the number.
  enum class State : int32_t { WAITING, COOLDOWN, READY, COLLECTING };
  Observable<State> ActionState{State::WAITING};
  Observable<float> TimerProgress{0.0f};
  Observable<int32_t> TimerSeconds{0};

  // Called with each refresh; a running collection is not reset.
  void SetData(const MarkerContext& context, const std::shared_ptr<CitizenActionData>& data) {
    context_ = &context;
    // The same number means the same errand, whose state and waiting time go on. A new number on a
    // reused anchor starts again from WAITING.
    const bool isSame = data_ && data_->ActionNumber == data->ActionNumber;
    data_ = data;
    kind_ = context.systems.Session.ProtoDB.GetDataByTypeAndId<ProtoCitizenAction>(data->Id.value_or(""));
    if (isSame) return;
    ActionState.SetValue(State::WAITING);
    waitedSeconds_ = 0;
  }
  std::string RewardIcon() const {
    const auto* item =
        kind_ ? context_->systems.Session.ProtoDB.GetDataByTypeAndId<ProtoCityItem>(kind_->LootItem) : nullptr;
    return item ? item->Icon : std::string();
  }
  // Nothing is shown here until the citizen arrives.
  bool IsThere() const { return ActionState.Value() != State::WAITING || (kind_ && kind_->Duration <= 0); }
  base::Event<> TappedTooEarly;

  void onUpdate() override {
    if (!data_ || !kind_ || ActionState.Value() >= State::READY) return;
    if (kind_->Duration <= 0) {  // needs no tap, but waits for celebrations to end
      // Time spent with a screen open is not counted: after 0.5 s of waiting, 0.25 s remain once
      // the screen has closed.
      if (context_->screens.Controller()) return;
      if ((waitedSeconds_ += engine::frameTime().delta) >= kCollectDelaySeconds) collect();
      return;
    }
    // Does not return after the change to COOLDOWN, so the timer has its values in the same frame.
    // If the end time has already passed, the errand becomes READY at once.
    if (ActionState.Value() == State::WAITING) {
      if (context_->systems.CitySim->Heroes.IsWandering(data_->Number)) return;
      ActionState.SetValue(State::COOLDOWN);
    }
    // Worked out from the end time in each frame, not counted down, so frames that were missed do
    // no harm. With a Duration of 60 and 15.9 s left, the seconds show 15 and the progress is 1 -
    // 15.9 / 60 = 0.735.
    const double left = std::max((data_->EndTime - base::offsetNow()).totalSeconds(), 0.0);
    TimerSeconds.SetValue(static_cast<int32_t>(left));
    TimerProgress.SetValue(std::clamp(1 - static_cast<float>(left) / kind_->Duration, 0.0f, 1.0f));
    // The tolerance is a share of the duration: READY comes 0.0006 s early for 60 s, and nearly 1
    // s early for a whole day.
    if (TimerProgress.Value() >= 0.99999f) ActionState.SetValue(State::READY);
  }

  void OnPointerClicked(engine::PointerEvent&) override { HandleTap(); }
  // A tap during COOLDOWN gives the busy signal but still returns false, so the caller sees it as
  // not handled. Only a tap in READY collects.
  bool HandleTap() {
    if (ActionState.Value() == State::COOLDOWN) showBusy();
    if (ActionState.Value() != State::READY) return false;
    collect();
    return true;
  }

 private:
  using Log = sdk::Log<CitizenActionDataController>;
  static constexpr double kCollectDelaySeconds = 0.75;

  void showBusy() {
    RaiseAudio("No");
    TappedTooEarly.raise();
    SpawnFlyoff<FlyoffTextSimple>("ui/refusal", object()).Initialize("StillBusy", TimerSeconds.Value());
  }
  // A collected action leaves the list, and this marker with it. If it was refused, it can be tapped again.
  void allowTapIfRefused(int32_t number) {
    // The answer may arrive after SetData has given this anchor another errand, so the number must
    // still match.
    if (data_->ActionNumber == number && ActionState.Value() == State::COLLECTING) ActionState.SetValue(State::READY);
  }
  void collect() {
    // Set before anything else, so that neither a second tap nor the next update can start another
    // collection. If it falls back to READY, onUpdate leaves it alone and a tap is needed, even
    // for an errand without a duration.
    ActionState.SetValue(State::COLLECTING);
    const std::optional<int32_t> amount = LootAmount(*kind_, data_->Level);
    if (!amount) {
      Log::Error("{0} has no reward at level {1}.", kind_->id, data_->Level + 1);
      return ActionState.SetValue(State::READY);
    }
    DooberWorker::Winnings loot;
    loot.set(kind_->LootItem, *amount);
    // The callbacks hold references of this kind instead of plain pointers, since the marker may
    // be gone when they run.
    const engine::Ref<SceneObject> from(&object());
    std::make_shared<DooberWorker>(context_->systems, std::move(loot))
        ->Run([from](const std::string&) { return from.get(); }, {},
              [number = data_->ActionNumber, self = engine::Ref<CitizenActionDataController>(this)] {
                // Looked up when the callback runs, as the context belongs to the markers and the
                // city may have been closed by then.
                const ModelRoot* root = ModelRoot::Current();
                if (!root || !root->CitySim) return;
                root->CitySim->Heroes.Collect(number, [self, number] {
                  if (self) self->allowTapIfRefused(number);
                });
              });
    // Shown whether or not the collection is accepted later. For a loot item "Coins" the text key
    // is "CitizenActionFlyoff_Coins".
    SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", object()).Initialize("CitizenActionFlyoff_" + kind_->LootItem, *amount);
  }

  const MarkerContext* context_ = nullptr;
  std::shared_ptr<CitizenActionData> data_;
  const ProtoCitizenAction* kind_ = nullptr;
  // Counts only for errands without a duration.
  double waitedSeconds_ = 0;
};

// Offers the controller's values as properties that the bubble can bind to. The controller belongs
// to the anchor, so the getters test the reference and fall back to zero or an empty text without
// it.
class CitizenActionViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(CitizenActionDataController& controller) {
    controller_ = engine::Ref<CitizenActionDataController>(&controller);
    ViewModelBase::Initialize();
    // The names must match those in the BINDABLE list below. The handler stores the pointer and
    // not the text, so pass string literals.
    const auto notifyOn = [this](auto& event, const char* name) {
      listen(event, [this, name] { NotifyPropertyChanged(name); });
    };
    notifyOn(controller.ActionState.Changed, "GetState");
    notifyOn(controller.TimerProgress.Changed, "GetTimerProgress");
    notifyOn(controller.TimerSeconds.Changed, "GetTimerSeconds");
    listen(controller.TappedTooEarly,
           [this] { object().each<Swells>([](Swells& face) { face.Swell(); }, engine::Search::All); });
    NotifyAllPropertiesChanged();
  }
  int32_t GetState() const { return controller_ ? static_cast<int32_t>(controller_->ActionState.Value()) : 0; }
  bool IsReady() const { return GetState() >= static_cast<int32_t>(CitizenActionDataController::State::READY); }
  float GetTimerProgress() const { return controller_ ? controller_->TimerProgress.Value() : 0; }
  int32_t GetTimerSeconds() const { return controller_ ? controller_->TimerSeconds.Value() : 0; }
  std::string GetRewardIcon() const { return controller_ ? controller_->RewardIcon() : ""; }

 private:
  engine::Ref<CitizenActionDataController> controller_;
};

namespace {

// Keeps nothing about single errands here: their state is in the controller on the anchor, where
// the other methods find it. As CollectBeforeMove is not overridden, moving a building collects an
// errand that is READY.
class CitizenActionMarkers final : public IMarkerKind {
 public:
  explicit CitizenActionMarkers(const MarkerContext& context)
      : context_(context), board_(*context.systems.GameboardModel) {}
  std::vector<MarkedTile> GetTiles() override {
    std::vector<MarkedTile> tiles;
    for (const auto& action : board_.CitizenActions.Items())
      if (action) tiles.push_back(firstTile(*action));
    return tiles;
  }
  void Update(SceneObject& anchor, int32_t tileIndex) override {
    auto& controller = anchor.getOrAdd<CitizenActionDataController>();
    // Two errands at one building give the same first tile, and the first in the list wins. When
    // it leaves the list, the next refresh passes the other one to the same controller, which
    // starts over because the number differs.
    for (const auto& action : board_.CitizenActions.Items()) {
      if (action && firstTile(*action) == tileIndex) return controller.SetData(context_, action);
    }
  }
  GuitarPick* SpawnBubble(SceneObject& anchor, int32_t) override {
    auto* controller = anchor.get<CitizenActionDataController>();
    if (!controller) return nullptr;
    GuitarPick& bubble = GuitarPick::Spawn("CitizenActionGuitarPick");
    if (auto* viewModel = bubble.object().below<CitizenActionViewModel>(engine::Search::All))
      viewModel->Initialize(*controller);
    // The bubble is made at once but stays hidden until the citizen arrives. It tests the
    // reference because it is an object apart from the anchor.
    bubble.isVisible = [here = engine::Ref<CitizenActionDataController>(controller)] {
      return here && here->IsThere();
    };
    return &bubble;
  }
  bool HandleTap(SceneObject& anchor) override {
    auto* controller = anchor.get<CitizenActionDataController>();
    return controller && controller->HandleTap();
  }

 private:
  // Of the building, as the citizen may be on any tile of a large one.
  int32_t firstTile(const CitizenActionData& action) const {
    return board_.GetOriginTile(TileCoordinates(action.Tile)).index;
  }
  const MarkerContext& context_;
  const GameboardModel& board_;
};

}  // namespace

// The kind keeps a reference to the context, which must outlive it; BuildingMarkers passes its own
// stored copy.
std::unique_ptr<IMarkerKind> MakeCitizenActionMarkers(const MarkerContext& context) {
  return std::make_unique<CitizenActionMarkers>(context);
}

}  // namespace game

AUTHORED(CitizenActionDataController);
BINDABLE(CitizenActionViewModel, ViewModelBase, GetState, IsReady, GetTimerProgress, GetTimerSeconds, GetRewardIcon);

namespace game {

void RegisterCitizenActionMarker() {
  engine::registerComponents<CitizenActionDataController, CitizenActionViewModel>();
}

}  // namespace game
