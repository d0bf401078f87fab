#include "sdk/core/plugin_callbacks.h"

#include "base/error/error.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/preconditions.h"
#include "sdk/core/record_json.h"

namespace sdk {

using BridgeLog = Log<PluginCallbacks>;

// Hides plain texts, which may be tokens.
static std::string textForLog(const base::Value& value) {
  if (value.isNull()) return {};
  return value.isText() ? "***" : LogText(value);
}

PluginCallbackResult::PluginCallbackResult(std::string callbackId, base::Value data, base::Value error) {
  if (!Preconditions::NotNullOrEmpty(callbackId)) return;
  callbackId_ = std::move(callbackId);
  data_ = std::move(data);
  error_ = std::move(error);
}

base::OptText PluginCallbackResult::text(const base::Value& value) {
  return value.isText() ? base::OptText(value.asText()) : std::nullopt;
}

base::OptText PluginCallbackResult::AsJsonString() const {
  if (!Preconditions::NotNull(data_.isNull() ? nullptr : &data_, "data")) return std::nullopt;
  return Json::Serialize(base::Value::map({{"callbackId", callbackId_}, {"data", Data()}, {"error", Error()}}));
}

std::string PluginCallbacks::RegisterPluginCallback(Callback callback, bool keepRegisteredOnCallback) {
  if (!Preconditions::NotNull(callback)) return {};
  std::string id;
  bool isFull;
  {
    const std::lock_guard guard(lock_);
    id = std::to_string(++lastId_);
    isFull = callbacks_.size() >= maxCallbacks;
    if (!isFull) callbacks_[id] = {std::make_shared<const Callback>(std::move(callback)), keepRegisteredOnCallback};
  }
  if (isFull) {
    BridgeLog::Error(
        "Plugin callback with id: {0} was not registered because maximum number of registered callbacks was reached.",
        id);
  } else {
    BridgeLog::Trace("Plugin callback with id: {0} registered", id);
  }
  return id;
}

bool PluginCallbacks::UnregisterCallback(const std::string& callbackId) {
  bool wasRegistered;
  {
    const std::lock_guard guard(lock_);
    wasRegistered = callbacks_.erase(callbackId) > 0;
  }
  if (wasRegistered) {
    BridgeLog::Trace("Plugin callback with id: {0} unregistered", callbackId);
  } else {
    BridgeLog::Warn("The callback identified by {0} was not found. Did not remove anything.", callbackId);
  }
  return wasRegistered;
}

void PluginCallbacks::InvokeCallback(std::string_view rawResponse) {
  const base::Value response = Json::TryDeserialize(std::string(rawResponse));
  if (!response.isMap()) return BridgeLog::Error("Could not deserialize to JSON.");
  const auto id = CollectionsUtil::GetNullableString(response, "callbackId");
  if (!id) return BridgeLog::Error("CallbackId was null.");
  const base::Value data = response["data"], error = response["error"];
  std::shared_ptr<const Callback> callback;
  {
    const std::lock_guard guard(lock_);
    if (const auto found = callbacks_.find(*id); found != callbacks_.end()) {
      callback = found->second.callback;
      if (!found->second.isKept) callbacks_.erase(found);
    }
  }
  if (!callback) {
    return BridgeLog::Warn(
        "Callback with ID {0} cannot be found. This may have been unregistered purposely, but notifying just in case "
        "not. Called with data: {1}, error: {2}",
        *id, textForLog(data), textForLog(error));
  }
  (*callback)(PluginCallbackResult(*id, data, error));
  BridgeLog::Trace("Plugin callback with id: {0} invoked", *id);
}

}  // namespace sdk
