#include "game/forms/proto_serializer.h"

#include "base/data/type.h"

namespace game {

namespace {

struct Shown {
  bool compact;
  std::string text;
  int depth = 0;

  void line() {
    if (compact)
      text += ' ';
    else
      text.append(1, '\n').append(static_cast<size_t>(depth) * 2, ' ');
  }

  // Of a family: the fields of the subclass first, as they travel.
  void fields(const wire::Message& message, const void* object) {
    if (const wire::Message::Subtype* subtype = message.family() ? message.subtypeOf(object) : nullptr)
      fields(*subtype->message, subtype->down(const_cast<void*>(object)));
    for (const wire::Field& field : message.fields) {
      line();
      text.append(field.entry->name).append(": ");
      value(*field.codec, field.in(object));
    }
  }

  void object(const wire::Message& message, const void* object) {
    const wire::Message* exact = &message;
    const void* self = object;
    while (const wire::Message::Subtype* subtype = exact->family() ? exact->subtypeOf(self) : nullptr) {
      exact = subtype->message;
      self = subtype->down(const_cast<void*>(self));
    }
    text.append(exact->type->shortName()).append(" {");
    ++depth;
    fields(message, object);
    --depth;
    line();
    text += '}';
  }

  void value(const wire::Codec& codec, const void* held) {
    switch (codec.form) {
      case wire::Codec::Form::Message:
        return object(*codec.message, held);
      case wire::Codec::Form::Held:
        if (const void* inner = codec.holder->get(const_cast<void*>(held))) return value(*codec.element, inner);
        text += "null";
        return;
      case wire::Codec::Form::List:
        text += '[';
        for (size_t i = 0, size = codec.holder->size(held); i < size; ++i) {
          if (i) text += ", ";
          value(*codec.element, codec.holder->at(const_cast<void*>(held), i));
        }
        text += ']';
        return;
      case wire::Codec::Form::Set:
      case wire::Codec::Form::Map:
        return entries(codec, held);
      case wire::Codec::Form::Bytes:
        text += std::to_string(static_cast<const std::vector<uint8_t>*>(held)->size()) + " bytes";
        return;
      default:
        text += codec.type->text ? codec.type->text(held) : std::string(codec.type->shortName());
    }
  }

  void entries(const wire::Codec& codec, const void* held) {
    struct Context {
      Shown& to;
      const wire::Codec& codec;
      bool first = true;
    } context{*this, codec};
    text += '{';
    codec.holder->each(held, &context, [](void* at, const void* key, void* item) {
      auto& [to, codec, first] = *static_cast<Context*>(at);
      if (!std::exchange(first, false)) to.text += ", ";
      to.text += *static_cast<const std::string*>(key);
      if (!item) return;
      to.text += ": ";
      to.value(*codec.element, item);
    });
    text += '}';
  }
};

}  // namespace

std::string ProtoSerializer::display(const wire::Message& message, const void* value, bool compact) {
  Shown shown{compact, {}};
  shown.object(message, value);
  return std::move(shown.text);
}

}  // namespace game
