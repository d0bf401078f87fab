/*
 * Turns messages into readable text, and reads and writes objects whose class is known only at run
 * time. The text is built by one recursive walk over the wire description, in which messages,
 * containers and single values call each other and append to one string. For the run-time classes,
 * a model gives each type a number at its first use, and the stream functions ask for that number
 * before they write or read. The serializer creates the model when it is first needed and keeps
 * it, so the numbers stay valid as long as the serializer lives.
 */
#include "game/forms/proto_serializer.h"

#include <algorithm>

#include "base/data/type.h"
#include "game/data/wire/walk.h"

namespace game {

namespace {

struct Shown {
  bool compact;
  std::string text;
  int depth = 0;

  // Starts a field or a closing brace. At depth 2 this is a line break and four spaces, or a
  // single space if compact.
  void line() {
    if (compact)
      text += ' ';
    else
      text.append(1, '\n').append(static_cast<size_t>(depth) * 2, ' ');
  }

  // Writes a subclass's fields first, as in the message.
  void fields(const wire::Message& message, const void* object) {
    // Each level calls itself for its subclass before writing its own fields, so with three levels
    // the lowest one comes first. The cast only satisfies the signature of `toSubclass`; nothing
    // is changed.
    if (const wire::Message::Subtype* subtype = message.HasSubclasses() ? message.SubtypeOf(object) : nullptr)
      fields(*subtype->message, subtype->toSubclass(const_cast<void*>(object)));
    for (const wire::Field& field : message.fields) {
      line();
      text.append(field.entry->name).append(": ");
      value(*field.codec, field.In(object));
    }
  }

  void object(const wire::Message& message, const void* object) {
    const wire::Message* exact = &message;
    const void* self = object;
    // Follows the subtypes down to the real class of the object, only to show its name. The fields
    // below start again from the declared message, as `fields` makes the same descent itself.
    while (const wire::Message::Subtype* subtype = exact->HasSubclasses() ? exact->SubtypeOf(self) : nullptr) {
      exact = subtype->message;
      self = subtype->toSubclass(const_cast<void*>(self));
    }
    text.append(exact->type->shortName()).append(" {");
    ++depth;
    fields(message, object);
    --depth;
    // Comes after the depth is lowered, so that the brace lines up with the start of the object. A
    // compact message without fields becomes its name and "{ }".
    line();
    text += '}';
  }

  void value(const wire::Codec& codec, const void* data) {
    switch (codec.encoding) {
      case wire::Codec::Encoding::Message:
        return object(*codec.message, data);
      case wire::Codec::Encoding::Optional:
        if (const void* inner = codec.container->get(const_cast<void*>(data))) return value(*codec.element, inner);
        text += "null";
        return;
      case wire::Codec::Encoding::List:
        text += '[';
        for (size_t i = 0, size = codec.container->size(data); i < size; ++i) {
          if (i) text += ", ";
          value(*codec.element, codec.container->at(const_cast<void*>(data), i));
        }
        text += ']';
        return;
      case wire::Codec::Encoding::Set:
      case wire::Codec::Encoding::Map:
        return entries(codec, data);
      case wire::Codec::Encoding::Bytes:
        text += std::to_string(static_cast<const std::vector<uint8_t>*>(data)->size()) + " bytes";
        return;
      default:
        text += codec.type->text ? codec.type->text(data) : std::string(codec.type->shortName());
    }
  }

  // Writes a set as {a, b} and a map as {a: 1, b: 2}. Keys are read as `std::string`, so other key
  // types must not get here.
  void entries(const wire::Codec& codec, const void* data) {
    struct Context {
      Shown& to;
      const wire::Codec& codec;
      bool first = true;
    } context{*this, codec};
    text += '{';
    // The lambda captures nothing, so what it needs travels through the context pointer.
    codec.container->each(data, &context, [](void* at, const void* key, void* item) {
      auto& [to, codec, first] = *static_cast<Context*>(at);
      if (!std::exchange(first, false)) to.text += ", ";
      to.text += *static_cast<const std::string*>(key);
      // Without an item there is only a key to show, as in a set.
      if (!item) return;
      to.text += ": ";
      to.value(*codec.element, item);
    });
    text += '}';
  }
};

std::string shown(const wire::Message& message, const void* value, bool compact) {
  Shown shown{compact, {}};
  shown.object(message, value);
  // A member of a local variable is not moved by a plain return, so the move is written out.
  return std::move(shown.text);
}

class PlainClasses final : public DisplayableTypeModel {
 public:
  int32_t GetKeyImpl(const base::Type& typ) override {
    const auto known = std::ranges::find(types_, &typ);
    // For an unknown type this is the current size, which is the index it gets below: with two
    // types known, the third gets 2. Types are only appended, so a key never changes its meaning,
    // and a rejected type takes no number.
    const auto key = static_cast<int32_t>(known - types_.begin());
    if (known != types_.end()) return key;
    const wire::Message& message = wire::MessageOf(typ);  // throws if the class cannot be serialised
    if (message.HasSubclasses() || typ.record()->base) throw base::BadArgument("Invalid type!");  // needs its envelope
    types_.push_back(&typ);
    return key;
  }
  void Serialize(int32_t key, const base::Any& value, ProtoWriter& writer) override {
    wire::WriteMessage(wire::MessageOf(typeOf(key)), value.data(), writer);
  }
  base::Any Deserialize(int32_t key, const base::Any& value, ProtoReader& reader) override {
    const base::Type& type = typeOf(key);
    base::Any object = value ? value : base::Any::construct(type, type.make);
    wire::ReadMessage(wire::MessageOf(type), object.data(), reader);
    return object;
  }
  std::string DisplayProtoBuf(const base::Any& value, bool compact) override {
    return shown(wire::MessageOf(value.type()), value.data(), compact);
  }

 private:
  // `at` throws for a key that was never given out, and for a negative one too, as the cast makes
  // it huge.
  const base::Type& typeOf(int32_t key) const { return *types_.at(static_cast<size_t>(key)); }
  std::vector<const base::Type*> types_;  // by key
};

}  // namespace

void DisplayableTypeModel::Serialize(std::ostream& stream, const base::Any& obj) {
  ProtoWriter writer;
  // The object is written in full before the stream is touched, so an exception up to here leaves
  // the stream as it was.
  Serialize(GetKeyImpl(obj.type()), obj, writer);
  stream << writer.Take();
}

base::Any DisplayableTypeModel::Deserialize(std::istream& stream, const base::Any&, const base::Type& typ) {
  const std::string bytes(std::istreambuf_iterator<char>(stream), {});
  ProtoReader reader(bytes);
  // The stream is read to its end, and the empty value makes the model build a new object.
  return Deserialize(GetKeyImpl(typ), {}, reader);
}

DisplayableTypeModel& ProtoSerializer::GetTypeModel() {
  if (typeModel_) return *typeModel_;
  const TypeModelMaker make = GetTypeModelType();
  if (!make) {
    throw base::BadOperation(
        "No type model defined to serialize with.  Please make sure it has been generated, or choose Qorvane -> "
        "ProtoBuf -> Generate ProtoBuf Serializer.");
  }
  // Stored only once it exists, so a call that throws leaves the next one free to try again.
  typeModel_ = make();
  return *typeModel_;
}

ProtoSerializer::TypeModelMaker ProtoSerializer::GetTypeModelType() const {
  // The lambda must return the base pointer type exactly to convert to `TypeModelMaker`.
  return [] { return std::unique_ptr<DisplayableTypeModel>(std::make_unique<PlainClasses>()); };
}

std::string ProtoSerializer::display(const wire::Message& message, const void* value, bool compact) {
  return shown(message, value, compact);
}

}  // namespace game
