// Responses of native plugins: a caller registers a callback and hands its id to the native side with the request; the
// response comes back as JSON with that id. The scene object that receives the messages is in sdk/device.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <string_view>

#include "base/data/value.h"

namespace sdk {

class PluginCallbackResult {
 public:
  PluginCallbackResult(std::string callbackId, base::Value data, base::Value error);

  const std::string& CallbackId() const { return callbackId_; }
  // Each is empty if the value has another type.
  base::OptText Data() const { return text(data_); }
  base::Value DataAsDictionary() const { return data_.isMap() ? data_ : base::Value(); }
  base::Value DataAsList() const { return data_.isList() ? data_ : base::Value(); }
  base::OptText Error() const { return text(error_); }
  base::Value ErrorAsDictionary() const { return error_.isMap() ? error_ : base::Value(); }
  base::Value ErrorAsList() const { return error_.isList() ? error_ : base::Value(); }
  bool HasError() const { return !error_.isNull(); }
  base::OptText AsJsonString() const;  // of the texts; empty without data

 private:
  static base::OptText text(const base::Value& value);
  std::string callbackId_;
  base::Value data_, error_;
};

class PluginCallbacks {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.KilnUtil.PluginCallbackBridge";
  static constexpr size_t maxCallbacks = 1024;
  using Callback = std::function<void(const PluginCallbackResult&)>;

  // The id for the native side; empty without a callback. If the table is full there is still an id, but its response
  // is dropped.
  std::string RegisterPluginCallback(Callback callback, bool keepRegisteredOnCallback);
  bool UnregisterCallback(const std::string& callbackId);
  // Takes {"callbackId": "1", "data": ..., "error": ...} and calls the callback on this thread.
  void InvokeCallback(std::string_view rawResponse);

 private:
  struct Entry {
    std::shared_ptr<const Callback> callback;
    bool isKept;
  };
  std::mutex lock_;
  int lastId_ = 0;
  std::map<std::string, Entry> callbacks_;
};

}  // namespace sdk
