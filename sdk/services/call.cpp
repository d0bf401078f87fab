#include "sdk/services/call.h"

namespace sdk {

RawPathPart JoinNames(const std::vector<std::string>& names) {
  RawPathPart part;
  for (const std::string& name : names) part.text += (part.text.empty() ? "" : ",") + base::encodeUrlPart(name);
  return part;
}

ServiceRequest::ServiceRequest(ServiceClientPtr client, WebMethod method, std::string_view pattern,
                               std::vector<RawPathPart> parts)
    : client_(std::move(client)), method_(method) {
  if (Checks.NotNull(client_, "serviceClient")) Checks.True(client_->IsOnItsThread(), client_->OtherThread);
  const auto settings = client_ ? client_->Settings() : nullptr;
  size_t next = 0;
  for (size_t start = 0; start < pattern.size();) {
    const size_t open = std::min(pattern.find('{', start), pattern.size());
    path_ += pattern.substr(start, open - start);
    if (open == pattern.size()) break;
    const size_t close = pattern.find('}', open);
    if (close == open + 1) {
      path_ += parts.at(next++).text;
    } else if (settings) {
      path_ += base::encodeUrlPart(settings->QorvaneAppId.value_or(""));
    }
    start = close + 1;
  }
}

void ServiceRequest::setMember(std::string_view key, base::Value value) {
  if (body_.isNull()) body_ = base::Value::map();
  body_.asMap().set(key, std::move(value));
}

void ServiceRequest::addQuery(std::string_view name, std::string_view value) {
  path_ += path_.find('?') == std::string::npos ? '?' : '&';
  path_.append(name).append("=").append(value);
}

std::string ServiceRequest::LogText() const { return body_.isNull() ? "" : sdk::LogText(body_); }

ServiceCall ServiceRequest::call() const {
  return {path_, method_, text_ ? ServiceBody(*text_) : ServiceBody(body_), options_, headers_, sendsNoSession_};
}

Task<StringResult> ServiceRequest::SendText() const {
  if (IsAllowed()) return client_->Send(call());
  return base::finished(StringResult(TransportError::PreconditionFailed, nullptr, nullptr, Checks.ErrorMessage()));
}

Task<JsonResult> ServiceRequest::SendJson() const {
  if (IsAllowed()) return client_->SendForJson(call());
  return base::finished(JsonResult(TransportError::PreconditionFailed, nullptr, nullptr, Checks.ErrorMessage()));
}

}  // namespace sdk
