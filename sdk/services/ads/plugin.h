// The way to the native ads library. Requests go out as calls by name; answers come back as messages to one object of
// the scene, which knows by a number whom each is for. Before a runner has started the library nothing is there: calls
// do nothing, questions answer false or nothing. Main thread only.
#pragma once

#include <functional>
#include <map>

#include "base/text/number.h"
#include "base/text/text.h"
#include "sdk/core/native_plugins.h"

namespace sdk::ads {

inline constexpr const char* kReceiver = "QorvaneMobileAdsObject";

// The library's own entrance; none before the start.
NativeObjectPtr& library();

// One of its objects. It goes with this one.
class Handle {
 public:
  Handle() = default;
  // `destroy`: the library's method for it.
  Handle(NativeObjectPtr object, const char* destroy);
  // As the library numbers it in a message.
  Handle(NativeObjectPtr object, int32_t hash, const char* destroy)
      : object_(std::move(object)), hash_(hash), destroy_(destroy) {}
  Handle(Handle&& other) noexcept { *this = std::move(other); }
  Handle& operator=(Handle&& other) noexcept;
  ~Handle() {
    if (object_) Do(destroy_);
  }

  explicit operator bool() const { return object_ != nullptr; }
  const NativeObjectPtr& Object() const { return object_; }
  int32_t Hash() const { return hash_; }

  // The library does it with this object.
  template <class T = std::monostate>
  T Do(const char* method, const NativeArguments& more = {}) const {
    if (!object_) return T();
    NativeArguments arguments{object_};
    arguments.insert(arguments.end(), more.begin(), more.end());
    return call<T>(library(), method, arguments);
  }
  // The same, on what is on the screen.
  void DoOnScreen(const char* method, const NativeArguments& more = {}) const;

 private:
  NativeObjectPtr object_;
  int32_t hash_ = 0;
  const char* destroy_ = nullptr;
};

// Who wants to hear of messages, by the numbers of their objects. Objects of different kinds may have the same.
template <class T>
class Listening {
 public:
  explicit Listening(T& one, const Handle& handle, int kind = 0) : key_(kind, handle.Hash()) {
    if (handle) all()[key_] = &one;
    one_ = &one;
  }
  ~Listening() {
    const auto found = all().find(key_);
    if (found != all().end() && found->second == one_) all().erase(found);
  }
  Listening(const Listening&) = delete;
  static T* Find(int32_t hash, int kind = 0) {
    const auto found = all().find({kind, hash});
    return found == all().end() ? nullptr : found->second;
  }

 private:
  using Key = std::pair<int, int32_t>;
  static std::map<Key, T*>& all() {
    static std::map<Key, T*> held;
    return held;
  }
  const Key key_;
  T* one_ = nullptr;
};

// A message of the library: its name and its fields. One that nobody can use is dropped.
void receive(const std::string& name, const std::string& payload);
std::function<void()>& makeReceiver();  // set by who knows the scene

// The library's own log. It hears of a switch only after its start.
struct Logger {
  static void SetEnabled(bool enabled);
  static bool Enabled();
  static void SetMemoryLogEnabled(bool enabled);
};

}  // namespace sdk::ads
