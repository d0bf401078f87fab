/*
 * Follows a path of numbers through the wire descriptions of the messages to one plain field, then
 * reads it or converts a value into it. placeOf checks the record's kind and passes the rest to
 * placeIn, which cuts off one number at a time and descends through messages, subtypes and, with
 * placeInList, list elements. The result is a Place, an address with its codec; without a codec,
 * reads give no value and writes do nothing. Cloning uses the same field tables but no paths.
 */
#include "game/data/definitions/field_access.h"

#include "base/error/error.h"
#include "base/text/number.h"
#include "game/data/records/experiment.h"
#include "game/data/wire/plain.h"

namespace game {

namespace {

using base::Any;
using base::Parse;
using base::Shape;
using wire::Codec;
using wire::Message;
using Encoding = Codec::Encoding;

template <class T>
T parsed(std::string_view text) {
  T value{};
  switch (base::parse(text, value)) {
    case Parse::Ok:
      return value;
    case Parse::Overflow:
      throw base::Overflow("\"" + std::string(text) + "\" does not fit.");
    default:
      throw base::BadFormat("\"" + std::string(text) + "\" is not in the right form.");
  }
}

int32_t takeNumber(std::string_view& path) {
  // For "400~2~3" this takes 400 and leaves "2~3". Without a separator the whole rest is taken,
  // and the limit in the next line leaves an empty path. A path that ends too early thus hands an
  // empty text to the parser.
  const std::string_view first = path.substr(0, path.find('~'));
  path.remove_prefix(std::min(path.size(), first.size() + 1));
  return parsed<int32_t>(first);
}

// Points into the object itself, so it is valid only while that object and the containers on the
// way stay unchanged.
struct Place {
  const Codec* codec = nullptr;  // null: there is no such field
  void* value = nullptr;
};

// Known: the path has already named the subtype, or the list holds only that subtype.
enum class Subtype : uint8_t { Unknown, Known };
Place placeIn(const Message& message, void* object, std::string_view path, Subtype known = Subtype::Unknown);

// The next element in the path, or a field inside it.
Place placeInList(const wire::Field& field, void* list, std::string_view path) {
  const int32_t index = takeNumber(path);
  if (index < 0 || static_cast<size_t>(index) >= field.codec->container->size(list)) {
    throw base::OutOfRange("Index was outside the bounds of the array.");
  }
  const Codec* codec = field.codec->element;
  void* element = field.codec->container->at(list, static_cast<size_t>(index));
  // Such an element is held through a container that may be empty; it has to be opened before its
  // fields can be reached.
  if (codec->encoding == Encoding::Optional) {
    element = codec->container->get(element);
    codec = codec->element;
    if (!element) throw base::NoObject("The element is missing.");
  }
  // In a list marked as holding only the subtype, the path goes on with field numbers at once and
  // does not name the subtype.
  return codec->encoding == Encoding::Message
             ? placeIn(*codec->message, element, path,
                       field.marks & wire::kSubtypesOnly ? Subtype::Known : Subtype::Unknown)
             : Place{codec, element};
}

// A message with a subtype describes it in its first field. The path may name that number first;
// afterwards, numbers are looked up among the shared fields and then in the subtype. If the
// subtype is 5, "5~2" checks that the object has that part, then looks for 2 here, and only if it
// is not found, in the part.
Place placeIn(const Message& message, void* object, std::string_view path, Subtype known) {
  const bool isNarrowed = known == Subtype::Known;
  const wire::Field* subtype =
      !message.fields.empty() && message.fields[0].marks & wire::kSubtype ? &message.fields[0] : nullptr;
  // Kept whole because the number taken next may belong to the subtype, which has to read it
  // again.
  const std::string_view fullPath = path;
  const int32_t number = takeNumber(path);
  const wire::Field* field = message.find(number);
  if (subtype && !isNarrowed && field == subtype) {
    if (!subtype->codec->container->get(subtype->In(object)))
      throw base::WrongType("The object is not of the subtype " + std::to_string(number) + ".");
    // Stays in the same message, so that shared fields can still be found after the subtype has
    // been named.
    return placeIn(message, object, path, Subtype::Known);
  }
  if (subtype && isNarrowed && (!field || field == subtype)) {
    // The number is the subtype's own, not one that all subtypes share.
    void* part = subtype->codec->container->get(subtype->In(object));
    // An absent part counts as "no such field" here, whereas naming the subtype explicitly throws.
    return part ? placeIn(*subtype->codec->element->message, part, fullPath) : Place{};
  }
  if (!field) return {};
  void* value = field->In(object);
  const Codec* codec = field->codec;
  if (codec->encoding == Encoding::List) return placeInList(*field, value, path);
  if (codec->encoding == Encoding::Optional) {
    codec = codec->element;
    // Checked before the container is opened, so this gives no field even if the value is absent.
    if (codec->encoding == Encoding::Surrogate) return {};
    value = field->codec->container->get(value);
    if (!value) throw base::NoObject("Field " + std::to_string(number) + " is missing.");
  }
  if (codec->encoding == Encoding::Message) return placeIn(*codec->message, value, path);
  if (codec->encoding == Encoding::Surrogate || codec->IsRepeated()) return {};
  return {codec, value};
}

Place placeOf(const ProtoData& record, std::string_view path) {
  const Message& message = wire::MessageOf<ProtoData>();
  const Message::Subtype* kind = message.FindSubtype(takeNumber(path));
  if (!kind) return {};
  // An unknown kind number gives no field, but a known one that differs from the record's kind is
  // an error.
  if (message.SubtypeOf(&record) != kind) {
    throw base::WrongType(record.ToString() + " is not a " + std::string(kind->message->type->shortName()) + ".");
  }
  // Records that describe overrides cannot be reached by a path themselves.
  if (kind->message->type == &base::typeOf<ProtoDataOverride>()) return {};
  // The const is dropped because one Place serves both reading and writing. Only store writes
  // through it, and the public writers take a non-const object.
  return placeIn(*kind->message, kind->toSubclass(const_cast<ProtoData*>(&record)), path);
}

// The attribute matters in converted, where the branch that calls this leaves the number unset.
[[noreturn]] void refuse(const Any& value, const Codec& codec) {
  throw base::WrongType("A value of type " + std::string(value.type().shortName()) + " cannot become " +
                        std::string(codec.type->shortName()) + ".");
}

// Copies four raw bytes, so the caller must have checked that the value is an int32_t or an
// enumeration of that size.
int64_t enumNumber(const Any& value) {
  int32_t number;
  __builtin_memcpy(&number, value.data(), sizeof number);
  return number;
}

// Whole numbers and reals take separate ways, since a double cannot hold every int64_t:
// 9007199254740993 would become 9007199254740992.
template <class T>
T converted(const Any& value, const Codec& codec) {
  if (!value) return T{};
  if (const auto* text = value.as<std::string>()) return parsed<T>(*text);
  double real;
  int64_t whole;
  if (const auto* v = value.as<T>()) return *v;
  if (const auto* v = value.as<int32_t>())
    whole = *v;
  else if (const auto* v = value.as<int64_t>())
    whole = *v;
  else if (const auto* v = value.as<bool>())
    whole = *v;
  else if (value.type().shape == Shape::Enum && value.type().size == 4)
    whole = enumNumber(value);
  else {
    if (const auto* v = value.as<float>())
      real = *v;
    else if (const auto* v = value.as<double>())
      real = *v;
    else
      refuse(value, codec);
    // Compared with 0 and not rounded, so that 0.3 gives true.
    if constexpr (std::is_same_v<T, bool>)
      return real != 0;
    else if constexpr (std::is_integral_v<T>)
      return base::rounded<T>(real);
    else
      return static_cast<T>(real);
  }
  if constexpr (std::is_same_v<T, int32_t>) {
    // The cast changes a number that is too large: 3000000000 becomes -1294967296, which differs
    // and throws.
    if (whole != static_cast<int32_t>(whole)) throw base::Overflow(std::to_string(whole) + " does not fit.");
  }
  return static_cast<T>(whole);
}

// The place must have a codec; the callers check this.
void store(const Place& place, const Any& value) {
  const Codec& codec = *place.codec;
  if (codec.type->shape == Shape::Enum) {
    if (!value) throw base::NoObject("An enumeration needs a value.");
    const bool isEnumValue = value.type().shape == Shape::Enum && value.type().size == 4;
    // Texts, int64_t and reals are refused for an enumeration, even where the number would fit.
    if (!isEnumValue && !value.as<int32_t>()) refuse(value, codec);
    *static_cast<int32_t*>(place.value) = static_cast<int32_t>(enumNumber(value));
    return;
  }
  const bool isPlain = wire::VisitPlain(codec, place.value, [&]<class T>(T& to) {
    if constexpr (std::is_arithmetic_v<T>) {
      // The conversion is finished before the assignment, so a value that throws leaves the field
      // as it was.
      to = converted<T>(value, codec);
    } else if constexpr (std::is_same_v<T, std::vector<uint8_t>>) {
      refuse(value, codec);
    } else {
      if (value.as<std::vector<uint8_t>>()) refuse(value, codec);
      to = value ? value.text() : std::string();
    }
  });
  if (!isPlain) refuse(value, codec);
}

// An optional text is returned as a text or as no value.
Any read(const Place& place) {
  if (!place.codec) return {};
  if (place.codec->encoding != Encoding::OptionalText) return Any::copyOf(*place.codec->type, place.value);
  const auto& text = *static_cast<const base::OptText*>(place.value);
  return text ? Any(*text) : Any();
}

}  // namespace

Any GeneratedSerializerOverrides::GetValue(const ProtoData& record, std::string_view path) {
  return read(placeOf(record, path));
}

void GeneratedSerializerOverrides::OverrideValue(ProtoData& record, std::string_view path, const Any& value) {
  if (const Place place = placeOf(record, path); place.codec) store(place, value);
}

Any GeneratedSerializerOverrides::valueIn(const Message& message, void* object, std::string_view path) {
  return read(placeIn(message, object, path));
}

void GeneratedSerializerOverrides::overrideIn(const Message& message, void* object, std::string_view path,
                                              const Any& value) {
  if (const Place place = placeIn(message, object, path); place.codec) store(place, value);
}

std::unique_ptr<ProtoData> GeneratedSerializerOverrides::GeneratedClone(const ProtoData& record) {
  const Message::Subtype* kind = wire::MessageOf<ProtoData>().SubtypeOf(&record);
  if (!kind || kind->message->type == &base::typeOf<ProtoDataOverride>()) return nullptr;
  void* object = kind->message->create();
  // Owned before anything is copied, so that an exception while copying does not leak the object.
  std::unique_ptr<ProtoData> copy(static_cast<ProtoData*>(kind->toBase(object)));
  // Set separately, because copyStored handles only the fields in the table of the record's kind.
  copy->id = record.id;
  copyStored(*kind->message, object, kind->toSubclass(const_cast<ProtoData*>(&record)));
  // Has to come last, as the assigned fields may bring along results of fix-ups.
  copy->ResetFixup();
  return copy;
}

// Both pointers must be to objects of exactly the message's class, as the fields are found by
// their place in it.
void GeneratedSerializerOverrides::copyStored(const Message& message, void* to, const void* from) {
  for (const wire::Field& field : message.fields) field.codec->type->assign(field.In(to), field.In(from));
}

}  // namespace game
