// Small settings that survive restarts. Read a value with the type it was written with; another type gives the default.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>

#include "base/data/ordered.h"

namespace sdk {

// A store supplies the pure virtual accessors; double and bool are optional to override. The
// getters are not const, so a store may load or cache while reading.
class PreferencesBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.PreferencesBase";
  virtual ~PreferencesBase() = default;
  virtual bool IsChanged() const = 0;  // since the last `Save`

  virtual int32_t GetInt(std::string_view key, int32_t defaultVal = 0) = 0;
  virtual int64_t GetLong(std::string_view key, int64_t defaultVal = 0) = 0;
  virtual float GetFloat(std::string_view key, float defaultVal = 0) = 0;
  virtual std::string GetString(std::string_view key, std::string defaultVal = {}) = 0;
  virtual void SetInt(std::string_view key, int32_t val) = 0;
  virtual void SetLong(std::string_view key, int64_t val) = 0;
  virtual void SetFloat(std::string_view key, float val) = 0;
  virtual void SetString(std::string_view key, std::string_view val) = 0;

  // Stores without their own versions keep a double as a float and a boolean as a number, with a warning.
  virtual double GetDouble(std::string_view key, double defaultVal = 0);
  virtual void SetDouble(std::string_view key, double val);
  virtual bool GetBool(std::string_view key, bool defaultVal = false);
  virtual void SetBool(std::string_view key, bool val);

  virtual bool HasKey(std::string_view key) = 0;
  virtual void DeleteKey(std::string_view key) = 0;
  virtual void DeleteAll() = 0;
  virtual void Save() = 0;

 protected:
  // Names the concrete store in the warnings of the fallback accessors.
  virtual std::string TypeName() const = 0;
};

// Lasts as long as the object.
class InMemoryPreferences : public PreferencesBase {
 public:
  bool IsChanged() const override { return isChanged_; }
  int32_t GetInt(std::string_view key, int32_t defaultVal = 0) override { return get(key, defaultVal); }
  int64_t GetLong(std::string_view key, int64_t defaultVal = 0) override { return get(key, defaultVal); }
  float GetFloat(std::string_view key, float defaultVal = 0) override { return get(key, defaultVal); }
  // Overridden together with `SetDouble`, so doubles keep full precision here, and a value set as
  // a double is not found by `GetFloat`.
  double GetDouble(std::string_view key, double defaultVal = 0) override { return get(key, defaultVal); }
  bool GetBool(std::string_view key, bool defaultVal = false) override { return get(key, defaultVal); }
  std::string GetString(std::string_view key, std::string defaultVal = {}) override {
    return get(key, std::move(defaultVal));
  }
  void SetInt(std::string_view key, int32_t val) override { set(key, val); }
  void SetLong(std::string_view key, int64_t val) override { set(key, val); }
  void SetFloat(std::string_view key, float val) override { set(key, val); }
  void SetDouble(std::string_view key, double val) override { set(key, val); }
  void SetBool(std::string_view key, bool val) override { set(key, val); }
  // Copied into a `std::string`, as a stored view could outlive the caller's text.
  void SetString(std::string_view key, std::string_view val) override { set(key, std::string(val)); }
  // Ignores the type: after `SetInt("n", 5)` this is true for "n", yet `GetLong("n", 7)` returns
  // 7.
  bool HasKey(std::string_view key) override { return values_.contains(key); }
  void DeleteKey(std::string_view key) override;
  void DeleteAll() override;
  // Nothing is written anywhere; only the change flag is reset.
  void Save() override { isChanged_ = false; }

 protected:
  std::string TypeName() const override { return "Qorvane.Core.Util.InMemoryPreferences"; }

 private:
  using Stored = std::variant<int32_t, int64_t, float, double, bool, std::string>;
  // `T` comes from the default's type and must be exactly one of the types in `Stored`, or
  // `get_if` does not compile. No conversion takes place between them, not even from int to long.
  template <class T>
  T get(std::string_view key, T otherwise) const {
    const Stored* stored = values_.find(key);
    // Null both for a missing key and for a value of another type, so the two cases end in the
    // same default.
    const T* value = stored ? std::get_if<T>(stored) : nullptr;
    return value ? *value : std::move(otherwise);
  }
  // Replaces the old value whatever its type was, so a key holds one type at a time. The change
  // flag is set even if the new value equals the old one.
  void set(std::string_view key, Stored value) {
    values_.set(std::string(key), std::move(value));
    isChanged_ = true;
  }

  base::OrderedMap<std::string, Stored> values_;
  bool isChanged_ = false;
};

}  // namespace sdk
