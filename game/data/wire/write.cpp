/*
 * Writes objects as protobuf messages by walking their field tables. WriteObject nests the part of
 * a subclass and then lets WriteMessage write the fields of the class itself. WriteMessage chooses
 * by encoding between its fast paths, lists, keyed entries and single values. writeValue writes a
 * value without its header, which the caller must have written just before, and goes back to
 * WriteMessage or WriteObject for nested classes.
 */
#include "base/error/error.h"
#include "base/text/text.h"
#include "game/data/wire/plain.h"
#include "game/data/wire/surrogate.h"
#include "game/data/wire/walk.h"

namespace game::wire {

namespace {

using Encoding = Codec::Encoding;

// Single values equal to their type's zero are left out; classes and surrogates are always written.
bool isZero(const Codec& codec, const void* value) {
  // Stays false for classes and surrogates, because VisitPlain calls the function for plain values
  // alone.
  bool isZero = codec.encoding == Encoding::Optional && !codec.container->get(const_cast<void*>(value));
  VisitPlain(codec, value, [&isZero]<class T>(const T& plain) { isZero = plain == T(); });
  return isZero;
}

struct PlainWriter {
  ProtoWriter& out;
  void operator()(bool value) const { out.WriteBoolean(value); }
  void operator()(int32_t value) const { out.WriteInt32(value); }
  void operator()(int64_t value) const { out.WriteInt64(value); }
  void operator()(float value) const { out.WriteSingle(value); }
  void operator()(double value) const { out.WriteDouble(value); }
  void operator()(const std::string& text) const { out.WriteString(text); }
  // A field without text is dropped by isZero beforehand, so a missing text gets here as a list
  // element or a map value, where leaving it out would lose an entry.
  void operator()(const base::OptText& text) const {
    if (!text) throw base::NoObject("A missing text cannot be written as an element.");
    out.WriteString(*text);
  }
  void operator()(const std::vector<uint8_t>& bytes) const { out.WriteBytes(bytes); }
};

void writeValue(const Codec& codec, const void* value, ProtoWriter& out) {
  if (VisitPlain(codec, value, PlainWriter{out})) return;
  switch (codec.encoding) {
    case Encoding::Surrogate: {
      const auto token = out.StartSubItem();
      codec.surrogate->write(value, out);
      out.EndSubItem(token);
      break;
    }
    case Encoding::Message: {
      const auto token = out.StartSubItem();
      WriteMessage(*codec.message, value, out);
      out.EndSubItem(token);
      break;
    }
    case Encoding::Optional: {
      const void* inner = codec.container->get(const_cast<void*>(value));
      const Message* message = codec.element->message;
      // An object without subclasses goes through its element's codec, which opens the sub-item
      // itself. One with subclasses needs WriteObject below, or the fields of its derived class
      // would be lost.
      if (inner && !(message && message->HasSubclasses())) return writeValue(*codec.element, inner, out);
      // A null element of a list is written as an empty message.
      if (!inner && !message) throw base::NoObject("A missing value cannot be written as an element.");
      const auto token = out.StartSubItem();
      if (inner) WriteObject(*message, inner, out);
      out.EndSubItem(token);
      break;
    }
    default:
      break;
  }
}

// A set repeats the field with just the key. A map repeats it with a small message, key in field 1
// and value in field 2: {"a": 0} gives one entry with both fields, as zeros are not dropped here.
// Keys must be std::string.
void writeEntries(const Field& field, const void* map, ProtoWriter& out) {
  struct Context {
    const Field& field;
    ProtoWriter& out;
  } context{field, out};
  // The callback captures nothing and gets what it needs through the context pointer, which need
  // only live during the call.
  field.codec->container->each(map, &context, [](void* context, const void* key, void* value) {
    const auto& [field, out] = *static_cast<Context*>(context);
    out.WriteFieldHeader(field.tag);
    if (field.encoding == Encoding::Set) return out.WriteString(*static_cast<const std::string*>(key));
    const auto token = out.StartSubItem();
    out.WriteFieldHeader(1, WireType::String);
    out.WriteString(*static_cast<const std::string*>(key));
    out.WriteFieldHeader(2, field.codec->element->GetWireType());
    writeValue(*field.codec->element, value, out);
    out.EndSubItem(token);
  });
}

// Elements are written even when zero, so that positions and length survive: {0, 7} gives two
// items. An empty list writes nothing.
void writeList(const Field& field, const void* list, ProtoWriter& out) {
  const base::Container& container = *field.codec->container;
  const Codec& element = *field.codec->element;
  void* items = const_cast<void*>(list);
  for (size_t i = 0, size = container.size(list); i < size; ++i) {
    out.WriteFieldHeader(field.tag);
    writeValue(element, container.at(items, i), out);
  }
}

}  // namespace

void WriteMessage(const Message& message, const void* object, ProtoWriter& out) {
  for (const Field& field : message.fields) {
    const void* value = field.In(object);
    // Fast path for the common types.
    if (field.encoding == Encoding::Int32) {
      const int32_t number = *static_cast<const int32_t*>(value);
      if (number == 0) continue;
      out.WriteFieldHeader(field.tag);
      out.WriteInt32(number);
    } else if (field.encoding == Encoding::Text) {
      const std::string& text = *static_cast<const std::string*>(value);
      if (text.empty() && !message.writesEmptyTexts) continue;
      out.WriteFieldHeader(field.tag);
      out.WriteString(text);
    } else if (field.encoding == Encoding::List) {
      writeList(field, value, out);
    } else if (field.encoding > Encoding::List) {
      // Relies on the order of the enumeration: whatever comes after List must be a keyed
      // container that writeEntries can handle.
      writeEntries(field, value, out);
    } else if (!isZero(*field.codec, value)) {
      out.WriteFieldHeader(field.tag);
      writeValue(*field.codec, value, out);
    }
  }
}

// The subclass comes before the fields of its base, one sub-item per level. For C derived from B
// derived from A, the message of A holds that of B, which holds that of C, and the result of the
// innermost level is passed up.
bool WriteObject(const Message& message, const void* object, ProtoWriter& out) {
  const Message::Subtype* subtype = message.SubtypeOf(object);
  bool isKnownClass = subtype || message.classOf(object) == *message.info;
  if (subtype) {
    out.WriteFieldHeader(subtype->tag, WireType::String);
    const auto token = out.StartSubItem();
    // The pointer is converted because the offsets in the subclass's table count from the subclass
    // object.
    isKnownClass = WriteObject(*subtype->message, subtype->toSubclass(const_cast<void*>(object)), out);
    out.EndSubItem(token);
  }
  WriteMessage(message, object, out);
  return isKnownClass;
}

}  // namespace game::wire
