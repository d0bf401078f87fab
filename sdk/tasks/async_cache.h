// A bounded cache for an asynchronous source; the least recently used entry is evicted first. Safe from any thread.
#pragma once

#include <list>
#include <mutex>
#include <optional>

#include "base/data/ordered.h"
#include "sdk/tasks/task.h"

namespace sdk {

template <class TKey, class TValue>
class AsyncCacheBase {
 public:
  using Keys = base::OrderedSet<TKey>;
  using Values = base::OrderedMap<TKey, TValue>;

  explicit AsyncCacheBase(size_t max = 1024) : core_(std::make_shared<Core>()) { core_->max = max; }
  virtual ~AsyncCacheBase() = default;

  size_t Count() const {
    return locked([&] { return core_->cache.size(); });
  }

  // From the cache, or else fetched and stored. Two simultaneous misses fetch twice.
  Task<std::optional<TValue>> Get(TKey key) {
    auto cached = GetDirect(key);
    if (cached) co_return cached;
    const std::weak_ptr alive = core_;
    const auto fetchTask = Fetch(key);
    const auto fetched = co_await fetchTask.inlined();
    const auto core = alive.lock();
    if (!core || !fetched) co_return fetched;
    const std::lock_guard guard(core->lock);
    updateLocked(key, *fetched);
    co_return core->cache.at(key).value;
  }
  // The result omits keys that the source does not know.
  Task<Values> Get(Keys keys) {
    Values found = GetDirect(keys);
    Keys missing;
    for (const TKey& key : keys) {
      if (!found.contains(key)) missing.add(key);
    }
    if (missing.empty()) co_return found;
    const std::weak_ptr alive = core_;
    const auto fetchTask = Fetch(missing);
    const Values fetched = co_await fetchTask.inlined();
    const auto core = alive.lock();
    if (!core) co_return found;
    const std::lock_guard guard(core->lock);
    updateLocked(fetched);
    for (const TKey& key : missing) {
      if (const auto value = core->find(key, Lookup::LeavesOrder)) found.set(key, *value);
    }
    co_return found;
  }

  std::optional<TValue> GetDirect(const TKey& key) {
    return locked([&] { return core_->find(key, Lookup::CountsAsUse); });
  }
  Values GetDirect(const Keys& keys) {
    return locked([&] {
      Values found;
      for (const TKey& key : keys) {
        if (const auto value = core_->find(key, Lookup::CountsAsUse); value) found.set(key, *value);
      }
      return found;
    });
  }

  // Stores values that are missing or newer than the cached ones; returns whether it did, or for which keys.
  bool Update(const TKey& key, const TValue& updated) {
    return locked([&] { return updateLocked(key, updated); });
  }
  Keys Update(const Values& updates) {
    return locked([&] { return updateLocked(updates); });
  }

  void Evict(const TKey& key) {
    locked([&] { core_->evict(key); });
  }
  void EvictAll() {
    locked([&] { core_->clear(); });
  }

 protected:
  virtual Task<std::optional<TValue>> Fetch(const TKey& key) = 0;  // empty if the source has no value
  virtual Task<Values> Fetch(const Keys& keys) = 0;
  virtual bool IsNewer(const TValue& original, const TValue& other) const = 0;  // called under the lock

 private:
  struct Entry {
    typename std::list<TKey>::iterator place;
    TValue value;
  };
  enum class Lookup : uint8_t { CountsAsUse, LeavesOrder };
  struct Core {
    std::mutex lock;
    size_t max;
    base::OrderedMap<TKey, Entry> cache;
    std::list<TKey> order;  // most recently used first

    std::optional<TValue> find(const TKey& key, Lookup lookup) {
      Entry* entry = cache.find(key);
      if (!entry) return {};
      if (lookup == Lookup::CountsAsUse) order.splice(order.begin(), order, entry->place);
      return entry->value;
    }
    void evict(const TKey& key) {
      if (Entry* entry = cache.find(key)) {
        order.erase(entry->place);
        cache.remove(key);
      }
    }
    void evictOldest() {
      const TKey oldest = order.back();
      evict(oldest);
    }
    void clear() {
      cache.clear();
      order.clear();
    }
  };

  template <class F>
  auto locked(F&& work) const {
    const std::lock_guard guard(core_->lock);
    return work();
  }
  enum class Room : uint8_t { Make, IsEnough };
  bool updateLocked(const TKey& key, const TValue& updated, Room room = Room::Make) {
    if (Entry* entry = core_->cache.find(key)) {
      core_->order.splice(core_->order.begin(), core_->order, entry->place);
      if (!IsNewer(entry->value, updated)) return false;
      entry->value = updated;
      return true;
    }
    if (room == Room::Make && !core_->order.empty() && core_->cache.size() >= core_->max) core_->evictOldest();
    core_->order.push_front(key);
    core_->cache.set(key, Entry{core_->order.begin(), updated});
    return true;
  }
  Keys updateLocked(const Values& updates) {
    Keys storedKeys;
    if (updates.size() > core_->max) core_->clear();
    while (!updates.empty() && !core_->order.empty() && core_->cache.size() + updates.size() > core_->max)
      core_->evictOldest();
    for (const auto& [key, value] : updates) {
      if (updateLocked(key, value, Room::IsEnough)) storedKeys.add(key);
    }
    return storedKeys;
  }

  const std::shared_ptr<Core> core_;  // responses may arrive after the cache is destroyed
};

}  // namespace sdk
