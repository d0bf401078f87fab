// Observable dictionaries that compare keys by a rule of the caller:
//
//   struct IgnoreCase {
//     static bool Equals(const std::string& a, const std::string& b);
//     static size_t GetHashCode(const std::string& key);
//   };
//   ComparedDictionary<std::string, int32_t, IgnoreCase> inventory;
//   inventory.Set("coin", 5);  // inventory["COIN"] is 5
#pragma once

#include "game/data/observable/observable_dictionary.h"

namespace game {

template <class TKey, class TComparer>
struct ComparedKey {
  ComparedKey() = default;
  template <class Q>
  requires std::constructible_from<TKey, const Q&> ComparedKey(const Q& key) : Value(key) {}
  TKey Value{};
  friend bool operator==(const ComparedKey& a, const ComparedKey& b) { return TComparer::Equals(a.Value, b.Value); }
};

template <class TKey, class TValue, class TComparer>
class ComparedDictionary : public ObservableDictionary<ComparedKey<TKey, TComparer>, TValue> {
  using Base = ObservableDictionary<ComparedKey<TKey, TComparer>, TValue>;

 public:
  using Key = ComparedKey<TKey, TComparer>;
  using Base::Base;
  const TValue& operator[](const Key& key) const { return Base::operator[](key); }
  const TValue* TryGetValue(const Key& key) const { return Base::TryGetValue(key); }
  bool ContainsKey(const Key& key) const { return Base::ContainsKey(key); }
  void Set(const Key& key, TValue value) { Base::Set(key, std::move(value)); }
  bool Remove(const Key& key) { return Base::Remove(key); }
};

}  // namespace game

// Plain keys are converted first, so that they hash by the rule, too.
template <class TKey, class TComparer>
struct base::KeyHash<game::ComparedKey<TKey, TComparer>> {
  size_t operator()(const game::ComparedKey<TKey, TComparer>& key) const { return TComparer::GetHashCode(key.Value); }
};
