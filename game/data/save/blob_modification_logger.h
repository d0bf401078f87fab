// Logs each change of the save's main fields in the form of code: "Inventory[Coin] = 120". Together with the lines of
// the running actions, this shows which action changed what.
#pragma once

#include "base/data/event.h"
#include "game/data/save/operation_log.h"
#include "game/data/save/player_blob.h"

namespace game {

class BlobModificationLogger {
 public:
  explicit BlobModificationLogger(const PlayerBlob& blob);

  OperationLog* Log = nullptr;  // where the changes are logged; null: nowhere

 private:
  template <class T>
  void watch(const char* name, const Observable<T>& value);
  template <class T>
  void watch(const char* name, const ObservableList<T>& list);
  template <class K, class V>
  void watch(const char* name, const ObservableDictionary<K, V>& dictionary);
  template <class T>
  void watch(const char* name, const ObservableHashSet<T>& set);
  template <class... A>
  void logLine(std::string_view format, A... args) {
    if (Log) Log->AppendLineFormat(sdk::LogLevel::Info, format, std::move(args)...);
  }

  base::Subscriptions subscriptions_;
};

}  // namespace game
