// The connection to the native ads library. Requests are calls by name; responses are messages to one scene object,
// which finds the receiver by a number. Before a runner has started the library, calls do nothing and queries return
// false or nothing. Main thread only.
#pragma once

#include <functional>
#include <map>

#include "base/error/error.h"
#include "base/text/number.h"
#include "base/text/text.h"
#include "sdk/core/native_plugins.h"

namespace sdk::ads {

inline constexpr const char* kReceiver = "QorvaneMobileAdsObject";

// The library's main object; null before the start.
NativeObjectPtr& GetLibrary();

// One of the library's objects.
class Handle {
 public:
  Handle() = default;
  // Destroys the object with this handle, through the library's method `destroy`.
  Handle(NativeObjectPtr object, const char* destroy);
  // For an object that the library has numbered in a message. It exists until `Destroy`.
  Handle(NativeObjectPtr object, int32_t hash) : object_(std::move(object)), hash_(hash) {}
  Handle(Handle&& other) noexcept { *this = std::move(other); }
  Handle& operator=(Handle&& other) noexcept;
  ~Handle() { end(); }

  explicit operator bool() const { return object_ != nullptr; }
  const NativeObjectPtr& Object() const { return object_; }
  int32_t Hash() const { return hash_; }

  // Calls a method of the library with this object.
  template <class T = std::monostate>
  T Call(const char* method, const NativeArguments& extraArguments = {}) const {
    if (!object_) return T();
    NativeArguments arguments{object_};
    arguments.insert(arguments.end(), extraArguments.begin(), extraArguments.end());
    return CallNative<T>(GetLibrary(), method, arguments);
  }
  // The same, with the current screen.
  void CallOnScreen(const char* method, const NativeArguments& extraArguments = {}) const;
  void Destroy(const char* method) {
    Call(method);
    object_ = nullptr;
  }

 private:
  void end() {
    if (object_ && destroyMethod_) Call(destroyMethod_);
  }
  NativeObjectPtr object_;
  int32_t hash_ = 0;
  const char* destroyMethod_ = nullptr;
};

// Registers a receiver for messages by its object's number. Objects of different kinds may share a number; within one
// kind a duplicate throws BadArgument, as messages would be ambiguous.
template <class T>
class MessageReceiver {
 public:
  explicit MessageReceiver(T& listener, const Handle& handle, int kind = 0) : key_(kind, handle.Hash()) {
    listens_ = static_cast<bool>(handle);
    if (listens_ && !allListeners().emplace(key_, &listener).second)
      throw base::BadArgument("There is already an ad with the number " + std::to_string(handle.Hash()) + ".");
  }
  ~MessageReceiver() { End(); }
  void End() {
    if (std::exchange(listens_, false)) allListeners().erase(key_);
  }
  MessageReceiver(const MessageReceiver&) = delete;
  static T* Find(int32_t hash, int kind = 0) {
    const auto found = allListeners().find({kind, hash});
    return found == allListeners().end() ? nullptr : found->second;
  }

 private:
  using Key = std::pair<int, int32_t>;
  static std::map<Key, T*>& allListeners() {
    static std::map<Key, T*> listeners;
    return listeners;
  }
  const Key key_;
  bool listens_ = false;
};

// Handles a message of the library: its name and its fields. Unusable ones are dropped.
void Receive(const std::string& name, const std::string& payload);
// Creates the scene object for messages; set by the module that knows the scene.
std::function<void()>& ReceiverFactory();

// The library's own log. Settings only take effect after its start.
struct Logger {
  static void SetEnabled(bool enabled);
  static bool Enabled();
  static void SetMemoryLogEnabled(bool enabled);
};

}  // namespace sdk::ads
