// Dialogs that ask who will play, and whether the player is sure.
#include "game/shell/translate.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/social/accounts/question.h"

namespace game {

// While there is no current Accounts, the dialogs get an empty owner instead of reading through a
// null pointer.
static std::string cityOwner() { return Accounts::Current() ? Accounts::Current()->Owner() : std::string(); }

class LoginViewModel final : public QuestionModel<LoginChoice> {
 public:
  enum class ErrorState { None, FailedError, CanceledError, UnknownError };
  std::optional<ErrorState> error;  // why the question is repeated
  // Having no error gives 0, the same as None, so the layout needs no separate case for a first
  // question.
  int32_t GetErrorState() const { return static_cast<int32_t>(error.value_or(ErrorState::None)); }
  std::string GetOwner() const { return cityOwner(); }
  void OnTap_Cancel() { Answer(LoginChoice::Cancel); }
  void OnTap_Anonymous() { Answer(LoginChoice::Anonymous); }
  void OnTap_Facebook() { Answer(LoginChoice::Facebook); }
  void OnTap_QorvaneAuth() { Answer(LoginChoice::Email); }
};

// The answer has three values: true and false come from the two buttons, and none remains if the
// dialog goes away without either. ToggleFacebook and AskCode both turn none into a refusal with
// value_or(false).
class AuthConfirmViewModel final : public QuestionModel<std::optional<bool>> {
 public:
  AuthQuestion question = AuthQuestion::EmailCreate;
  std::string account;

  int32_t GetState() const { return static_cast<int32_t>(question); }
  std::string GetAccountName() const { return account; }
  std::string GetOwner() const { return cityOwner(); }
  std::string TitleLocKey() const { return key("_Title"); }
  std::string BodyLocKey() const { return key("_Text"); }
  std::string YesLocKey() const { return key("_Yes"); }
  std::string NoLocKey() const { return key("_No"); }
  void OnConfirmPressed() { Answer(true); }
  void OnCloseClicked() { Answer(false); }

 private:
  // Builds a text key from the question's number: SwitchAccount is 2, so "_Title" gives
  // "AuthConfirm_SwitchAccount_Title". The names must stay in the order of AuthQuestion, because
  // nothing here checks the index; a value inserted in the middle of the enum would shift the
  // texts of those after it.
  std::string key(const char* part) const {
    static constexpr const char* names[] = {"EmailCreate",     "FacebookDisconnect", "SwitchAccount",
                                            "ChallengeCancel", "ChallengePostpone",  "NewCity"};
    return std::string("AuthConfirm_") + names[static_cast<size_t>(question)] + part;
  }
};

class QISEntryViewModel final : public QuestionModel<EntryChoice> {
 public:
  // Without Accounts this is false, so the email login is not hidden.
  bool ShouldHideEmailLogin() const { return Accounts::Current() && Accounts::Current()->ShouldHideEmailLogin(); }
  std::string BodyLocKey() const { return LocalEmailCode() ? "QisEntry_Home" : "QisEntry_Text"; }
  std::string GetOwner() const { return cityOwner(); }
  void OnCreateAccount() { Answer(EntryChoice::CreateAccount); }
  void OnLogin() { Answer(EntryChoice::Login); }
  void OnLearnMore() { Answer(EntryChoice::LearnMore); }
  void OnNetwork() { Answer(EntryChoice::Network); }
  void OnClose() { Answer(EntryChoice::Cancel); }
};

// This device still knows a login that has played before.
class RecoverAccountViewModel final : public QuestionModel<bool> {
 public:
  void OnConfirmPressed() { Answer(true); }
  void OnCloseClicked() { Answer(false); }
};

base::Task<bool> AskToRecover() {
  // False is also the default, so a dialog that goes away without a button counts as a no.
  return Ask<RecoverAccountViewModel>("recover_account", false, {}, GameController::SUPERMAX);
}

base::Task<LoginChoice> AskWhoPlays() { return Ask<LoginViewModel>("logout", LoginChoice::Cancel); }

base::Task<std::optional<bool>> AskToConfirm(AuthQuestion question, std::string account) {
  // Opens in front of the address dialog, which may have led to it.
  return Ask<AuthConfirmViewModel>(
      "AuthConfirm", std::nullopt,
      [=](auto& model) {
        // The lambda owns copies of both arguments, so it can still fill the model after
        // AskToConfirm has returned.
        model.question = question;
        model.account = account;
      },
      GameController::SUPERMAX);
}

// Opens in front of the settings.
base::Task<EntryChoice> AskHowToSignIn() {
  // The empty braces mean that there is nothing to fill in: the model reads what it shows when
  // asked, from Accounts and LocalEmailCode.
  return Ask<QISEntryViewModel>("qis_entry", EntryChoice::Cancel, {}, GameController::HIGH);
}

}  // namespace game

BINDABLE(LoginViewModel, ScreenModel, GetErrorState, GetOwner, OnTap_Cancel, OnTap_Anonymous, OnTap_Facebook,
         OnTap_QorvaneAuth);
BINDABLE(AuthConfirmViewModel, ScreenModel, GetState, GetAccountName, GetOwner, TitleLocKey, BodyLocKey, YesLocKey,
         NoLocKey, OnConfirmPressed, OnCloseClicked);
BINDABLE(QISEntryViewModel, ScreenModel, ShouldHideEmailLogin, BodyLocKey, GetOwner, OnCreateAccount, OnLogin,
         OnLearnMore, OnNetwork, OnClose);
BINDABLE(RecoverAccountViewModel, ScreenModel, OnConfirmPressed, OnCloseClicked);

namespace game {

void RegisterQuestions() {
  // These are the same four models that have a BINDABLE entry above; keep the two lists in step
  // when a dialog is added.
  engine::registerComponents<LoginViewModel, AuthConfirmViewModel, QISEntryViewModel, RecoverAccountViewModel>();
}

}  // namespace game
