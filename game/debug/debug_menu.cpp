/*
 * Keeps a sorted list of developer commands and runs them by shortcut or from a screen.
 * HandleKeyInput drives it each frame: it looks for shortcuts first, then for series of taps that
 * hide the interface or open the screen. The view models reach the menu through Instance and name
 * a command by its index. DebugMenuOpen is set when the screen is queued and cleared when it
 * closes, and in between it blocks both shortcuts and a second screen.
 */
#include "game/debug/debug_menu.h"

#include <algorithm>

#include "engine/device/screen.h"
#include "engine/scene/faults.h"
#include "engine/scene/layers.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/screen.h"

namespace game {

static DebugMenu* instance = nullptr;

DebugMenu::DebugMenu() { instance = this; }
DebugMenu::~DebugMenu() {
  // A menu created later has taken over the pointer and must keep it when the older one goes.
  if (instance == this) instance = nullptr;
}
DebugMenu* DebugMenu::Instance() { return instance; }

void DebugMenu::Add(DebugMenuCallable command) {
  // The upper bound puts a command behind those with the same key, so equals keep their order of
  // arrival: with keys 0, 0, 5 a new 0 lands at index 2. Later commands move up by one index.
  const auto it = std::ranges::upper_bound(commands_, command.SortKey, {}, &DebugMenuCallable::SortKey);
  commands_.insert(it, std::move(command));
}

void DebugMenu::OnDebugButtonClick() { DebugMenuController::Show(); }

JXDebugMenu* DebugMenu::GetJXDebugMenu() {
  const ModelRoot* root = ModelRoot::Current();
  engine::Camera* camera = root && root->UIContext ? root->UIContext->UICamera.get() : nullptr;
  return camera ? &camera->object().getOrAdd<JXDebugMenu>() : nullptr;
}

void DebugMenu::HandleKeyInput() {
  if (!root_ || !root_->ProtoDB) return;
  const engine::Input& keys = engine::input();
  // IsOpen is asked before each command, so one that opens the menu ends the loop. The answers are
  // dropped, as no screen is there to show them.
  for (size_t i = 0; !IsOpen() && keys.isDown(engine::Key::Alt) && i < commands_.size(); ++i) {
    if (commands_[i].Shortcut && keys.wentDown(*commands_[i].Shortcut)) commands_[i].Call();
  }
  const auto touches = keys.touches();
  // A tap counts when a single finger is lifted. Both helpers see it, so a tap in one area resets
  // the count of the other.
  if (touches.size() != 1 || touches[0].phase != engine::TouchPhase::Ended) return;
  if (hideTaps_.TestPosition(touches[0].position, 0, 0.1f, 0.9f, 1, root_->ProtoDB)) toggleInterface();
  if (openTaps_.TestPosition(touches[0].position, 0.4f, 0.6f, 0.9f, 1, root_->ProtoDB)) DebugMenuController::Show();
}

// Hides the interface for pictures of the city.
void DebugMenu::toggleInterface() {
  // Saved masks mean that the interface is hidden now. The exchange empties the map, so the next
  // call hides again.
  if (!cameraMasks_.empty()) {
    for (const auto& [camera, mask] : std::exchange(cameraMasks_, {})) {
      // A camera may have been destroyed since its mask was saved.
      if (camera) camera->mask = mask;
    }
    return;
  }
  uint32_t hidden = 0;
  for (const std::string& name : base::split(
           root_->ProtoDB->SettingAsText("taptoggle_debug_uilayerstohide").value_or(""), ",", base::EmptyParts::Drop)) {
    const int layer = engine::findLayer(base::trim(name));
    // Each layer is one bit of the mask: layer 5 gives 32. Names without a layer are ignored.
    if (layer >= 0) hidden |= 1u << layer;
  }
  for (engine::Camera* camera : engine::Camera::all()) {
    // The mask must be saved before its bits are cleared, or there would be nothing to restore.
    cameraMasks_.emplace(camera, camera->mask);
    camera->mask &= ~hidden;
  }
}

// ---- the screen ---------------------------------------------------------------------------------------------------

class DebugMenuViewModel final : public ScreenModel {
 public:
  std::vector<int32_t> GetCommands() const {
    std::vector<int32_t> indices;
    for (size_t i = 0; DebugMenu::Instance() && i < DebugMenu::Instance()->Commands().size(); ++i)
      indices.push_back(static_cast<int32_t>(i));
    return indices;
  }
  std::string GetAnswer() const { return answer_; }
  void Answer(std::string text) { SetProperty(answer_, std::move(text), "GetAnswer"); }

 private:
  std::string answer_;
};

class DebugCommandViewModel final : public ViewModelBase {
 public:
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    int32_t index = 0;
    ValidateArguments(models, command_, index);
    ViewModelBase::Initialize(parent, models);
    NotifyAllPropertiesChanged();
  }
  std::string GetName() const { return command() ? command()->FriendlyName : ""; }
  void Run() {
    auto* menu = dynamic_cast<DebugMenuViewModel*>(Parent());
    if (!command() || !menu) return;
    try {
      menu->Answer(command()->Call());
    } catch (const std::exception& error) {
      // A failing command shows its error as the answer instead of ending the tap handler with an
      // exception.
      menu->Answer(error.what());
    }
    NotifyAllPropertiesChanged();
  }

 private:
  // Looked up at each use, because adding a command can move the vector's elements. A negative
  // index becomes a huge size_t, so the one comparison refuses it as well.
  const DebugMenuCallable* command() const {
    const DebugMenu* menu = DebugMenu::Instance();
    const auto index = static_cast<size_t>(command_);
    return menu && index < menu->Commands().size() ? &menu->Commands()[index] : nullptr;
  }
  int32_t command_ = 0;
};

// For buttons of developers' screens.
class DebugMenuButtonViewModel final : public ViewModelBase {
 public:
  void OnTap_DebugMenu() { DebugMenuController::Show(); }
};

void DebugMenuController::Show() {
  DebugMenu* menu = DebugMenu::Instance();
  if (!menu || menu->IsOpen()) return;
  // Set before the screen is queued, so that a second call does nothing even while the first
  // screen still waits its turn.
  menu->DebugMenuOpen.SetValue(true);
  ScreenOptions screen{.id = "DebugMenu", .priority = GameController::SUPERMAX, .onClosed = [] {
                         // Asks for the menu again, as it may be gone by the time the screen
                         // closes.
                         if (DebugMenu* open = DebugMenu::Instance()) open->DebugMenuOpen.SetValue(false);
                       }};
  ToDoList::OuterInstance().Add(std::make_shared<Screen<DebugMenuViewModel>>(std::move(screen), nullptr));
}

}  // namespace game

BINDABLE(DebugMenuViewModel, ScreenModel, GetCommands, GetAnswer);
BINDABLE(DebugCommandViewModel, ViewModelBase, GetName, Run);
BINDABLE(DebugMenuButtonViewModel, ViewModelBase, OnTap_DebugMenu);
AUTHORED(JXDebugMenu);

namespace game {

void RegisterDebugTypes() {
  engine::registerComponents<DebugMenuViewModel, DebugCommandViewModel, DebugMenuButtonViewModel, JXDebugMenu>();
}

}  // namespace game
