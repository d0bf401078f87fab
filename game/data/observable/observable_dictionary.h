// A dictionary that raises an event after each change. Without subscribers nothing is recorded or copied.
//
//   tiles.CollectionModified.on([&](const auto& change) { redraw(change.Key); });
//   tiles.Set(coordinates, tile);
//
// Iteration is in order of first insertion; after a change during an iteration, its next step throws.
#pragma once

#include <ranges>
#include <utility>
#include <vector>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/data/ordered.h"
#include "game/data/observable/same_value.h"

namespace game {

enum class DictionaryModification : int32_t { Set, Add, Remove, Clear, AddRange, ReplaceRange };

template <class TKey, class TValue>
class ObservableDictionary {
 public:
  using Inner = base::OrderedMap<TKey, TValue>;
  using key_type = TKey;
  using mapped_type = TValue;
  using Pairs = std::vector<std::pair<TKey, TValue>>;

  // The event's data; collections that act as a dictionary use it, too.
  struct ModifiedEventArgs {
    DictionaryModification Modification;
    TKey Key{};
    TValue OldValue{};      // Set: what was replaced
    TValue SingleValue{};   // Set, Add: the new value; Remove: the removed one
    Pairs MultipleItems{};  // AddRange: written keys with their values before; Clear, ReplaceRange: all former pairs
  };

  ObservableDictionary() = default;
  explicit ObservableDictionary(int32_t capacity) { inner_.reserve(static_cast<size_t>(capacity)); }
  template <class Sequence>
  requires requires(const Sequence& s) { std::begin(s)->second; }
  explicit ObservableDictionary(const Sequence& pairs) {
    for (const auto& [key, value] : pairs) inner_.set(key, value);
  }
  ObservableDictionary(std::initializer_list<std::pair<const TKey, TValue>> pairs) : inner_(pairs) {}
  // A copy holds the same pairs and has no subscribers.
  ObservableDictionary(const ObservableDictionary&) = default;
  ObservableDictionary& operator=(const ObservableDictionary&) = delete;

  mutable base::Event<const ModifiedEventArgs&> CollectionModified;

  int32_t Count() const { return static_cast<int32_t>(inner_.size()); }
  template <class Q>
  bool ContainsKey(const Q& key) const {
    return inner_.contains(key);
  }
  bool ContainsValue(const TValue& value) const {
    for (const auto& [key, stored] : inner_) {
      if (SameValue()(stored, value)) return true;
    }
    return false;
  }
  // Null if the key is missing. The pointer is valid until the next change.
  template <class Q>
  const TValue* TryGetValue(const Q& key) const {
    return inner_.find(key);
  }
  // Throws NotFound when the key is missing.
  template <class Q>
  const TValue& operator[](const Q& key) const {
    return inner_.at(key);
  }
  auto begin() const { return inner_.begin(); }
  std::default_sentinel_t end() const { return {}; }
  std::vector<TKey> Keys() const { return inner_.keys(); }    // a copy, so that callers can remove while they iterate
  auto Values() const { return std::views::values(inner_); }  // always the current ones
  const Inner& Items() const { return inner_; }

  // Stores the value under the key; an equal one changes nothing.
  template <class Q>
  void Set(const Q& key, TValue value) {
    if (TValue* stored = inner_.find(key)) {
      if (SameValue()(*stored, value)) return;
      if (CollectionModified.empty()) {
        inner_.set(key, std::move(value));
        return;
      }
      TKey changed(key);
      TValue old = std::move(*stored);
      inner_.set(changed, value);
      raise({DictionaryModification::Set, std::move(changed), std::move(old), std::move(value)});
    } else {
      insert(TKey(key), std::move(value));
    }
  }
  // Throws BadArgument when the key is there already.
  void Add(TKey key, TValue value) {
    if (inner_.contains(key)) throw base::BadArgument("An item with the same key has already been added.");
    insert(std::move(key), std::move(value));
  }
  // True when the key was there.
  template <class Q>
  bool Remove(const Q& key) {
    if (CollectionModified.empty()) return inner_.remove(key);
    TValue* stored = inner_.find(key);
    if (!stored) return false;
    TKey removedKey(key);
    TValue value = std::move(*stored);
    inner_.remove(removedKey);
    raise({DictionaryModification::Remove, std::move(removedKey), {}, std::move(value)});
    return true;
  }
  void Clear() {
    if (CollectionModified.empty()) {
      inner_.clear();
      return;
    }
    Pairs former = pairs();
    inner_.clear();
    raise({DictionaryModification::Clear, {}, {}, {}, std::move(former)});
  }
  // Writes the values that differ and raises one event.
  template <class Sequence>
  void AddRange(const Sequence& sequence) {
    Pairs before;
    for (const auto& [key, value] : sequence) {
      const TValue* stored = inner_.find(key);
      if (stored && SameValue()(*stored, value)) continue;
      if (!CollectionModified.empty()) before.emplace_back(key, stored ? *stored : TValue{});
      inner_.set(key, value);
    }
    if (!before.empty()) raise({DictionaryModification::AddRange, {}, {}, {}, std::move(before)});
  }
  template <class Sequence>
  void ReplaceWith(const Sequence& sequence) {
    Inner next;  // read whole first: the sequence may be this dictionary, or fail half-way
    for (const auto& [key, value] : sequence) next.set(key, value);
    const bool isObserved = !CollectionModified.empty();
    Pairs former;
    if (isObserved) former = pairs();
    inner_ = std::move(next);
    if (isObserved) raise({DictionaryModification::ReplaceRange, {}, {}, {}, std::move(former)});
  }

 private:
  void insert(TKey key, TValue value) {
    if (CollectionModified.empty()) {
      inner_.addNew(std::move(key), std::move(value));
      return;
    }
    inner_.addNew(key, value);
    raise({DictionaryModification::Add, std::move(key), {}, std::move(value)});
  }
  Pairs pairs() const {
    Pairs result;
    result.reserve(inner_.size());
    for (const auto& [key, value] : inner_) result.emplace_back(key, value);
    return result;
  }
  void raise(const ModifiedEventArgs& modification) { CollectionModified.raise(modification); }

  Inner inner_;
};

// Reading a missing key gives the default value, 0 for counts, and adds nothing. Through a reference to
// ObservableDictionary, the strict read applies.
template <class TKey, class TValue>
class SafeObservableDictionary : public ObservableDictionary<TKey, TValue> {
 public:
  using ObservableDictionary<TKey, TValue>::ObservableDictionary;

  template <class Q>
  TValue operator[](const Q& key) const {
    const TValue* value = this->TryGetValue(key);
    return value ? *value : TValue{};
  }
};

}  // namespace game

template <>
struct base::Names<game::DictionaryModification> {
  static constexpr EnumName list[] = {{"Set", game::DictionaryModification::Set},
                                      {"Add", game::DictionaryModification::Add},
                                      {"Remove", game::DictionaryModification::Remove},
                                      {"Clear", game::DictionaryModification::Clear},
                                      {"AddRange", game::DictionaryModification::AddRange},
                                      {"ReplaceRange", game::DictionaryModification::ReplaceRange}};
};
