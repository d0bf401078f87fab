// Checksums, log lines and plain values of a save, for more types. The subclasses have the names of the game's own
// classes, and can do everything that those can.
#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "game/data/save/blob_modification_logger.h"
#include "game/data/save/checksum.h"
#include "game/data/save/player_records.h"
#include "game/data/save/save_values.h"
#include "game/data/schedule/time_based_int64.h"
#include "sdk/services/guilds/guild_records.h"

namespace game::forms {

struct ChecksumHelper : game::ChecksumHelper {
  using game::ChecksumHelper::GetChecksum;
  // The id is turned into decimal text first, so guild 42 has the same checksum as the text "42"
  // under the same field name. Changing this form would change the checksums.
  static int32_t GetChecksum(const sdk::GuildId& value, std::string_view field, Log log) {
    return GetChecksum(std::to_string(value.Value()), field, log);
  }
};

// Logs changes to a save while it is hooked, which it is from construction on. `fields_` has a
// value exactly while hooked, and the other methods use it as the sign of that. The blob and the
// log are held by reference and must outlive the logger.
class BlobModificationLogger {
 public:
  BlobModificationLogger(const PlayerBlob& blob, OperationLog& log) : blob_(blob), log_(log) { Hook(); }

  // The value must outlive the logger.
  void Setup(const TimeBasedInt64& value, std::string name) {
    counters_.emplace_back(&value, std::move(name));
    // While unhooked, the counter is only remembered, and the next `Hook` subscribes to it.
    if (fields_) watch(counters_.back());
  }
  void Hook() {
    // A second call must do nothing, or each counter would be subscribed twice and each change
    // logged twice.
    if (fields_) return;
    fields_.emplace(blob_).Log = &log_;
    for (const Counter& counter : counters_) watch(counter);
  }
  // Keeps the list of counters, so `Hook` can start watching the same ones again.
  void Unhook() {
    fields_.reset();
    watched_.end();
  }
  void Dispose() { Unhook(); }

  template <class T>
  static void LogIfDifferent(OperationLog& log, std::string_view logFormatString, std::string name, const T& oldValue,
                             const T& newValue) {
    // Needs only `==` from the type. The name fills {0} and the new value {1}; the old value is
    // compared but not passed to the log.
    if (!(oldValue == newValue)) log.AppendLineFormat(sdk::LogLevel::Info, logFormatString, std::move(name), newValue);
  }

 private:
  using Counter = std::pair<const TimeBasedInt64*, std::string>;
  void watch(const Counter& counter) {
    // The handler has its own copies of the pointer and the name, so it does not depend on the
    // list of counters, which may move its elements as it grows. It does keep `this`, so a hooked
    // logger must not be moved or copied.
    watched_ += counter.first->ChangedExplicitly.on([this, value = counter.first, name = counter.second] {
      log_.AppendLineFormat(sdk::LogLevel::Info, "{0} = {1}", name, value->ToString());
    });
  }

  const PlayerBlob& blob_;
  OperationLog& log_;
  std::optional<game::BlobModificationLogger> fields_;
  std::vector<Counter> counters_;
  base::Subscriptions watched_;
};

struct AppRatingData : game::AppRatingData {
  using game::AppRatingData::AppRatingData;
  static constexpr const char *kReleaseVersion = "releaseVersion", *kLastRatingTimestamp = "lastRatingTimestamp";
};

struct SaveValues : game::SaveValues {
  // Throws: no field of a save is a fraction.
  [[noreturn]] static std::optional<float> ExtractFloat(Dict, Key) {
    throw base::BadOperation("Specified method is not supported.");
  }

  static base::Value SerializeDateTimeOffset(const std::optional<base::OffsetDate>& dateTime) {
    return dateTime ? base::Value(DateText(*dateTime)) : base::Value();
  }
  static void AddToDictionary(base::ValueMap& dict, Key key, base::Value value) { dict.set(key, std::move(value)); }
  static void AddToDictionary(base::ValueMap& dict, Key key, const std::optional<base::OffsetDate>& value) {
    // A missing date still sets the key, with an empty value.
    dict.set(key, SerializeDateTimeOffset(value));
  }
  template <class T>
  static void AddToDictionary(base::ValueMap& dict, Key key, const Observable<T>& value) {
    // The overload is chosen again for the inner value, so an observed optional date goes through
    // the date form above.
    AddToDictionary(dict, key, value.Value());
  }

  // These first empty `dest`, in one event, and then add the items one by one. Without a converter the value is
  // converted to the item type.
  using game::SaveValues::PopulateDictionary;
  using game::SaveValues::PopulateList;
  template <class Map, class K>
  static void PopulateDictionary(Dict source, Map& dest, Key key, K keyConverter) {
    PopulateDictionary(source, dest, key, keyConverter, [](const base::Value& value, const typename Map::key_type&) {
      return ChangeType<typename Map::mapped_type>(value);
    });
  }
  template <class List>
  static void PopulateList(Dict source, List& dest, Key key) {
    // Passing an empty list clears the target whether it is an observable or a plain container.
    CopyList(dest, List());
    // The raw values are collected first and converted one at a time below. If a conversion
    // throws, the target keeps the items added before it.
    std::vector<base::Value> items;
    PopulateList(source, items, key, std::identity());
    for (const base::Value& item : items) {
      if constexpr (requires { dest.Clear(); })
        dest.Add(ChangeType<typename List::value_type>(item));
      else
        dest.push_back(ChangeType<typename List::value_type>(item));
    }
  }
  template <class Set>
  static void PopulateHashSet(Dict source, Set& dest, Key key) {
    // The set needs `Clear` and `Add`, as the other branch of `PopulateList` uses `push_back`,
    // which `std::set` does not have.
    PopulateList(source, dest, key);
  }
  template <class Map>
  static void CopyDictionary(Map& dest, const Map& source) {
    // Containers with `Clear` are refilled through their own methods, and standard ones, whose
    // method is `clear`, are assigned. In the first case the two maps must be different objects,
    // as clearing one would empty the source as well.
    if constexpr (requires { dest.Clear(); }) {
      dest.Clear();
      for (const auto& [key, value] : source) dest.Add(key, value);
    } else {
      dest = source;
    }
  }
  template <class List>
  static void CopyList(List& dest, const List& source) {
    // The same choice as in `CopyDictionary`, with the same need for two different objects.
    if constexpr (requires { dest.Clear(); }) {
      dest.Clear();
      for (const auto& item : source) dest.Add(item);
    } else {
      dest = source;
    }
  }
  template <class Set>
  static void CopyHashSet(Set& dest, const Set& source) {
    CopyList(dest, source);
  }
};

}  // namespace game::forms
