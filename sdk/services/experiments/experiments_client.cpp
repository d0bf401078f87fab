#include "sdk/services/experiments/experiments_client.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/device_info.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;

namespace {

// Converts names: "VARIANT_NOT_FOUND" is VariantNotFound.
template <class R>
R failed(std::string_view code, const std::string& message = {}) {
  using E = decltype(std::declval<const R&>().ErrorValue());
  std::string name;
  bool isCapital = true;
  for (const char c : code) {
    if (c != '_') name += static_cast<char>(isCapital ? std::toupper(c) : std::tolower(c));
    isCapital = c == '_';
  }
  const auto error = base::parseName<E>(name);
  if (!error) return R::Error(E::Unknown, "Exception parsing error code.");
  return message.empty() ? R::Error(*error) : R::Error(*error, message);
}
template <class R>
R failedIn(const Value& error) {
  return failed<R>(Util::GetString(error, "code"), Util::GetString(error, "message"));
}

// Calls `read(one)` for each element of the response; the results are keyed by experiment. Even a successful call may
// contain an error.
template <class R, class F>
Task<Result<base::OrderedMap<std::string, R>, AbexServiceError>> byExperiment(
    const ServiceOperation<AbexServiceError>& call, F read) {
  using All = Result<base::OrderedMap<std::string, R>, AbexServiceError>;
  const auto readTask = call.Read([](const Value& response) { return response; });
  const auto response = co_await readTask.inlined();
  if (!response.IsSuccessful()) co_return All::Error(response.ErrorInfo());
  const Value& data = response.SuccessValue()["data"];
  const Value& error = data["error"].isMap() ? data["error"] : response.SuccessValue()["error"];
  if (error.isMap()) co_return failedIn<All>(error);
  if (!data.isList()) co_return All::Error(AbexServiceError::Unknown, "The response holds no list.");
  base::OrderedMap<std::string, R> results;
  try {
    for (const Value& entry : data.asList()) {
      if (!entry.isMap()) continue;
      R result = read(entry);
      result.PreventUncheckedError();
      results.set(Util::GetStringOrThrow(entry, "experiment"), std::move(result));
    }
  } catch (const base::Error& error) {
    co_return All::Error(AbexServiceError::Unknown, error.message());
  }
  co_return All::Success(std::move(results));
}

}  // namespace

auto AbexService::call(std::string_view path, std::optional<Qid> player, AbexEnvironment environment,
                       const std::string& clientIp) const -> Operation {
  Operation call(client_, WebMethod::Post, path);
  call.Checks.HasUserOrInternalAuth(client_.get(), player);
  const ServiceSessionPtr session = client_ ? client_->Session() : nullptr;
  if (!player && session) player = session->Qid();
  call.With("appId", client_ ? client_->Settings()->QorvaneAppId : std::nullopt)
      .With("clientId", static_cast<int32_t>(DeviceInfo::ClientId()))
      .With("debug", false)
      .With("qid", player)
      .With("environment", base::nameOf(environment))
      .WithNonEmpty("client-ip", clientIp);
  return call;
}

Task<Result<base::OrderedMap<std::string, AbexServiceBase::Assigned>, AbexServiceError>> AbexService::Assignments(
    std::vector<std::string> experiments, Attributes attributes, std::optional<Qid> player, AbexEnvironment environment,
    bool includeGamewide, std::string clientIp) {
  Value assignments = Value::list();
  for (const std::string& experiment : experiments) {
    if (Preconditions::NotNullOrEmpty(experiment, "!string.IsNullOrEmpty(experiment)"))
      assignments.asList().push_back(Value::map({{"experiment", experiment}}));
  }
  Operation call = this->call("optimize/v3/assignments", player, environment, clientIp);
  call.With("assignments", assignments)
      .With("includeGamewideExperiments", includeGamewide)
      .With("attributes", attributes);
  return byExperiment<Assigned>(call, [](const Value& entry) {
    if (const Value& error = entry["error"]; error.isMap()) return failedIn<Assigned>(error);
    AbexAssignment assignment{.Experiment = Util::GetStringOrThrow(entry, "experiment"),
                              .Variant = Util::GetStringOrThrow(entry, "variant"),
                              .Payload = Util::GetNullableString(entry, "eventPayload")};
    Util::SafeForEach<std::string>(entry["variables"], [&](std::string_view name, std::string value) {
      assignment.Variables.set(std::string(name), std::move(value));
    });
    const bool isComplete = Preconditions::NotNullOrEmpty(assignment.Variant, "!string.IsNullOrEmpty(variant)") &&
                            Preconditions::True(assignment.Payload != "", "payload != String.Empty");
    return Assigned::Success(isComplete ? std::move(assignment) : AbexAssignment());
  });
}

Task<Result<base::OrderedMap<std::string, AbexServiceBase::Logged>, AbexServiceError>> AbexService::LogEvents(
    std::vector<AbexEvent> events, std::optional<Qid> player, AbexEnvironment environment, std::string clientIp) {
  Value eventList = Value::list();
  for (const AbexEvent& event : events) {
    const bool isComplete = Preconditions::NotNullOrEmpty(event.Experiment, "!string.IsNullOrEmpty(experiment)") &&
                            Preconditions::NotNullOrEmpty(event.Payload, "!string.IsNullOrEmpty(payload)");
    if (!isComplete) continue;
    eventList.asList().push_back(Value::map({{"experiment", event.Experiment},
                                             {"type", base::nameOf(event.Type)},
                                             {"eventPayload", event.Payload},
                                             {"attributes", ToJson(event.Attributes)}}));
  }
  Operation call = this->call("optimize/v3/events", player, environment, clientIp);
  return byExperiment<Logged>(call.With("events", eventList), [](const Value& entry) {
    if (Util::GetBoolOrThrow(entry, "success")) return Logged::Success();
    return failed<Logged>(Util::GetStringOrThrow(entry, "error"));
  });
}

}  // namespace sdk
