// The way to the native ads library. Requests go out as calls by name; answers come back as messages to one object of
// the scene, which knows by a number whom each is for. Before a runner has started the library nothing is there: calls
// do nothing, questions answer false or nothing. Main thread only.
#pragma once

#include <functional>
#include <map>

#include "base/error/error.h"
#include "base/text/number.h"
#include "base/text/text.h"
#include "sdk/core/native_plugins.h"

namespace sdk::ads {

inline constexpr const char* kReceiver = "QorvaneMobileAdsObject";

// The library's own entrance; none before the start.
NativeObjectPtr& library();

// One of its objects.
class Handle {
 public:
  Handle() = default;
  // It goes with this one, by the library's method `destroy`.
  Handle(NativeObjectPtr object, const char* destroy);
  // As the library numbers it in a message. It stays until it is `Destroy`ed.
  Handle(NativeObjectPtr object, int32_t hash) : object_(std::move(object)), hash_(hash) {}
  Handle(Handle&& other) noexcept { *this = std::move(other); }
  Handle& operator=(Handle&& other) noexcept;
  ~Handle() { end(); }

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
  void Destroy(const char* method) {
    Do(method);
    object_ = nullptr;
  }

 private:
  void end() {
    if (object_ && destroy_) Do(destroy_);
  }
  NativeObjectPtr object_;
  int32_t hash_ = 0;
  const char* destroy_ = nullptr;
};

// Who wants to hear of messages, by the numbers of their objects. Objects of different kinds may have the same; of one
// kind the second fails with BadArgument, as nobody could tell whom a message is for.
template <class T>
class Listening {
 public:
  explicit Listening(T& one, const Handle& handle, int kind = 0) : key_(kind, handle.Hash()) {
    listens_ = static_cast<bool>(handle);
    if (listens_ && !all().emplace(key_, &one).second)
      throw base::BadArgument("An ad with the number " + std::to_string(handle.Hash()) + " is there already.");
  }
  ~Listening() {
    if (listens_) all().erase(key_);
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
  bool listens_ = false;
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
