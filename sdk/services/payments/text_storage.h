// Stores texts by name on the device. Never throws: failures are logged and returned.
#pragma once

#include <memory>

#include "base/text/text.h"
#include "sdk/core/preferences.h"

namespace sdk::payments {

class TextStorage {
 public:
  static constexpr std::string_view FullName = "Qorvane.Payments.IAP.Impl.IOServiceBase";
  virtual ~TextStorage() = default;
  virtual bool Exists(const std::string& id) = 0;
  base::OptText Load(const std::string& id);                  // empty for an empty text, too
  bool Save(const std::string& id, const std::string& text);  // an empty text is not saved
  virtual void Delete(const std::string& id) = 0;

 protected:
  // Texts for the log; {0} is the path or key.
  struct Words {
    const char *nameless, *unsaved, *unread;
  };
  explicit TextStorage(const Words& words) : words_(words) {}
  virtual std::string place(const std::string& id) const { return id; }
  virtual std::string readText(const std::string& id) = 0;
  virtual void writeText(const std::string& id, const std::string& text) = 0;

 private:
  const Words words_;
};

// One file per text; after a crash it has either the old or the new content.
class FileStorage : public TextStorage {
 public:
  explicit FileStorage(std::string folder);
  bool Exists(const std::string& id) override;
  void Delete(const std::string& id) override;

 private:
  std::string place(const std::string& id) const override;
  std::string readText(const std::string& id) override;
  void writeText(const std::string& id, const std::string& text) override;
  const std::string folder_;
};

// For devices without files.
class PreferencesStorage : public TextStorage {
 public:
  explicit PreferencesStorage(std::shared_ptr<PreferencesBase> preferences);
  bool Exists(const std::string& id) override { return preferences_->HasKey(id); }
  void Delete(const std::string& id) override;

 private:
  std::string readText(const std::string& id) override { return preferences_->GetString(id); }
  void writeText(const std::string& id, const std::string& text) override;
  const std::shared_ptr<PreferencesBase> preferences_;
};

}  // namespace sdk::payments
