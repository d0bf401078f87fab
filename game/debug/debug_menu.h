// Switches, questions and small disasters for whoever works on the game. Only builds for developers make one; a
// player's build answers everywhere that there is none.
//
// Three taps at the top of the screen, in the middle, open it; three in the upper left corner hide the interface. A
// command is a name and what happens; what it answers is shown below the list:
//
//   menu.Add({"Forget all fetched files", [&] { content.DebugDeleteLocalData(); return "Gone."; }});
#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "engine/device/input.h"
#include "engine/draw/camera.h"
#include "game/data/observable/observable.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

struct ModelRoot;

// Stands on the camera of the interface once somebody asks for it, for tools that draw there.
class JXDebugMenu final : public engine::Component {};

struct DebugMenuCallable {
  std::string FriendlyName;
  std::function<std::string()> Call;
  int32_t SortKey = 0;
  std::optional<engine::Key> Shortcut = {};  // with Alt, while the menu is closed
};

class DebugMenu {
 public:
  static constexpr const char* kEnableOnGUIAtStart = "EnableOnGUIAtStart";
  DebugMenu();
  ~DebugMenu();
  DebugMenu(const DebugMenu&) = delete;
  static DebugMenu* Instance();
  static bool IsAvailable() { return Instance() != nullptr; }

  void ExtraInits(ModelRoot& modelRoot) { root_ = &modelRoot; }  // while a session runs
  void Add(DebugMenuCallable command);
  const std::vector<DebugMenuCallable>& Commands() const { return commands_; }

  void HandleKeyInput();  // each frame
  void OnDebugButtonClick();
  bool IsOpen() const { return DebugMenuOpen.Value(); }
  Observable<bool> DebugMenuOpen{false};
  static JXDebugMenu* GetJXDebugMenu();  // none before the interface is there

 private:
  // So many taps into one part of the screen, within a time.
  struct Taps {
    glm::vec2 from, to;  // in shares of the screen
    std::vector<int64_t> times = {};
    bool Hit(glm::vec2 point, const ModelRoot& root);
  };
  void toggleInterface();

  ModelRoot* root_ = nullptr;
  std::vector<DebugMenuCallable> commands_;
  Taps hides_{{0, 0.9f}, {0.1f, 1}}, opens_{{0.4f, 0.9f}, {0.6f, 1}};
  std::unordered_map<engine::Ref<engine::Camera>, uint32_t> masks_;  // of those that draw less
};

struct DebugMenuController {
  static void Show();  // unless there is no menu, or it is open
};

void registerDebugTypes();

}  // namespace game
