// How to reach a player outside the game, and the messages sent there: push notifications, emails, notices.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

enum class PushNotificationPlatform : int32_t { Unknown, Adm, Apns, ApnsSandbox, Gcm };

enum class SavePushNotificationContactError : int32_t {
  Unknown = -1,
  PreconditionFailure = -2,
  InternalError = -3,
  ResourceNotFound = -407
};
enum class SendPushNotificationError : int32_t {
  Unknown = -1,
  PreconditionFailure = -2,
  InternalError = -3,
  RequestThrottled = -4047
};
#define SDK_MESSAGING_ERROR(Name) \
  enum class Name : int32_t { Unknown = -1, PreconditionFailure = -2, InternalError = -3 }
SDK_MESSAGING_ERROR(SendBatchPushNotificationError);
SDK_MESSAGING_ERROR(SaveEmailContactError);
SDK_MESSAGING_ERROR(SendEmailError);
SDK_MESSAGING_ERROR(SendBatchEmailError);
SDK_MESSAGING_ERROR(SendA2UError);
SDK_MESSAGING_ERROR(SendBatchA2UError);
SDK_MESSAGING_ERROR(ShowOptInConsentError);
SDK_MESSAGING_ERROR(OptInStatusError);
SDK_MESSAGING_ERROR(SetConsentBackoffError);
#undef SDK_MESSAGING_ERROR

// A message is a template stored by the service, and the values to fill in.
struct BasicNotificationParameters {
  int32_t TemplateId = 0;
  base::Value TemplateParameters;  // a map, or nothing
  base::OptText Locale;
  base::Value ToDictionary(std::optional<Pid> recipient = {}) const;
};
struct PnOptionsAndroid {
  base::OptText CollapseKey;
};
struct PnOptionsAmazon {
  base::OptText ConsolidationKey;
};
struct PnOptionsIOS {
  base::OptText ActionLocKey;
  int32_t Badge = 0;
  base::OptText Category;
  bool Mutable = false, Silent = false;
  base::OptText Sound;
};
struct PushNotificationParameters : BasicNotificationParameters {
  std::optional<base::OrderedMap<std::string, std::string>> ExtraData;
  std::optional<PnOptionsAmazon> AmazonOptions;
  std::optional<PnOptionsAndroid> AndroidOptions;
  std::optional<PnOptionsIOS> IOSOptions;
  base::Value ToDictionary(std::optional<Pid> recipient = {}) const;
};

struct ShowOptInConsentResult {
  bool ShowConsent = false;
};
struct OptInStatusResult {
  bool OptIn = false;
};

// Which players refuse emails, for which games.
struct OptOutStatus {
  std::string AppId;
  int32_t OptOut = 0;
};
struct OptOutStatusParams {
  std::vector<OptOutStatus> Apps;
};

class MessagingServiceBase {
 public:
  template <class E>
  using Sent = Task<Result<E>>;
  template <class E, class TBatch>
  using BatchSent = Task<Result<std::vector<Result<E>>, TBatch>>;
  using Pids = std::vector<Pid>;
  template <class P>
  using ByPlayer = base::OrderedMap<Pid, P>;
  using Basic = BasicNotificationParameters;
  using Push = PushNotificationParameters;

  virtual ~MessagingServiceBase() = default;
  virtual Sent<SavePushNotificationContactError> SavePushNotificationContact(PushNotificationPlatform platform,
                                                                             std::string productId, std::string token,
                                                                             std::string locale) = 0;
  virtual Sent<SavePushNotificationContactError> SavePushNotificationContact(PushNotificationPlatform platform,
                                                                             std::string productId, std::string token,
                                                                             std::string locale, Qid appAuthTarget,
                                                                             base::OptText deviceCredential) = 0;
  virtual Sent<SendPushNotificationError> SendPushNotification(Pid recipient, Push parameters) = 0;
  virtual BatchSent<SendPushNotificationError, SendBatchPushNotificationError> SendBatchPushNotification(
      Pids recipients, Push parameters) = 0;
  virtual BatchSent<SendPushNotificationError, SendBatchPushNotificationError> SendBatchPushNotification(
      ByPlayer<Push> batchParameters) = 0;
  virtual Sent<SaveEmailContactError> SaveEmailContact(std::string emailAddress, std::string locale,
                                                       std::optional<bool> optedIn, base::OptText ipAddress) = 0;
  virtual Sent<SaveEmailContactError> SaveEmailContact(std::string emailAddress, std::string locale, Qid appAuthTarget,
                                                       std::optional<bool> optedIn, base::OptText ipAddress) = 0;
  virtual Sent<SendEmailError> SendEmail(Pid recipient, Basic parameters) = 0;
  virtual BatchSent<SendEmailError, SendBatchEmailError> SendBatchEmail(Pids recipients, Basic parameters) = 0;
  virtual BatchSent<SendEmailError, SendBatchEmailError> SendBatchEmail(ByPlayer<Basic> batchParameters) = 0;
  virtual Sent<SendA2UError> SendA2U(Pid recipient, Basic parameters) = 0;
  virtual BatchSent<SendA2UError, SendBatchA2UError> SendBatchA2U(Pids recipients, Basic parameters) = 0;
  virtual BatchSent<SendA2UError, SendBatchA2UError> SendBatchA2U(ByPlayer<Basic> batchParameters) = 0;
  virtual Task<Result<ShowOptInConsentResult, ShowOptInConsentError>> ShouldShowConsentPrompt(
      std::string emailAddress, base::OptText ipAddress) = 0;
  virtual Sent<SetConsentBackoffError> SetConsentBackoff(std::string emailAddress) = 0;
  virtual Sent<OptInStatusError> SetOptInStatus(bool optIn, std::optional<Pid> appAuthPid) = 0;
  virtual Task<Result<OptInStatusResult, OptInStatusError>> GetOptInStatus(std::optional<Pid> appAuthPid) = 0;
};

class MessagingService final : public MessagingServiceBase {
 public:
  explicit MessagingService(ServiceClientPtr serviceClient);
  Sent<SavePushNotificationContactError> SavePushNotificationContact(PushNotificationPlatform platform,
                                                                     std::string productId, std::string token,
                                                                     std::string locale) override;
  Sent<SavePushNotificationContactError> SavePushNotificationContact(PushNotificationPlatform platform,
                                                                     std::string productId, std::string token,
                                                                     std::string locale, Qid appAuthTarget,
                                                                     base::OptText deviceCredential) override;
  Sent<SendPushNotificationError> SendPushNotification(Pid recipient, Push parameters) override;
  BatchSent<SendPushNotificationError, SendBatchPushNotificationError> SendBatchPushNotification(
      Pids recipients, Push parameters) override;
  BatchSent<SendPushNotificationError, SendBatchPushNotificationError> SendBatchPushNotification(
      ByPlayer<Push> batchParameters) override;
  Sent<SaveEmailContactError> SaveEmailContact(std::string emailAddress, std::string locale,
                                               std::optional<bool> optedIn, base::OptText ipAddress) override;
  Sent<SaveEmailContactError> SaveEmailContact(std::string emailAddress, std::string locale, Qid appAuthTarget,
                                               std::optional<bool> optedIn, base::OptText ipAddress) override;
  Sent<SendEmailError> SendEmail(Pid recipient, Basic parameters) override;
  BatchSent<SendEmailError, SendBatchEmailError> SendBatchEmail(Pids recipients, Basic parameters) override;
  BatchSent<SendEmailError, SendBatchEmailError> SendBatchEmail(ByPlayer<Basic> batchParameters) override;
  Sent<SendA2UError> SendA2U(Pid recipient, Basic parameters) override;
  BatchSent<SendA2UError, SendBatchA2UError> SendBatchA2U(Pids recipients, Basic parameters) override;
  BatchSent<SendA2UError, SendBatchA2UError> SendBatchA2U(ByPlayer<Basic> batchParameters) override;
  Task<Result<ShowOptInConsentResult, ShowOptInConsentError>> ShouldShowConsentPrompt(std::string emailAddress,
                                                                                      base::OptText ipAddress) override;
  Sent<SetConsentBackoffError> SetConsentBackoff(std::string emailAddress) override;
  Sent<OptInStatusError> SetOptInStatus(bool optIn, std::optional<Pid> appAuthPid) override;
  Task<Result<OptInStatusResult, OptInStatusError>> GetOptInStatus(std::optional<Pid> appAuthPid) override;

 private:
  Sent<SavePushNotificationContactError> savePush(PushNotificationPlatform platform, const std::string& productId,
                                                  const std::string& token, const std::string& locale,
                                                  std::optional<Qid> target, const base::OptText& credential) const;
  Sent<SaveEmailContactError> saveEmail(const std::string& address, const std::string& locale,
                                        std::optional<Qid> target, std::optional<bool> optedIn,
                                        const base::OptText& ipAddress) const;
  template <class E, class P>
  Sent<E> send(const char* channel, Pid recipient, const P& parameters) const;
  template <class E, class TBatch>
  BatchSent<E, TBatch> sendAll(const char* channel, base::Value entries) const;
  std::string targetOrOwnId(std::optional<Qid> target) const;
  std::string targetOrOwnId(std::optional<Pid> target) const;
  const ServiceClientPtr client_;
};

using MessagingPackage = ServicePackage<MessagingServiceBase, MessagingService>;
template <>
std::shared_ptr<MessagingServiceBase> MessagingPackage::Service() const;  // logs its own name after the end

}  // namespace sdk

template <>
struct base::Fields<sdk::OptOutStatus> {
  using T = sdk::OptOutStatus;
  static constexpr Entry list[] = {sdk::JsonField<&T::AppId>("app_id"), sdk::JsonField<&T::OptOut>("opt_out")};
};
template <>
struct base::Fields<sdk::OptOutStatusParams> {
  using T = sdk::OptOutStatusParams;
  static constexpr Entry list[] = {sdk::JsonField<&T::Apps>("apps")};
};

template <>
struct base::Names<sdk::SavePushNotificationContactError> {
  using enum sdk::SavePushNotificationContactError;
  static constexpr EnumName list[] = {{"Unknown", Unknown},
                                      {"PreconditionFailure", PreconditionFailure},
                                      {"InternalError", InternalError},
                                      {"ResourceNotFound", ResourceNotFound}};
};
template <>
struct base::Names<sdk::SendPushNotificationError> {
  using enum sdk::SendPushNotificationError;
  static constexpr EnumName list[] = {{"Unknown", Unknown},
                                      {"PreconditionFailure", PreconditionFailure},
                                      {"InternalError", InternalError},
                                      {"RequestThrottled", RequestThrottled}};
};
