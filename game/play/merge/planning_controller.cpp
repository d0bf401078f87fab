/*
 * Runs what planning screens have in common: pieces of the interface make room, a panel follows
 * the chosen tool, and at the end the pieces return. That end is counted. The screen and each task
 * begun through CarryOut hold one share in waiting_ and give it back through Exit; the last one
 * does the teardown.
 */
#include "game/play/merge/planning_controller.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/safely.h"
#include "game/input/input_system.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

void BringBoardAlong(const ModelRoot& root, engine::PointerEvent& finger) {
  constexpr float kEdge = 0.1f;  // of the screen
  // Who lifts a house that stands there has not yet asked for another place.
  if (engine::rests(finger)) return;
  // The distance to the nearer edge on each axis, as a share of the screen: at a width of 1000, x
  // = 950 gives min(950, 50) / 1000 = 0.05, which is under kEdge.
  const glm::vec2 screen(engine::screenSize()), away = glm::min(finger.position, screen - finger.position) / screen;
  if (std::min(away.x, away.y) < kEdge && root.GameboardCameraSystem->EdgeDrag)
    root.GameboardCameraSystem->EdgeDrag(finger);
}

PlanningController::PlanningController(ModelRoot& root, std::string id, std::vector<const char*> stepAside)
    : PanelController(std::move(id), MID), root_(root), stepAside_(std::move(stepAside)) {}

// The city can be touched, and the counters.
void PlanningController::Initialize(engine::SceneObject&) {
  makeRoom();
  tool_ = root_.BuildModeModel->BuildMode.Changed.on(engine::safely([this] { showPanel(); }));
  replaced_ = root_.GameboardModel->OnGameboardInitialized.on(engine::safely([this] { Forget(); }));
  enabledUI_.push_back(InputSystem::Instance().CatchAllObject);
  const UIContext& context = UIContext::Instance();
  for (const auto& part : {context.HUDRoot, context.GuitarPickRoot}) {
    if (part) enabledUI_.push_back(part);
  }
}

void PlanningController::makeRoom() {
  for (const char* piece : stepAside_) HUDTween::Hide(piece);
  showPanel();
}

// The store has a panel of its own.
void PlanningController::showPanel() {
  HUDPanels::Show(root_.BuildModeModel->BuildMode.Value() == BuildModeType::STORAGE ? "Storage" : "BuildTip");
}

// Whatever came over it, such as the morning's chest, has brought the pieces back.
void PlanningController::Resume() {
  PanelController::Resume();
  makeRoom();
}

void PlanningController::Forget() {
  root_.BuildModeModel->ClearPlanning();
  Close();
}

bool PlanningController::CarryOut(const std::function<bool(BuildModeModel::Done)>& begin) {
  // Counted before begin runs: a callback that came during begin would otherwise take waiting_
  // from 1 to 0 and tear the screen down early.
  ++waiting_;
  // The callback owns a share of the controller, which so lives until the work reports back.
  const bool begun = begin([self = shared_from_this()] { self->Exit(); });
  if (!begun) --waiting_;
  return begun;
}

void PlanningController::WhenDialogIsHidden(const std::function<void()>& hidden) {
  root_.BuildModeModel->IsBuildPanel.SetValue(false);
  PanelController::WhenDialogIsHidden(hidden);
}

void PlanningController::showNext(UIRootViewModel& hud) { hud.ShowCityPanel(); }

void PlanningController::Exit() {
  // With one task under way waiting_ is 2: the first Exit leaves 1 and returns, the second reaches
  // 0 and goes on.
  if (--waiting_ > 0) return;
  // Both subscriptions end first, so that a tool change during the teardown cannot bring a panel
  // up again.
  replaced_.end();
  tool_.end();
  for (const char* piece : stepAside_) HUDTween::Show(piece);
  HUDTween::Hide("BuildTip");
  root_.BuildModeModel->IsBuildPanel.SetValue(false);
  Leave();
  if (auto* hud = UIRootViewModel::Instance()) showNext(*hud);
  PanelController::Exit();
}

}  // namespace game
