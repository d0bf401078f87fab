// The game has to stop: the account is suspended or deleted. This dialog can only be left by its own button.
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/web_pages.h"
#include "game/social/compliance/compliance_helper.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/ui/screens/screen.h"
#include "game/ui/screens/simple_dialog.h"
#include "sdk/tasks/task.h"

namespace game {

static void openPortal() {
  const ModelRoot* root = ModelRoot::Current();
  if (root && root->ComplianceHelper) sdk::LogExceptions(root->ComplianceHelper->OpenPortalUrl());
}

// The latest mark. It may change while the dialog is open.
static Observable<GdprState>& latestGdprState() {
  static Observable<GdprState> state{GdprState::Clear};
  return state;
}

class GDPRViewModel final : public ScreenModel {
 public:
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    ScreenModel::Initialize(parent, models);
    listen(latestGdprState().Changed, [this] {
      if (const auto screen = Controller.lock(); screen && latestGdprState().Value() <= GdprState::Clear)
        return screen->Exit();
      NotifyAllPropertiesChanged();
    });
    const ModelRoot* root = ModelRoot::Current();
    if (root && root->LocalPlayerInfo)  // after a start without a connection, the id only comes with the login
      listen(root->LocalPlayerInfo->Pid.Changed, [this] { NotifyPropertyChanged("Pid"); });
  }

  int32_t GDPRState() const { return static_cast<int32_t>(latestGdprState().Value()); }
  std::string TitleLocKey() const { return key("_Title"); }
  std::string BodyLocKey() const { return key("_Body"); }
  std::string CustomerServiceUrl() const {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->ProtoDB
               ? WebPages::FullAddress(root->ProtoDB->SettingAsText("CustomerServiceURL").value_or(""))
               : "";
  }
  bool HasCustomerService() const { return HasAccount() && !CustomerServiceUrl().empty(); }
  bool HasAccount() const {  // after its deletion, there is nothing to look up or to ask about
    return latestGdprState().Value() != GdprState::Delete && latestGdprState().Value() != GdprState::DeleteNow;
  }
  std::string Pid() const {
    const ModelRoot* root = ModelRoot::Current();
    const sdk::Pid player = root && root->LocalPlayerInfo ? root->LocalPlayerInfo->Pid.Value() : sdk::Pid();
    return player == sdk::Pid() ? "" : player.ToString();
  }
  void OnTap_CheckStatus() { openPortal(); }

 private:
  std::string key(const char* part) const {
    const GdprState state = latestGdprState().Value();
    const char* name = "GDPR_Suspended";  // also for marks that only later services know
    if (state == GdprState::PendingDeletion) name = "GDPR_PendingDeletion";
    if (!HasAccount()) name = "GDPR_Deleted";
    return std::string(name) + part;
  }
};

// A button in the settings that shows the player's stored data.
class YourDataViewModel final : public ViewModelBase {
 public:
  void OnTap_YourData() { sdk::LogExceptions(open()); }

 private:
  static base::Task<> open() {
    ClientPackages& packages = *ModelRoot::Instance().ClientPackages;
    const auto loggingIn = packages.EnsureLoggedIn();
    if (co_await loggingIn) openPortal();
  }
};

namespace {

constexpr const char* kDataProtectionDialog = "GDPRDialog";
constexpr int32_t kPriority = GameController::SUPERMAX + 1;  // no open question may hide it

class GDPRDialog final : public Screen<GDPRViewModel> {
 public:
  GDPRDialog()
      : Screen({.id = kDataProtectionDialog,
                .priority = kPriority,
                .waitsForLessons = true,
                .makeRoom = HoldRoomForCompliance}) {}
  bool OnBackButton() override { return true; }
  State CheckState() override {
    return latestGdprState().Value() <= GdprState::Clear ? State::ABORT : Screen::CheckState();
  }

 protected:
  bool Darkens() const override { return false; }
};

}  // namespace

void ShowDataProtection(GdprState state) {
  latestGdprState().SetValue(state);
  if (state > GdprState::Clear && !ToDoList::Instance().Contains(kDataProtectionDialog))
    ToDoList::Instance().Add(std::make_shared<GDPRDialog>());
}

void ShowDataProtectionError() {
  ShowDialog({.TextBundle = "Dialogs",
              .TitleKey = "GDPR_Error_Header",
              .BodyKey = "GDPR_Error_Body",
              .Buttons = {{"Dialogs", "GDPR_Error_Button"}},
              .BackButton = 0,
              .Priority = kPriority + 1});  // also in front of that dialog
}

}  // namespace game

BINDABLE(GDPRViewModel, ScreenModel, GDPRState, TitleLocKey, BodyLocKey, CustomerServiceUrl, HasCustomerService,
         HasAccount, Pid, OnTap_CheckStatus);
BINDABLE(YourDataViewModel, ViewModelBase, OnTap_YourData);

namespace game {

void RegisterDataProtection() { engine::registerComponents<GDPRViewModel, YourDataViewModel>(); }

}  // namespace game
