/*
 * Takes the text messages of the phone's services and passes them on to the game. A request first
 * stores its function with Keep and sends the returned key along; HandleCallbacks later finds the
 * function by the "callbackKey" of the reply. Push messages go to the listeners of PushReceived
 * instead, and links straight to ClientPackages. Unreadable JSON is logged and dropped.
 */
#include "game/social/notifications/native_replies.h"

#include "engine/scene/world.h"
#include "game/account/client_packages.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/device/persistent_component.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using base::Value;

namespace {
struct Replies {
  static constexpr std::string_view FullName = "QorvaneCallbackHelper";
};

// An empty value stands for unreadable text and also for valid JSON that is no map, such as a
// list, so callers test isMap.
Value readMap(const std::string& text) {
  try {
    const Value read = sdk::Json::Deserialize(text);
    if (read.isMap()) return read;
  } catch (const base::Error& error) {
    sdk::Log<Replies>::Warn("The message from the phone cannot be read: {0}", error.message());
  }
  return {};
}
}  // namespace

QorvaneKilnCallbacks& QorvaneKilnCallbacks::Instance() {
  const auto& instance = engine::singleton<QorvaneKilnCallbacks>;
  return instance ? *instance : sdk::MakePersistentComponent<QorvaneKilnCallbacks>(ObjectName);
}

void QorvaneKilnCallbacks::onCreated() {
  auto& instance = engine::singleton<QorvaneKilnCallbacks>;
  if (instance) return engine::destroy(object());  // the game has restarted
  instance = this;
  object().setPersistent(true);
}

void QorvaneKilnCallbacks::OnDeepLinkingCalled(const std::string& link) {
  if (ClientPackages* packages = ClientPackages::Current()) packages->HandleDeeplink(link);
}

std::string QorvaneKilnCallbacks::Keep(Callback callback) {
  const std::string key = std::to_string(nextKey_++);
  pendingCallbacks_[key] = std::move(callback);
  return key;
}

void QorvaneKilnCallbacks::HandleCallbacks(const std::string& reply) {
  const Value read = readMap(reply);
  const auto found = read.isMap() ? pendingCallbacks_.find(sdk::CollectionsUtil::GetString(read, "callbackKey"))
                                  : pendingCallbacks_.end();
  if (found == pendingCallbacks_.end()) return;
  // This copies the entry, so the function stays alive even if it changes the map while it runs.
  // The entry is erased by key only after the function returns, so a throw leaves it for another
  // reply.
  const auto [key, callback] = *found;
  const Value *data = read.find<base::Kind::Map>("response"), &error = read["responseError"];
  if (!data && !read["response"].isNull()) return;  // unreadable: the phone may reply again
  try {
    if (data)
      callback(*data, std::nullopt);
    else if (!error.isNull())
      callback({}, sdk::Json::Serialize(error));
    pendingCallbacks_.erase(key);
  } catch (...) {  // the phone may reply again
    sdk::Log<Replies>::Error(std::current_exception(), "The phone's reply could not be used.");
  }
}

void QorvaneKilnCallbacks::PushNotificationReceivedCallback(const std::string& payload) {
  if (const Value read = readMap(payload); read.isMap()) PushReceived.raise(read);
}

}  // namespace game
