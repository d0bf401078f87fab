// Developer commands for inspecting and disturbing the running game. Only development builds create the menu; elsewhere
// `Instance` is null.
//
// Three taps at the top centre of the screen open it; three in the upper left corner hide the interface. A command has
// a name and a function, whose result is shown below the list:
//
//   menu.Add({"Forget all fetched files", [&] { content.DebugDeleteLocalData(); return "Gone."; }});
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "game/data/observable/observable.h"
#include "game/debug/multi_tap.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

struct ModelRoot;

// Added to the interface's camera at the first request, for tools that draw there.
class JXDebugMenu final : public engine::Component {};

struct DebugMenuCallable {
  std::string FriendlyName;
  std::function<std::string()> Call;
  int32_t SortKey = 0;
  std::optional<engine::Key> Shortcut = {};  // pressed with Alt while the menu is closed
};

class DebugMenu {
 public:
  static constexpr const char* kEnableOnGUIAtStart = "EnableOnGUIAtStart";
  DebugMenu();
  ~DebugMenu();
  DebugMenu(const DebugMenu&) = delete;
  static DebugMenu* Instance();
  static bool IsAvailable() { return Instance() != nullptr; }

  void ExtraInits(ModelRoot& root) { root_ = &root; }  // call when a session starts
  void Add(DebugMenuCallable command);
  const std::vector<DebugMenuCallable>& Commands() const { return commands_; }

  void HandleKeyInput();  // call each frame
  void OnDebugButtonClick();
  bool IsOpen() const { return DebugMenuOpen.Value(); }
  Observable<bool> DebugMenuOpen{false};
  static JXDebugMenu* GetJXDebugMenu();  // null until the interface exists

 private:
  void toggleInterface();

  ModelRoot* root_ = nullptr;
  std::vector<DebugMenuCallable> commands_;
  MultiTapHelper hideTaps_, openTaps_;
  std::unordered_map<engine::Ref<engine::Camera>, uint32_t> cameraMasks_;  // by camera, to restore them
};

struct DebugMenuController {
  static void Show();  // does nothing without a menu, or while it is open
};

void RegisterDebugTypes();

}  // namespace game
