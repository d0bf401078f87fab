// Enters systems into the session's list, and takes them out before they end: declare it after them.
#pragma once

#include <functional>
#include <type_traits>
#include <vector>

namespace game {

class RootEntries {
 public:
  RootEntries() = default;
  RootEntries(const RootEntries&) = delete;
  ~RootEntries() {
    for (const auto& remove : removals_) remove();
  }
  template <class T>
  void Add(T*& entry, std::type_identity_t<T>* system) {
    entry = system;
    removals_.push_back([&entry] { entry = nullptr; });
  }

 private:
  std::vector<std::function<void()>> removals_;
};

}  // namespace game
