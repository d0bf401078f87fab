// A list that raises an event after each change. Without subscribers it is as fast as the plain list.
#pragma once

#include <algorithm>
#include <iterator>
#include <memory>
#include <vector>

#include "base/data/event.h"
#include "base/data/names.h"
#include "base/error/error.h"
#include "game/data/observable/same_value.h"
#include "game/data/observable/survival.h"

namespace game {

// RemoveAll has no kind of its own: with subscribers it reports one Remove for each item.
enum class ListModification : int32_t { Set, Add, AddRange, Insert, Remove, Clear };

// Each change raises the version in the shared body, and an iterator that started with another
// version throws at its next step. Clear with subscribers is the exception: it swaps in a new body
// and leaves the old one, version included, to the iterators. Events are raised after the items
// have changed.
template <class T>
class ObservableList {
  // Iterations share the items: if a `Clear` raises an event, a running one continues over the old items.
  struct Body {
    std::vector<T> all;
    uint32_t version = 0;
  };

 public:
  struct ModifiedEventArgs {
    ListModification Modification;
    T OldItem{};                     // Set
    T SingleItem{};                  // Set, Add, Insert, Remove
    std::vector<T> MultipleItems{};  // AddRange: the new items; Clear: all former ones
    // The place of the item, or of the first new one for AddRange; for Remove, where the item
    // stood. Clear leaves it at -1.
    int32_t Index = -1;
  };

  class const_iterator {
   public:
    using value_type = T;
    using reference = const T&;
    using pointer = const T*;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::input_iterator_tag;

    // Reads the version through items_, which is declared first and therefore already set.
    explicit const_iterator(std::shared_ptr<const Body> items) : items_(std::move(items)), version_(items_->version) {}
    reference operator*() const { return items_->all[at_]; }
    pointer operator->() const { return &items_->all[at_]; }
    const_iterator& operator++() {
      // Tested before the step, so adding an item in the loop's body throws even when the current
      // item was the last.
      if (version_ != items_->version) throw base::BadOperation("The list was changed while it was being walked.");
      ++at_;
      return *this;
    }
    void operator++(int) { ++*this; }
    // Compares with >= because the list may have shrunk below the position since the last step.
    friend bool operator==(const const_iterator& a, std::default_sentinel_t) { return a.at_ >= a.items_->all.size(); }

   private:
    std::shared_ptr<const Body> items_;
    // An index rather than a vector iterator, so that a reallocation during the walk leaves no
    // dangling position before the next step throws.
    size_t at_ = 0;
    uint32_t version_;
  };
  using value_type = T;

  ObservableList() : items_(std::make_shared<Body>()) {}
  // A negative capacity turns into a huge size, for which `reserve` throws std::length_error.
  explicit ObservableList(int32_t capacity) : ObservableList() { items_->all.reserve(static_cast<size_t>(capacity)); }
  template <class Sequence>
  requires requires(const Sequence& s) { T(*std::begin(s)); }
  explicit ObservableList(const Sequence& sequence) : ObservableList() {
    for (const auto& item : sequence) items_->all.emplace_back(item);
  }
  ObservableList(std::initializer_list<T> items) : ObservableList() { items_->all = items; }
  // A copy holds the same items and has no subscribers.
  ObservableList(const ObservableList& other) : items_(std::make_shared<Body>(Body{other.items_->all})) {}
  ObservableList& operator=(const ObservableList&) = delete;

  mutable base::Event<const ModifiedEventArgs&> CollectionModified;

  int32_t Count() const { return static_cast<int32_t>(items_->all.size()); }
  const T& operator[](int32_t index) const { return items_->all[checked(index)]; }
  const_iterator begin() const { return const_iterator(items_); }
  std::default_sentinel_t end() const { return {}; }
  // Refers to the current body and does not keep it alive; a Clear with subscribers replaces that
  // body.
  const std::vector<T>& Items() const { return items_->all; }

  // A linear search for the first equal item; -1 if there is none.
  int32_t IndexOf(const T& item) const {
    const auto& items = items_->all;
    const auto found =
        std::find_if(items.begin(), items.end(), [&](const T& stored) { return SameValue()(stored, item); });
    return found == items.end() ? -1 : static_cast<int32_t>(found - items.begin());
  }
  bool Contains(const T& item) const { return IndexOf(item) >= 0; }
  // The position of an equal item, or the complement of the place where the value belongs.
  template <class Less = std::less<>>
  int32_t BinarySearch(const T& value, Less less = {}) const {
    const auto& items = items_->all;
    const auto found = std::lower_bound(items.begin(), items.end(), value, less);
    const auto index = static_cast<int32_t>(found - items.begin());
    // The list must be sorted by `less`. In 10, 20, 30 a search for 20 gives 1. A search for 25
    // stops at index 2 and gives ~2, which is -3; applying ~ again yields 2, the index to insert
    // at. The complement is negative even for place 0, so a negative result means that the value
    // is missing.
    return found != items.end() && !less(value, *found) ? index : ~index;
  }

  void Set(int32_t index, T value) {
    // The index is checked before the version moves, so a failed call disturbs no iteration.
    T& stored = items_->all[checked(index)];
    ++items_->version;
    if (CollectionModified.empty()) {
      stored = std::move(value);
      return;
    }
    // Copies the value into the list, as the original moves into the event. An equal value is
    // stored and reported, too.
    T old = std::exchange(stored, value);
    raise({ListModification::Set, std::move(old), std::move(value), {}, index});
  }
  void Add(T item) {
    if (CollectionModified.empty()) {
      change().push_back(std::move(item));
      return;
    }
    change().push_back(item);
    // Count is read after the item was added, so Count() - 1 is the index of the new item.
    raise({ListModification::Add, {}, std::move(item), {}, Count() - 1});
  }
  template <class Sequence>
  void AddRange(const Sequence& sequence) {
    std::vector<T> added;  // copied first, as the sequence may be this list
    for (const auto& item : sequence) added.emplace_back(item);
    // The old count is the index of the first new item: adding to a list of two reports index 2.
    const int32_t before = Count();
    auto& items = change();
    items.insert(items.end(), added.begin(), added.end());
    if (!CollectionModified.empty()) raise({ListModification::AddRange, {}, {}, std::move(added), before});
  }
  void Insert(int32_t index, T item) {
    // An index equal to the count is allowed and appends. Others are checked before `change`
    // raises the version.
    if (index != Count()) checked(index);
    auto& items = change();
    items.insert(items.begin() + index, item);
    if (!CollectionModified.empty()) raise({ListModification::Insert, {}, std::move(item), {}, index});
  }

  // Removes the first equal item.
  bool Remove(const T& item) {
    // The item may be a reference into this list, so it is not used again once its index is known.
    const int32_t index = IndexOf(item);
    if (index < 0) return false;
    RemoveAt(index);
    return true;
  }
  void RemoveAt(int32_t index) {
    checked(index);
    auto& items = change();
    // Taken out before the erase, which moves the later items over this slot.
    T removed = std::move(items[index]);
    items.erase(items.begin() + index);
    if (!CollectionModified.empty()) raise({ListModification::Remove, {}, std::move(removed), {}, index});
  }
  // Raises an event for each removed item.
  template <class Test>
  int32_t RemoveAll(Test test) {
    const int32_t before = Count();
    if (CollectionModified.empty()) {
      const auto removed = static_cast<int32_t>(std::erase_if(items_->all, test));
      // Without a match the version stays, so a running iteration can go on.
      if (removed > 0) ++items_->version;
      return removed;
    }
    // A handler may destroy the list during RemoveAt. The watch tells, so that the loop stops
    // before it reads a member again.
    const Survival::Watch watch(survival_);
    // Count is read anew each time, as handlers may change the list. After a removal `i` stays,
    // because the next item has moved into its place: removing even numbers from 1, 2, 3, 4 takes
    // out 2 at index 1, keeps 3 there, then takes out 4 at index 2.
    for (int32_t i = 0; i < Count();) {
      if (!test(std::as_const(items_->all[i]))) {
        ++i;
        continue;
      }
      RemoveAt(i);
      if (watch.IsGone()) return i + 1;
    }
    return before - Count();
  }
  void Clear() {
    if (CollectionModified.empty()) {
      // Empties the shared body and raises its version, so a running iteration throws at its next
      // step.
      change().clear();
      return;
    }
    const auto former = std::exchange(items_, std::make_shared<Body>());
    // A count above one means that an iterator still reads the old body, so its items are copied
    // into the event instead of moved.
    const bool isIterated = former.use_count() > 1;
    raise({ListModification::Clear, {}, {}, isIterated ? former->all : std::move(former->all), -1});
  }

 private:
  // Turns a valid index into a size. The end is not valid: index 3 in a list of 3 throws.
  size_t checked(int32_t index) const {
    if (index < 0 || index >= Count()) {
      throw base::OutOfRange("Index " + std::to_string(index) + " lies outside a list of " + std::to_string(Count()));
    }
    return static_cast<size_t>(index);
  }
  // Call this once the arguments are checked and directly before changing the items; a method that
  // bypasses it must raise the version itself, as Set and RemoveAll do.
  std::vector<T>& change() {
    ++items_->version;
    return items_->all;
  }
  void raise(const ModifiedEventArgs& modification) { CollectionModified.raise(modification); }

  std::shared_ptr<Body> items_;
  Survival survival_;
};

template <class Sequence>
auto ToObservableList(const Sequence& sequence) {
  // Items are stored by value, as the decayed element type of the sequence.
  return ObservableList<std::decay_t<decltype(*std::begin(sequence))>>(sequence);
}

}  // namespace game

template <>
struct base::Names<game::ListModification> {
  static constexpr EnumName list[] = {
      {"Set", game::ListModification::Set},           {"Add", game::ListModification::Add},
      {"AddRange", game::ListModification::AddRange}, {"Insert", game::ListModification::Insert},
      {"Remove", game::ListModification::Remove},     {"Clear", game::ListModification::Clear}};
};
