// The address, and then the code that went there. What is refused stays in the field, with a word below that says what
// to do; whoever closes the dialog gives up.
#include "base/tasks/life.h"
#include "engine/scene/safely.h"
#include "engine/ui/widgets/text_field.h"
#include "game/shell/model_root.h"
#include "game/social/accounts/question.h"
#include "game/social/accounts/show.h"
#include "game/ui/context/ui_context.h"
#include "sdk/tasks/task.h"

namespace game {

// One field with something to send.
class EntryViewModel : public ScreenModel {
 public:
  engine::Ref<engine::TextField> InputField;

  std::string ErrorLocKey() const { return error_.empty() ? std::string() : Package() + "_" + error_; }
  bool HasError() const { return !error_.empty() && !HasNotice(); }
  bool HasNotice() const { return error_ == kResent; }
  bool IsSending() const { return sending_; }
  void onStarted() override {
    if (InputField) edited_ = InputField->edited.on(engine::safely([this] { OnInputChanged(); }));
  }
  void OnInputChanged() {
    if (InputField && !InputField->text().empty()) showError("");
  }

 protected:
  static constexpr const char* kResent = "ResentCode";  // good news in the same place
  virtual std::string Package() const = 0;              // how the keys of its texts begin
  std::string entered() const { return InputField ? std::string(base::trim(InputField->text())) : std::string(); }
  void showError(std::string error) {
    error_ = std::move(error);
    for (const char* name : {"ErrorLocKey", "HasError", "HasNotice"}) NotifyPropertyChanged(name);
  }
  void setSending(bool sending) { SetProperty(sending_, sending, "IsSending"); }
  void leave() {
    if (const auto screen = Controller.lock()) screen->Close();
  }
  base::Life life_;

 private:
  std::string error_;
  bool sending_ = false;
  base::Subscription edited_;
};

class EmailLoginViewModel final : public EntryViewModel {
 public:
  sdk::LoginFlowPtr flow;  // let go without an answer, it ends as given up
  EmailEntry kind = EmailEntry::Login;

  int32_t GetState() const { return static_cast<int32_t>(kind); }
  std::string BodyLocKey() const { return kind == EmailEntry::ChangeEmail ? "EmailLogin_Change" : "EmailLogin_Text"; }
  void OnLearnMorePressed() {
    kind = EmailEntry::LearnMore;
    NotifyPropertyChanged("GetState");
  }
  void OnConfirmPressed() {
    if (!IsSending()) sdk::LogExceptions(submit());
  }
  void OnCloseClicked() { leave(); }

 private:
  std::string Package() const override { return "EmailLogin"; }
  base::Task<> submit() {
    const std::string address = entered();
    if (address.empty()) co_return showError("EmptyEmailAddress");
    setSending(true);
    const auto submitting = flow->SubmitIdentifier(address);
    const sdk::AttachResult result = co_await base::within(life_, submitting);
    setSending(false);
    if (result.IsSuccessful()) co_return leave();
    const auto failure = result.ErrorInfo();
    const auto* info = std::get_if<sdk::LoginErrorInfo>(&failure->Error);
    if (!info) {  // whoever began this asks what shall become of the conflict
      flow->Fail(failure);
      co_return leave();
    }
    using enum sdk::LoginError;
    const auto& cause = failure->InnerError;  // trouble of the services comes under the same name
    const bool hasFailed = cause && cause->Error.as<sdk::IdentityServiceError>();
    if (info->LoginError != SecuringCanceledLogin || hasFailed)
      showError(info->LoginError == InvalidEmailAddress         ? "InvalidEmailAddress"
                : info->LoginError == AuthMethodAlreadyAttached ? "EmailAddressAlreadyUsed"
                                                                : "GenericError");
  }
};

class EmailVerifyViewModel final : public EntryViewModel {
 public:
  sdk::AuthCodeFlowPtr flow;

  int32_t GetState() const { return IsOptional() ? 0 : 1; }
  bool IsOptional() const { return flow && flow->Optional(); }
  std::string GetEmail() const { return flow ? flow->Identifier() : ""; }
  void OnConfirmPressed() {
    if (!IsSending()) sdk::LogExceptions(submit());
  }
  void OnResendClicked() {
    if (!IsSending()) sdk::LogExceptions(resend());
  }
  void OnCloseClicked() { leave(); }
  void OnAbortClicked() { leave(); }

 private:
  std::string Package() const override { return "EmailVerify"; }
  base::Task<> submit() {
    const std::string code = entered();
    if (code.empty()) co_return showError("EmptySecret");
    setSending(true);
    const auto submitting = flow->SubmitCode(code);
    const auto result = co_await base::within(life_, submitting);
    setSending(false);
    if (result.IsSuccessful()) co_return leave();
    switch (result.ErrorInfo()->Error) {
      using enum sdk::AuthSecretError;
      case Invalid:
      case Expired:  // the way out is the same: a new one
        co_return showError("InvalidSecret");
      case NotFound:
        co_return showError("AccountNotFound");
      case Inactive:
        co_return showError("InactiveAccount");
      case ServerInternal:
        co_return showError("InternalError");
      default:
        co_return showError("UnknownError");
    }
  }
  base::Task<> resend() {
    showError("");
    setSending(true);
    const auto asking = flow->ResendCode();
    const auto result = co_await base::within(life_, asking);
    setSending(false);
    showError(result.IsSuccessful() ? kResent : "InternalError");
  }
};

void ShowEmailEntry(sdk::LoginFlowPtr flow, EmailEntry kind) {
  if (UIContext* context = ModelRoot::Instance().UIContext) context->QISLearnMore = false;
  ShowScreen<EmailLoginViewModel, CoveredDialog>({"email_login", GameController::MAX}, [=](auto& model) {
    model.flow = flow;
    model.kind = kind;
  });
}
void ShowCodeEntry(sdk::AuthCodeFlowPtr flow) {
  // The entry of the address waits behind it, in case the player has mistyped.
  ShowScreen<EmailVerifyViewModel>({"email_verify", GameController::SUPERMAX}, [=](auto& model) { model.flow = flow; });
}

}  // namespace game

BINDABLE(EntryViewModel, ScreenModel, InputField, ErrorLocKey, HasError, HasNotice, IsSending, OnInputChanged);
BINDABLE(EmailLoginViewModel, EntryViewModel, GetState, BodyLocKey, OnLearnMorePressed, OnConfirmPressed,
         OnCloseClicked);
BINDABLE(EmailVerifyViewModel, EntryViewModel, GetState, IsOptional, GetEmail, OnConfirmPressed, OnResendClicked,
         OnCloseClicked, OnAbortClicked);

namespace game {

void registerEmailDialogs() {
  engine::registerComponent<EmailLoginViewModel>();
  engine::registerComponent<EmailVerifyViewModel>();
}

}  // namespace game
