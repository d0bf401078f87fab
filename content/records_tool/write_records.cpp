/*
 * Turns a record back into its authored form by walking its field table. writeRecord sets "type",
 * then writeFields and writeValue call each other down through the nested parts. A field is left
 * out if its written form equals that of the class's default object. The record is not changed:
 * the casts that drop const are there for accessors that take plain pointers.
 */
#include "base/data/hash.h"
#include "content/records_tool/expression_text.h"
#include "content/records_tool/records.h"
#include "game/data/records/field_facts.h"
#include "game/data/wire/plain.h"

namespace content {

using base::Value;
using game::wire::Codec;
using game::wire::Field;
using game::wire::Message;
using Encoding = Codec::Encoding;

namespace {

void writeFields(const Message& message, const void* object, base::ValueMap& to);

// By name if it has one; flags as a list of names.
Value writeNumber(const Codec& codec, const game::FieldFacts& facts, int32_t number) {
  // A name for the exact number wins over a list of flags.
  if (const base::EnumName* name = base::findName(codec.type->names, number)) return name->name;
  base::ValueList bits;
  // Collects the bits that no flag has named. With flags 1 and 4, the number 5 becomes two names,
  // but 7 leaves 2 over and is written as a number, as the names alone would lose that bit. Zero
  // becomes an empty list, which is read as zero again.
  int32_t left = number;
  for (const base::EnumName& bit : facts.flags) {
    if (!(left & bit.value)) continue;
    left &= ~static_cast<int32_t>(bit.value);
    bits.push_back(bit.name);
  }
  return left || facts.flags.empty() ? Value(number) : Value(std::move(bits));
}

Value writeValue(const Codec& codec, const game::FieldFacts& facts, const void* value) {
  Value written;
  const bool isPlain = game::wire::VisitPlain(codec, value, [&]<class T>(const T& typed) {
    if constexpr (std::is_same_v<T, int32_t>) {
      written = writeNumber(codec, facts, typed);
    } else if constexpr (std::is_same_v<T, float>) {
      // The shortest text of the float, not all digits of the double that it would become.
      written = std::strtod(base::toExactText(typed).c_str(), nullptr);
    } else if constexpr (std::is_same_v<T, std::vector<uint8_t>>) {
      written = base::base64({reinterpret_cast<const char*>(typed.data()), typed.size()});
    } else {
      written = typed;
    }
  });
  if (isPlain) return written;
  switch (codec.encoding) {
    case Encoding::Surrogate:
      return writeExpression(*static_cast<const game::ProtoExpression*>(value));
    case Encoding::Message: {
      base::ValueMap fields;
      writeFields(*codec.message, value, fields);
      return fields;
    }
    case Encoding::Optional: {
      // A missing content becomes null, which the reader turns back into a missing one.
      const void* content = codec.container->get(const_cast<void*>(value));
      return content ? writeValue(*codec.element, facts, content) : Value();
    }
    case Encoding::List: {
      base::ValueList items;
      for (size_t i = 0, size = codec.container->size(value); i < size; ++i) {
        // Items take the facts of the list's field, as there is no field for a single item.
        items.push_back(writeValue(*codec.element, facts, codec.container->at(const_cast<void*>(value), i)));
      }
      return items;
    }
    // Anything without a written form gives the same empty value for the record and for the
    // default, so writeFields drops it.
    default:
      return {};
  }
}

void writeFields(const Message& message, const void* object, base::ValueMap& to) {
  for (const Field& field : message.fields) {
    const game::FieldFacts& facts = game::FactsOf(*field.entry);
    const void* value = field.In(object);
    if (field.marks & game::wire::kSubtype) {
      // The part's fields go into the same map as the outer ones, where the reader looks for them
      // too. A missing part adds nothing.
      const void* part = field.codec->container->get(const_cast<void*>(value));
      if (part) writeFields(*field.codec->element->message, part, to);
      continue;
    }
    Value written = writeValue(*field.codec, facts, value);
    // Comparing the written forms needs no comparison for each type, and works for lists and
    // nested records as well.
    if (written == writeValue(*field.codec, facts, field.In(message.defaultValue))) continue;
    to.set(field.entry->name, std::move(written));
  }
}

}  // namespace

Value writeRecord(const game::ProtoData& record) {
  base::ValueMap fields;
  fields.set("type", Value(record.TypeName()));
  // The table and the pointer must both be those of the actual class, as the fields are found from
  // the start of that object.
  if (const Message::Subtype* kind = game::wire::MessageOf<game::ProtoData>().SubtypeOf(&record)) {
    writeFields(*kind->message, kind->toSubclass(const_cast<game::ProtoData*>(&record)), fields);
  }
  return fields;
}

}  // namespace content
