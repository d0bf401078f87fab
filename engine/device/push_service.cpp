/*
 * Answers registration calls by a message to a scene object rather than by a return value: JSON
 * with the caller's key and either a token or an error, sent through the native bridge.
 */
#include "engine/device/push_service.h"

#include "base/data/hash.h"
#include "base/data/json.h"
#include "engine/device/facts.h"

namespace engine {

using base::Value;

base::Any PushService::call(std::string_view method, const NativeArguments& arguments) {
  const std::string* key = arguments.empty() ? nullptr : arguments.back().as<std::string>();
  if (!method.starts_with("_RegisterFor") || !key) return {};
  Value answer = Value::map({{"callbackKey", *key}});
  if (allowed) {  // the token is stable and reveals nothing about the device
    answer.asMap().set("response",
                       Value::map({{"deviceToken", base::hex(base::md5("push " + deviceFacts().uniqueId))}}));
  } else {
    answer.asMap().set("responseError", "The player has turned messages off.");
  }
  NativeBridge::current().send({listener_, "HandleCallbacks", base::writeJson(answer)});
  return {};
}

std::shared_ptr<PushService> emulatePushService(std::string className, std::string_view listener) {
  auto service = std::make_shared<PushService>(std::string(listener));
  // The bridge hands out this same object each time, so a change of `allowed` through the returned
  // pointer affects later registrations.
  NativeBridge::current().add(std::move(className), service, [service](const NativeArguments&) { return service; });
  return service;
}

}  // namespace engine
