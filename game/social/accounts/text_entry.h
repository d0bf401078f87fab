// A dialog with one field whose text is sent. Refused input stays in the field, with the reason below.
#pragma once

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/widgets/text_field.h"
#include "game/account/client_packages.h"
#include "game/social/accounts/question.h"

namespace game {

class EntryViewModel : public QuestionModel<base::OptText> {
 public:
  engine::Ref<engine::TextField> InputField;

  std::string ErrorLocKey() const {
    return error_.empty() ? std::string() : (error_ == kOffline ? "Entry" : TextPrefix()) + "_" + error_;
  }
  int32_t GetErrorState() const {  // 0: none
    const auto names = ErrorNames();
    const auto found = std::ranges::find(names, error_);
    return found == names.end() ? 0 : static_cast<int32_t>(found - names.begin()) + 1;
  }
  bool HasError() const { return !error_.empty() && !HasNotice(); }
  bool HasNotice() const { return error_ == kFirst || error_ == kResent || error_ == kStopping || error_ == kProved; }
  bool IsSending() const { return isSending_; }
  void onStarted() override { bindInput(InputField); }
  void OnInputChanged() {
    tidy();
    if (input() && !input()->text().empty()) showError("");
  }

 protected:
  // Notices in place of an error.
  static constexpr const char *kFirst = "First", *kResent = "ResentCode", *kStopping = "Stopping", *kProved = "Proved";
  static constexpr const char* kOffline = "Offline";  // the same text everywhere
  virtual std::string TextPrefix() const = 0;         // of its text keys
  virtual std::span<const std::string_view> ErrorNames() const = 0;
  virtual engine::TextField* input() const { return InputField.get(); }
  virtual void tidy() {}  // cleans up what was typed or pasted
  void bindInput(const engine::Ref<engine::TextField>& field) {
    if (field) listen(field->edited, [this] { OnInputChanged(); });
  }
  std::string enteredText() const { return input() ? std::string(base::trim(input()->text())) : std::string(); }
  void showError(std::string error) {
    error_ = std::move(error);
    NotifyPropertiesChanged({"ErrorLocKey", "GetErrorState", "HasError", "HasNotice"});
    // The player will type again; the button took the keyboard.
    const bool willTypeAgain = HasError() || error_ == kResent;
    if (willTypeAgain && input() && input()->object().active())
      engine::EventSystem::current().select(&input()->object());
  }
  // Why a request has failed: `error`, or the missing connection.
  static const char* reason(const char* error) {
    const ClientPackages* packages = ClientPackages::Current();
    return packages && packages->HasLostConnection() ? kOffline : error;
  }
  // Nothing else is sent while it is held.
  base::Hold holdSending() {
    SetProperty(isSending_, true, "IsSending");
    return base::Hold([self = engine::Ref<EntryViewModel>(this)] {
      if (self) self->SetProperty(self->isSending_, false, "IsSending");
    });
  }
  void leave() {
    if (const auto screen = Controller.lock()) screen->Close();
  }
  base::Life life_;

 private:
  std::string error_;
  bool isSending_ = false;
};

}  // namespace game

BINDABLE(EntryViewModel, ScreenModel, InputField, ErrorLocKey, GetErrorState, HasError, HasNotice, IsSending,
         OnInputChanged);
