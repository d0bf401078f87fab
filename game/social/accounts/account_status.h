// The player's account as screens show it: which logins it has, whether that is being changed, and what has gone wrong.
#pragma once

#include <string>

#include "base/data/event.h"
#include "base/data/names.h"

namespace sdk {
class AuthenticationFlow;
}

namespace game {

class ClientPackages;
class SocialManager;

class AccountStatus {
 public:
  enum class State : int32_t { None, Anonymous, QorvaneUserAccount };
  enum class EmailState : int32_t { None, Unverified, Verified };
  enum class ErrorState : int32_t {
    None,
    ChannelFailedLoginFacebook,
    ChannelFailedLoginEmail,
    InvalidEmailAddress,
    AuthMethodAlreadyAttachedFacebook,
    AuthMethodAlreadyAttachedEmail,
    LoginAttachedToDifferentUserAccountFacebook,
    LoginAttachedToDifferentUserAccountEmail,
    Unknown,
    ChannelFailedLoginSso,
    AddressUnproven,
    AccountRests,
    CaptchaFailed
  };

  // Both must outlive this. `friends` has the mark that a change is running, as external callers look for it there.
  AccountStatus(ClientPackages& packages, SocialManager& friends) : packages_(packages), friends_(friends) {}

  State GetState() const;
  EmailState GetEmailState() const;
  std::string GetEmailAddress() const;
  ErrorState Error() const { return error_; }  // of the latest change or login
  bool IsWorking() const;                      // a change is running
  base::Event<> Changed;                       // after any change above
  // The player has closed the dialog while an answer of the services is pending: nothing more is asked for this change.
  void GiveUp() { hasGivenUp_ = IsWorking(); }
  bool HasGivenUp() const { return hasGivenUp_; }

  // ---- for changes and logins ----
  sdk::AuthenticationFlow* Flow() const;  // null: this game has no accounts
  void Begin();                           // forgets the latest error
  void SetError(ErrorState error);
  // Ends the change. Its error is shown in a dialog, as the screen on which the change began may be gone.
  void Finish();
  void FinishWithError(ErrorState error);

 protected:
  ClientPackages& packages_;
  SocialManager& friends_;

 private:
  void setWorking(bool isWorking);
  ErrorState error_ = ErrorState::None;
  bool hasGivenUp_ = false;
};

}  // namespace game

template <>
struct base::Names<game::AccountStatus::ErrorState> {
  using enum game::AccountStatus::ErrorState;
  static constexpr EnumName list[] = {
      {"None", None},
      {"ChannelFailedLoginFacebook", ChannelFailedLoginFacebook},
      {"ChannelFailedLoginEmail", ChannelFailedLoginEmail},
      {"InvalidEmailAddress", InvalidEmailAddress},
      {"AuthMethodAlreadyAttachedFacebook", AuthMethodAlreadyAttachedFacebook},
      {"AuthMethodAlreadyAttachedEmail", AuthMethodAlreadyAttachedEmail},
      {"LoginAttachedToDifferentUserAccountFacebook", LoginAttachedToDifferentUserAccountFacebook},
      {"LoginAttachedToDifferentUserAccountEmail", LoginAttachedToDifferentUserAccountEmail},
      {"Unknown", Unknown},
      {"ChannelFailedLoginSso", ChannelFailedLoginSso},
      {"AddressUnproven", AddressUnproven},
      {"AccountRests", AccountRests},
      {"CaptchaFailed", CaptchaFailed}};
};
