/*
 * Holds a table of native classes by name and a queue of messages, both under one mutex, so that
 * several threads can use them. Handles share ownership of their target and therefore stay usable
 * after `remove`.
 */
#include "engine/device/native_bridge.h"

namespace engine {

NativeBridge& NativeBridge::current() {
  static NativeBridge bridge;
  return bridge;
}

void NativeBridge::add(std::string className, std::shared_ptr<NativeTarget> statics, Maker make) {
  const std::lock_guard guard(lock_);
  // A class that already has this name is replaced.
  classes_[std::move(className)] = {std::move(statics), std::move(make)};
}

void NativeBridge::remove(std::string_view className) {
  const std::lock_guard guard(lock_);
  classes_.erase(std::string(className));
}

NativeObject NativeBridge::findClass(std::string_view className) const {
  const std::lock_guard guard(lock_);
  const auto found = classes_.find(std::string(className));
  return found == classes_.end() ? NativeObject() : NativeObject(found->second.statics);
}

NativeObject NativeBridge::make(std::string_view className, const NativeArguments& arguments) const {
  // The maker is copied and then called without the lock: the mutex isn't recursive, so a maker
  // that used the bridge itself would block forever.
  Maker make;
  {
    const std::lock_guard guard(lock_);
    const auto found = classes_.find(std::string(className));
    if (found != classes_.end()) make = found->second.make;
  }
  return make ? NativeObject(make(arguments)) : NativeObject();
}

void NativeBridge::send(Message message) {
  const std::lock_guard guard(lock_);
  messages_.push_back(std::move(message));
}

std::deque<NativeBridge::Message> NativeBridge::takeMessages() {
  const std::lock_guard guard(lock_);
  // Empties the queue in one step; messages sent while these are handled go into the next batch.
  return std::exchange(messages_, {});
}

}  // namespace engine
