// Asks for the address, then for the code that was emailed there. Refused input stays in the field, with a hint below;
// closing the dialog cancels.
#include "base/tasks/clock.h"
#include "base/tasks/life.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/accounts/text_entry.h"
#include "game/ui/context/ui_context.h"
#include "sdk/tasks/task.h"

namespace game {

class EmailLoginViewModel final : public EntryViewModel {
 public:
  engine::Ref<engine::TextField> LearnMoreInputField;  // a layout may have a second field beside the longer text
  sdk::LoginFlowPtr flow;                              // if released without an answer, it counts as cancelled
  EmailEntry kind = EmailEntry::Login;

  int32_t GetState() const { return static_cast<int32_t>(kind); }
  std::string BodyLocKey() const { return kind == EmailEntry::ChangeEmail ? "EmailLogin_Change" : "EmailLogin_Text"; }
  void onStarted() override {
    EntryViewModel::onStarted();
    bindInput(LearnMoreInputField);
  }
  void OnLearnMorePressed() {
    if (LearnMoreInputField && InputField) LearnMoreInputField->setText(InputField->text());
    kind = EmailEntry::LearnMore;
    NotifyPropertyChanged("GetState");
  }
  void OnConfirmPressed() {
    if (!IsSending()) sdk::LogExceptions(submit());
  }
  void OnAbortClicked() { isAborting_ = true; }  // closes after the next refusal
  void onDestroyed() override {
    if (IsSending()) giveUp();  // closed by the back key
    EntryViewModel::onDestroyed();
  }
  // The pending request may still succeed; a second tap closes without waiting for it.
  void OnCloseClicked() {
    if (!IsSending() || isAborting_) return leave();
    OnAbortClicked();
    giveUp();
    showError(kStopping);
  }

 private:
  std::string TextPrefix() const override { return "EmailLogin"; }
  std::span<const std::string_view> ErrorNames() const override {
    static constexpr std::string_view names[] = {"EmptyEmailAddress", "InvalidEmailAddress", "GenericError",
                                                 "EmailAddressAlreadyUsed", kOffline};
    return names;
  }
  engine::TextField* input() const override {
    return kind == EmailEntry::LearnMore && LearnMoreInputField ? LearnMoreInputField.get() : InputField.get();
  }
  base::Task<> submit() {
    const std::string address = enteredText();
    if (address.empty()) co_return showError("EmptyEmailAddress");
    base::Hold sending = holdSending();
    const auto submitting = flow->SubmitIdentifier(address);
    const sdk::AttachResult result = co_await base::within(life_, submitting);
    sending.release();
    if (result.IsSuccessful()) co_return Answer(address);
    const auto failure = result.ErrorInfo();
    const auto* info = std::get_if<sdk::LoginErrorInfo>(&failure->Error);
    if (!info) {  // a conflict: the caller asks the player what to do
      flow->Fail(failure);
      co_return Answer(address);
    }
    const auto& cause = failure->InnerError;
    const bool isServiceError = cause && cause->Error.as<sdk::IdentityServiceError>();
    showError(errorFor(info->LoginError, isServiceError));
    if (isAborting_) leave();
  }
  std::string errorFor(sdk::LoginError error, bool isServiceError) const {
    using enum sdk::LoginError;
    if (error == SecuringCanceledLogin && !isServiceError) return "";  // a failed service reports the same error
    if (error == InvalidEmailAddress) return "InvalidEmailAddress";
    if (error == AuthMethodAlreadyAttached && kind == EmailEntry::ChangeEmail) return "EmailAddressAlreadyUsed";
    return reason("GenericError");
  }
  static void giveUp() {
    if (Accounts* accounts = Accounts::Current()) accounts->GiveUp();
  }
  bool isAborting_ = false;
};

class EmailVerifyViewModel final : public EntryViewModel {
 public:
  sdk::AuthCodeFlowPtr flow;

  int32_t GetState() const { return IsOptional() ? 0 : 1; }
  bool IsOptional() const { return flow && flow->Optional(); }
  std::string GetEmail() const { return flow ? flow->Identifier() : ""; }
  std::string GetCode() const { return flow && LocalEmailCode() ? LocalEmailCode()(flow->Identifier()) : ""; }
  std::string BodyLocKey() const {
    return !LocalEmailCode() ? "EmailVerify_Text" : GetCode().empty() ? "EmailVerify_Gone" : "EmailVerify_Home";
  }
  void onStarted() override {
    EntryViewModel::onStarted();
    // The player wanted to let somebody else play, and did not ask for a code.
    if (flow && flow->AuthContext() == sdk::AuthContext::Verify) showError(kFirst);
    if (LocalEmailCode()) sdk::LogExceptions(followCode());
  }
  void OnConfirmPressed() {
    if (!IsSending()) sdk::LogExceptions(submit());
  }
  void OnResendClicked() {
    if (!IsSending()) sdk::LogExceptions(resend());
  }
  void OnCloseClicked() { leave(); }
  void OnAbortClicked() { leave(); }

 private:
  std::string TextPrefix() const override { return "EmailVerify"; }
  std::span<const std::string_view> ErrorNames() const override {
    static constexpr std::string_view names[] = {"InactiveAccount", "EmptySecret",  "InvalidSecret", "AccountNotFound",
                                                 "InternalError",   "UnknownError", kResent,         kProved,
                                                 kOffline,          "TooManyWrong", kFirst};
    return names;
  }
  // Removes spaces: copied codes contain them, and some players type them between the digits. What is typed after a
  // refused code begins a new one.
  void tidy() override {
    if (!InputField) return;
    const std::string& text = InputField->text();
    std::string code;
    for (size_t index = 0; index < text.size();) {
      const size_t from = index;
      if (!base::isSpace(base::nextCode(text, index))) code.append(text, from, index - from);
    }
    if (!refused_.empty() && code != refused_) {
      if (code.starts_with(refused_)) code.erase(0, refused_.size());
      refused_.clear();
    }
    const size_t longest = GetCode().empty() ? kLongestCode : GetCode().size();
    if (code.size() > longest) code.resize(longest);
    if (code != text) InputField->setText(code);
  }
  // A code expires, and several wrong guesses end it.
  base::Task<> followCode() {
    for (std::string shownCode = GetCode();;) {
      const auto pause = base::delay(1.0);
      co_await base::within(life_, pause);
      if (IsSending() || shownCode == GetCode()) continue;
      shownCode = GetCode();
      notifyCode();
    }
  }
  void notifyCode() { NotifyPropertiesChanged({"GetCode", "BodyLocKey"}); }
  base::Task<> submit() {
    const std::string code = enteredText();
    if (code.empty()) co_return showError("EmptySecret");
    base::Hold sending = holdSending();
    const auto submitting = flow->SubmitCode(code);
    const auto result = co_await base::within(life_, submitting);
    if (result.IsSuccessful()) {
      constexpr double kReadSeconds = 1.5;
      showError(kProved);
      RaiseAudio("LastLands");
      const auto reading = base::delay(kReadSeconds);
      co_await base::within(life_, reading);
      co_return Answer(code);
    }
    sending.release();
    refused_ = code;
    switch (result.ErrorInfo()->Error) {
      using enum sdk::AuthSecretError;
      case Invalid:
      case Expired:  // the solution is the same: a new code
        co_return showError("InvalidSecret");
      case NotFound:
        co_return showError("AccountNotFound");
      case Inactive:
        co_return showError("InactiveAccount");
      case ServerInternal:
        co_return showError("InternalError");
      case Cancel:
        co_return showError("");
      default:
        co_return showError(reason("UnknownError"));
    }
  }
  base::Task<> resend() {
    showError("");
    base::Hold sending = holdSending();
    const auto resendTask = flow->ResendCode();
    const auto result = co_await base::within(life_, resendTask);
    sending.release();
    if (result.IsSuccessful() && InputField) InputField->setText("");  // it held the old one
    if (result.IsSuccessful()) refused_.clear();
    const bool mustWait = !result.IsSuccessful() &&
                          result.ErrorInfo()->Error.Category == sdk::IdentityServiceErrorCategory::RequestDenied;
    showError(result.IsSuccessful() ? kResent : mustWait ? "TooManyWrong" : reason("InternalError"));
    notifyCode();
  }
  static constexpr size_t kLongestCode = 16;  // our codes have six digits
  std::string refused_;
};

base::Task<base::OptText> AskEmail(sdk::LoginFlowPtr flow, EmailEntry kind) {
  if (UIContext* context = ModelRoot::Instance().UIContext) context->QISLearnMore = false;
  return Ask<EmailLoginViewModel>("email_login", std::nullopt, [=](auto& model) {
    model.flow = flow;
    model.kind = kind;
  });
}
std::function<std::string(const std::string&)>& LocalEmailCode() {
  static std::function<std::string(const std::string&)> post;
  return post;
}

base::Task<base::OptText> AskCode(sdk::AuthCodeFlowPtr flow) {
  if (flow->AuthContext() == sdk::AuthContext::ChangeEmail) {  // from now on, only the new address leads back
    const auto confirmation = AskToConfirm(AuthQuestion::EmailCreate, flow->Identifier());
    const std::optional<bool> isRight = co_await confirmation.inlined();
    if (!isRight.value_or(false)) {
      flow->Cancel();
      co_return std::nullopt;
    }
  }
  // The dialog for the address stays open behind it, in case of a typo. Without that, the terms come first.
  const bool hasAddressDialog = flow->AuthContext() != sdk::AuthContext::Verify;
  const auto entering = Ask<EmailVerifyViewModel>(
      "email_verify", std::nullopt, [=](auto& model) { model.flow = flow; },
      hasAddressDialog ? GameController::SUPERMAX : GameController::MAX);
  co_return co_await entering.inlined();
}

}  // namespace game

BINDABLE(EmailLoginViewModel, EntryViewModel, LearnMoreInputField, GetState, BodyLocKey, OnLearnMorePressed,
         OnConfirmPressed, OnAbortClicked, OnCloseClicked);
BINDABLE(EmailVerifyViewModel, EntryViewModel, GetState, IsOptional, GetEmail, GetCode, BodyLocKey, OnConfirmPressed,
         OnResendClicked, OnCloseClicked, OnAbortClicked);

namespace game {

void RegisterEmailDialogs() { engine::registerComponents<EmailLoginViewModel, EmailVerifyViewModel>(); }

}  // namespace game
