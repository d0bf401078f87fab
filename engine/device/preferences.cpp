/*
 * Keeps the preferences in memory and writes them to a JSON file some time after a change. Changes
 * mark the store as dirty and plan one delayed write, while `save` writes at once if there is
 * something to write. Background writes share ownership of the store and can outlive the
 * `Preferences` object; the timer holds it only weakly. `lock` guards values and flags, `writing`
 * keeps file writes apart, and a save takes `writing` first.
 */
#include "engine/device/preferences.h"

#include <cmath>

#include "base/data/json.h"
#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "base/text/number.h"

namespace engine {

using base::Value;

Preferences::Preferences(std::string file) {
  store_->file = std::move(file);
  store_->read();
}

Preferences::~Preferences() {
  // An exception that left the destructor would end the program.
  try {
    save();
  } catch (const base::Error&) {  // too late to report it
  }
}

// JSON cannot express such floats: they are stored as ["Infinity"].
static float readSpecialFloat(const Value& list) {
  float number = 0;
  if (list.asList().size() != 1 || base::parse(list.asList()[0].asText(), number, base::kFloat) != base::Parse::Ok)
    throw base::BadFormat("Expected a number, found a list.");
  return number;
}

// An IoError must not reach `setAside`: it leaves the constructor instead, so no empty store
// exists whose next write could replace an intact file. Damaged content, in contrast, is moved
// away, and the program goes on with empty preferences.
void Preferences::Store::read() {
  if (file.empty()) return;
  try {
    base::SealedFile preferencesFile = sealedFile();
    const auto saved = preferencesFile.read();
    if (!preferencesFile.problem().empty())
      warning = "The preferences were damaged, and their copy counts: " + preferencesFile.problem();
    if (saved) readValues(base::parseJson(saved->content, {.depth = 4}));
  } catch (const base::DamagedFile& error) {
    setAside(error);
  } catch (const base::IoError& error) {  // unreadable now, but perhaps intact
    throw base::IoError(error.kind(),
                        "Your settings cannot be read at the moment. Nothing is lost: please start the game again.\n" +
                            error.message());
  } catch (const base::Error& error) {
    setAside(error);
  }
}

void Preferences::Store::readValues(const Value& entries) {
  for (const auto& [name, value] : entries.asMap()) {
    const std::string key{std::string_view(name)};
    // The stored type follows from the JSON value. A whole number outside 32 bits fails the
    // comparison and becomes a float, as 3000000000 does.
    if (value.isText()) {
      values.set(key, std::string(value.asText()));
    } else if (value.kind() == base::Kind::Int && value.asInt() == static_cast<int32_t>(value.asInt())) {
      values.set(key, static_cast<int32_t>(value.asInt()));
    } else if (value.isList()) {
      values.set(key, readSpecialFloat(value));
    } else {
      values.set(key, static_cast<float>(value.asDouble()));
    }
  }
}

void Preferences::Store::setAside(const base::Error& error) {
  // Also drops the entries that were read before the error, so no half-read state remains.
  values.clear();
  const std::string damagedFile = file + ".damaged";
  warning = "The preferences were damaged and are now in " + damagedFile + ": " + error.message();
  try {
    base::moveFile(file, damagedFile);
  } catch (const base::Error&) {
    warning = "The preferences cannot be read: " + error.message();
  }
}

// Reads `values` without locking, so the caller must hold `lock`.
std::string Preferences::Store::text() const {
  Value entries = Value::map();
  for (const auto& [key, stored] : values) {
    std::visit(
        [&, &name = key](const auto& value) {
          // Infinity and NaN become a list with one text, which `readSpecialFloat` turns back into
          // a float.
          if constexpr (std::is_same_v<std::decay_t<decltype(value)>, float>) {
            entries.asMap().set(name, std::isfinite(value) ? Value(static_cast<double>(value))
                                                           : Value::list({Value(base::toText(value))}));
          } else {
            entries.asMap().set(name, Value(value));
          }
        },
        stored);
  }
  return base::writeJson(entries, {.indent = 2});
}

// Begins with a store without a file, so preferences can be used before `openPreferences`, but
// only in memory. Opening replaces the object: earlier values are gone, and references from
// `preferences()` become invalid.
static std::unique_ptr<Preferences>& currentPreferences() {
  static auto store = std::make_unique<Preferences>();
  return store;
}
Preferences& preferences() { return *currentPreferences(); }
void openPreferences(std::string file) {
  // Destroys the old ones first, so that they write pending changes.
  currentPreferences() = std::make_unique<Preferences>();
  currentPreferences() = std::make_unique<Preferences>(std::move(file));
}

bool Preferences::has(std::string_view key) const {
  const std::lock_guard guard(store_->lock);
  return store_->values.contains(key);
}

void Preferences::put(std::string_view key, Stored value) {
  const std::lock_guard guard(store_->lock);
  const Stored* old = store_->values.find(key);
  // An equal value causes no write. The type counts too: replacing the int 1 by the float 1 is a
  // change.
  if (old && *old == value) return;
  store_->values.set(std::string(key), std::move(value));
  scheduleWrite();
}

void Preferences::remove(std::string_view key) {
  const std::lock_guard guard(store_->lock);
  if (store_->values.remove(key)) scheduleWrite();
}

void Preferences::removeAll() {
  const std::lock_guard guard(store_->lock);
  store_->values.clear();
  scheduleWrite();
}

// The caller must hold `lock`. The first change starts the timer and later ones don't postpone it,
// so a series of changes ends in one write and steady changes cannot delay it forever.
void Preferences::scheduleWrite() {
  store_->isDirty = true;
  if (std::exchange(store_->isWritePlanned, true)) return;
  auto timer = base::Timer::after(base::TimeSpan::exactSeconds(kWriteDelaySeconds), [weak = std::weak_ptr(store_)] {
    try {
      if (const auto store = weak.lock()) store->save();
    } catch (const base::Error&) {  // the next change or `save` tries again
    }
  });
  timer.detach();
}

void Preferences::save() { store_->save(); }

base::Task<> Preferences::saveInBackground() {
  // Calls share one task until its save begins and clears `nextWrite`; a later call gets a new
  // task, as its changes may have missed the first. The lock also keeps the new thread from
  // clearing `nextWrite` before it is assigned.
  const std::lock_guard guard(store_->lock);
  if (!store_->nextWrite) store_->nextWrite = base::Pool::runOnOwnThread([store = store_] { store->save(); });
  return store_->nextWrite;
}

void Preferences::Store::save() {
  // Held until the file is written, so that an older text cannot replace a newer one. `lock` is
  // released earlier, so reading and changing values needn't wait for the disk.
  const std::lock_guard writeLock(writing);
  std::string content;
  {
    const std::lock_guard guard(lock);
    isWritePlanned = false;
    nextWrite = {};
    if (!isDirty) return;
    content = text();
    // Cleared under the same lock that covers `text()`: a change made during the write sets it
    // again and isn't lost.
    isDirty = false;
  }
  if (file.empty()) return;
  try {
    base::makeFolder(std::string(base::folderOf(file)));
    sealedFile().write(content);
  } catch (...) {
    const std::lock_guard guard(lock);
    // The flag was cleared before writing, so it must be set again, or the next save would skip
    // these changes.
    isDirty = true;
    throw;
  }
}

}  // namespace engine
