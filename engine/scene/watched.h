// An authored field that tells its component of each change, whether by code, a template, a clip or a binding.
//
//   Watched<TextAlign> align{this, TextAlign::Start};   // in the class; a real change calls its onFieldChanged()
//   watched<&Label::align>("align")                     // in its field table
#pragma once

#include "base/data/type.h"
#include "engine/scene/component.h"

namespace engine {

template <class T>
class Watched {
 public:
  using Value = T;
  explicit Watched(Component* owner, T value = {}) : owner_(owner), value_(std::move(value)) {}
  Watched(const Watched&) = delete;
  Watched& operator=(const Watched& other) { return *this = other.value_; }
  Watched& operator=(const T& value) {
    if (value == value_) return *this;
    value_ = value;
    owner_->fieldChanged();
    return *this;
  }

  operator const T&() const { return value_; }
  const T& operator*() const { return value_; }
  const T* operator->() const { return &value_; }

 private:
  Component* const owner_;
  T value_;
};

template <auto M>
constexpr base::Entry watched(std::string_view name) {
  using Class = typename base::detail::MemberOf<decltype(M)>::Class;
  using Value = typename base::detail::MemberOf<decltype(M)>::Value::Value;
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Property;
  entry.type = &base::typeOf<Value>;
  entry.read = [](const void* object, void* to) { new (to) Value(*(static_cast<const Class*>(object)->*M)); };
  entry.write = [](void* object, const void* from) {
    static_cast<Class*>(object)->*M = *static_cast<const Value*>(from);
  };
  return entry;
}

}  // namespace engine
