/*
 * Subscribes to the change events of the main save fields and turns each event into log lines. The
 * constructor picks the fields, and the watch overload for a field's container type words the
 * change. The handlers capture `this`, so the logger must stay at its address while they are
 * subscribed. They also capture the name as a bare pointer, which is why the names are string
 * literals.
 */
#include "game/data/save/blob_modification_logger.h"

namespace game {

namespace {
// The branches return different types, so they must be chosen with `if constexpr`; a plain `if`
// would not compile. A type that falls through to the last branch must be one the log can format
// itself.
template <class T>
auto printable(const T& value) {
  if constexpr (std::is_same_v<T, base::OffsetDate>)
    return base::toText(value, "o");
  else if constexpr (std::is_same_v<T, TimestampCheckingMode>)
    return base::flagsText(base::Names<T>::list, static_cast<int64_t>(value));
  else
    return value;
}
}  // namespace

// Log is still null while this runs, so lines appear only once the owner has set it. logLine reads
// Log at each event, so it can be switched later without subscribing again.
BlobModificationLogger::BlobModificationLogger(const PlayerBlob& blob) {
  watch("AppRatingHistory", blob.AppRatingHistory);
  watch("ChestSeed", blob.ChestSeed);
  watch("ChestTypeOpenCounts", blob.ChestTypeOpenCounts);
  watch("CompletedFTUEs", blob.CompletedFTUEs);
  watch("DiscoveredIds", blob.DiscoveredIds);
  watch("Flags", blob.Flags);
  watch("GDPRFlag", blob.GDPRFlag);
  watch("GrantedChests", blob.GrantedChests);
  watch("Inventory", blob.Inventory);
  watch("Locale", blob.Locale);
  watch("MostRecentTransactionMap", blob.MostRecentTransactionMap);
  watch("PaidInventory", blob.PaidInventory);
  watch("PlayerName", blob.PlayerName);
  watch("PurchaseHistory", blob.PurchaseHistory);
  // SessionInfo is watched member by member, since each overload takes an observable field.
  watch("SessionInfo.SessionCount", blob.SessionInfo.SessionCount);
  watch("SessionInfo.SessionTimestamp", blob.SessionInfo.SessionTimestamp);
  watch("TimestampCheckingMode", blob.TimestampCheckingMode);
}

// Reads the field through the reference when the event arrives, so the line shows what the field
// holds at that moment.
template <class T>
void BlobModificationLogger::watch(const char* name, const Observable<T>& value) {
  subscriptions_ += value.Changed.on([this, name, &value] { logLine("{0} = {1}", name, printable(value.Value())); });
}

template <class T>
void BlobModificationLogger::watch(const char* name, const ObservableList<T>& list) {
  subscriptions_ += list.CollectionModified.on([this, name](const auto& change) {
    switch (change.Modification) {
      case ListModification::Set:
        return logLine("{0}[{1}] = {2}", name, change.Index, printable(change.SingleItem));
      case ListModification::Add:
        return logLine("{0}.Add({1})", name, printable(change.SingleItem));
      case ListModification::AddRange:
        // A range is logged like single additions, one line per item; an empty range logs nothing.
        for (const T& item : change.MultipleItems) logLine("{0}.Add({1})", name, printable(item));
        return;
      case ListModification::Insert:
        return logLine("{0}.Insert({1}, {2})", name, change.Index, printable(change.SingleItem));
      case ListModification::Remove:
        return logLine("{0}.Remove({1}, {2})", name, change.Index, printable(change.SingleItem));
      case ListModification::Clear:
        return logLine("{0}.Clear()", name);
    }
  });
}

// Keys go to the log without printable, so a key type must be formattable as it is.
template <class K, class V>
void BlobModificationLogger::watch(const char* name, const ObservableDictionary<K, V>& dictionary) {
  subscriptions_ += dictionary.CollectionModified.on([this, name, &dictionary](const auto& change) {
    switch (change.Modification) {
      case DictionaryModification::Set:
        return logLine("{0}[{1}] = {2}", name, change.Key, printable(change.SingleValue));
      case DictionaryModification::Add:
        return logLine("{0}.Add({1}, {2})", name, change.Key, printable(change.SingleValue));
      case DictionaryModification::Remove:
        return logLine("{0}.Remove({1})", name, change.Key);
      case DictionaryModification::Clear:
        return logLine("{0}.Clear()", name);
      case DictionaryModification::AddRange:
        // The line looks the key up in the dictionary instead of using the value that came with
        // the event, so it shows what the entry holds now.
        for (const auto& [key, before] : change.MultipleItems)
          logLine("{0}[{1}] = {2}", name, key, printable(dictionary[key]));
        return;
      case DictionaryModification::ReplaceRange:
        // Logs just the number of entries after the replacement, such as "Inventory.ReplaceWith(3
        // entries)".
        return logLine("{0}.ReplaceWith({1} entries)", name, dictionary.Count());
    }
  });
}

template <class T>
void BlobModificationLogger::watch(const char* name, const ObservableHashSet<T>& set) {
  subscriptions_ += set.CollectionModified.on([this, name](const auto& change) {
    switch (change.Modification) {
      case HashSetModification::Add:
        return logLine("{0}.Add({1})", name, printable(change.SingleItem));
      case HashSetModification::AddRange:
        for (const T& item : change.MultipleItems) logLine("{0}.Add({1})", name, printable(item));
        return;
      case HashSetModification::Remove:
        return logLine("{0}.Remove({1})", name, printable(change.SingleItem));
      case HashSetModification::RemoveRange:
        // There is one line per removed item, worded like a single removal.
        for (const T& item : change.MultipleItems) logLine("{0}.Remove({1})", name, printable(item));
        return;
      case HashSetModification::Clear:
        return logLine("{0}.Clear()", name);
    }
  });
}

}  // namespace game
