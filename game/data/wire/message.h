// How a class is encoded in the protocol-buffers wire format. Its field table is all that is needed:
//
//   struct PlantTree : Transaction {
//     base::OptText CityId;
//     int32_t X = 0;
//     std::vector<CurrencyPair> Costs;
//     bool shown = false;                                           // no number: not encoded
//   };
//   template <> struct base::Fields<game::PlantTree> {
//     using Base = game::Transaction;                               // only for classes with a base class, with
//     static constexpr int tag = 512;                               // the number of this subclass in the base
//     static constexpr Entry list[] = {field<&game::PlantTree::CityId>("CityId").wire(1),
//                                      field<&game::PlantTree::X>("X").wire(2),
//                                      field<&game::PlantTree::Costs>("Costs").wire(3),
//                                      field<&game::PlantTree::shown>("shown")};
//   };
//
// Put large tables into one .cpp, so that they are not compiled with every include. The header then only has
// `CITY_FIELDS(Point);` or `CITY_FIELDS_DERIVED(PlantTree, Transaction, 512);` after the namespace, and the .cpp
//
//   CITY_TABLE(PlantTree, field<&T::CityId>("CityId").wire(1), field<&T::X>("X").wire(2));
//
// Allowed types of members:
//   bool, float, double, int32_t, int64_t (ZigZag), 32-bit enumerations;
//   std::string: left out if empty, unless its class has `static constexpr bool writesEmptyTexts = true`;
//   base::OptText: left out if absent, so an empty text is kept;
//   std::vector<uint8_t>: bytes; base::OffsetDate, base::TimeSpan, base::Guid;
//   a class with a field table: always written; in std::optional or a smart pointer: left out if absent;
//   std::vector<any of these>, base::OrderedSet<std::string>, base::OrderedMap<std::string, any of these>. Lists and
//   maps of objects hold std::shared_ptr, as types must be copyable.
//
// Subclasses: a pointer to the base class can hold any of them. The message of the base then begins with the subclass's
// own fields, nested under its tag; the base's own fields follow. The base needs a virtual destructor and a table, too
// (`std::array<Entry, 0> list{}` if it has no fields), and each module registers its classes once at start:
//
//   wire::RegisterSubtypes<PaintBuilding, MergeTiles, TimeBasedTransaction>();
//
// A small struct with an optional extra part needs no subclass: make the extra part a std::optional member with the
// subtype's number and the mark `kSubtype`. Mark a list whose elements must all have that part with `kSubtypesOnly`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <typeinfo>
#include <vector>

#include "base/data/field_table.h"
#include "game/data/wire/proto_writer.h"

namespace game::wire {

inline constexpr uint32_t kSubtype = 1u << 31;       // for a member
inline constexpr uint32_t kSubtypesOnly = 1u << 30;  // for a list

struct Message;
struct Surrogate;

// How the values of one C++ type are encoded.
struct Codec {
  enum class Encoding : uint8_t {
    Boolean,
    Int32,
    Int64,
    Single,
    Double,
    Text,
    OptionalText,
    Bytes,
    Surrogate,
    Message,
    Optional,  // or a pointer
    List,
    Set,
    Map
  };
  Encoding encoding;
  const base::Type* type;
  const base::Container* container = nullptr;  // Optional, List, Set, Map
  const Codec* element = nullptr;              // for the same
  const Message* message = nullptr;            // for Message
  const Surrogate* surrogate = nullptr;

  bool IsRepeated() const { return encoding >= Encoding::List; }
  WireType GetWireType() const;  // for a list: that of its elements
};

struct Field {
  int number;
  uint32_t marks;
  std::ptrdiff_t offset;
  const Codec* codec;
  const base::Entry* entry;
  Codec::Encoding encoding;  // same as codec->encoding
  uint32_t tag;              // number and wire type, as written before the value

  void* In(void* object) const { return static_cast<char*>(object) + offset; }
  const void* In(const void* object) const { return static_cast<const char*>(object) + offset; }
};

// One level of a message: the fields declared by one class, in writing order.
struct Message {
  struct Subtype {
    int tag;
    const Message* message;
    void* (*toBase)(void* subtype);  // converts a pointer from the subclass to this class; `toSubclass` is the reverse
    void* (*toSubclass)(void* object);
  };

  const base::Type* type;
  std::vector<Field> fields;
  std::vector<uint8_t> byNumber;       // place in `fields` plus 1, for small numbers
  const void* defaultValue = nullptr;  // a default-constructed value
  bool writesEmptyTexts = false;

  // For classes with subclasses.
  void* (*create)() = nullptr;  // null: abstract
  void (*destroy)(void* object) = nullptr;
  const std::type_info& (*classOf)(const void* object) = nullptr;
  const std::type_info* info = nullptr;
  std::vector<Subtype> subtypes;  // direct ones, sorted by tag
  // The direct subtype that leads to each derived class: a hash table by the address of its type_info.
  struct SubclassSlot {
    const std::type_info* info = nullptr;
    int tag = 0;
    const Subtype* subtype = nullptr;
  };
  std::vector<SubclassSlot> slots;

  bool HasSubclasses() const { return destroy != nullptr; }

  const Field* find(int number) const {
    if (static_cast<size_t>(number) < byNumber.size()) {
      return byNumber[number] ? &fields[byNumber[number] - 1] : nullptr;
    }
    return FindLarge(number);
  }
  const Field* FindLarge(int number) const;
  const Subtype* FindSubtype(int tag) const;
  // The subtype that leads to the object's class; null if the object is of this very class, or unknown.
  const Subtype* SubtypeOf(const void* object) const {
    return slots.empty() ? nullptr : slots[SlotOf(&classOf(object))].subtype;
  }
  size_t SlotOf(const std::type_info* info) const {
    size_t index = reinterpret_cast<uintptr_t>(info) >> 4;
    for (;; ++index) {
      index &= slots.size() - 1;
      if (!slots[index].info || slots[index].info == info) return index;
    }
  }
};

// The table of a type, created at first use. Throws BadArgument if the type cannot be encoded.
const Message& MessageOf(const base::Type& type);
template <class T>
const Message& MessageOf() {
  static const Message& message = MessageOf(base::typeOf<T>());
  return message;
}

namespace detail {

struct Class {
  const std::type_info& info;
  void (*destroy)(void* object);
  const std::type_info& (*classOf)(const void* object);
  void* (*create)() = nullptr;
  bool writesEmptyTexts = false;
};

template <class T>
Class ClassFor() {
  Class facts{typeid(T), [](void* object) { delete static_cast<T*>(object); },
              [](const void* object) -> const std::type_info& { return typeid(*static_cast<const T*>(object)); }};
  if constexpr (std::is_default_constructible_v<T>) facts.create = []() -> void* { return new T(); };
  if constexpr (requires { T::writesEmptyTexts; }) facts.writesEmptyTexts = T::writesEmptyTexts;
  return facts;
}

void LinkSubtype(const base::Type& base, const Class& baseClass, const base::Type& type, const Class& ownClass,
                 Message::Subtype subtype);

template <class T>
void RegisterSubtype() {
  using Base = typename base::Fields<T>::Base;
  static_assert(std::has_virtual_destructor_v<Base>);
  LinkSubtype(base::typeOf<Base>(), ClassFor<Base>(), base::typeOf<T>(), ClassFor<T>(),
              {base::Fields<T>::tag, nullptr, [](void* t) -> void* { return static_cast<Base*>(static_cast<T*>(t)); },
               [](void* b) -> void* { return static_cast<T*>(static_cast<Base*>(b)); }});
}

}  // namespace detail

// Register intermediate bases before their subclasses. Known classes are skipped.
template <class... T>
void RegisterSubtypes() {
  (detail::RegisterSubtype<T>(), ...);
}

}  // namespace game::wire

// Use these for records, actions and all else that is stored or sent, with a number for each field; for what only
// templates set or read, use BINDABLE or AUTHORED (game/shell/bindable.h). Write them outside of the namespace `game`.
#define CITY_FIELDS(Class) CITY_FIELDS_OF(game, Class)
#define CITY_FIELDS_DERIVED(Class, BaseClass, Tag)  \
  template <>                                       \
  struct base::Fields<game::Class> {                \
    using Base = game::BaseClass;                   \
    static constexpr int tag = Tag;                 \
    struct Table;                                   \
    static const std::span<const base::Entry> list; \
  }
#define CITY_TABLE(Class, ...) CITY_TABLE_OF(game, Class, __VA_ARGS__)
