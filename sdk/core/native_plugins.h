// Objects of the platform's plugins, created by class name and called by method name. On platforms without such plugins
// the objects are null, and calls do nothing.
//
//   const auto billing = NativePlugins::Current().Create("com.example.Billing", {"key"});
//   CallNative(billing, "purchase", {productId});
#pragma once

#include <memory>
#include <string>
#include <variant>
#include <vector>

namespace sdk {

class NativeObject;
using NativeObjectPtr = std::shared_ptr<NativeObject>;
using NativeValue = std::variant<std::monostate, bool, int32_t, int64_t, std::string, NativeObjectPtr>;
using NativeArguments = std::vector<NativeValue>;

class NativeObject {
 public:
  virtual ~NativeObject() = default;
  virtual NativeValue Call(const std::string& method, const NativeArguments& arguments) = 0;
};

class NativePlugins {
 public:
  virtual ~NativePlugins() = default;
  virtual NativeObjectPtr Create(const std::string& className, const NativeArguments& arguments);
  virtual NativeObjectPtr Class(const std::string& className);  // for its static methods
  virtual NativeObjectPtr CurrentActivity();                    // the current screen

  static NativePlugins& Current();
  static void SetCurrent(std::shared_ptr<NativePlugins> plugins);  // null: no plugins
};

// The result if it has this type, else a default value. A null object is not called.
template <class T = std::monostate>
T CallNative(const NativeObjectPtr& object, const std::string& method, const NativeArguments& arguments = {}) {
  const NativeValue result = object ? object->Call(method, arguments) : NativeValue();
  const T* value = std::get_if<T>(&result);
  return value ? *value : T();
}

}  // namespace sdk
