// The terms and the privacy policy. Every player accepts them before playing, and again when they have changed. The
// only other way is to leave the game; the city is kept.
#include "base/tasks/life.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/hud/hud_room.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/shell/translate.h"
#include "game/shell/web_pages.h"
#include "game/social/compliance/compliance_screens.h"
#include "game/social/compliance/consent.h"
#include "game/ui/screens/screen.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/track/areas.h"
#include "sdk/tasks/task.h"

namespace game {

class TermsOfServiceViewModel final : public ScreenModel {
 public:
  // Filled in by the function that `TermsOfService` hands to `Screen`. `Initialize` reads it
  // unchecked, so it has to be set before that.
  const ModelRoot* root = nullptr;

  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    // Decided once, so the texts stay the same while the acceptance is being saved. Accepted
    // version 0 gives the texts for a new install; version 2, when 3 is required, gives those for
    // an update.
    isNew_ = AcceptedTerms(root->LocalPlayerInfo->Blob) < 1;
    ScreenModel::Initialize(parent, models);
    TrackCount({"ftue", "step_2", "terms_of_service", "view"});
    TrackCount({"dialog", "terms_of_service", "view"});
  }
  std::string Title() const { return T("MainScreen", isNew_ ? "TOS_Title_NewInstall" : "TOS_Title_Update"); }
  std::string BodyText() const {
    if (!root) return {};  // authors draw the dialog without a player
    const ProtoDatabase& db = *root->ProtoDB;
    return T("MainScreen", isNew_ ? "TOS_Body_NewInstall" : "TOS_Body_Update",
             {{"ToSUrl", base::Any(WebPages::FullAddress(db.SettingAsText("ToSURL").value_or("")))},
              {"PPUrl", base::Any(WebPages::FullAddress(db.SettingAsText("PrivacyPolicyURL").value_or("")))}});
  }
  void OnTap_Accept() {
    // Ignores further taps while an acceptance is under way, so that it isn't committed twice.
    if (!accepting_) sdk::LogExceptions(Handle_OnTap_Accept());
  }
  base::Task<> Handle_OnTap_Accept() {
    accepting_ = true;
    const auto accepting = AcceptTerms(*root->TransactionProcessor);
    // Frees the button again however the coroutine ends, also at the early return below. The model
    // may be gone by then, so the reference is tested first.
    const base::Hold cleanup([self = engine::Ref<TermsOfServiceViewModel>(this)] {
      if (self) self->accepting_ = false;
    });
    if (!co_await base::within(life_, accepting)) co_return;  // not saved: the player can tap again
    TrackCount({"ftue", "step_2", "terms_of_service", "click", "accept"});
    TrackCount({"dialog", "terms_of_service", "accept"});
    if (const auto& areas = root->ClientPackages->Sdk().TrackAreas())
      areas->TermsOfService.LogEvent(sdk::track::TermsOfServiceAction{.Action = "accept"});
    if (const auto screen = Controller.lock()) screen->Close();
  }

 private:
  bool isNew_ = true, accepting_ = false;
  base::Life life_;
};

namespace {

class TermsOfService final : public Screen<TermsOfServiceViewModel> {
 public:
  explicit TermsOfService(const ModelRoot& root)
      : Screen(
            {.id = "TermsOfServiceDialog", .priority = MAX, .waitsForLessons = true, .makeRoom = HoldRoomForCompliance},
            [&root](TermsOfServiceViewModel& model) { model.root = &root; }),
        root_(root) {}
  // Reads the save at the time of the call, so a waiting dialog also gives up when a save with
  // sufficient terms has been loaded.
  State CheckState() override {
    return HasAcceptedTerms(root_.LocalPlayerInfo->Blob, *root_.ProtoDB) ? State::ABORT : Screen::CheckState();
  }
  // Claims the press as handled without doing anything, so the back button can't skip the
  // question.
  bool OnBackButton() override { return true; }

 protected:
  bool Darkens() const override { return false; }

 private:
  const ModelRoot& root_;
};

}  // namespace

// Shared with the data protection dialog. The room is given back when the returned hold ends, so
// the caller has to keep it.
base::Hold HoldRoomForCompliance() {
  return HoldRoom({.alsoHidden = {pieces::kTopBar, pieces::kDebugButton},
                   .panel = pieces::kNoPanel,
                   .pausesQuests = true,
                   .hidesQuestCard = true});
}

void ShowTermsOfService() {
  const ModelRoot& root = ModelRoot::Instance();
  // Queued without a check, since `CheckState` makes it. The branch below shows no dialog and has
  // to check for itself, or it would commit an acceptance at each call.
  if (!AcceptsTermsUnasked()) return root.InnerToDoList->Add(std::make_shared<TermsOfService>(root));
  if (!HasAcceptedTerms(root.LocalPlayerInfo->Blob, *root.ProtoDB))
    sdk::LogExceptions(AcceptTerms(*root.TransactionProcessor));
}

}  // namespace game

BINDABLE(TermsOfServiceViewModel, ScreenModel, Title, BodyText, OnTap_Accept);

namespace game {

void RegisterTermsOfService() { engine::registerComponent<TermsOfServiceViewModel>(); }

}  // namespace game
