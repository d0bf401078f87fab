/*
 * Derives one display state from the controller on top of the to-do list and tells bindings when
 * to read it again. GetState stores nothing: each read works the answer out afresh, so a binding
 * stays stale until a listener from onStarted notifies it. Those listeners also switch the board's
 * grid.
 */
#include "game/play/tools/build_panel_scrim.h"

#include "game/city/planning/build_mode_model.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/colors/global_shader_manager.h"

namespace game {

BuildPanelScrim::State BuildPanelScrim::GetState() const {
  const ModelRoot* root = ModelRoot::Current();
  const GameController* top = root && root->InnerToDoList ? root->InnerToDoList->Controller() : nullptr;
  if (!top) return State::SHOW_NORMAL;
  if (AreToolsOnTop()) return State::SHOW_BUILD;
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  // A merge screen without an active handle still counts as SHOW_MERGE; only a running merge gives
  // SHOW_POST_MERGE.
  if (IsMergeScreenOnTop()) return handle && handle->IsMerging() ? State::SHOW_POST_MERGE : State::SHOW_MERGE;
  return top->GetPriority() == GameController::MINIGAME ? State::SHOW_NONE : State::SHOW_NORMAL;
}

void BuildPanelScrim::onStarted() {
  Initialize();
  NotifyAllPropertiesChanged();
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->InnerToDoList) return;
  // The grid needs both the build panel and a tool, so a change of either runs this.
  const auto showGrid = [this, root] {
    const bool hasTool = root->BuildModeModel && root->BuildModeModel->BuildMode.Value() != BuildModeType::NONE;
    if (root->ShownBoard) GlobalShaderManager::Instance().ShowGrid(root->ShownBoard->root, IsBuildPanel() && hasTool);
  };
  listen(root->InnerToDoList->OnControllerChanged, [this, showGrid] {
    showGrid();
    NotifyAllPropertiesChanged();
  });
  if (root->BuildModeModel) listen(root->BuildModeModel->BuildMode.Changed, showGrid);
  listen(GlobalShaderManager::Instance().MergeFade.Changed, [this] { NotifyPropertyChanged("GetState"); });
}

}  // namespace game
