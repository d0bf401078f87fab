// Containers that iterate in order of first insertion. Replacing a value keeps its place, a new entry takes the place
// that was freed last, and only `clear` resets the order: stored games depend on it. A change during iteration,
// overwriting included, makes the next step throw.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/error/error.h"

namespace base {

// All text types hash alike, so a look-up needs no std::string.
template <class K>
struct KeyHash {
  template <class Q>
  size_t operator()(const Q& key) const {
    // A custom key type that converts to std::string_view takes this branch too, so its equality
    // must agree with that of its text.
    if constexpr (std::is_convertible_v<const Q&, std::string_view>) {
      return std::hash<std::string_view>()(std::string_view(key));
    } else if constexpr (std::is_enum_v<Q> || std::is_integral_v<Q>) {
      // The map keeps 32 bits of this and masks the low ones. Without the shift, keys that are
      // multiples of 65536 would all have zeros there and share one chain. The cast extends the
      // sign, so -1 hashes alike in every signed width.
      return static_cast<size_t>(static_cast<uint64_t>(key) * 0x9E3779B97F4A7C15ull >> 16);
    } else {
      // Uses the hash of K, not of Q, so that a key of another type lands in the same chain as the
      // stored one.
      return std::hash<K>()(key);
    }
  }
};

[[noreturn]] void throwChangedDuringWalk();
[[noreturn]] void throwNoKey();

// Entries live in `slots_` in order of their places; `index_` holds the heads of hash chains that
// run through the slots by number. A removed entry leaves a free slot behind, so the others keep
// their places. While there are few slots, `index_` stays empty and searches go through the slots
// one by one.
template <class K, class V, class Hash = KeyHash<K>>
class OrderedMap {
 public:
  using key_type = K;
  using mapped_type = V;
  using value_type = std::pair<const K, V>;

 private:
  // Ends a hash chain, and also means "no free slot" and "not found".
  static constexpr int32_t kEnd = -1;
  // Place 0 is stored as -3 and place 5 as -8, and -3 - (-8) gives 5 again. All these values lie
  // below kEnd, which is how `used` tells free slots apart.
  static constexpr int32_t kFreeEnd = -2;       // free places are chained through `next`, as -3 - place
  static constexpr size_t kMinIndexedSize = 9;  // smaller maps are searched linearly

  // The union leaves the lifetime of `item` to this class: it exists exactly while `next` is kEnd
  // or more. Whoever constructs or destroys an item must change `next` along with it.
  struct Slot {
    int32_t next = kFreeEnd;
    uint32_t hash = 0;
    union {
      value_type item;
    };
    Slot() {}
    // The cast lets the key be moved although the pair declares it const; otherwise each growth
    // would copy all keys. Being noexcept makes the vector move its slots when it grows.
    Slot(Slot&& other) noexcept : next(other.next), hash(other.hash) {
      if (used()) new (&item) value_type(std::move(const_cast<K&>(other.item.first)), std::move(other.item.second));
    }
    Slot(const Slot& other) : next(other.next), hash(other.hash) {
      if (used()) new (&item) value_type(other.item);
    }
    ~Slot() {
      if (used()) item.~value_type();
    }
    Slot& operator=(const Slot&) = delete;
    bool used() const { return next >= kEnd; }
  };

  // An iterator holds a place, not a pointer, and the map's version at its creation. Only `++`
  // compares versions: a loop that changes the map and breaks off at once does not throw.
  template <bool Const>
  class Walk {
   public:
    using Map = std::conditional_t<Const, const OrderedMap, OrderedMap>;
    using value_type = OrderedMap::value_type;
    using reference = std::conditional_t<Const, const value_type&, value_type&>;
    using pointer = std::conditional_t<Const, const value_type*, value_type*>;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::forward_iterator_tag;

    Walk() = default;
    Walk(Map* map, size_t index) : map_(map), at_(index), version_(map->version_) { skipFreeSlots(); }
    reference operator*() const { return map_->slots_[at_].item; }
    pointer operator->() const { return &map_->slots_[at_].item; }
    Walk& operator++() {
      if (version_ != map_->version_) throwChangedDuringWalk();
      ++at_;
      skipFreeSlots();
      return *this;
    }
    Walk operator++(int) {
      Walk before = *this;
      ++*this;
      return before;
    }
    // Compares places only, so both iterators must belong to the same map.
    friend bool operator==(const Walk& a, const Walk& b) { return a.at_ == b.at_; }
    friend bool operator==(const Walk& a, std::default_sentinel_t) { return a.ended(); }
    // A default-constructed iterator has no map and counts as ended.
    bool ended() const { return !map_ || at_ >= map_->slots_.size(); }

   private:
    void skipFreeSlots() {
      while (at_ < map_->slots_.size() && !map_->slots_[at_].used()) ++at_;
    }
    Map* map_ = nullptr;
    size_t at_ = 0;
    uint32_t version_ = 0;
  };

 public:
  using iterator = Walk<false>;
  using const_iterator = Walk<true>;

  OrderedMap() = default;
  // For a repeated key the last value wins, at the place of the first.
  OrderedMap(std::initializer_list<value_type> items) {
    for (const auto& item : items) set(item.first, item.second);
  }
  // Copies slot by slot, free ones included, so the numbers in `index_` stay right and the copy
  // will reuse places in the same order as the original.
  OrderedMap(const OrderedMap&) = default;
  OrderedMap(OrderedMap&& other) noexcept { swap(other); }
  // The copy is made first: if that throws, this map is unchanged.
  OrderedMap& operator=(const OrderedMap& other) {
    if (this != &other) {
      OrderedMap copy(other);
      swap(copy);
    }
    return *this;
  }
  // Leaves `other` empty. The old entries go with `taken`, when this map already holds its new
  // ones.
  OrderedMap& operator=(OrderedMap&& other) noexcept {
    if (this != &other) {
      const uint32_t version = version_;
      OrderedMap taken(std::move(other));
      swap(taken);
      version_ = version + 1;
    }
    return *this;
  }
  // Versions are advanced, not exchanged: an iterator over either map could otherwise meet the
  // very version it remembers and walk on through foreign entries.
  void swap(OrderedMap& other) noexcept {
    slots_.swap(other.slots_);
    index_.swap(other.index_);
    std::swap(firstFreeSlot_, other.firstFreeSlot_);
    std::swap(count_, other.count_);
    ++version_;
    ++other.version_;
  }

  size_t size() const { return count_; }
  bool empty() const { return count_ == 0; }
  iterator begin() { return {this, 0}; }
  const_iterator begin() const { return {this, 0}; }
  std::default_sentinel_t end() const { return {}; }

  // Pointers and references are valid until the next insertion: write m.set("b", m.at("a")), not m["b"] = m["a"].
  template <class Q>
  V* find(const Q& key) {
    const int32_t index = locate(key);
    return index < 0 ? nullptr : &slots_[index].item.second;
  }
  template <class Q>
  const V* find(const Q& key) const {
    // The cast is harmless because `find` itself changes nothing; the result is const again.
    return const_cast<OrderedMap*>(this)->find(key);
  }
  template <class Q>
  bool contains(const Q& key) const {
    return locate(key) >= 0;
  }
  template <class Q>
  V& at(const Q& key) {
    V* value = find(key);
    if (!value) throwNoKey();
    return *value;
  }
  template <class Q>
  const V& at(const Q& key) const {
    return const_cast<OrderedMap*>(this)->at(key);
  }
  // Returns a copy, which later insertions do not affect.
  template <class Q>
  V valueOr(const Q& key, V otherwise) const {
    const V* value = find(key);
    return value ? *value : std::move(otherwise);
  }

  // Stores the value, new or in place of the old one. True when the key is new.
  template <class Q, class T>
  bool set(Q&& key, T&& value) {
    // Advanced even when only a value is replaced, so a loop over the map throws at its next step.
    // In that case `key` is not moved from.
    ++version_;
    if (const int32_t index = locate(key); index >= 0) {
      slots_[index].item.second = std::forward<T>(value);
      return false;
    }
    insert(std::forward<Q>(key), std::forward<T>(value));
    return true;
  }
  // Leaves an old value alone. True when the key is new.
  template <class Q, class T>
  bool add(Q&& key, T&& value) {
    // With a known key nothing happens: neither argument is moved from, and running iterations go
    // on.
    if (locate(key) >= 0) return false;
    ++version_;
    insert(std::forward<Q>(key), std::forward<T>(value));
    return true;
  }
  // For keys known to be new, as in a reader; skips the search.
  template <class Q, class T>
  void addNew(Q&& key, T&& value) {
    // A key that is present after all would get a second slot, be counted twice, and still be
    // found after one `remove`.
    ++version_;
    insert(std::forward<Q>(key), std::forward<T>(value));
  }
  template <class Q>
  V& operator[](Q&& key) {
    // Counts as a change even if the key exists and the value is only read; inside a loop over the
    // map use `find` or `at`.
    ++version_;
    int32_t index = locate(key);
    if (index < 0) index = insert(std::forward<Q>(key), V());
    return slots_[index].item.second;
  }

  template <class Q>
  bool remove(const Q& key) {
    const int32_t index = locate(key);
    if (index < 0) return false;
    ++version_;
    // Must come before `next` is overwritten below, as the chain still runs through this slot.
    unlink(index);
    Slot& slot = slots_[index];
    // Destroyed last, once the map is consistent again: the destructor may change this map.
    const value_type removed(std::move(const_cast<K&>(slot.item.first)), std::move(slot.item.second));
    slot.item.~value_type();
    // The freed slot becomes the head of the free chain. After removing places 2 and then 5, slot
    // 2 holds -2 and slot 5 holds -5; the next new entry takes place 5, the one after it place 2.
    slot.next = firstFreeSlot_ == kEnd ? kFreeEnd : -3 - firstFreeSlot_;
    firstFreeSlot_ = index;
    --count_;
    return true;
  }
  void clear() {
    ++version_;
    slots_.clear();
    index_.clear();
    firstFreeSlot_ = kEnd;
    count_ = 0;
  }
  // May move the slots, which ends the validity of pointers into the map, but iterators go on, as
  // they hold places.
  void reserve(size_t count) { slots_.reserve(count); }

  std::vector<K> keys() const {
    std::vector<K> result;
    result.reserve(count_);
    for (const auto& slot : slots_)
      if (slot.used()) result.push_back(slot.item.first);
    return result;
  }

  // The same entries, in any order.
  friend bool operator==(const OrderedMap& a, const OrderedMap& b) {
    // With equal counts and unique keys it is enough to look up the entries of `a` in `b`.
    if (a.count_ != b.count_) return false;
    for (const auto& slot : a.slots_) {
      if (!slot.used()) continue;
      const V* other = b.find(slot.item.first);
      if (!other || !(*other == slot.item.second)) return false;
    }
    return true;
  }

 private:
  // The place of a key, or kEnd. A key of another type must hash like the equal K; if not, it is
  // found in small maps and missed as soon as there is an index.
  template <class Q>
  int32_t locate(const Q& key) const {
    if (index_.empty()) {
      for (size_t i = 0; i < slots_.size(); ++i)
        if (slots_[i].used() && slots_[i].item.first == key) return static_cast<int32_t>(i);
      return kEnd;
    }
    const auto hash = static_cast<uint32_t>(Hash()(key));
    // The mask works because the size of `index_` is a power of two. Comparing the stored hashes
    // first avoids most comparisons of keys.
    for (int32_t index = index_[hash & (index_.size() - 1)]; index != kEnd; index = slots_[index].next)
      if (slots_[index].hash == hash && slots_[index].item.first == key) return index;
    return kEnd;
  }

  // Takes the place freed last, or else a new one at the end, and returns it. It does not search
  // and leaves `version_` to the caller.
  template <class Q, class T>
  int32_t insert(Q&& key, T&& value) {
    int32_t index = firstFreeSlot_;
    if (index != kEnd) {
      Slot& slot = slots_[index];
      const int32_t next = slot.next == kFreeEnd ? kEnd : -3 - slot.next;
      new (&slot.item) value_type(std::piecewise_construct, std::forward_as_tuple(std::forward<Q>(key)),
                                  std::forward_as_tuple(std::forward<T>(value)));
      // Moved on only after the construction: if that throws, the slot is still free and still in
      // the chain.
      firstFreeSlot_ = next;
    } else {
      index = static_cast<int32_t>(slots_.size());
      if (index == static_cast<int32_t>(slots_.capacity())) {
        // Built before the slots are moved: key and value may refer into this map.
        value_type item(std::piecewise_construct, std::forward_as_tuple(std::forward<Q>(key)),
                        std::forward_as_tuple(std::forward<T>(value)));
        Slot& slot = slots_.emplace_back();
        new (&slot.item) value_type(std::move(const_cast<K&>(item.first)), std::move(item.second));
      } else {
        Slot& slot = slots_.emplace_back();
        try {
          new (&slot.item) value_type(std::piecewise_construct, std::forward_as_tuple(std::forward<Q>(key)),
                                      std::forward_as_tuple(std::forward<T>(value)));
        } catch (...) {
          // The slot is still marked free, so removing it does not touch the item that was never
          // built.
          slots_.pop_back();
          throw;
        }
      }
    }
    // From here on the slot counts as used, and its destructor destroys the item.
    slots_[index].next = kEnd;
    ++count_;
    // The ninth slot creates an index of 32 heads, the 33rd slot one of 128. Rebuilding links the
    // new entry too, hence the `else`.
    if (slots_.size() > index_.size() && slots_.size() >= kMinIndexedSize) {
      reindex();
    } else if (!index_.empty()) {
      link(index);
    }
    return index;
  }

  // Puts the slot at the head of its chain. The hash is stored only here, so it means nothing
  // while there is no index.
  void link(int32_t index) {
    Slot& slot = slots_[index];
    slot.hash = static_cast<uint32_t>(Hash()(slot.item.first));
    int32_t& head = index_[slot.hash & (index_.size() - 1)];
    slot.next = head;
    head = index;
  }
  void unlink(int32_t index) {
    if (index_.empty()) return;
    // Points at the number to be replaced, be it the head or the `next` of a slot, so the first in
    // a chain is no special case. The slot must be in the chain, as the search has no other end.
    int32_t* link = &index_[slots_[index].hash & (index_.size() - 1)];
    while (*link != index) link = &slots_[*link].next;
    *link = slots_[index].next;
  }
  void reindex() {
    size_t size = 16;
    while (size < slots_.size() * 2) size *= 2;
    index_.assign(size, kEnd);
    // Free slots are left out: linking one would overwrite its `next` and break the free chain.
    for (size_t i = 0; i < slots_.size(); ++i)
      if (slots_[i].used()) link(static_cast<int32_t>(i));
  }

  std::vector<Slot> slots_;
  // Empty, or a power of two in size.
  std::vector<int32_t> index_;
  int32_t firstFreeSlot_ = kEnd;
  // Used slots only; `slots_.size()` includes the free ones.
  uint32_t count_ = 0;
  uint32_t version_ = 0;
};

// A map with empty values, so order, reuse of places and the check during iteration are those of
// OrderedMap.
template <class K, class Hash = KeyHash<K>>
class OrderedSet {
  // Comparing maps compares their values too, so even this needs an equality.
  struct Nothing {
    friend bool operator==(Nothing, Nothing) { return true; }
  };
  using Map = OrderedMap<K, Nothing, Hash>;

 public:
  using value_type = K;

  // There is no mutable iterator: changing an item in place would leave it in the chain of its old
  // hash.
  class const_iterator {
   public:
    using value_type = K;
    using reference = const K&;
    using pointer = const K*;
    using difference_type = std::ptrdiff_t;
    using iterator_category = std::forward_iterator_tag;
    const_iterator() = default;
    explicit const_iterator(typename Map::const_iterator it) : at_(it) {}
    const K& operator*() const { return at_->first; }
    const K* operator->() const { return &at_->first; }
    const_iterator& operator++() {
      ++at_;
      return *this;
    }
    const_iterator operator++(int) { return const_iterator(at_++); }
    friend bool operator==(const const_iterator& a, const const_iterator& b) { return a.at_ == b.at_; }
    friend bool operator==(const const_iterator& a, std::default_sentinel_t end) { return a.at_ == end; }

   private:
    typename Map::const_iterator at_;
  };

  OrderedSet() = default;
  OrderedSet(std::initializer_list<K> items) {
    for (const K& item : items) add(item);
  }
  size_t size() const { return map_.size(); }
  bool empty() const { return map_.empty(); }
  template <class Q>
  bool contains(const Q& key) const {
    return map_.contains(key);
  }
  template <class Q>
  bool add(Q&& key) {  // true when it is new
    // Adding a present item changes nothing, so it does not disturb a running iteration.
    return map_.add(std::forward<Q>(key), Nothing());
  }
  template <class Q>
  bool remove(const Q& key) {
    return map_.remove(key);
  }
  void clear() { map_.clear(); }
  void reserve(size_t count) { map_.reserve(count); }
  std::vector<K> items() const { return map_.keys(); }
  const_iterator begin() const { return const_iterator(std::as_const(map_).begin()); }
  std::default_sentinel_t end() const { return {}; }
  friend bool operator==(const OrderedSet& a, const OrderedSet& b) { return a.map_ == b.map_; }

 private:
  Map map_;
};

}  // namespace base
