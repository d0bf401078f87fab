// A building shows a sad face. The first tap shows the reason, the next one dismisses it.
#include "game/play/markers/complaint_marker.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/marker_types.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/ui/binding/view_model.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_controller.h"

namespace game {

using engine::SceneObject;

// Null while there is no city camera or it has no controller; both callers then leave the camera
// alone.
static GameboardCameraController* cameraOfCity() {
  const auto& camera = UIContext::Instance().CityCamera;
  return camera ? camera->object().get<GameboardCameraController>() : nullptr;
}

// Sits on the marker's anchor and holds the state of one complaint: whether it is expanded, and
// for which tile. The bubble's view model listens to `expanded` and calls back when it is shown or
// dismissed. Initialize must come first, as track reads the board.
class ComplaintDataController final : public engine::Component, public engine::IClickHandler {
 public:
  Observable<bool> expanded{false};

  void Initialize(const GameboardModel& board, int32_t tileIndex, const std::string& phylum) {
    board_ = &board;
    tile_ = tileIndex;
    statPhylum_ = phylum;
    listen(CollapseAll, [this](bool& anyWasOpen) {
      // Read before Collapse resets it, and added with |= so that a closed complaint doesn't erase
      // the answer of an open one.
      anyWasOpen |= expanded.Value();
      Collapse();
    });
  }
  int32_t Tile() const { return tile_; }
  void OnShown() { track("add"); }
  void OnPointerClicked(engine::PointerEvent&) override {
    if (expanded.Value()) return;
    RaiseAudio("ButtonClick");
    // Comes before expanding, because this controller hears the event too and would close itself
    // again. This keeps one complaint open at a time.
    CollapseComplaints();
    expanded.SetValue(true);
    showWhole();
    track("click");
  }
  // Also called on complaints that are already closed, so only a real change from open to closed
  // is counted.
  void Collapse() {
    if (expanded.Value()) track("minimize");
    expanded.SetValue(false);
  }
  void OnClose() { track("close"); }
  static inline base::Event<bool&> CollapseAll;

 private:
  // Moves the camera so that the roof is below the middle of the screen, where nothing covers the text above it.
  void showWhole() const {
    constexpr glm::vec2 kRoofOnScreen(0.5f, 0.45f);  // share of the screen
    constexpr float kSeconds = 0.4f;
    GameboardCameraController* controller = cameraOfCity();
    if (!controller) return;
    const glm::vec3 roof = transform().position();
    // Takes the ground point at the height of the roof, so that its distance to the roof is the
    // shift the camera needs. If that point has x = 10 and the roof x = 14, the focus moves by 4
    // in x. Without such a point the camera stays.
    const auto ground = controller->GroundAt(kRoofOnScreen * UIContext::Instance().CityCamera->pixels(), roof.y);
    GameboardCameraSystem& camera = controller->CameraSystem();
    if (ground)
      camera.LookAtMe(camera.FocusPoint.Value() + glm::vec2(roof.x - ground->x, roof.z - ground->z), kSeconds);
  }
  void track(const char* event) const {
    // Looked up at each event; if the tile holds nothing by then, the family is left empty.
    const TilePtr tileData = board_->Get(tile_);
    TrackCount({.counter = "game_action",
                .kingdom = "smiley",
                .phylum = statPhylum_,
                .class_ = event,
                .family = tileData ? tileData->Id : std::nullopt,
                .genus = std::to_string(board_->CityScore.Value())});
  }
  const GameboardModel* board_ = nullptr;
  int32_t tile_ = 0;
  std::string statPhylum_;
};

// The building looks like many others, so a bubble marks it until the player puts the road tool away.
static engine::Routine markMissingRoad(const MarkerContext& context, SceneObject& markers, glm::vec3 roof) {
  // The routine keeps references to the context and the markers across its waits, so both must
  // outlive it. The roof is a copy, as the complaint's own anchor may be gone by now.
  const BuildModeModel& plan = *context.systems.BuildModeModel;
  constexpr double kPanelOpensWithinSeconds = 3;
  // The deadline is fixed once, when the wait is created: started at second 100, it gives up after
  // 103. The screen controller is awaited too, since the bubble takes its layer from it.
  const engine::Wait opened([&, until = engine::frameTime().now + kPanelOpensWithinSeconds] {
    return (plan.IsBuildPanel.Value() && context.screens.Controller()) || engine::frameTime().now > until;
  });
  co_yield opened;
  // The wait also ends at the deadline, so this tells an open panel from a timeout.
  if (!plan.IsBuildPanel.Value() || !context.screens.Controller()) co_return;
  SceneObject& anchor = engine::makeObject("MissingRoad", &markers);
  anchor.transform().setPosition(roof);
  GuitarPick& bubble = GuitarPick::Spawn("MissingRoadGuitarPick");
  bubble.Owner = bubble.Follow = engine::Ref<SceneObject>(&anchor);
  bubble.SetLayer(*context.screens.Controller());
  const engine::Wait putAway(
      [&plan] { return !plan.IsBuildPanel.Value() || plan.BuildMode.Value() != BuildModeType::ROAD; });
  co_yield putAway;
  engine::destroy(engine::Ref<SceneObject>(&anchor));
}

// Connects a complaint's bubble to the controller on its anchor: it shows the controller's state
// and carries out the player's choices. The bubble may outlast the anchor, so the controller is
// held by a Ref and checked before use.
class ComplaintViewModel final : public ViewModelBase {
 public:
  using ViewModelBase::Initialize;
  void Initialize(const MarkerContext& context, ComplaintDataController& controller,
                  std::function<void(int32_t)> close) {
    context_ = &context;
    controller_ = engine::Ref<ComplaintDataController>(&controller);
    close_ = std::move(close);
    ViewModelBase::Initialize();
    controller.OnShown();
    auto* bubble = object().get<GuitarPick>();
    // Remembered while collapsed, so that closing can restore it. With a minimum of 0.6 and a
    // maximum of 1, the minimum is 1 while expanded and 0.6 again afterwards.
    const float collapsedScale = bubble ? bubble->MinZoomScale : 0;
    listen(controller.expanded.Changed, [this, bubble, collapsedScale] {
      if (bubble) bubble->MinZoomScale = IsExpanded() ? std::max(collapsedScale, bubble->MaxZoomScale) : collapsedScale;
      NotifyPropertyChanged("IsExpanded");
      NotifyPropertyChanged("IsBlighted");
    });
    if (bubble)
      listen(bubble->OnHidden, [this] {
        // A hidden complaint must not stay expanded, or CollapseComplaints would still report it
        // as open.
        if (controller_) controller_->Collapse();
      });
    NotifyAllPropertiesChanged();
  }
  bool IsExpanded() const { return controller_ && controller_->expanded.Value(); }
  bool IsBlighted() const { return controller_ && context_->systems.HappinessSystem->IsBlighted(controller_->Tile()); }
  void Close() {  // the player has dismissed it
    if (!controller_) return;
    // Counted first, because close_ removes the complaint and the controller may go with it.
    controller_->OnClose();
    close_(controller_->Tile());
  }
  void LayRoad() {
    if (!controller_) return;
    // The roof and the parent are read before Close, after which the controller may no longer
    // exist.
    const glm::vec3 roof = controller_->transform().position();
    SceneObject& markers = *controller_->object().parent();
    Close();
    context_->requests.BuildRequested.raise({BuildModeType::ROAD, ZoneType::ROAD});
    if (GameboardCameraController* camera = cameraOfCity()) camera->CameraSystem().ShowCloseUp(roof);
    // Runs on the parent of the anchor, because the routine has to go on after this complaint and
    // its bubble have ended.
    markers.start(markMissingRoad(*context_, markers, roof));
  }
  void ViewAllHappiness() {
    // Opening the view counts as a dismissal, so the rest period starts here as well.
    Close();
    context_->requests.HappinessRequested.raise();
  }

 private:
  const MarkerContext* context_ = nullptr;
  engine::Ref<ComplaintDataController> controller_;
  std::function<void(int32_t)> close_;
};

namespace {

// At most two complaints of any kind at a time, and none right after one was dismissed. The view of all happiness shows
// the others.
struct ComplaintLimit {
  static constexpr int kMaxComplaints = 2;
  static constexpr double kRestSeconds = 60;
  // Shared by the kinds that hold the same limit. It goes up only when a tile is really added and
  // down only when one is really removed.
  int openCount = 0;
  // Lets the first complaint appear at time 0, as 0 - (-60) already makes the full 60 seconds.
  // After a dismissal at 100 the next may come at 160.
  double lastDismissedAt = -kRestSeconds;
  bool allowsMore() const {
    return openCount < kMaxComplaints && engine::frameTime().now - lastDismissedAt >= kRestSeconds;
  }
};

struct ComplaintKind {
  const char* statPhylum;
  const char* bubble;                      // its template
  // Defaults to the normal bubble, so a kind given only two values shows the same one with and
  // without a road.
  const char* bubbleWithoutRoad = bubble;  // shown if no road is near the building
};

// Keeps the tiles with an open complaint of one kind. The system's events add and remove tiles,
// and `changed_` reports each change, after which GetTiles gives the new set.
class ComplaintMarkers final : public IMarkerKind {
 public:
  ComplaintMarkers(const MarkerContext& context, ComplaintSystem& system, const ComplaintKind& kind,
                   std::shared_ptr<ComplaintLimit> limit, std::function<void()> changed,
                   std::shared_ptr<const ComplaintSystem> owned)
      : context_(context),
        board_(*context.systems.GameboardModel),
        kind_(kind),
        limit_(std::move(limit)),
        changed_(std::move(changed)),
        ownSystem_(std::move(owned)) {
    subscriptions_ += system.SpawnComplaint.on(engine::safely([this](int32_t tileIndex) {
      // The limit is tested before the insertion, so a refused complaint leaves no tile behind. A
      // second complaint about the same tile is ignored and not counted.
      if (!limit_->allowsMore() || !complaints_.insert(tileIndex).second) return;
      ++limit_->openCount;
      changed_();
    }));
    // A complaint closed by the system starts no rest period; only a dismissal by the player does.
    subscriptions_ += system.CloseComplaint.on(engine::safely([this](int32_t tileIndex) { close(tileIndex); }));
  }
  bool CanSpawn() const override { return board_.AreComplaintsEnabled(); }
  std::vector<MarkedTile> GetTiles() override { return {complaints_.begin(), complaints_.end()}; }
  void Update(SceneObject& anchor, int32_t tileIndex) override {
    // Update may run again for the same anchor, which keeps its controller and thus its expanded
    // state.
    if (!anchor.get<ComplaintDataController>())
      anchor.add<ComplaintDataController>().Initialize(board_, tileIndex, kind_.statPhylum);
  }
  // Needs Update to have run on this anchor, as the controller is used without a check. The
  // template is chosen once: a road built later doesn't change a bubble that is already there.
  GuitarPick* SpawnBubble(SceneObject& anchor, int32_t tileIndex) override {
    const bool hasRoad = isNearRoad(TileCoordinates(tileIndex));
    GuitarPick& bubble = GuitarPick::Spawn(hasRoad ? kind_.bubble : kind_.bubbleWithoutRoad);
    if (auto* viewModel = bubble.object().below<ComplaintViewModel>(engine::Search::All))
      viewModel->Initialize(context_, *anchor.get<ComplaintDataController>(), [this](int32_t tileIndex) {
        // Set before close calls `changed_`, so that whatever reacts to the change finds the rest
        // period already begun.
        limit_->lastDismissedAt = engine::frameTime().now;
        close(tileIndex);
      });
    return &bubble;
  }
  bool HandleTap(SceneObject&) override { return false; }
  void CollectBeforeMove(SceneObject&) override {}

 private:
  void close(int32_t tileIndex) {
    // The player and the system may both close the same complaint; the second call stops here, or
    // the count would drop twice.
    if (complaints_.erase(tileIndex) == 0) return;
    --limit_->openCount;
    changed_();
  }
  // Looks at the tile and its eight neighbours, diagonals included: for (5, 5) that is 4 to 6 in
  // both directions.
  bool isNearRoad(TileCoordinates tile) const {
    for (int32_t x = -1; x <= 1; ++x)
      for (int32_t y = -1; y <= 1; ++y)
        if (board_.IsRoad({tile.x + x, tile.y + y})) return true;
    return false;
  }

  const MarkerContext& context_;
  const GameboardModel& board_;
  const ComplaintKind kind_;
  const std::shared_ptr<ComplaintLimit> limit_;
  const std::function<void()> changed_;
  const std::shared_ptr<const ComplaintSystem> ownSystem_;  // the system, if only this marker uses it
  std::set<int32_t> complaints_;
  // Declared last and therefore destroyed first, before the tiles, the limit and the system that
  // the handlers depend on.
  base::Subscriptions subscriptions_;
};

}  // namespace

void AddComplaintMarkers(const MarkerContext& context, const std::function<void()>& changed,
                         std::vector<std::unique_ptr<IMarkerKind>>& kinds) {
  const CitySystems& systems = context.systems;
  // Each limit allows two, so up to four complaints can be open in all, and dismissing one of a
  // landmark doesn't silence the others.
  const auto limit = std::make_shared<ComplaintLimit>(), landmarkLimit = std::make_shared<ComplaintLimit>();
  const auto add = [&](ComplaintSystem& system, const ComplaintKind& kind,
                       const std::shared_ptr<ComplaintLimit>& kindLimit,
                       std::shared_ptr<const ComplaintSystem> owned = {}) {
    kinds.push_back(std::make_unique<ComplaintMarkers>(context, system, kind, kindLimit, changed, std::move(owned)));
  };
  add(*systems.ComplaintSystemHappiness, {"happyness", "ComplaintGuitarPickHappiness"}, limit);
  add(*systems.ComplaintSystemCrowded, {"crowded", "ComplaintGuitarPickCrowded"}, limit);
  add(*systems.ComplaintSystemIsolated, {"isolated", "ComplaintGuitarPickIsolated", "ComplaintGuitarPickRoads"}, limit);
  // Landmarks have a limit of their own: a quest may need what their guests leave, however many complaints there are.
  const auto cutOff =
      std::make_shared<ComplaintSystemCutOff>(systems.Session, *systems.GameboardModel, *systems.CitySimFast);
  // Passed twice: as the system to listen to, and as the shared pointer that keeps it alive once
  // this function returns.
  add(*cutOff, {"isolated", "ComplaintGuitarPickRoads"}, landmarkLimit, cutOff);
}

// Each controller adds its state to the flag while the event is raised, so the result tells
// whether this call closed anything.
bool CollapseComplaints() {
  bool anyWasOpen = false;
  ComplaintDataController::CollapseAll.raise(anyWasOpen);
  return anyWasOpen;
}

}  // namespace game

AUTHORED(ComplaintDataController);
// The names passed to NotifyPropertyChanged above must match the ones listed here.
BINDABLE(ComplaintViewModel, ViewModelBase, IsExpanded, IsBlighted, Close, LayRoad, ViewAllHappiness);

namespace game {

void RegisterComplaintMarker() { engine::registerComponents<ComplaintDataController, ComplaintViewModel>(); }

}  // namespace game
