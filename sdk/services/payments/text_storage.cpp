#include "sdk/services/payments/text_storage.h"

#include "base/io/files.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::payments {

using StorageLog = Log<TextStorage>;

bool TextStorage::Save(const std::string& id, const std::string& text) {
  if (id.empty() || text.empty()) {
    StorageLog::Warn("There is no text, or no name for it: \"{0}\"", id);
    return false;
  }
  try {
    save(id, text);
    return true;
  } catch (const base::Error& error) {
    StorageLog::Error(error, "Failed to save \"{0}\"", id);
    return false;
  }
}

std::string FileStorage::path(const std::string& id) const { return base::joinPath(folder_, id); }
bool FileStorage::Exists(const std::string& id) { return base::fileExists(path(id)); }

base::OptText FileStorage::Load(const std::string& id) {
  try {
    if (std::string text = base::readText(path(id)); !text.empty()) return text;
    StorageLog::Error("\"{0}\" is empty", id);
  } catch (const base::Error& error) {
    StorageLog::Error(error, "Failed to load \"{0}\"", id);
  }
  return std::nullopt;
}

void FileStorage::Delete(const std::string& id) {
  try {
    base::removeFile(path(id));
  } catch (const base::Error& error) {
    StorageLog::Error(error, "Could not delete \"{0}\"", id);
  }
}

void FileStorage::save(const std::string& id, const std::string& text) {
  base::makeFolder(folder_);
  base::replaceFile(path(id), text);
}

base::OptText PreferencesStorage::Load(const std::string& id) {
  std::string text = preferences_->GetString(id);
  return text.empty() ? std::nullopt : base::OptText(std::move(text));
}
void PreferencesStorage::Delete(const std::string& id) {
  if (!Exists(id)) return;
  preferences_->DeleteKey(id);
  preferences_->Save();
}
void PreferencesStorage::save(const std::string& id, const std::string& text) {
  preferences_->SetString(id, text);
  preferences_->Save();
}

}  // namespace sdk::payments
