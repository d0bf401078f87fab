// A set that raises an event after each change. Without subscribers it is as fast as the plain set.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/data/ordered.h"

namespace game {

// UnionWith reports AddRange; ExceptWith and IntersectWith both report RemoveRange.
enum class HashSetModification : int32_t { Add, AddRange, Remove, RemoveRange, Clear };

// The items live behind a shared pointer, so that iterators can keep them alive when Clear swaps
// in a new set. Each changing method updates the items first and raises its event last: handlers
// see the new state, and the method touches no member afterwards.
template <class T>
class ObservableHashSet {
 public:
  using Inner = base::OrderedSet<T>;
  using value_type = T;

  // Filled by position in the calls of `raise`, so the order of the fields matters. T needs a
  // default value for the events that leave SingleItem empty.
  struct ModifiedEventArgs {
    HashSetModification Modification;
    T SingleItem{};         // Add, Remove
    Inner MultipleItems{};  // AddRange, RemoveRange: added or removed items; Clear: all former items
  };

  // Shares the items: if a `Clear` raises an event, a running iteration continues over the old items.
  class const_iterator {
   public:
    using value_type = T;
    using reference = const T&;
    using pointer = const T*;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::input_iterator_tag;

    // Relies on items_ being declared before at_: members are initialised in that order, and at_
    // reads the pointer that items_ has just taken over.
    explicit const_iterator(std::shared_ptr<const Inner> items) : items_(std::move(items)), at_(items_->begin()) {}
    reference operator*() const { return *at_; }
    pointer operator->() const { return &*at_; }
    const_iterator& operator++() { return ++at_, *this; }
    void operator++(int) { ++at_; }
    friend bool operator==(const const_iterator& a, std::default_sentinel_t end) { return a.at_ == end; }

   private:
    std::shared_ptr<const Inner> items_;
    typename Inner::const_iterator at_;
  };

  ObservableHashSet() : items_(std::make_shared<Inner>()) {}
  template <class Sequence>
  requires requires(const Sequence& s) { T(*std::begin(s)); }
  // Duplicates collapse: a sequence of 1, 1, 2 gives a Count of 2.
  explicit ObservableHashSet(const Sequence& sequence) : items_(std::make_shared<Inner>(setOf(sequence))) {}
  ObservableHashSet(std::initializer_list<T> items) : items_(std::make_shared<Inner>(items)) {}
  // A copy holds the same items and has no subscribers.
  ObservableHashSet(const ObservableHashSet& other) : items_(std::make_shared<Inner>(*other.items_)) {}
  ObservableHashSet& operator=(const ObservableHashSet&) = delete;

  mutable base::Event<const ModifiedEventArgs&> CollectionModified;

  int32_t Count() const { return static_cast<int32_t>(items_->size()); }
  template <class Q>
  bool Contains(const Q& item) const {
    return items_->contains(item);
  }
  // Each iterator holds a share of the items, which Clear detects through the use count.
  const_iterator begin() const { return const_iterator(items_); }
  std::default_sentinel_t end() const { return {}; }
  // The reference does not keep the items alive. A Clear with subscribers replaces the whole set,
  // so fetch it again after a change.
  const Inner& Items() const { return *items_; }

  template <class Sequence>
  bool IsSubsetOf(const Sequence& sequence) const {
    // The sequence becomes a set first, so that repeats count once. For {1, 2} against 1, 1, 3 the
    // common count is 1 and not 2, so the answer is false. An empty set is a subset of everything,
    // as 0 equals 0.
    return countCommon(setOf(sequence)) == items_->size();
  }
  template <class Sequence>
  bool IsProperSubsetOf(const Sequence& sequence) const {
    const Inner other = setOf(sequence);
    // The other set must be strictly larger: {1, 2} against 2, 1, 1 compares 2 with 2 and gives
    // false.
    return items_->size() < other.size() && countCommon(other) == items_->size();
  }
  template <class Sequence>
  bool IsSupersetOf(const Sequence& sequence) const {
    const Inner other = setOf(sequence);
    // Every distinct item of the sequence must be found here; an empty sequence gives true.
    return countCommon(other) == other.size();
  }
  template <class Sequence>
  bool IsProperSupersetOf(const Sequence& sequence) const {
    const Inner other = setOf(sequence);
    return other.size() < items_->size() && countCommon(other) == other.size();
  }
  template <class Sequence>
  bool Overlaps(const Sequence& sequence) const {
    return countCommon(setOf(sequence)) > 0;
  }
  template <class Sequence>
  bool SetEquals(const Sequence& sequence) const {
    return *items_ == setOf(sequence);
  }

  // True when the item is new.
  bool Add(T item) {
    // The item is passed on without a move, because the event still needs it.
    if (!items_->add(item)) return false;
    if (!CollectionModified.empty()) raise({HashSetModification::Add, std::move(item)});
    return true;
  }
  // True when the item was there.
  bool Remove(T item) {
    if (!items_->remove(item)) return false;
    if (!CollectionModified.empty()) raise({HashSetModification::Remove, std::move(item)});
    return true;
  }
  template <class Sequence>
  void UnionWith(const Sequence& sequence) {
    // Read once before the loop, so that the new items are recorded only for subscribers. An
    // observed call raises a single event, even if nothing was new and the recorded set is empty.
    const bool isObserved = !CollectionModified.empty();
    Inner added;
    for (const auto& item : sequence) {
      if (items_->add(T(item)) && isObserved) added.add(T(item));
    }
    if (isObserved) raise({HashSetModification::AddRange, {}, std::move(added)});
  }
  template <class Sequence>
  void ExceptWith(const Sequence& sequence) {
    // Copied before anything is removed, so the sequence may be this set itself, which then ends
    // up empty.
    const Inner other = setOf(sequence);
    removeWhere([&](const T& item) { return other.contains(item); });
  }
  template <class Sequence>
  void IntersectWith(const Sequence& sequence) {
    const Inner other = setOf(sequence);
    removeWhere([&](const T& item) { return !other.contains(item); });
  }
  void Clear() {
    if (CollectionModified.empty()) {
      // Without subscribers the same set is emptied in place, so running iterations share the
      // change.
      items_->clear();
      return;
    }
    // The members point to a fresh empty set before the event is raised, while `former` keeps the
    // old items alive for the event and for iterators.
    const auto former = std::exchange(items_, std::make_shared<Inner>());
    // One use is `former` itself; more mean that an iterator still walks the old items. They are
    // then copied into the event, since a move would take them away from under the iterator.
    const bool isIterated = former.use_count() > 1;
    raise({HashSetModification::Clear, {}, isIterated ? *former : std::move(*former)});
  }

 private:
  template <class Sequence>
  static Inner setOf(const Sequence& sequence) {
    Inner items;
    for (const auto& item : sequence) items.add(T(item));
    return items;
  }
  // Expects a set and not a raw sequence, as a repeated item would count twice. Each `contains`
  // adds 0 or 1.
  size_t countCommon(const Inner& other) const {
    size_t count = 0;
    for (const T& item : other) count += items_->contains(item);
    return count;
  }
  template <class Test>
  void removeWhere(Test test) {
    // Works in two passes, because removing inside the first loop would change the set being
    // walked. With {1, 2, 3} and ExceptWith of 2, 9, the first pass collects {2}, and the second
    // removes it.
    Inner removed;
    for (const T& item : *items_) {
      if (test(item)) removed.add(item);
    }
    for (const T& item : removed) items_->remove(item);
    if (!CollectionModified.empty()) raise({HashSetModification::RemoveRange, {}, std::move(removed)});
  }
  void raise(const ModifiedEventArgs& modification) { CollectionModified.raise(modification); }

  std::shared_ptr<Inner> items_;
};

template <class Sequence>
auto ToObservableHashSet(const Sequence& sequence) {
  // The item type is deduced without reading an element, so the sequence may be empty.
  return ObservableHashSet<std::decay_t<decltype(*std::begin(sequence))>>(sequence);
}

}  // namespace game

template <>
struct base::Names<game::HashSetModification> {
  // A new kind of modification needs its name here as well.
  static constexpr EnumName list[] = {{"Add", game::HashSetModification::Add},
                                      {"AddRange", game::HashSetModification::AddRange},
                                      {"Remove", game::HashSetModification::Remove},
                                      {"RemoveRange", game::HashSetModification::RemoveRange},
                                      {"Clear", game::HashSetModification::Clear}};
};
