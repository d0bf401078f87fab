// The shop. Its offers come from the device's stores; without a store there is no shop.
#include "game/account/client_packages.h"
#include "game/play/hud/hud_root.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/screen.h"
#include "sdk/bootstrap/sdk.h"

namespace game {

class StorePanelController final : public Screen<ScreenModel, PanelController> {
 public:
  explicit StorePanelController(std::function<void()> closeCallback)
      : Screen({"StorePanel", MID, std::move(closeCallback)}) {}

 protected:
  // While the shop is open, the HUD's two navigation callbacks belong to it. Without a HUD it
  // still opens, but has nothing to hook into.
  void Initialize(engine::SceneObject& object) override {
    Screen::Initialize(object);
    if (const auto& bar = UIContext::Instance().BottomBar) enabledUI_.push_back(bar);
    auto* hud = UIRootViewModel::Instance();
    if (!hud) return;
    hud->OnGoToStorePanel = [] {};  // already open
    // Holds a bare pointer to this controller, so Exit has to clear it before the controller is
    // gone.
    hud->OnGoToCityPanel = [this] { Close(); };
  }
  void Exit() override {
    if (auto* hud = UIRootViewModel::Instance()) hud->OnGoToStorePanel = hud->OnGoToCityPanel = nullptr;
    Screen::Exit();
  }
};

void ShowStorePanel(std::function<void()> closeCallback) {
  // The list shares ownership of the controller, which keeps it alive after this function returns.
  ToDoList::Instance().Add(std::make_shared<StorePanelController>(std::move(closeCallback)));
}

// The button that opens the shop.
class StoreButtonViewModel final : public ViewModelBase {
 public:
  // Checks each link of the chain, so a missing model root or missing packages simply count as no
  // store. Bindings learn the answer when onStarted notifies them.
  bool HasStore() const {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->ClientPackages && root->ClientPackages->Sdk().Payments();
  }
  void onStarted() override {
    Initialize();
    NotifyAllPropertiesChanged();
  }
};

}  // namespace game

BINDABLE(StoreButtonViewModel, ViewModelBase, HasStore);

namespace game {
void RegisterStoreButton() { engine::registerComponent<StoreButtonViewModel>(); }
}  // namespace game
