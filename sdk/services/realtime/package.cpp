/*
 * Builds the realtime client with a fitting transport, and sends messages to players or the app by
 * web requests. Both publishing methods fill in a ServiceOperation with its checks and parameters,
 * then hand it to the shared coroutine, which sends it only if the checks hold. Cancelled and
 * faulted requests become error results there, while a function given by each method reads the
 * finished response. The package creates service and client together or, if an argument is
 * missing, neither.
 */
#include "sdk/services/realtime/package.h"

#include "sdk/core/json.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {

using base::Value;
using Published = TesselServiceBase::Published;

namespace {

std::shared_ptr<tessel::TransportBase> transportFor(std::shared_ptr<ThreadDispatcherBase> dispatcher,
                                                    const TesselSettingsPtr& settings) {
  if (!settings || !dispatcher) return nullptr;
  if (!settings->UseWebSocket && settings->MayUsePlainLine()) {
    return std::make_shared<tessel::TransportTcp>(std::make_shared<TcpTransportFactory>(), std::move(dispatcher),
                                                  settings);
  }
  return std::make_shared<tessel::TransportWebSocket>(std::move(dispatcher), settings,
                                                      std::make_shared<WebSocketFactory>());
}

Published failed(int32_t code, const char* category, std::string message) {
  return Published::Error(TesselServiceError{code, category, std::move(message)});
}

// Shared by all calls: the checks, and requests that end without a response.
template <class Sent, class F>
Task<Published> publish(const ServiceRequest& request, Task<Sent> (ServiceRequest::*send)() const, F read) {
  if (!request.IsAllowed()) co_return failed(1, "client.precondition", request.Checks.ErrorMessage());
  // The request is a local variable of the calling method, which may have returned once this
  // coroutine is suspended, so it must not be used after co_await. The reading function is held by
  // value for the same reason.
  const auto sendTask = (request.*send)();
  // Waits for the end without taking the value, so that the outcome can be turned into an error
  // result below.
  co_await WaitForEnd(sendTask);
  if (sendTask.outcome() == base::Outcome::Cancelled) co_return failed(0, "client.canceled", "Task was canceled.");
  if (!sendTask.succeeded()) co_return failed(0, "client.faulted", "Task was faulted.");
  co_return read(sendTask.value());
}

}  // namespace

std::string TesselServiceError::ToString() const { return JsonText(ToJson(*this)); }

Task<Published> TesselService::PublishToPlayerIds(std::vector<Pid> playerIds, std::string serviceName,
                                                  std::string message) {
  ServiceOperation<TransportError> call(client_, WebMethod::Post, "tessel/sendSorrelMessage");
  call.Checks.HasInternalAuth(client_.get());
  call.Needs(!playerIds.empty(), "playerIds cannot be null or empty").Needs(serviceName, "serviceName");
  call.Needs(message, "message").With("toQids", playerIds).With("serviceName", serviceName).With("msg", message);
  // Only status 200 counts as success. A successful result with another status, such as 204,
  // becomes an error with that status as its code and the texts from the headers, or the defaults
  // if they are missing.
  return publish(call, &ServiceRequest::SendText, [](const StringResult& result) {
    const auto header = [&](const char* name, const char* otherwise) -> std::string {
      return result.Response ? result.Response->GetHeader(name).value_or(otherwise) : otherwise;
    };
    if (!result.Response || !result.IsSuccessful())
      return failed(0, "service.failed", "Service returned unsuccessful ");
    if (result.Response->Status == 200) return Published::Success();
    return Published::Error(TesselServiceError{result.Response->Status, header("Error-Category", "unknown"),
                                               header("Error-Message", "unknown service failure")});
  });
}

Task<Published> TesselService::PublishToApp(std::string type, std::string message) {
  ServiceOperation<TransportError> call(client_, WebMethod::Post, "tessel/publish-to-app");
  call.Checks.HasInternalAuth(client_.get());
  call.With("type", type).With("msg", message);
  return publish(call, &ServiceRequest::SendText, [](const StringResult& result) {
    // The body of a refusal says why, too.
    const Value response = Json::TryDeserialize(result.Response ? result.Response->Text : base::OptText());
    if (!response.isMap()) return failed(0, "service.failed", "Service returned unsuccessful ");
    // The verdict comes from the body, not from the HTTP status. An http_code of 204 with data
    // true is a success; 200 with data false ends as client.failed; a missing http_code counts as
    // 0 and so as a refusal.
    const int64_t code = response["http_code"].isNull() ? 0 : response["http_code"].asInt();
    if (code < 200 || code > 299)
      return Published::Error(FromJson<TesselServiceError>(response["error_data"]).value_or(TesselServiceError()));
    if (response["data"].isNull() || !response["data"].asBool())
      return failed(0, "client.failed", "Service returned successful qsr response with false boolean");
    return Published::Success();
  });
}

// The dispatcher is copied, because the transport and the client both need it. If the dispatcher
// or the settings are null, there is no transport either, and the other constructor stops at its
// check of the transport.
TesselPackage::TesselPackage(const ServicesCommonPackageBase* servicesCommon,
                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher, TesselSettingsPtr tesselSettings)
    : TesselPackage(servicesCommon, transportFor(threadDispatcher, tesselSettings), threadDispatcher, tesselSettings) {}

TesselPackage::TesselPackage(const ServicesCommonPackageBase* servicesCommon,
                             std::shared_ptr<tessel::TransportBase> transport,
                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher, TesselSettingsPtr tesselSettings) {
  PackageInfo::Register("Qorvane.Qdk.Services.Tessel", "2.1.6");
  const auto isGiven = [](const auto& object, const char* name) {
    return Preconditions::NotNull(object, R"(Object:"{0}" in method:"{1}")", name, "TesselPackage");
  };
  // On a missing argument both members stay null, so Service() and Client() return null.
  if (!isGiven(servicesCommon, "servicesCommon") || !isGiven(transport, "transport") ||
      !isGiven(threadDispatcher, "threadDispatcher") || !isGiven(tesselSettings, "tesselSettings"))
    return;
  service_ = std::make_shared<TesselService>(servicesCommon->Client());
  client_ =
      std::make_shared<TesselClient>(std::move(transport), std::move(threadDispatcher), std::move(tesselSettings));
}

bool TesselPackage::usable(std::string_view property) const {
  return Preconditions::False(isDisposed_, R"(TesselPackage object is disposed. {0}:"{1}")", "Property", property);
}

// The client is null if the constructor refused its arguments. It is disposed but not released, so
// others who still hold it have a disposed client.
void TesselPackage::Dispose() {
  if (!std::exchange(isDisposed_, true) && client_) client_->Dispose();
}

}  // namespace sdk
