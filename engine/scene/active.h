// All enabled objects of one kind, in the order in which they were added. It may change while it is walked: new ones
// wait for the next walk, removed ones are skipped at once.
//
//   class Bell { friend ActiveList<Bell>; int activeIndex_ = -1; ... };   // its index here
#pragma once

#include <vector>

namespace engine {

template <class T>
class ActiveList {
 public:
  void add(T& item) {
    if (item.activeIndex_ >= 0) return;
    item.activeIndex_ = static_cast<int>(all_.size());
    all_.push_back(&item);
  }
  void remove(T& item) {
    if (item.activeIndex_ < 0) return;
    all_[static_cast<size_t>(item.activeIndex_)] = nullptr;
    item.activeIndex_ = -1;
    hasGaps_ = true;
  }

  template <class F>
  void walk(F&& visit) {
    if (runningWalks_ == 0) removeGaps();
    struct Walk {
      int& walks;
      explicit Walk(int& count) : walks(count) { ++walks; }
      ~Walk() { --walks; }
    } const walk(runningWalks_);
    for (size_t i = 0, count = all_.size(); i < count; ++i) {
      if (all_[i]) visit(*all_[i]);
    }
  }

 private:
  void removeGaps() {
    if (!hasGaps_) return;
    std::erase(all_, nullptr);
    for (size_t i = 0; i < all_.size(); ++i) all_[i]->activeIndex_ = static_cast<int>(i);
    hasGaps_ = false;
  }

  std::vector<T*> all_;
  int runningWalks_ = 0;
  bool hasGaps_ = false;
};

}  // namespace engine
