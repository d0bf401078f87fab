// Named texts on the device. Nothing throws: what fails is logged and told by the result.
#pragma once

#include <memory>

#include "base/text/text.h"
#include "sdk/core/preferences.h"

namespace sdk::payments {

class TextStorage {
 public:
  virtual ~TextStorage() = default;
  virtual bool Exists(const std::string& id) = 0;
  virtual base::OptText Load(const std::string& id) = 0;  // none for an empty text, too
  virtual void Delete(const std::string& id) = 0;
  bool Save(const std::string& id, const std::string& text);  // an empty text is not saved

 protected:
  virtual void save(const std::string& id, const std::string& text) = 0;
};

// A file for each; after a crash the old text is there or the new one.
class FileStorage : public TextStorage {
 public:
  explicit FileStorage(std::string folder) : folder_(std::move(folder)) {}
  bool Exists(const std::string& id) override;
  base::OptText Load(const std::string& id) override;
  void Delete(const std::string& id) override;

 private:
  void save(const std::string& id, const std::string& text) override;
  std::string path(const std::string& id) const;
  const std::string folder_;
};

// For devices without files.
class PreferencesStorage : public TextStorage {
 public:
  explicit PreferencesStorage(std::shared_ptr<PreferencesBase> preferences) : preferences_(std::move(preferences)) {}
  bool Exists(const std::string& id) override { return preferences_->HasKey(id); }
  base::OptText Load(const std::string& id) override;
  void Delete(const std::string& id) override;

 private:
  void save(const std::string& id, const std::string& text) override;
  const std::shared_ptr<PreferencesBase> preferences_;
};

}  // namespace sdk::payments
