// The player inspects a car: shows where it is going, and a light follows it.
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/translate.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

class InspectCarViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  // Sets the name before the base class initializes and the properties are announced, so the
  // bindings read the finished text.
  void Initialize(const Car& car) {
    name_ = Capitalized(T("Dialogs", car.Data().id + "_name"));
    Initialize();
    NotifyAllPropertiesChanged();
  }
  std::string GetTypeName() const { return name_; }

 private:
  std::string name_;
};

// Holds the car by shared pointer, so its pose can still be sampled after the simulation has
// dropped it. LitArea does more than report the light: it also moves the bubble's anchor and lets
// the camera catch up.
class CarInspectController final : public InspectScreen {
 public:
  CarInspectController(CityRoot& root, std::shared_ptr<Car> car)
      : InspectScreen(root, "CarInspect"), car_(std::move(car)) {}

 private:
  void Open() override {
    if (InspectPanelViewModel* panel = Panel()) panel->ShowCar(*this, root_, car_);
    openedAt_ = engine::frameTime().now;
    agentSubscription_ = root_.CitySim->OnAgentGone.on(engine::safely([this](const Agent& agent) {
      // Comparing addresses is enough: car_ keeps this car alive, so no other agent can take its
      // address. The routine gets a shared pointer to the controller, which must exist until the
      // routine has called Close.
      if (&agent == car_.get())
        root_.ShownBoard->root.start(closeOnceRead(std::static_pointer_cast<CarInspectController>(shared_from_this())));
    }));
    bubbleAnchor_ = engine::Ref<engine::SceneObject>(engine::makeObject("Inspected", &root_.ShownBoard->root));
    // Called for its side effects: it puts the new anchor at the car before the bubble starts to
    // follow it.
    LitArea();
    zoomIn();
    GuitarPick& bubble = GuitarPick::Spawn("InspectGuitarPickCar");
    bubble.Owner = bubble.Follow = bubbleAnchor_;
    // The bubble goes on this controller's layer, which is how closeOnceRead and Leave find it
    // again.
    bubble.SetLayer(*this);
    if (auto* viewModel = bubble.object().below<InspectCarViewModel>(engine::Search::All)) viewModel->Initialize(*car_);
    enabledUI_.emplace_back(&bubble.object());
  }
  // It may have been about to arrive. The bubble closes with the car; its destination stays readable for a while.
  static engine::Routine closeOnceRead(std::shared_ptr<CarInspectController> self) {
    // Both times count from the opening, not from when the car vanished. Opened at 10 s with the
    // car gone at 10.4 s, the bubble goes at 11 s and the screen at 14 s. If the car vanishes at
    // 20 s, both waits are zero.
    constexpr double kGlanceSeconds = 1, kReadSeconds = 4;
    const auto left = [self](double seconds) {
      return engine::Seconds{std::max(0.0, self->openedAt_ + seconds - engine::frameTime().now)};
    };
    co_yield left(kGlanceSeconds);
    GuitarPick::KillLayer(*self);
    co_yield left(kReadSeconds);
    self->Close();
  }
  // Zooms in on wide windows; on a phone the car is close enough.
  void zoomIn() {
    constexpr float kMinZoomChange = 0.03f, kAheadTiles = 1;
    GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
    const float closer = ExtraZoomFor(camera.Zoom.Value());
    // A change this small is not worth a camera move, so the view stays where it is.
    if (closer < kMinZoomChange) return;
    const Trip::Pose pose = car_->Sample();
    // Looks one tile ahead of the car. Normalizing makes the distance independent of the heading's
    // length: position (3, 4) with heading (0, 2) gives (3, 5).
    MoveCamera(pose.position + glm::normalize(pose.heading) * kAheadTiles);
    camera.SetExtraZoom(closer, kCameraMoveSeconds);
  }
  // The camera follows the car near the edge, unless the player moves it.
  void keepCarInView(const glm::vec2& position) {
    constexpr float kEdge = 0.15f, kTop = 0.75f, kBottom = 0.3f;  // share of the screen
    GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
    const engine::Camera* cityCamera = root_.UIContext->CityCamera.get();
    const double now = engine::frameTime().now;
    // Waits for the last move to end; otherwise a car still outside the frame would restart the
    // move on each call. It also gives way to a drag and to a camera that already follows
    // something.
    if (!cityCamera || now < movesAgainAt_ || camera.IsDraggedOrFollowing() || camera.followTransform) return;
    const glm::vec3 point = cityCamera->worldToViewport({position.x, 0, position.y});
    // No move while the car is within 15% to 85% of the width and 30% to 75% of the height.
    if (point.x > kEdge && point.x < 1 - kEdge && point.y > kBottom && point.y < kTop) return;
    MoveCamera(position);
    movesAgainAt_ = now + kCameraMoveSeconds;
  }
  void Leave() override {
    // Ends the subscription first, so a car that vanishes from now on can't start closeOnceRead on
    // a screen that is closing.
    agentSubscription_.end();
    GuitarPick::KillLayer(*this);
    if (bubbleAnchor_) engine::destroy(bubbleAnchor_);
  }
  // Without this the input system would still name this car as the inspected one after the screen
  // is gone.
  void Cleanup() override { root_.GameboardInputSystem->inspectCar.SetValue(nullptr); }
  Light LitArea() override {
    const glm::vec2 position = car_->Sample().position;
    // The anchor exists only between Open and Leave, so the light can also be asked for without
    // it.
    if (bubbleAnchor_) bubbleAnchor_->transform().setLocalPosition({position.x, 0, position.y});
    keepCarInView(position);
    return {position, {1, 1}};
  }
  bool DragCloses() const override { return false; }  // the player may look around meanwhile

  const std::shared_ptr<Car> car_;
  engine::Ref<engine::SceneObject> bubbleAnchor_;
  base::Subscription agentSubscription_;
  double openedAt_ = 0, movesAgainAt_ = 0;
};

// The controller must be owned by a shared pointer, because Open's callback relies on
// shared_from_this.
void ShowCarInspect(std::shared_ptr<Car> car) {
  ToDoList::Instance().Add(std::make_shared<CarInspectController>(ModelRoot::Instance(), std::move(car)));
}

}  // namespace game

BINDABLE(InspectCarViewModel, ViewModelBase, GetTypeName);

namespace game {

void RegisterInspectCar() { engine::registerComponent<InspectCarViewModel>(); }

}  // namespace game
