/*
 * Sends the init, batch and give-back requests as JSON posts and turns the answers into typed
 * responses. Paths are built from the base endpoint, with a server label where the call has one,
 * and successful init and batch answers go through EndpointResultParser. The three calls report
 * failure differently: init throws, batch returns a failed BatchResult, and give-back returns
 * false.
 */
#include "game/transactions/remote/service_client_endpoint_caller.h"

#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/processor/session_ended.h"

namespace game {

namespace {
constexpr int kClientId = 200;

// Empty if no response arrived at all, which callers can tell from an error status.
std::optional<int32_t> statusOf(const sdk::JsonResult& result) {
  return result.Response ? std::optional(static_cast<int32_t>(result.Response->Status)) : std::nullopt;
}
}  // namespace

ServiceClientEndpointCaller::ServiceClientEndpointCaller(sdk::ServiceClientPtr serviceClient, std::string baseEndpoint)
    : serviceClient_(std::move(serviceClient)), baseEndpoint_(std::move(baseEndpoint)) {
  if (baseEndpoint_.empty()) {
    throw base::BadArgument("ServiceClientEndpointCaller construction failed! baseEndpoint is not defined!");
  }
}

std::string ServiceClientEndpointCaller::FormatEndpoint(std::string_view base, const base::OptText& label,
                                                        std::string_view endpoint) {
  std::string path(base);
  // A missing and an empty label give the same path: "city" and "/batch" become "city/batch".
  if (label && !label->empty()) path += ":" + *label;
  return path += endpoint;
}

base::Task<InitEndpointResponse> ServiceClientEndpointCaller::CallInitEndpointAsync(base::OptText initLabel) {
  // New for each call and handed to the parser together with the answer.
  const std::string question = base::Guid::random().text();
  const base::Value params = base::Value::map({{"clientId", kClientId}, {"question", question}});
  // Shared with the handler, so the flag stays valid even if the handler outlives this coroutine.
  // Subscribing before the request also catches an expiry while it is being sent.
  const auto hasExpired = std::make_shared<bool>(false);
  const auto subscription = serviceClient_->SessionExpired.on([hasExpired] { *hasExpired = true; });
  const auto request =
      serviceClient_->RequestJson(FormatEndpoint(baseEndpoint_, initLabel, "/init"), sdk::WebMethod::Post, params);
  const sdk::JsonResult result = co_await request;
  // Tested before the general error, which would hide that the session has ended. An expiry does
  // not matter if the request succeeded.
  if (!result.IsSuccessful() && *hasExpired) throw SessionEnded();
  if (!result.IsSuccessful()) throw base::Error("Init failed: " + result.ErrorInfo()->ToString());
  co_return EndpointResultParser::ParseInitResponse(statusOf(result), result.ResponseValue, question);
}

// The arguments are taken by value because they are still read after co_await, when the caller's
// own may be gone.
base::Task<BatchEndpointResponse> ServiceClientEndpointCaller::CallBatchEndpointAsync(BatchEndpointArgs args) {
  const base::Value params = base::Value::map({{"payload", base::base64(GeneratedSerializer::Serialize(args))}});
  const std::string path = FormatEndpoint(baseEndpoint_, args.Batch->ServerLabel, "/batch");
  const auto request = serviceClient_->RequestJson(path, sdk::WebMethod::Post, params);
  const sdk::JsonResult result = co_await request;
  if (!result.IsSuccessful()) {
    // Returned instead of thrown, so the caller gets the status together with the error text.
    const auto failed =
        std::make_shared<BatchResult>(BatchResult{BatchResultType::Exception, result.ErrorInfo()->ToString()});
    co_return BatchEndpointResponse{statusOf(result), failed};
  }
  co_return EndpointResultParser::ParseBatchResponse(statusOf(result), result.ResponseValue, args.Batch->Guid.text());
}

base::Task<bool> ServiceClientEndpointCaller::CallGiveBackEndpointAsync(SaveGivenBack save) {
  const base::Value params = base::Value::map({{"payload", base::base64(GeneratedSerializer::Serialize(save))}});
  const auto request = serviceClient_->RequestJson(baseEndpoint_ + "/giveback", sdk::WebMethod::Post, params);
  const sdk::JsonResult result = co_await request;
  co_return result.IsSuccessful();
}

}  // namespace game
