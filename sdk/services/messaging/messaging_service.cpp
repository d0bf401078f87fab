#include "sdk/services/messaging/messaging_service.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/device_info.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;

namespace {

constexpr const char *PushNotificationChannel = "pn", *EmailChannel = "email", *AppToUserChannel = "a2u";

void setIf(Value& object, std::string_view key, const base::OptText& text) {
  if (text) object.asMap().set(key, *text);
}

const char* nameOf(PushNotificationPlatform platform) {
  switch (platform) {
    case PushNotificationPlatform::Adm:
      return "ADM";
    case PushNotificationPlatform::Apns:
      return "APNS";
    case PushNotificationPlatform::ApnsSandbox:
      return "APNS_SANDBOX";
    case PushNotificationPlatform::Gcm:
      return "GCM";
    default:
      return "UNKNOWN";
  }
}

// Reads "data" of a successful response. `read` returns the value, or a text with the reason if it cannot.
template <class T, class E, class F>
Task<Result<T, E>> readData(const ServiceOperation<E>& call, F read) {
  using R = Result<T, E>;
  if (!call.IsAllowed()) co_return R::Error(E::PreconditionFailure, call.Checks.ErrorMessage());
  const Task<JsonResult> sendTask = call.SendJson();
  const Task<Result<E>> checked = ServiceUtils::CheckIfResponseSuccessful(sendTask, E::Unknown, E::InternalError);
  const auto success = co_await checked.inlined();
  if (!success.IsSuccessful()) co_return R::Error(E::InternalError, success.ErrorInfo()->Message);
  const std::variant<T, std::string> value = read(Util::GetDictionaryOrDefault(sendTask.value().ResponseValue, "data"));
  if (const auto* reason = std::get_if<std::string>(&value)) co_return R::Error(E::InternalError, *reason);
  co_return R::Success(std::get<T>(value));
}

template <class P>
Value entriesOf(const std::vector<Pid>& recipients, const P& parameters) {
  Value entries = Value::list();
  for (const Pid recipient : recipients) entries.asList().push_back(parameters.ToDictionary(recipient));
  return entries;
}
template <class P>
Value entriesOf(const base::OrderedMap<Pid, P>& parameters) {
  Value entries = Value::list();
  for (const auto& [recipient, notification] : parameters)
    entries.asList().push_back(notification.ToDictionary(recipient));
  return entries;
}

}  // namespace

Value BasicNotificationParameters::ToDictionary(std::optional<Pid> recipient) const {
  Value dictionary = Value::map({{"template_id", TemplateId}});
  if (!TemplateParameters.isNull()) dictionary.asMap().set("params", TemplateParameters);
  setIf(dictionary, "locale", Locale);
  if (recipient) dictionary.asMap().set("qid", recipient->ToString());
  return dictionary;
}

Value PushNotificationParameters::ToDictionary(std::optional<Pid> recipient) const {
  Value dictionary = BasicNotificationParameters::ToDictionary(recipient);
  if (ExtraData) dictionary.asMap().set("extra", ToJson(*ExtraData));
  if (AndroidOptions) dictionary.asMap().set("android", Value::map({{"collapse_key", AndroidOptions->CollapseKey}}));
  if (IOSOptions) {
    const PnOptionsIOS& ios = *IOSOptions;
    dictionary.asMap().set("ios", Value::map({{"action_loc_key", ios.ActionLocKey},
                                              {"badge", ios.Badge},
                                              {"category", ios.Category},
                                              {"mutable", ios.Mutable},
                                              {"silent", ios.Silent},
                                              {"sound", ios.Sound}}));
  }
  if (AmazonOptions)
    dictionary.asMap().set("amazon", Value::map({{"consolidation_key", AmazonOptions->ConsolidationKey}}));
  return dictionary;
}

MessagingService::MessagingService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.Messaging", "1.1.0");
}

std::string MessagingService::targetOrOwnId(std::optional<Qid> target) const {
  const auto session = client_ ? client_->Session() : nullptr;
  return (target ? *target : session ? session->Qid() : Qid()).ToString();
}
std::string MessagingService::targetOrOwnId(std::optional<Pid> target) const {
  const auto session = client_ ? client_->Session() : nullptr;
  return (target ? *target : session ? session->PlayerId() : Pid()).ToString();
}

// ---- contacts -------------------------------------------------------------------------------------------------------

auto MessagingService::savePush(PushNotificationPlatform platform, const std::string& productId,
                                const std::string& token, const std::string& locale, std::optional<Qid> target,
                                const base::OptText& credential) const -> Sent<SavePushNotificationContactError> {
  ServiceOperation<SavePushNotificationContactError> call(client_, WebMethod::Put,
                                                          "messaging/v1/app/{app}/channel/{}/id/{}",
                                                          PushNotificationChannel, targetOrOwnId(target));
  call.Needs(platform != PushNotificationPlatform::Unknown, "Unknown push notification platform")
      .Needs(productId, "productId")
      .Needs(token, "token")
      .Needs(locale, "locale");
  call.Checks.HasUserOrInternalAuth(client_.get(), target);
  return call.With("client_id", static_cast<int32_t>(DeviceInfo::ClientId()))
      .With("device_id", DeviceInfo::DeviceUniqueIdentifier())
      .With("platform", nameOf(platform))
      .With("product_id", productId)
      .With("token", token)
      .With("locale", locale)
      .WithNonEmpty("device_credential", credential.value_or(""))
      .SendAndCheckStatus();
}
auto MessagingService::SavePushNotificationContact(PushNotificationPlatform platform, std::string productId,
                                                   std::string token, std::string locale)
    -> Sent<SavePushNotificationContactError> {
  const auto session = client_ ? client_->Session() : nullptr;
  const auto device = session ? session->DeviceIdentifier() : std::nullopt;
  return savePush(platform, productId, token, locale, std::nullopt,
                  device ? base::OptText(std::to_string(*device)) : std::nullopt);
}
auto MessagingService::SavePushNotificationContact(PushNotificationPlatform platform, std::string productId,
                                                   std::string token, std::string locale, Qid appAuthTarget,
                                                   base::OptText deviceCredential)
    -> Sent<SavePushNotificationContactError> {
  return savePush(platform, productId, token, locale, appAuthTarget, deviceCredential);
}

auto MessagingService::saveEmail(const std::string& address, const std::string& locale, std::optional<Qid> target,
                                 std::optional<bool> optedIn, const base::OptText& ipAddress) const
    -> Sent<SaveEmailContactError> {
  ServiceOperation<SaveEmailContactError> call(client_, WebMethod::Put, "messaging/v1/app/{app}/channel/{}/id/{}",
                                               EmailChannel, targetOrOwnId(target));
  call.Needs(address, "emailAddress").Needs(locale, "locale");
  call.Checks.HasUserOrInternalAuth(client_.get(), target);
  call.With("email", address).With("locale", locale);
  if (optedIn) call.With("opt_out", *optedIn ? 0 : 1);
  return call.With("player_ip", ipAddress).SendAndCheckStatus();
}
auto MessagingService::SaveEmailContact(std::string emailAddress, std::string locale, std::optional<bool> optedIn,
                                        base::OptText ipAddress) -> Sent<SaveEmailContactError> {
  return saveEmail(emailAddress, locale, std::nullopt, optedIn, ipAddress);
}
auto MessagingService::SaveEmailContact(std::string emailAddress, std::string locale, Qid appAuthTarget,
                                        std::optional<bool> optedIn, base::OptText ipAddress)
    -> Sent<SaveEmailContactError> {
  return saveEmail(emailAddress, locale, appAuthTarget, optedIn, ipAddress);
}

// ---- sending --------------------------------------------------------------------------------------------------------

template <class E, class P>
auto MessagingService::send(const char* channel, Pid recipient, const P& parameters) const -> Sent<E> {
  return ServiceOperation<E>(client_, WebMethod::Post, "messaging/v1/app/{app}/channel/{}/id/{}/send", channel,
                             recipient.ToString())
      .NeedsPlayerOrApp()
      .Body(parameters.ToDictionary())
      .SendAndCheckStatus();
}

template <class E, class TBatch>
auto MessagingService::sendAll(const char* channel, Value entries) const -> BatchSent<E, TBatch> {
  return ServiceOperation<TBatch>(client_, WebMethod::Post, "messaging/v1/app/{app}/channel/{}/batchsend", channel)
      .NeedsPlayerOrApp()
      .Body(JsonText(entries))
      .ReadWithoutErrorTable([](const Value& response) {
        std::vector<Result<E>> results;
        for (const Value& entry : response["data"].asList()) {
          if (Util::GetIntOrThrow(entry, "status_code") == 0)
            results.push_back(Result<E>::Success());
          else
            results.push_back(Result<E>::Error(ServiceUtils::GetErrorInfo(entry, E::Unknown)));
        }
        return results;
      });
}

auto MessagingService::SendPushNotification(Pid recipient, Push parameters) -> Sent<SendPushNotificationError> {
  return send<SendPushNotificationError>(PushNotificationChannel, recipient, parameters);
}
auto MessagingService::SendBatchPushNotification(Pids recipients, Push parameters)
    -> BatchSent<SendPushNotificationError, SendBatchPushNotificationError> {
  return sendAll<SendPushNotificationError, SendBatchPushNotificationError>(PushNotificationChannel,
                                                                            entriesOf(recipients, parameters));
}
auto MessagingService::SendBatchPushNotification(ByPlayer<Push> batchParameters)
    -> BatchSent<SendPushNotificationError, SendBatchPushNotificationError> {
  return sendAll<SendPushNotificationError, SendBatchPushNotificationError>(PushNotificationChannel,
                                                                            entriesOf(batchParameters));
}
auto MessagingService::SendEmail(Pid recipient, Basic parameters) -> Sent<SendEmailError> {
  return send<SendEmailError>(EmailChannel, recipient, parameters);
}
auto MessagingService::SendBatchEmail(Pids recipients, Basic parameters)
    -> BatchSent<SendEmailError, SendBatchEmailError> {
  return sendAll<SendEmailError, SendBatchEmailError>(EmailChannel, entriesOf(recipients, parameters));
}
auto MessagingService::SendBatchEmail(ByPlayer<Basic> batchParameters)
    -> BatchSent<SendEmailError, SendBatchEmailError> {
  return sendAll<SendEmailError, SendBatchEmailError>(EmailChannel, entriesOf(batchParameters));
}
auto MessagingService::SendA2U(Pid recipient, Basic parameters) -> Sent<SendA2UError> {
  return send<SendA2UError>(AppToUserChannel, recipient, parameters);
}
auto MessagingService::SendBatchA2U(Pids recipients, Basic parameters) -> BatchSent<SendA2UError, SendBatchA2UError> {
  return sendAll<SendA2UError, SendBatchA2UError>(AppToUserChannel, entriesOf(recipients, parameters));
}
auto MessagingService::SendBatchA2U(ByPlayer<Basic> batchParameters) -> BatchSent<SendA2UError, SendBatchA2UError> {
  return sendAll<SendA2UError, SendBatchA2UError>(AppToUserChannel, entriesOf(batchParameters));
}

// ---- consent --------------------------------------------------------------------------------------------------------

Task<Result<ShowOptInConsentResult, ShowOptInConsentError>> MessagingService::ShouldShowConsentPrompt(
    std::string emailAddress, base::OptText ipAddress) {
  ServiceOperation<ShowOptInConsentError> call(client_, WebMethod::Post, "messaging/v1/app/{app}/channel/{}/consent",
                                               EmailChannel);
  call.Needs(emailAddress, "emailAddress").NeedsPlayerOrApp().With("email", emailAddress).With("player_ip", ipAddress);
  using Read = std::variant<ShowOptInConsentResult, std::string>;
  return readData<ShowOptInConsentResult>(call, [](const Value& data) -> Read {
    const auto ask = Util::GetNullableBool(data, "ask_consent");
    return ask ? Read(ShowOptInConsentResult{*ask}) : Read("unable to get ask_consent");
  });
}

auto MessagingService::SetConsentBackoff(std::string emailAddress) -> Sent<SetConsentBackoffError> {
  return ServiceOperation<SetConsentBackoffError>(client_, WebMethod::Post,
                                                  "messaging/v1/app/{app}/channel/{}/address/{}/backoff", EmailChannel,
                                                  emailAddress)
      .Needs(emailAddress, "emailAddress")
      .NeedsPlayerOrApp()
      .SendAndCheckStatus();
}

auto MessagingService::SetOptInStatus(bool optIn, std::optional<Pid> appAuthPid) -> Sent<OptInStatusError> {
  ServiceOperation<OptInStatusError> call(client_, WebMethod::Post, "messaging/v1/app/{app}/channel/{}/id/{}/optouts",
                                          EmailChannel, targetOrOwnId(appAuthPid));
  call.Checks.HasUserOrInternalAuth(client_.get(), appAuthPid);
  if (!call.IsAllowed()) return call.SendAndCheckStatus();
  const std::string app = client_->Settings()->QorvaneAppId.value_or("");
  call.Body(ToJson(OptOutStatusParams{{{app, optIn ? 0 : 1}}}));
  if (optIn) call.With("global", Value::map({{"opt_out", 0}}));
  return call.SendAndCheckStatus();
}

Task<Result<OptInStatusResult, OptInStatusError>> MessagingService::GetOptInStatus(std::optional<Pid> appAuthPid) {
  ServiceOperation<OptInStatusError> call(client_, WebMethod::Get, "messaging/v1/app/{app}/channel/{}/id/{}/optouts",
                                          EmailChannel, targetOrOwnId(appAuthPid));
  call.Checks.HasUserOrInternalAuth(client_.get(), appAuthPid);
  using R = Result<OptInStatusResult, OptInStatusError>;
  if (!call.IsAllowed())
    return base::finished(R::Error(OptInStatusError::PreconditionFailure));  // the reason is logged
  const std::string app = client_->Settings()->QorvaneAppId.value_or("");
  using Read = std::variant<OptInStatusResult, std::string>;
  return readData<OptInStatusResult>(call, [app](const Value& data) -> Read {
    const auto everywhere = Util::GetNullableInt(Util::GetDictionaryOrDefault(data, "global"), "opt_out");
    if (!everywhere) return "unable to parse opt_out inside global";
    if (*everywhere == 1) return OptInStatusResult{false};
    if (data["apps"].isList()) {
      for (const Value& entry : data["apps"].asList()) {
        const auto id = Util::GetNullableString(entry, "app_id");
        if (!id) return "unable to parse  in apps";
        if (*id != app) continue;
        const auto optOut = Util::GetNullableInt(entry, "opt_out");
        return optOut ? Read(OptInStatusResult{*optOut != 1}) : Read("unable to parse opt_out inside app_id : " + app);
      }
    }
    return "Didn't find app_id : " + app + " in the response.";
  });
}

template <>
std::shared_ptr<MessagingServiceBase> MessagingPackage::Service() const {
  return Preconditions::False(isDisposed_, "Messaging Package is disposed") ? service_ : nullptr;
}

}  // namespace sdk
