// How a class travels in the protocol-buffers wire format. Its field table says it all; nothing is written by hand:
//
//   struct PaintBuilding : Transaction {
//     base::OptText CityId;
//     int32_t X = 0;
//     std::vector<CurrencyPair> Costs;
//     bool shown = false;                                           // no number: stays in memory
//   };
//   template <> struct base::Fields<game::PaintBuilding> {
//     using Base = game::Transaction;                               // only for classes below a base class, with
//     static constexpr int tag = 493;                               // the number under which the base holds them
//     static constexpr Entry list[] = {field<&game::PaintBuilding::CityId>("CityId").wire(1),
//                                      field<&game::PaintBuilding::X>("X").wire(2),
//                                      field<&game::PaintBuilding::Costs>("Costs").wire(3),
//                                      field<&game::PaintBuilding::shown>("shown")};
//   };
//
// Tables of many fields are better read once than with every include of their header. Then the header says only
// `CITY_FIELDS(Point);` or `CITY_FIELDS_BELOW(PaintBuilding, Transaction, 493);` behind the namespace, and one .cpp
//
//   CITY_TABLE(PaintBuilding, field<&T::CityId>("CityId").wire(1), field<&T::X>("X").wire(2));
//
// What a member may be:
//   bool, float, double, int32_t, int64_t (ZigZag), enumerations of 32 bits;
//   std::string: left out when empty, unless its class says `static constexpr bool emptyTextsTravel = true`;
//   base::OptText: left out when absent, so an empty text arrives as one;
//   std::vector<uint8_t>: bytes; base::OffsetDate, base::TimeSpan, base::Guid;
//   a class with a field table: always written; in std::optional or a smart pointer: left out when absent;
//   std::vector<any of these>, base::OrderedSet<std::string>, base::OrderedMap<std::string, any of these>. Lists and
//   maps of objects hold std::shared_ptr: types must be copyable.
//
// Classes below a base class. A pointer to the base carries any of them: the message of the base then begins with the
// subclass's own fields, nested under its tag; the base's own fields follow. The base needs a virtual destructor and a
// table too (`std::array<Entry, 0> list{}` if it has no fields), and once at start each module makes its classes known:
//
//   wire::registerSubtypes<PaintBuilding, MergeTiles, TimeBasedTransaction>();
//
// A small struct that may be more than itself needs no subclass: the extra part is a std::optional member with the
// subtype's number and the mark `kSubtype`. A list whose elements must all have that part is marked `kSubtypesOnly`.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <typeinfo>
#include <utility>
#include <vector>

#include "base/data/field_table.h"
#include "game/data/wire/proto_writer.h"

namespace game::wire {

inline constexpr uint32_t kSubtype = 1u << 31;       // of a member
inline constexpr uint32_t kSubtypesOnly = 1u << 30;  // of a list

struct Message;
struct Surrogate;

// How the values of one C++ type travel.
struct Codec {
  enum class Form : uint8_t {
    Boolean,
    Int32,
    Int64,
    Single,
    Double,
    Text,
    MaybeText,
    Bytes,
    Surrogate,
    Message,
    Held,
    List,
    Set,
    Map
  };
  Form form;
  const base::Type* type;
  const base::Holder* holder = nullptr;  // Held, List, Set, Map
  const Codec* element = nullptr;        // of these
  const Message* message = nullptr;      // Message
  const Surrogate* surrogate = nullptr;

  bool repeated() const { return form >= Form::List; }
  WireType wireType() const;  // of a list: of its elements
};

struct Field {
  int number;
  uint32_t marks;
  std::ptrdiff_t offset;
  const Codec* codec;
  const base::Entry* entry;
  Codec::Form form;  // of the codec
  uint32_t tag;      // number and wire type, as they stand before the value

  void* in(void* object) const { return static_cast<char*>(object) + offset; }
  const void* in(const void* object) const { return static_cast<const char*>(object) + offset; }
};

// One level of a message: the fields that a class declares itself, in the order in which they are written.
struct Message {
  struct Subtype {
    int tag;
    const Message* message;
    void* (*up)(void* subtype);  // from the subclass to the class of this level, and back
    void* (*down)(void* object);
  };

  const base::Type* type;
  std::vector<Field> fields;
  std::vector<uint8_t> byNumber;  // place in `fields` plus 1, for small numbers
  const void* fresh = nullptr;    // a value as the constructor leaves it
  bool emptyTexts = false;        // travel

  // Classes with subclasses.
  void* (*create)() = nullptr;  // null: abstract
  void (*drop)(void* object) = nullptr;
  const std::type_info& (*classOf)(const void* object) = nullptr;
  const std::type_info* info = nullptr;
  std::vector<Subtype> subtypes;  // direct ones, by tag
  // The way to every class below, found by the address of its type_info: a table with room to spare.
  struct Way {
    const std::type_info* info = nullptr;
    int tag = 0;
    const Subtype* subtype = nullptr;
  };
  std::vector<Way> ways;

  bool family() const { return drop != nullptr; }

  const Field* find(int number) const {
    if (static_cast<size_t>(number) < byNumber.size()) {
      return byNumber[number] ? &fields[byNumber[number] - 1] : nullptr;
    }
    return findLarge(number);
  }
  const Field* findLarge(int number) const;
  const Subtype* subtype(int tag) const;
  // The way down to the class of an object of this family; null when the object is of this very class, or unknown.
  const Subtype* subtypeOf(const void* object) const {
    return ways.empty() ? nullptr : ways[placeOf(&classOf(object))].subtype;
  }
  size_t placeOf(const std::type_info* info) const {
    size_t at = reinterpret_cast<uintptr_t>(info) >> 4;
    for (;; ++at) {
      at &= ways.size() - 1;
      if (!ways[at].info || ways[at].info == info) return at;
    }
  }
};

// The table of a type, made at first use. Throws BadArgument for a type that cannot travel.
const Message& messageOf(const base::Type& type);
template <class T>
const Message& messageOf() {
  static const Message& message = messageOf(base::typeOf<T>());
  return message;
}

namespace detail {

struct Class {
  const std::type_info& info;
  void (*drop)(void* object);
  const std::type_info& (*classOf)(const void* object);
  void* (*create)() = nullptr;
  bool emptyTexts = false;
};

template <class T>
Class classFor() {
  Class facts{typeid(T), [](void* object) { delete static_cast<T*>(object); },
              [](const void* object) -> const std::type_info& { return typeid(*static_cast<const T*>(object)); }};
  if constexpr (std::is_default_constructible_v<T>) facts.create = []() -> void* { return new T(); };
  if constexpr (requires { T::emptyTextsTravel; }) facts.emptyTexts = T::emptyTextsTravel;
  return facts;
}

void join(const base::Type& base, const Class& baseClass, const base::Type& type, const Class& own,
          Message::Subtype subtype);

template <class T>
void registerSubtype() {
  using Base = typename base::Fields<T>::Base;
  static_assert(std::has_virtual_destructor_v<Base>);
  join(base::typeOf<Base>(), classFor<Base>(), base::typeOf<T>(), classFor<T>(),
       {base::Fields<T>::tag, nullptr, [](void* t) -> void* { return static_cast<Base*>(static_cast<T*>(t)); },
        [](void* b) -> void* { return static_cast<T*>(static_cast<Base*>(b)); }});
}

}  // namespace detail

// Intermediate bases go before their own subclasses. Classes that are known already are skipped.
template <class... T>
void registerSubtypes() {
  (detail::registerSubtype<T>(), ...);
}

}  // namespace game::wire

// For classes of the namespace `game`; used outside of it.
#define CITY_FIELDS(Class) CITY_FIELDS_OF(game, Class)
#define CITY_FIELDS_BELOW(Class, BaseClass, Tag)    \
  template <>                                       \
  struct base::Fields<game::Class> {                \
    using Base = game::BaseClass;                   \
    static constexpr int tag = Tag;                 \
    struct Table;                                   \
    static const std::span<const base::Entry> list; \
  }
#define CITY_TABLE(Class, ...) CITY_TABLE_OF(game, Class, __VA_ARGS__)
