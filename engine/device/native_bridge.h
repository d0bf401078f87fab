// The native side of the platform: classes called by name, and messages that come back to objects of the scene. If a
// class does not exist, every call works and returns false, 0 or nothing.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/data/any.h"
#include "base/error/error.h"

namespace engine {

using NativeArguments = std::vector<base::Any>;  // text, bool, int32_t, int64_t, NativeObject

// The implementation of a native class or of one of its objects.
class NativeTarget {
 public:
  virtual ~NativeTarget() = default;
  virtual base::Any call(std::string_view method, const NativeArguments& arguments) = 0;
  virtual base::Any get(std::string_view field) { return call(field, {}); }
};

// A handle for callers; without a target every call returns an empty value.
class NativeObject {
 public:
  NativeObject() = default;
  explicit NativeObject(std::shared_ptr<NativeTarget> target) : target_(std::move(target)) {}
  explicit operator bool() const { return target_ != nullptr; }

  void call(std::string_view method, const NativeArguments& arguments = {}) const {
    (void)callForAny(method, arguments);
  }
  template <class T>
  T call(std::string_view method, const NativeArguments& arguments = {}) const {
    return callForAny(method, arguments).valueOr(T());
  }
  template <class T>
  T get(std::string_view field) const {
    return target_ ? target_->get(field).valueOr(T()) : T();
  }
  friend bool operator==(const NativeObject&, const NativeObject&) = default;

 private:
  base::Any callForAny(std::string_view method, const NativeArguments& arguments) const {
    return target_ ? target_->call(method, arguments) : base::Any();
  }
  std::shared_ptr<NativeTarget> target_;
};

// What a native target throws for an exception of the platform; its text begins with the platform's own name for it.
class PlatformFault : public base::Error {
 public:
  static constexpr std::string_view kName = "PlatformFault";
  using Error::Error;
  std::string_view name() const noexcept override { return kName; }
};

class NativeBridge {
 public:
  static NativeBridge& current();

  // Registers a class of the platform, or a replacement for it. `make` gets the constructor's arguments.
  using Maker = std::function<std::shared_ptr<NativeTarget>(const NativeArguments&)>;
  void add(std::string className, std::shared_ptr<NativeTarget> statics, Maker make = {});
  void remove(std::string_view className);

  NativeObject findClass(std::string_view className) const;  // for static functions and fields
  NativeObject make(std::string_view className, const NativeArguments& arguments = {}) const;

  // Sent by the native side, on any thread: calls a function of a scene object in the next frame.
  struct Message {
    std::string object, method, text;
  };
  void send(Message message);
  std::deque<Message> takeMessages();

 private:
  struct Class {
    std::shared_ptr<NativeTarget> statics;
    Maker make;
  };
  mutable std::mutex lock_;
  std::unordered_map<std::string, Class> classes_;
  std::deque<Message> messages_;
};

}  // namespace engine
