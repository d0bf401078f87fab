// The result of a search in the scene; test it like a pointer. Using an empty one throws a NoObject that names what is
// missing and where, which guards report instead of ending the game. Use it within one call; to keep the object, store
// a Ref.
#pragma once

#include <string_view>

#include "base/data/type_name.h"

namespace engine {

class SceneObject;

namespace detail {
// "Screen/Shop has no engine::Label above it."
[[noreturn]] void throwMissing(const SceneObject* searched, std::string_view type, const char* where);
const char* lastingPlace(std::string_view path);  // " at Panel/Row", valid until the program ends
}  // namespace detail

template <class T>
class Found {
 public:
  Found(std::nullptr_t = nullptr) {}
  // `where` follows the name of the type in the message.
  Found(T* target, const SceneObject* searched, const char* where)
      : target_(target), searchedObject_(searched), where_(where) {}

  operator T*() const { return target_; }
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!target_) detail::throwMissing(searchedObject_, base::typeName<T>(), where_);
    return *target_;
  }

 private:
  T* target_ = nullptr;
  const SceneObject* searchedObject_ = nullptr;
  const char* where_ = "";
};

}  // namespace engine
