// Promised ways to use observable collections: by whole pairs, copied into existing arrays, and by keys and values
// whose type is known only at run time:
//
//   forms::DictionaryView(blob.Inventory).Add(base::Any(std::string("coin")), base::Any(5));
#pragma once

#include "base/data/any.h"
#include "game/data/observable/observable_dictionary.h"

namespace game::forms {

// Copies all items in iteration order. The array must have room for them from `start` on.
template <class Collection, class Array>
void CopyTo(const Collection& items, Array& array, size_t start) {
  if (start > std::size(array) || std::size(array) - start < static_cast<size_t>(items.Count()))
    throw base::BadArgument("The array has no room for all items.");
  for (const auto& item : items) array[start++] = item;
}

// Reading a missing key throws as with the dictionary itself, even for a SafeObservableDictionary. A key or value of
// the wrong type throws WrongType. In both cases nothing changes.
template <class TKey, class TValue>
class DictionaryView {
 public:
  using Pair = std::pair<TKey, TValue>;
  explicit DictionaryView(ObservableDictionary<TKey, TValue>& dictionary) : dictionary_(dictionary) {}

  void Add(const Pair& item) { dictionary_.Add(item.first, item.second); }
  bool Contains(const Pair& item) const {
    const TValue* value = dictionary_.TryGetValue(item.first);
    return value && SameValue()(*value, item.second);
  }
  bool Remove(const Pair& item) { return dictionary_.Remove(item.first); }  // ignores the value

  base::Any Item(const base::Any& key) const { return dictionary_[as<TKey>(key)]; }
  void SetItem(const base::Any& key, const base::Any& value) { dictionary_.Set(as<TKey>(key), as<TValue>(value)); }
  void Add(const base::Any& key, const base::Any& value) { dictionary_.Add(as<TKey>(key), as<TValue>(value)); }
  bool Contains(const base::Any& key) const {
    const TKey* typed = key.as<TKey>();
    return typed && dictionary_.ContainsKey(*typed);
  }
  void Remove(const base::Any& key) { dictionary_.Remove(as<TKey>(key)); }

 private:
  template <class T>
  static const T& as(const base::Any& value) {
    if (const T* typed = value.as<T>()) return *typed;
    throw base::WrongType("Specified cast is not valid.");
  }
  ObservableDictionary<TKey, TValue>& dictionary_;
};

}  // namespace game::forms
