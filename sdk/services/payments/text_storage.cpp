/*
 * Saves, loads and deletes texts by id, either as files in a folder or as entries of a preferences
 * object. Save and Load hold the common checks and turn a base::Error into a log entry and an
 * empty or false result. The access itself is left to readText and writeText of the subclass,
 * which may therefore throw.
 */
#include "sdk/services/payments/text_storage.h"

#include "base/io/files.h"
#include "sdk/tasks/logging/log.h"

namespace sdk::payments {

using StorageLog = Log<TextStorage>;

bool TextStorage::Save(const std::string& id, const std::string& text) {
  if (id.empty() || text.empty()) {
    StorageLog::Warn(id.empty() ? words_.nameless : "Empty contents to save");
    return false;
  }
  try {
    writeText(id, text);
    return true;
  } catch (const base::Error& error) {
    StorageLog::Error(error, words_.unsaved, place(id));
    return false;
  }
}

base::OptText TextStorage::Load(const std::string& id) {
  try {
    // Save refuses empty texts, so an empty one counts as a failed read and is logged as an error.
    // Call Exists first where a missing text is normal.
    if (std::string text = readText(id); !text.empty()) return text;
    StorageLog::Error(words_.unread, place(id));
  } catch (const base::Error& error) {
    StorageLog::Error(error, words_.unread, place(id));
  }
  return std::nullopt;
}

// ---- files ----

FileStorage::FileStorage(std::string folder)
    : TextStorage({.nameless = "File name is not specified",
                   .unsaved = "Failed to save data to file {0}",
                   .unread = "Failed to load contents of file {0}"}),
      folder_(std::move(folder)) {}

std::string FileStorage::place(const std::string& id) const { return base::joinPath(folder_, id); }
bool FileStorage::Exists(const std::string& id) { return base::fileExists(place(id)); }
std::string FileStorage::readText(const std::string& id) { return base::readText(place(id)); }

void FileStorage::Delete(const std::string& id) {
  try {
    base::removeFile(place(id));
  } catch (const base::Error& error) {
    StorageLog::Error(error, "Could not delete file {0} from local storage", place(id));
  }
}

void FileStorage::writeText(const std::string& id, const std::string& text) {
  // Made from the full path, not from folder_, so an id such as "a/b" gets its subfolder too.
  base::makeFolder(std::string(base::folderOf(place(id))));
  // Replacing the file, instead of writing into it, is what keeps the old content whole until the
  // new one is complete.
  base::replaceFile(place(id), text);
}

// ---- preferences ----

PreferencesStorage::PreferencesStorage(std::shared_ptr<PreferencesBase> preferences)
    : TextStorage({.nameless = "Key name is not specified",
                   .unsaved = "Failed to save data to key {0}",
                   .unread = "Failed to load value of key {0}"}),
      preferences_(std::move(preferences)) {}

void PreferencesStorage::Delete(const std::string& id) {
  // Spares a Save of the preferences when there is nothing to delete.
  if (!Exists(id)) return;
  preferences_->DeleteKey(id);
  preferences_->Save();
}
void PreferencesStorage::writeText(const std::string& id, const std::string& text) {
  preferences_->SetString(id, text);
  preferences_->Save();
}

}  // namespace sdk::payments
