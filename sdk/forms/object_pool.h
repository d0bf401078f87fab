// Keeps released objects for reuse. They are not reset, unless a listener does it.
#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace sdk {

template <class T>
class ObjectPool {
 public:
  using Listener = std::function<void(T&)>;
  explicit ObjectPool(Listener onGet = {}, Listener onRelease = {})
      : onGet_(std::move(onGet)), onRelease_(std::move(onRelease)) {}

  std::unique_ptr<T> Get() {  // the last released object, or a new one
    std::unique_ptr<T> element;
    if (stack_.empty()) {
      element = std::make_unique<T>();
    } else {
      element = std::move(stack_.back());
      stack_.pop_back();
    }
    if (onGet_) onGet_(*element);
    return element;
  }
  void Release(std::unique_ptr<T> element) {
    if (!element) return;
    if (onRelease_) onRelease_(*element);
    stack_.push_back(std::move(element));
  }

 private:
  const Listener onGet_, onRelease_;
  std::vector<std::unique_ptr<T>> stack_;
};

}  // namespace sdk
