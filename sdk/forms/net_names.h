// Promised names of the network classes: results, settings and addresses.
#pragma once

#include "base/data/compress.h"
#include "base/io/host.h"
#include "base/io/stream.h"
#include "sdk/net/kiln_web_request.h"
#include "sdk/net/service_client.h"
#include "sdk/net/service_utils.h"
#include "sdk/net/services_settings.h"
#include "sdk/net/transport.h"

namespace sdk::forms {

struct BasicWebResponse : sdk::BasicWebResponse {
  using sdk::BasicWebResponse::BasicWebResponse;
  explicit BasicWebResponse(const sdk::BasicWebResponse& response) : sdk::BasicWebResponse(response) {}
  const base::OptText& Bytes() const { return Text; }
};

// Can also be made from an existing error record.
template <class T>
struct ServiceClientResult : sdk::ServiceClientResult<T> {
  using sdk::ServiceClientResult<T>::ServiceClientResult;
  ServiceClientResult(const Result<WebErrorInfo<TransportError>>::Info& error, WebRequestPtr request,
                      WebResponsePtr response, bool isRetryable)
      : sdk::ServiceClientResult<T>(error->Error.ErrorType, std::move(request), std::move(response), error->Message,
                                    error->InnerError, isRetryable) {}
};

struct TransportReadResult : sdk::TransportReadResult {
  using sdk::TransportReadResult::TransportReadResult;
  explicit TransportReadResult(const sdk::TransportReadResult& result) : sdk::TransportReadResult(result) {}
  int32_t BytesRead() const { return static_cast<int32_t>(Bytes.size()); }
};

struct NetSettings : sdk::NetSettings {
  struct Builder : sdk::NetSettings {
    Builder() = default;
    explicit Builder(const sdk::NetSettings& settings) : sdk::NetSettings(settings) {}
    std::shared_ptr<const sdk::NetSettings> Build() const { return std::make_shared<const sdk::NetSettings>(*this); }
  };
};

// Left empty if an argument is invalid.
struct ServicesSettings : sdk::ServicesSettings {
  struct Builder : sdk::ServicesSettings {  // accepts any values
    Builder() = default;
    explicit Builder(const sdk::ServicesSettings& settings) : sdk::ServicesSettings(settings) {}
  };
  explicit ServicesSettings(base::OptText qorvaneAppId,
                            base::OptText serviceUrl = sdk::ServicesSettings().QorvaneServiceUrl,
                            float serviceTimeout = 10, std::optional<uint32_t> minimumCompressionLength = 512) {
    MultiPreconditions checks;
    checks.NotNull(qorvaneAppId, "qorvaneAppId");
    checks.NotNull(serviceUrl, "serviceUrl");
    checks.True(serviceTimeout >= 0, "serviceTimeout >= 0f");
    const bool good = checks.IsSuccessful();
    QorvaneServiceUrl = good ? std::move(*serviceUrl) : std::string();
    ServiceTimeoutTimeSpan = good ? base::TimeSpan::seconds(serviceTimeout) : base::TimeSpan();
    if (!good) return;
    QorvaneAppId = std::move(qorvaneAppId);
    MinimumCompressionLength = minimumCompressionLength;
  }
};

// A promised name: `RequestJson` accepts texts, too.
inline Task<JsonResult> RequestJsonWithString(ServiceClientBase& client, std::string uri, WebMethod method,
                                              std::string request, ServicesSettingsPtr overrideSettings = nullptr) {
  return client.RequestJson(std::move(uri), method, std::move(request), {nullptr, std::move(overrideSettings)});
}

struct ServiceUtils : sdk::ServiceUtils {
  // The compressed data reaches the target when the stream is destroyed.
  static std::unique_ptr<base::Stream> CreateGzipCompressionStream(base::MemoryStream& target) {
    struct Packer final : base::MemoryStream {
      explicit Packer(base::MemoryStream& target) : target(target) {}
      ~Packer() override { target.write(base::pack(bytes(), base::Packing::Gzip, 1)); }
      base::MemoryStream& target;
    };
    return std::make_unique<Packer>(target);
  }
};

// A transport that gets its request in parts. `KilnWebClient::CreateKilnWebRequestProxy = Proxies(makeOne);`
struct IKilnWebRequestProxy : sdk::IKilnWebRequestProxy {
  virtual void InitializeKilnWebRequestProxy(std::string url, std::string method) = 0;
  virtual void SetRequestHeader(std::string name, std::string value) = 0;
  base::OptText uploadHandler;  // the request body
  int32_t timeout = 0;          // in whole seconds; 0: no timeout
};
inline KilnWebRequestProxyFactory Proxies(std::function<std::unique_ptr<IKilnWebRequestProxy>()> create) {
  return [create = std::move(create)](base::HttpCall call) {
    auto proxy = create();
    proxy->InitializeKilnWebRequestProxy(std::move(call.url), std::move(call.method));
    if (!call.body.empty()) proxy->uploadHandler = std::move(call.body);
    for (auto& [name, value] : call.headers) proxy->SetRequestHeader(std::move(name), std::move(value));
    proxy->timeout = call.timeoutSeconds;
    return proxy;
  };
}

// The current attempt of a request, and what it has reached; 0 and empty after its end.
inline sdk::KilnWebRequestWrapper* WebRequest(const KilnWebRequest& request) { return request.WrappedRequest(); }
inline int32_t ResponseCode(const sdk::KilnWebRequestWrapper& attempt) {
  return attempt.Proxy ? static_cast<int32_t>(attempt.Proxy->responseCode()) : 0;
}
inline float DownloadProgress(const sdk::KilnWebRequestWrapper& attempt) {
  return attempt.Proxy ? attempt.Proxy->downloadProgress() : 0;
}
inline float UploadProgress(const sdk::KilnWebRequestWrapper& attempt) {
  return attempt.Proxy ? attempt.Proxy->uploadProgress() : 0;
}
inline std::string DownloadedBytes(const sdk::KilnWebRequestWrapper& attempt) {
  return attempt.Proxy ? attempt.DownloadedText() : "";
}

class IDnsResolver {
 public:
  virtual ~IDnsResolver() = default;
  virtual Task<std::vector<base::Address>> GetHostAddressesAsync(std::string host) = 0;
};
struct DnsResolver final : IDnsResolver {
  Task<std::vector<base::Address>> GetHostAddressesAsync(std::string host) override {
    return base::resolveHost(std::move(host));
  }
};

// The error codes of the other phone platform; sdk/net/web_errors.cpp translates them.
enum NSURLError : int32_t {
  NSURLErrorUnknown = -1,
  NSURLErrorCancelled = -999,
  NSURLErrorBadURL = -1000,
  NSURLErrorTimedOut = -1001,
  NSURLErrorUnsupportedURL = -1002,
  NSURLErrorCannotFindHost = -1003,
  NSURLErrorCannotConnectToHost = -1004,
  NSURLErrorNetworkConnectionLost = -1005,
  NSURLErrorDNSLookupFailed = -1006,
  NSURLErrorHTTPTooManyRedirects = -1007,
  NSURLErrorResourceUnavailable = -1008,
  NSURLErrorNotConnectedToInternet = -1009,
  NSURLErrorRedirectToNonExistentLocation = -1010,
  NSURLErrorBadServerResponse = -1011,
  NSURLErrorUserCancelledAuthentication = -1012,
  NSURLErrorUserAuthenticationRequired = -1013,
  NSURLErrorZeroByteResource = -1014,
  NSURLErrorFileDoesNotExist = -1100,
  NSURLErrorFileIsDirectory = -1101,
  NSURLErrorNoPermissionsToReadFile = -1102,
  NSURLErrorSecureConnectionFailed = -1200,
  NSURLErrorServerCertificateHasBadDate = -1201,
  NSURLErrorServerCertificateUntrusted = -1202,
  NSURLErrorServerCertificateHasUnknownRoot = -1203,
  NSURLErrorServerCertificateNotYetValid = -1204,
  NSURLErrorClientCertificateRejected = -1205,
  NSURLErrorCannotLoadFromNetwork = -2000,
  NSURLErrorCannotCreateFile = -3000,
  NSURLErrorCannotOpenFile = -3001,
  NSURLErrorCannotCloseFile = -3002,
  NSURLErrorCannotWriteToFile = -3003,
  NSURLErrorCannotRemoveFile = -3004,
  NSURLErrorCannotMoveFile = -3005,
  NSURLErrorDownloadDecodingFailedMidStream = -3006,
  NSURLErrorDownloadDecodingFailedToComplete = -3007
};

}  // namespace sdk::forms
