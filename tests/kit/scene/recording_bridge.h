// A native class that records its calls and returns the results that the test has set.
#pragma once

#include <map>

#include "engine/device/native_bridge.h"

namespace kit {

// Adds a native class to the current bridge under the given name and removes it when destroyed.
// The class is registered with the same Target that its constructor returns, so creations and
// calls land in one list, in order. A test sets results by method name first, lets the game run,
// then takes the calls.
class RecordingBridge {
 public:
  explicit RecordingBridge(std::string className) : className_(std::move(className)) {
    // The function holds the target itself and not `this`, so objects the game still has stay
    // valid after this one is gone.
    engine::NativeBridge::current().add(className_, target_,
                                        [target = target_](const engine::NativeArguments& arguments) {
                                          target->note("new", arguments);
                                          return target;
                                        });
  }
  ~RecordingBridge() { engine::NativeBridge::current().remove(className_); }
  RecordingBridge(const RecordingBridge&) = delete;

  // Leaves an empty list, so the next take returns only later calls.
  std::vector<std::string> takeCalls() { return std::exchange(target_->calls, {}); }  // "method(argument, argument)"
  void setResult(const std::string& method, base::Any value) { target_->results[method] = std::move(value); }
  static void send(std::string object, std::string method, std::string text) {
    engine::NativeBridge::current().send({std::move(object), std::move(method), std::move(text)});
  }

 private:
  struct Target final : engine::NativeTarget {
    std::vector<std::string> calls;
    // `std::less<>` lets `find` take a string_view without building a string.
    std::map<std::string, base::Any, std::less<>> results;
    void note(std::string_view method, const engine::NativeArguments& arguments) {
      std::string line = std::string(method) + "(";
      for (const base::Any& argument : arguments) line += (line.back() == '(' ? "" : ", ") + argument.text();
      calls.push_back(line + ")");
    }
    base::Any call(std::string_view method, const engine::NativeArguments& arguments) override {
      note(method, arguments);
      const auto found = results.find(method);
      // A result stays set and answers each later call; a method without one returns an empty
      // value.
      return found == results.end() ? base::Any() : found->second;
    }
  };
  const std::string className_;
  std::shared_ptr<Target> target_ = std::make_shared<Target>();
};

}  // namespace kit
