#pragma once

#include <functional>
#include <limits>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace sdk {

// Remembers what a loader gives for the first `capacity` keys; nothing is evicted, later keys are loaded each time.
// The loader runs under the lock and must not use the same cache.
template <class K, class V, class Hash = std::hash<K>>
class AutoCache {
 public:
  explicit AutoCache(std::function<V(const K&)> lazyLoadFunc, size_t capacity = std::numeric_limits<int32_t>::max())
      : load_(std::move(lazyLoadFunc)), capacity_(capacity) {}

  V GetOrCache(const K& key) {
    const std::lock_guard guard(lock_);
    if (const auto found = cache_.find(key); found != cache_.end()) return found->second;
    V value = load_(key);
    if (cache_.size() < capacity_) cache_.emplace(key, value);
    return value;
  }
  size_t Capacity() const { return capacity_; }
  V operator[](const K& key) { return GetOrCache(key); }
  std::vector<K> Keys() const {
    const std::lock_guard guard(lock_);
    std::vector<K> keys;
    for (const auto& entry : cache_) keys.push_back(entry.first);
    return keys;
  }
  std::vector<V> Values() const {
    const std::lock_guard guard(lock_);
    std::vector<V> values;
    for (const auto& entry : cache_) values.push_back(entry.second);
    return values;
  }
  void Flush() {
    const std::lock_guard guard(lock_);
    cache_.clear();
  }

 private:
  const std::function<V(const K&)> load_;
  const size_t capacity_;
  mutable std::mutex lock_;
  std::unordered_map<K, V, Hash> cache_;
};

}  // namespace sdk
