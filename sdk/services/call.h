// One operation of a service, written by its client: what is required, what is sent, and how the response is read.
//
//   Task<ConversationResult> ConversationService::Subscribe(std::string id, std::optional<Pid> player) {
//     return ServiceOperation<ConversationReadError>(client_, WebMethod::Post, "conversation/subscribe")
//         .Needs(id, "conversationId")
//         .ActingFor(player)
//         .With("id", id)
//         .Read([this](const base::Value& response) { return ConversationIn(client_, response); });
//   }
//
// If a check fails, nothing is sent and the operation ends with the service's error for that. The same happens without
// a client, so a disabled service needs no class of its own.
//
// Path arguments are escaped and replace the "{}" in order; "{app}" stands for the app's id:
//
//   ServiceOperation<GuildError>(client_, WebMethod::Get, "guilds/v3/app/{app}/player/{}/guildid", player)
#pragma once

#include "base/io/url.h"
#include "sdk/core/record_json.h"
#include "sdk/net/service_client.h"
#include "sdk/net/service_utils.h"

namespace sdk {

// ---- errors ---------------------------------------------------------------------------------------------------------

// Maps the server's name for an error, or a distinctive part of it, to a member of the enumeration.
template <class TError>
struct ServiceError {
  std::string_view key;
  TError error;
};

// For most error enumerations: these member names, and no table.
template <class TError>
struct UsualErrors {
  static constexpr TError unknown = TError::Unknown;              // an error of the server that is not in the table
  static constexpr TError internal = TError::InternalError;       // no response, or an unusable one
  static constexpr TError refused = TError::PreconditionFailure;  // nothing was sent
  static constexpr std::span<const ServiceError<TError>> table{};
};

// Specialise this beside the enumeration if it needs other members or a table. The first key that occurs in the
// response's "<ERROR-CATEGORY>|<ERROR-MESSAGE>" counts:
//
//   template <> struct sdk::ServiceErrors<sdk::InviteError> : sdk::UsualErrors<sdk::InviteError> {
//     static constexpr sdk::ServiceError<sdk::InviteError> table[] = {{"conversation.error.accessDenied", …}};
//   };
template <class TError>
struct ServiceErrors : UsualErrors<TError> {};

template <class TError>
const ServiceErrorTable<TError>& ErrorTableOf() {
  static const ServiceErrorTable<TError> table = [] {
    ServiceErrorTable<TError> errors;
    for (const auto& [key, error] : ServiceErrors<TError>::table) errors.emplace_back(key, error);
    return errors;
  }();
  return table;
}

// ---- the call -------------------------------------------------------------------------------------------------------

// A part of a path that is not escaped.
struct RawPathPart {
  std::string text;
};
// Names as one part, separated by commas.
RawPathPart JoinNames(const std::vector<std::string>& names);

// The part that does not depend on the type of errors.
class ServiceRequest {
 public:
  MultiPreconditions Checks;  // for what the functions below do not cover

  bool IsAllowed() const { return Checks.IsSuccessful(); }
  WebMethod Method() const { return method_; }
  const std::string& Path() const { return path_; }
  std::string LogText() const;  // the body, without secrets
  Task<JsonResult> SendJson() const;
  Task<StringResult> SendText() const;

 protected:
  ServiceRequest(ServiceClientPtr client, WebMethod method, std::string_view pattern, std::vector<RawPathPart> parts);
  void setMember(std::string_view key, base::Value value);
  void addQuery(std::string_view name, std::string_view value);

  ServiceClientPtr client_;
  WebMethod method_;
  std::string path_;
  base::Value body_;
  std::optional<std::string> text_;  // a body that is no JSON object
  ServiceOptions options_;
  std::optional<WebHeaders> headers_;
  bool sendsNoSession_ = false;
  base::OptText refusal_;

 private:
  ServiceCall call() const;
};

template <class TError>
class ServiceOperation : public ServiceRequest {
 public:
  template <class... P>
  ServiceOperation(ServiceClientPtr client, WebMethod method, std::string_view pattern, const P&... parts)
      : ServiceRequest(std::move(client), method, pattern, {toPathPart(parts)...}) {}

  // ---- requirements ----
  //
  // Texts and lists must not be empty, other values not null.
  template <class T>
  ServiceOperation& Needs(const T& value, std::string_view name) {
    if constexpr (
        requires { std::string_view(value); } || requires { std::string_view(*value); }) {
      Checks.NotNullOrEmpty(value, name);
    } else if constexpr (requires { value.empty(); }) {
      Checks.False(value.empty(), name);
    } else {
      Checks.NotNull(value, name);
    }
    return *this;
  }
  ServiceOperation& Needs(bool holds, std::string_view message) {
    Checks.True(holds, message);
    return *this;
  }
  // If several fail, the caller only gets the message of the first of these.
  ServiceOperation& RefuseUnless(bool holds, std::string_view message) {
    if (!Checks.True(holds, message) && !refusal_) refusal_ = message;
    return *this;
  }
  ServiceOperation& NeedsPlayer() {  // a player must be logged in
    Checks.HasUserAuth(client_.get());
    return *this;
  }
  ServiceOperation& NeedsPlayerOrApp() {
    Checks.HasUserOrInternalAuth(client_.get());
    return *this;
  }
  // Acts for the logged-in player or, if the app itself calls, for this player.
  ServiceOperation& ActingFor(const std::optional<Pid>& player) {
    Checks.HasUserOrInternalAuth(client_.get(), player);
    return With("qid", player);
  }

  // ---- request ----
  //
  // Adds a member to the body; an empty optional is left out.
  template <class T>
  ServiceOperation& With(std::string_view key, const T& value) {
    if constexpr (base::detail::isOptional<T>) {
      if (value) setMember(key, ToJson(*value));
    } else if constexpr (std::is_convertible_v<const T&, base::Value>) {
      setMember(key, value);
    } else {
      setMember(key, ToJson(value));
    }
    return *this;
  }
  // Leaves out an empty list, map or text.
  template <class T>
  ServiceOperation& WithNonEmpty(std::string_view key, const T& value) {
    return value.empty() ? *this : With(key, value);
  }
  ServiceOperation& Body(base::Value value) {
    body_ = std::move(value);
    return *this;
  }
  ServiceOperation& Body(std::string text) {
    text_ = std::move(text);
    return *this;
  }
  // Appends "?name=value", then "&name=value"; nothing for an empty optional.
  template <class T>
  ServiceOperation& Query(std::string_view name, const T& value) {
    if constexpr (base::detail::isOptional<T>) {
      if (value) addQuery(name, toPathPart(*value).text);
    } else {
      addQuery(name, toPathPart(value).text);
    }
    return *this;
  }
  ServiceOperation& Headers(WebHeaders headers) {
    headers_ = std::move(headers);
    return *this;
  }
  ServiceOperation& WithSettings(ServicesSettingsPtr elsewhere) {
    options_.Settings = std::move(elsewhere);
    return *this;
  }
  // Uses another session than the client's.
  ServiceOperation& WithSession(ServiceSessionPtr session) {
    options_.Session = std::move(session);
    return *this;
  }
  // Sends no session, and only the headers given here.
  ServiceOperation& WithoutSession() {
    sendsNoSession_ = true;
    return *this;
  }

  // ---- reading the response; exceptions of `read` make the operation fail ----
  //
  // `read(response)` gets the whole JSON object.
  template <class F>
  auto Read(F read) const {
    using R = Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>;
    if (!IsAllowed()) return refusedResult<R>();
    return ServiceUtils::ExtractResponse(SendJson(), ErrorTableOf<TError>(), Errors::unknown, Errors::internal,
                                         std::move(read));
  }
  // The same for services without named errors: every failure is an internal error.
  template <class F>
  auto ReadWithoutErrorTable(F read) const {
    using R = Result<std::decay_t<std::invoke_result_t<F&, const base::Value&>>, TError>;
    if (!IsAllowed()) return refusedResult<R>();
    return ServiceUtils::ExtractResponse(SendJson(), Errors::unknown, Errors::internal, std::move(read));
  }
  // `read(text)` gets the text of a response in another format.
  template <class F>
  auto ReadText(F read) const {
    using R = Result<std::decay_t<std::invoke_result_t<F&, const base::OptText&>>, TError>;
    if (!IsAllowed()) return refusedResult<R>();
    return ServiceUtils::ExtractResponse(SendText(), ErrorTableOf<TError>(), Errors::unknown, Errors::internal,
                                         std::move(read));
  }
  // For operations without a result. Success is read from the error headers, or from the response's "status".
  Task<Result<TError>> Send() const {
    if (!IsAllowed()) return refusedResult<Result<TError>>();
    return ServiceUtils::CheckIfResponseSuccessful(SendText(), ErrorTableOf<TError>(), Errors::unknown,
                                                   Errors::internal);
  }
  Task<Result<TError>> SendAndCheckStatus() const {
    if (!IsAllowed()) return refusedResult<Result<TError>>();
    return ServiceUtils::CheckIfResponseSuccessful(SendJson(), Errors::unknown, Errors::internal);
  }

 private:
  using Errors = ServiceErrors<TError>;

  typename Result<TError>::Info refusalInfo() const {
    return std::make_shared<const ErrorInfo<TError>>(Errors::refused, refusal_.value_or(Checks.ErrorMessage()));
  }

  template <class R>
  Task<R> refusedResult() const {
    return base::finished(R::Error(refusalInfo()));
  }
  static RawPathPart toPathPart(const RawPathPart& part) { return part; }
  template <class T>
  static RawPathPart toPathPart(const T& value) {
    if constexpr (std::is_convertible_v<const T&, std::string_view>) {
      return {base::encodeUrlPart(value)};
    } else if constexpr (std::is_same_v<T, bool>) {
      return {value ? "true" : "false"};
    } else {
      using base::toText;
      return {base::encodeUrlPart(toText(value))};
    }
  }
};

}  // namespace sdk
