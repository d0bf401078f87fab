#include "sdk/net/log_service_client.h"

#include "sdk/core/json.h"

namespace sdk {

Task<ILogServiceClient::Reply> LogServiceClient::PostJson(std::string uri, base::Value body) {
  return CallbackOrForwardErrors(client_->RequestJson(std::move(uri), WebMethod::Post, std::move(body)),
                                 [](const Task<JsonResult>& sent) {
                                   const JsonResult& result = sent.value();
                                   if (result.IsSuccessful()) return Reply{true, result.ResponseValue, nullptr};
                                   Reply reply{false, {}, result.ErrorInfo()};
                                   if (result.Response && result.Response->Text) {  // a refusal says why
                                     try {
                                       reply.ResponseValue = Json::Deserialize(*result.Response->Text);
                                     } catch (const base::Error&) {
                                     }
                                   }
                                   return reply;
                                 });
}

}  // namespace sdk
