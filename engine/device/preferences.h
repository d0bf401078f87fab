// Small settings that survive the program: integers, floats and texts by key. Reads never touch the disk; changes are
// written automatically within two seconds. Any thread.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "base/data/ordered.h"
#include "base/io/sealed_file.h"
#include "base/tasks/clock.h"
#include "base/tasks/task.h"

namespace base {
class Value;
}

namespace engine {

class Preferences {
 public:
  // The file has a second copy beside it. A file that cannot be parsed is renamed to FILE.damaged; the store starts
  // empty only if both copies are lost. Throws IoError if the file exists but cannot be read now: an empty store would
  // soon overwrite it. Without a file name, values last only as long as the object.
  explicit Preferences(std::string file = {});
  ~Preferences();
  Preferences(const Preferences&) = delete;

  // Empty if the key is missing or holds another type.
  std::optional<int32_t> getInt(std::string_view key) const { return get<int32_t>(key); }
  std::optional<float> getFloat(std::string_view key) const { return get<float>(key); }
  std::optional<std::string> getText(std::string_view key) const { return get<std::string>(key); }
  void set(std::string_view key, int32_t value) { put(key, value); }
  void set(std::string_view key, float value) { put(key, value); }
  void set(std::string_view key, std::string value) { put(key, std::move(value)); }

  bool has(std::string_view key) const;
  void remove(std::string_view key);
  void removeAll();
  // Both write the changes now. `save` waits for the disk, which can take seconds; in a frame, use `saveInBackground`.
  // If that fails with an IoError, the changes stay pending.
  void save();
  base::Task<> saveInBackground();

  const std::string& warning() const { return store_->warning; }  // what was wrong with the file, else empty

 private:
  using Stored = std::variant<int32_t, float, std::string>;
  static constexpr double kWriteDelaySeconds = 1.5;

  template <class T>
  std::optional<T> get(std::string_view key) const {
    const std::lock_guard guard(store_->lock);
    const Stored* stored = store_->values.find(key);
    const T* value = stored ? std::get_if<T>(stored) : nullptr;
    return value ? std::optional<T>(*value) : std::nullopt;
  }
  void put(std::string_view key, Stored value);

  // Outlives the object for as long as a delayed write runs.
  struct Store {
    std::string file;
    std::string warning;
    std::mutex lock, writing;
    base::OrderedMap<std::string, Stored> values;
    bool isDirty = false, isWritePlanned = false;
    base::Task<> nextWrite;  // in the background; set until it begins
    void read();
    void readValues(const base::Value& entries);
    void setAside(const base::Error& error);
    void save();
    std::string text() const;
    // Only the owner may read it, as it holds login secrets.
    base::SealedFile sealedFile() const { return {file, "preferences", base::ReadableBy::Owner}; }
  };
  void scheduleWrite();  // with the lock held
  std::shared_ptr<Store> store_ = std::make_shared<Store>();
};

// The game's own store; in memory until a file is opened.
Preferences& preferences();
void openPreferences(std::string file);

}  // namespace engine
