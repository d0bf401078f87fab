// What the program knows about a C++ type at run time: how to make, copy, compare and write its values, and for classes
// their field table. Templates, binding, calls by name, JSON, the wire form, overrides and tools all walk these tables.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/data/names.h"
#include "base/data/ordered.h"
#include "base/data/type_name.h"
#include "base/text/number.h"

namespace base {

enum class Shape : uint8_t { Other, Bool, Int, Real, Text, Enum, Record, Optional, List, Set, Map, Pointer };

struct Type;
struct Record;

// One set of functions for all types that contain other values; functions that make no sense for a shape are null.
struct Container {
  const Type& (*element)() = nullptr;  // maps: the type of the values
  const Type& (*key)() = nullptr;      // maps only
  size_t (*size)(const void* self) = nullptr;
  void (*clear)(void* self) = nullptr;                  // an optional or pointer becomes empty
  void* (*at)(void* self, size_t index) = nullptr;      // lists
  void* (*add)(void* self) = nullptr;                   // lists, optionals, pointers: a fresh element, to be filled in
  void* (*get)(void* self) = nullptr;                   // optionals, pointers: null when empty
  bool (*isDerived)(const void* self) = nullptr;        // pointers: whether the object has more than `element` says
  void (*adopt)(void* self, void* object) = nullptr;    // pointers: takes over an object of the element's type
  void* (*put)(void* self, const void* key) = nullptr;  // maps: the value under a key, made when missing; sets: adds
  void (*each)(const void* self, void* context, void (*visit)(void* context, const void* key, void* value)) = nullptr;
};

struct Type {
  std::string_view name;  // as written in C++: "game::CityData"
  Shape shape = Shape::Other;
  bool isSigned = false;
  uint32_t size = 0, align = 0;
  void (*make)(void* to) = nullptr;                    // null: cannot be made without arguments
  void (*copy)(void* to, const void* from) = nullptr;  // constructs; null: cannot be copied
  void (*assign)(void* to, const void* from) = nullptr;
  void (*destroy)(void* value) = nullptr;
  bool (*equal)(const void* a, const void* b) = nullptr;  // NaN equals NaN
  size_t (*hash)(const void* value) = nullptr;
  std::string (*text)(const void* value) = nullptr;
  EnumTable names;
  const Container* container = nullptr;
  const Record* (*record)() = nullptr;
  const void* extra = nullptr;  // facts added by higher layers: see kTypeExtra

  std::string_view shortName() const;  // "CityData"
};

template <class T>
const Type& typeOf();

// Higher layers specialise this to attach their own facts to a type (references to scene objects do).
template <class T>
inline constexpr const void* kTypeExtra = nullptr;

// ---- field tables -------------------------------------------------------------------------------------------------

class Any;

struct Entry {
  enum class Kind : uint8_t { Field, Property, Call };
  std::string_view name;
  Kind kind = Kind::Field;
  const Type& (*type)() = nullptr;                          // declared type; calls: the argument's type, or null
  void* (*member)(void* object) = nullptr;                  // fields
  void (*read)(const void* object, void* to) = nullptr;     // fields and properties: constructs a copy at `to`
  void (*write)(void* object, const void* from) = nullptr;  // null: read-only
  void (*call)(void* object, const void* argument) = nullptr;
  int number = 0;      // wire number, where there is one
  uint32_t marks = 0;  // meaning is up to the table's owner
  const void* extra = nullptr;

  constexpr Entry wire(int n) const {
    Entry copy = *this;
    copy.number = n;
    return copy;
  }
  constexpr Entry mark(uint32_t m) const {
    Entry copy = *this;
    copy.marks |= m;
    return copy;
  }
  constexpr Entry about(const void* e) const {
    Entry copy = *this;
    copy.extra = e;
    return copy;
  }
};

// Specialised beside each class, outside its namespace. Write it like this if it is short; with field_table.h, a longer
// table is compiled only once:
//
//   template <> struct base::Fields<DialogTween> {
//     using Base = DialogBase;                            // optional: inherited names are joined
//     static constexpr Entry list[] = {
//       field<&DialogTween::InSeconds>("InSeconds"),      // authored and bindable
//       prop<&DialogTween::GetOpen>("GetOpen"),
//       call<&DialogTween::Close>("Close")};
//   };
template <class T>
struct Fields;

template <class T>
concept HasFields = requires {
  Fields<T>::list;
};

namespace detail {

template <class T>
inline constexpr bool isOptional = false;
template <class T>
inline constexpr bool isOptional<std::optional<T>> = true;
template <class T>
inline constexpr bool isVector = false;
template <class T, class A>
inline constexpr bool isVector<std::vector<T, A>> = !std::is_same_v<T, bool>;
template <class T>
inline constexpr bool isOrderedMap = false;
template <class K, class V, class H>
inline constexpr bool isOrderedMap<OrderedMap<K, V, H>> = true;
template <class T>
inline constexpr bool isOrderedSet = false;
template <class K, class H>
inline constexpr bool isOrderedSet<OrderedSet<K, H>> = true;
template <class T>
inline constexpr bool isPointer = false;
template <class T>
inline constexpr bool isPointer<std::shared_ptr<T>> = true;
template <class T>
inline constexpr bool isPointer<std::unique_ptr<T>> = true;

// Containers report themselves copyable and comparable whatever they contain, so this checks their elements.
template <class T, template <class> class Can>
constexpr bool everyElement() {
  if constexpr (isVector<T> || isOptional<T> || isOrderedSet<T>)
    return everyElement<typename T::value_type, Can>();
  else if constexpr (isOrderedMap<T>)
    return everyElement<typename T::mapped_type, Can>();
  else
    return Can<T>::value;
}
template <class T>
    struct CanCompare : std::bool_constant < requires(const T& a, const T& b) {
  { a == b } -> std::convertible_to<bool>;
} > {};
template <class T>
inline constexpr bool isCopyable = everyElement<T, std::is_copy_constructible>();
template <class T>
inline constexpr bool isAssignable = isCopyable<T>&& everyElement<T, std::is_copy_assignable>();
template <class T>
inline constexpr bool isComparable = everyElement<T, CanCompare>();

template <class T>
struct MemberOf;
template <class C, class M>
struct MemberOf<M C::*> {
  using Class = C;
  using Value = M;
};
template <class T>
struct CallOf;
template <class C, class R, class... A>
struct CallOf<R (C::*)(A...)> {
  using Class = C;
  using Result = std::remove_cvref_t<R>;
  using Args = std::tuple<std::remove_cvref_t<A>...>;
};
template <class C, class R, class... A>
struct CallOf<R (C::*)(A...) const> : CallOf<R (C::*)(A...)> {};
template <class C, class R, class... A>
struct CallOf<R (C::*)(A...) noexcept> : CallOf<R (C::*)(A...)> {};
template <class C, class R, class... A>
struct CallOf<R (C::*)(A...) const noexcept> : CallOf<R (C::*)(A...)> {};
}  // namespace detail

template <auto M>
constexpr Entry field(std::string_view name) {
  using Class = typename detail::MemberOf<decltype(M)>::Class;
  using Value = typename detail::MemberOf<decltype(M)>::Value;
  Entry entry;
  entry.name = name;
  entry.type = &typeOf<Value>;
  entry.member = [](void* object) -> void* { return &(static_cast<Class*>(object)->*M); };
  if constexpr (detail::isCopyable<Value>) {
    entry.read = [](const void* object, void* to) { new (to) Value(static_cast<const Class*>(object)->*M); };
  }
  if constexpr (detail::isAssignable<Value>) {
    entry.write = [](void* object, const void* from) {
      static_cast<Class*>(object)->*M = *static_cast<const Value*>(from);
    };
  }
  return entry;
}

// A value that is computed; with a setter it can be written too.
template <auto Get, auto Set = nullptr>
constexpr Entry prop(std::string_view name) {
  using Class = typename detail::CallOf<decltype(Get)>::Class;
  using Value = typename detail::CallOf<decltype(Get)>::Result;
  Entry entry;
  entry.name = name;
  entry.kind = Entry::Kind::Property;
  entry.type = &typeOf<Value>;
  entry.read = [](const void* object, void* to) {
    new (to) Value((const_cast<Class*>(static_cast<const Class*>(object))->*Get)());
  };
  if constexpr (!std::is_same_v<decltype(Set), std::nullptr_t>) {
    entry.write = [](void* object, const void* from) {
      (static_cast<Class*>(object)->*Set)(*static_cast<const Value*>(from));
    };
  }
  return entry;
}

// A function with no argument or one, called by name. Its return value is dropped.
template <auto F>
constexpr Entry call(std::string_view name) {
  using Class = typename detail::CallOf<decltype(F)>::Class;
  using Args = typename detail::CallOf<decltype(F)>::Args;
  static_assert(std::tuple_size_v<Args> <= 1);
  Entry entry;
  entry.name = name;
  entry.kind = Entry::Kind::Call;
  if constexpr (std::tuple_size_v<Args> == 0) {
    entry.call = [](void* object, const void*) { (void)(static_cast<Class*>(object)->*F)(); };
  } else {
    using Arg = std::tuple_element_t<0, Args>;
    entry.type = &typeOf<Arg>;
    entry.call = [](void* object, const void* arg) {
      (void)(static_cast<Class*>(object)->*F)(*static_cast<const Arg*>(arg));
    };
  }
  return entry;
}

// The joined table of a class: inherited entries first, each with the offset of the base it belongs to.
struct Record {
  struct Member {
    const Entry* entry;
    std::ptrdiff_t offset;
    void* part(void* object) const { return static_cast<char*>(object) + offset; }
    const void* part(const void* object) const { return static_cast<const char*>(object) + offset; }
    void* value(void* object) const { return entry->member(part(object)); }  // fields only
    const void* value(const void* object) const { return entry->member(part(const_cast<void*>(object))); }
    Any get(const void* object) const;               // fields and properties
    bool set(void* object, const Any& value) const;  // false: another type, or read-only
  };

  const Type* type;
  const Record* base = nullptr;
  std::vector<Member> members;
  std::unordered_map<std::string_view, size_t> byName;  // a name of the class hides an inherited one

  const Member* find(std::string_view name) const {
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : &members[found->second];
  }

  static Record joined(const Type& type, const Record* base, std::ptrdiff_t baseOffset,
                       std::span<const Entry> ownEntries);
};

template <HasFields T>
const Record& recordOf() {
  static const Record record = [] {
    if constexpr (requires { typename Fields<T>::Base; }) {
      using Base = typename Fields<T>::Base;
      // Any aligned address will do to compute the offset of the base.
      const auto address = reinterpret_cast<T*>(uintptr_t{4096});
      const std::ptrdiff_t offset =
          reinterpret_cast<char*>(static_cast<Base*>(address)) - reinterpret_cast<char*>(address);
      return Record::joined(typeOf<T>(), &recordOf<Base>(), offset, Fields<T>::list);
    } else {
      return Record::joined(typeOf<T>(), nullptr, 0, Fields<T>::list);
    }
  }();
  return record;
}

// ---- how the tables are built -------------------------------------------------------------------------------------

namespace detail {

template <class T>
concept Hashable = requires(const T& a) {
  { std::hash<T>()(a) } -> std::convertible_to<size_t>;
};
template <class T>
concept Written = requires(const T& a) {
  { toText(a) } -> std::convertible_to<std::string>;
};

template <class T>
constexpr Shape shapeOf() {
  if constexpr (std::is_same_v<T, bool>)
    return Shape::Bool;
  else if constexpr (std::is_enum_v<T>)
    return Shape::Enum;
  else if constexpr (std::is_integral_v<T>)
    return Shape::Int;
  else if constexpr (std::is_floating_point_v<T>)
    return Shape::Real;
  else if constexpr (std::is_same_v<T, std::string>)
    return Shape::Text;
  else if constexpr (isOptional<T>)
    return Shape::Optional;
  else if constexpr (isVector<T>)
    return Shape::List;
  else if constexpr (isOrderedSet<T>)
    return Shape::Set;
  else if constexpr (isOrderedMap<T>)
    return Shape::Map;
  else if constexpr (isPointer<T>)
    return Shape::Pointer;
  else if constexpr (HasFields<T>)
    return Shape::Record;
  else
    return Shape::Other;
}

template <class T>
constexpr Container containerOf() {
  Container c;
  if constexpr (isOptional<T>) {
    using V = typename T::value_type;
    c.element = &typeOf<V>;
    c.size = [](const void* s) -> size_t { return static_cast<const T*>(s)->has_value(); };
    c.clear = [](void* s) { static_cast<T*>(s)->reset(); };
    c.get = [](void* s) -> void* { return *static_cast<T*>(s) ? &**static_cast<T*>(s) : nullptr; };
    if constexpr (std::is_default_constructible_v<V>)
      c.add = [](void* s) -> void* { return &static_cast<T*>(s)->emplace(); };
  } else if constexpr (isVector<T>) {
    using V = typename T::value_type;
    c.element = &typeOf<V>;
    c.size = [](const void* s) { return static_cast<const T*>(s)->size(); };
    c.clear = [](void* s) { static_cast<T*>(s)->clear(); };
    c.at = [](void* s, size_t i) -> void* { return &(*static_cast<T*>(s))[i]; };
    if constexpr (std::is_default_constructible_v<V>)
      c.add = [](void* s) -> void* { return &static_cast<T*>(s)->emplace_back(); };
  } else if constexpr (isPointer<T>) {
    using V = typename T::element_type;
    c.element = &typeOf<std::remove_const_t<V>>;
    c.size = [](const void* s) -> size_t { return *static_cast<const T*>(s) != nullptr; };
    c.clear = [](void* s) { static_cast<T*>(s)->reset(); };
    c.get = [](void* s) -> void* { return const_cast<std::remove_const_t<V>*>(static_cast<T*>(s)->get()); };
    if constexpr (std::is_polymorphic_v<V>) {
      c.isDerived = [](const void* s) {
        const V* object = static_cast<const T*>(s)->get();
        return object && typeid(*object) != typeid(V);
      };
    }
    c.adopt = [](void* s, void* object) { static_cast<T*>(s)->reset(static_cast<V*>(object)); };
    if constexpr (std::is_default_constructible_v<V> && !std::is_abstract_v<V>) {
      c.add = [](void* s) -> void* {
        auto* created = new std::remove_const_t<V>();
        static_cast<T*>(s)->reset(created);
        return created;
      };
    }
  } else if constexpr (isOrderedSet<T>) {
    using V = typename T::value_type;
    c.element = &typeOf<V>;
    c.size = [](const void* s) { return static_cast<const T*>(s)->size(); };
    c.clear = [](void* s) { static_cast<T*>(s)->clear(); };
    c.put = [](void* s, const void* key) -> void* {
      static_cast<T*>(s)->add(*static_cast<const V*>(key));
      return nullptr;
    };
    c.each = [](const void* s, void* context, void (*visit)(void*, const void*, void*)) {
      for (const V& item : *static_cast<const T*>(s)) visit(context, &item, nullptr);
    };
  } else if constexpr (isOrderedMap<T>) {
    using K = typename T::key_type;
    using V = typename T::mapped_type;
    c.element = &typeOf<V>;
    c.key = &typeOf<K>;
    c.size = [](const void* s) { return static_cast<const T*>(s)->size(); };
    c.clear = [](void* s) { static_cast<T*>(s)->clear(); };
    if constexpr (std::is_default_constructible_v<V>) {
      c.put = [](void* s, const void* key) -> void* { return &(*static_cast<T*>(s))[*static_cast<const K*>(key)]; };
    }
    c.each = [](const void* s, void* context, void (*visit)(void*, const void*, void*)) {
      for (const auto& [key, value] : *static_cast<const T*>(s)) visit(context, &key, const_cast<V*>(&value));
    };
  }
  return c;
}

template <class T>
inline constexpr Container kContainer = containerOf<T>();

template <class T>
constexpr Type describeType() {
  Type t;
  t.name = typeName<T>();
  t.shape = shapeOf<T>();
  t.extra = kTypeExtra<T>;
  if constexpr (std::is_arithmetic_v<T>) t.isSigned = std::is_signed_v<T>;
  if constexpr (std::is_enum_v<T>) t.isSigned = std::is_signed_v<std::underlying_type_t<T>>;
  t.size = sizeof(T);
  t.align = alignof(T);
  if constexpr (std::is_default_constructible_v<T>) t.make = [](void* to) { new (to) T(); };
  if constexpr (isCopyable<T>) t.copy = [](void* to, const void* from) { new (to) T(*static_cast<const T*>(from)); };
  if constexpr (isAssignable<T>)
    t.assign = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
  if constexpr (std::is_destructible_v<T>) t.destroy = [](void* value) { static_cast<T*>(value)->~T(); };
  if constexpr (std::is_floating_point_v<T>) {
    t.equal = [](const void* a, const void* b) {
      const T x = *static_cast<const T*>(a), y = *static_cast<const T*>(b);
      return x == y || (std::isnan(x) && std::isnan(y));
    };
  } else if constexpr (isComparable<T>) {
    t.equal = [](const void* a, const void* b) -> bool {
      return *static_cast<const T*>(a) == *static_cast<const T*>(b);
    };
  }
  if constexpr (Hashable<T>)
    t.hash = [](const void* value) -> size_t { return std::hash<T>()(*static_cast<const T*>(value)); };
  if constexpr (Named<T>) {
    t.names = Names<T>::list;
    t.text = [](const void* value) { return nameOf(*static_cast<const T*>(value)); };
  } else if constexpr (std::is_enum_v<T>) {
    t.text = [](const void* value) { return std::to_string(static_cast<int64_t>(*static_cast<const T*>(value))); };
  } else if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
    t.text = [](const void* value) { return std::to_string(*static_cast<const T*>(value)); };
  } else if constexpr (std::is_convertible_v<const T&, std::string_view>) {
    t.text = [](const void* value) { return std::string(std::string_view(*static_cast<const T*>(value))); };
  } else if constexpr (isOptional<T>) {
    t.text = [](const void* value) {
      const T& optional = *static_cast<const T*>(value);
      const Type& inner = typeOf<typename T::value_type>();
      return optional && inner.text ? inner.text(&*optional) : std::string();
    };
  } else if constexpr (Written<T>) {
    t.text = [](const void* value) -> std::string { return toText(*static_cast<const T*>(value)); };
  }
  if constexpr (shapeOf<T>() >= Shape::Optional) t.container = &kContainer<T>;
  if constexpr (HasFields<T>) t.record = []() -> const Record* { return &recordOf<T>(); };
  return t;
}

}  // namespace detail

template <class T>
const Type& typeOf() {
  static const Type type = detail::describeType<T>();
  return type;
}

// Creates objects of a family by name. An unknown name gives null.
template <class Family>
class Factory {
 public:
  template <class T>
  void add(std::string name) {
    makers_[std::move(name)] = [] { return std::unique_ptr<Family>(new T()); };
  }
  std::unique_ptr<Family> make(std::string_view name) const {
    const auto found = makers_.find(std::string(name));
    return found == makers_.end() ? nullptr : found->second();
  }
  bool knows(std::string_view name) const { return makers_.count(std::string(name)) > 0; }

 private:
  std::unordered_map<std::string, std::unique_ptr<Family> (*)()> makers_;
};

}  // namespace base
