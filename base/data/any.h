// One value of any copyable C++ type together with its type: for binding, log arguments, expressions and overrides.
// Types are exact: `as<float>()` of an int returns null.
#pragma once

#include "base/data/type.h"

namespace base {

class Any {
 public:
  Any() = default;
  template <class T, class V = std::decay_t<T>>
  requires(!std::is_same_v<V, Any> && !std::is_same_v<V, const char*> && !std::is_same_v<V, char*> &&
           std::is_copy_constructible_v<V>) Any(T&& value)
      : type_(&typeOf<V>()) {
    new (storage()) V(std::forward<T>(value));
  }
  Any(const char* text) : Any(std::string(text)) {}
  Any(const Any& other) : type_(other.type_) {
    if (type_) type_->copy(storage(), other.data());
  }
  Any(Any&& other) noexcept : type_(nullptr) { take(other); }
  Any& operator=(Any other) noexcept {
    drop();
    take(other);
    return *this;
  }
  ~Any() { drop(); }

  // Copies the value at an address whose type is known only at run time.
  static Any copyOf(const Type& type, const void* value);
  // Reserves storage for a value, which `construct` creates there.
  template <class F>
  static Any construct(const Type& type, F&& construct) {
    Any any;
    any.type_ = &type;
    try {
      construct(any.storage());
    } catch (...) {
      any.freeStorage();
      throw;
    }
    return any;
  }

  explicit operator bool() const { return type_ != nullptr; }
  const Type& type() const;  // of an empty value: a type named "none"
  const void* data() const { return isInline() ? static_cast<const void*>(buffer_) : pointer(); }
  void* data() { return const_cast<void*>(std::as_const(*this).data()); }

  template <class T>
  const T* as() const {
    return type_ == &typeOf<T>() ? static_cast<const T*>(data()) : nullptr;
  }
  template <class T>
  T* as() {
    return const_cast<T*>(std::as_const(*this).as<T>());
  }
  template <class T>
  T valueOr(T otherwise) const {
    const T* value = as<T>();
    return value ? *value : std::move(otherwise);
  }

  std::string text() const;  // "True", invariant numbers, enumeration names; else the type's name
  friend bool operator==(const Any& a, const Any& b);
  size_t hash() const;

 private:
  static constexpr size_t kInlineBytes = 40;
  bool isInline() const { return !type_ || (type_->size <= kInlineBytes && type_->align <= alignof(std::max_align_t)); }
  void* pointer() const {
    void* storage;
    __builtin_memcpy(&storage, buffer_, sizeof storage);
    return storage;
  }
  void* storage();
  void freeStorage() noexcept;  // frees the storage without destroying the value
  void drop() noexcept;
  void take(Any& other) noexcept;

  const Type* type_ = nullptr;
  alignas(std::max_align_t) unsigned char buffer_[kInlineBytes];
};

}  // namespace base
