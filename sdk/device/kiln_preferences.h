#pragma once

#include "sdk/core/preferences.h"

namespace engine {
class Preferences;
}

namespace sdk {

// The game's own store on the device. It holds 32-bit integers, floats and texts; other types are converted to one of
// them, independently of the device's language. Reading a missing key is a failed precondition.
class KilnPreferences : public PreferencesBase {
 public:
  KilnPreferences();
  explicit KilnPreferences(engine::Preferences& store) : store_(store) {}

  bool IsChanged() const override { return isChanged_; }
  int32_t GetInt(std::string_view key, int32_t defaultVal = 0) override;
  int64_t GetLong(std::string_view key, int64_t defaultVal = 0) override;  // throws BadFormat if it is not a number
  float GetFloat(std::string_view key, float defaultVal = 0) override;
  double GetDouble(std::string_view key, double defaultVal = 0) override;
  bool GetBool(std::string_view key, bool defaultVal = false) override;
  std::string GetString(std::string_view key, std::string defaultVal = {}) override;
  void SetInt(std::string_view key, int32_t val) override;
  void SetLong(std::string_view key, int64_t val) override;
  void SetFloat(std::string_view key, float val) override;
  void SetDouble(std::string_view key, double val) override;
  void SetBool(std::string_view key, bool val) override { SetInt(key, val); }
  void SetString(std::string_view key, std::string_view val) override;
  bool HasKey(std::string_view key) override;
  void DeleteKey(std::string_view key) override;
  void DeleteAll() override;
  void Save() override;

 protected:
  std::string TypeName() const override { return "Qorvane.Core.KilnUtil.KilnPreferences"; }

 private:
  template <class V>
  void set(std::string_view key, V value);
  engine::Preferences& store_;
  bool isChanged_ = false;
};

}  // namespace sdk
