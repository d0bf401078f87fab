/*
 * Fills C++ objects from wire bytes, guided by the tables of MessageOf. ReadMessage fills an
 * object that already exists, while ReadObject first has to find out from the bytes which class to
 * create. Both look up each field by its number and pass it to readValue for a single value or
 * readElements for a repeated one, which lead back to them for nested messages. Unknown fields are
 * skipped.
 */
#include "base/data/any.h"
#include "base/error/error.h"
#include "base/text/text.h"
#include "game/data/wire/plain.h"
#include "game/data/wire/surrogate.h"
#include "game/data/wire/walk.h"

namespace game::wire {

namespace {

using Encoding = Codec::Encoding;

// Fresh: the value is default-constructed, so a message need not reset it.
enum class Target : uint8_t { Fresh, Used };
void readValue(const Codec& codec, void* value, Target target, ProtoReader& in);

// One entry of a map: its key and its value, in any order.
void readEntry(const Codec& codec, void* map, ProtoReader& in) {
  const base::Type& type = *codec.element->type;
  base::Any value = base::Any::construct(type, type.make);
  std::string key;
  bool hasKey = false;
  const auto token = in.StartSubItem();
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number == 1) {
      in.ReadString(key);
      hasKey = true;
    } else if (number == 2) {
      // Used, because the bytes may contain the value twice; the second must not mix with the
      // first. Without any value the entry keeps the default one.
      readValue(*codec.element, value.data(), Target::Used, in);
    } else {
      in.SkipField();
    }
  }
  in.EndSubItem(token);
  // An empty key that is present is accepted; only a missing one is an error.
  if (!hasKey) throw base::BadFormat("An entry has no key.");
  // `put` returns a slot for a known key too, so a duplicate shows only in the size not growing.
  const size_t before = codec.container->size(map);
  void* slot = codec.container->put(map, &key);
  if (codec.container->size(map) == before)
    throw base::BadFormat("An item with the same key has already been added: " + key);
  type.assign(slot, value.data());
}

// Relies on the field order of the table: parts marked kSubtype are sorted to the front, so the
// first field is the one that must be present.
void requireSubtype(const Codec& element, void* value) {
  const Field& part = element.message->fields.front();
  if (!part.codec->container->get(part.In(value)))
    throw base::WrongType("An element is not of the subtype of its list.");
}

void readElement(const Field& field, void* list, ProtoReader& in) {
  const Codec& codec = *field.codec;
  if (codec.encoding == Encoding::Map) return readEntry(codec, list, in);
  if (codec.encoding == Encoding::Set) {
    const std::string key = in.ReadString();
    codec.container->put(list, &key);
    return;
  }
  void* added = codec.container->add(list);
  readValue(*codec.element, added, Target::Fresh, in);
  if (field.marks & kSubtypesOnly) requireSubtype(*codec.element, added);
}

// A run of elements replaces earlier elements, even those of a previous run.
void readElements(const Field& field, void* list, ProtoReader& in) {
  field.codec->container->clear(list);
  // The caller has already read the first header. Each further one is consumed only if its number
  // matches; another stays pending for the caller's loop. With a and b, then another field, then
  // c, the list ends up with c alone.
  do readElement(field, list, in);
  while (in.TryReadFieldHeader(field.number));
}

struct PlainReader {
  ProtoReader& in;
  void operator()(bool& value) const { value = in.ReadBoolean(); }
  void operator()(int32_t& value) const { value = in.ReadInt32(); }
  void operator()(int64_t& value) const { value = in.ReadInt64(); }
  void operator()(float& value) const { value = in.ReadSingle(); }
  void operator()(double& value) const { value = in.ReadDouble(); }
  void operator()(std::string& text) const { in.ReadString(text); }
  // Creates the text even if it is empty, which keeps it distinct from an absent one.
  void operator()(base::OptText& text) const { in.ReadString(text.emplace()); }
  void operator()(std::vector<uint8_t>& bytes) const { bytes = in.ReadBytes(); }
};

// Reads one value whose header has been consumed. `value` must point to a constructed object of
// the codec's type.
void readValue(const Codec& codec, void* value, Target target, ProtoReader& in) {
  if (VisitPlain(codec, value, PlainReader{in})) return;
  switch (codec.encoding) {
    case Encoding::Surrogate: {
      const auto token = in.StartSubItem();
      codec.surrogate->read(value, in);
      in.EndSubItem(token);
      break;
    }
    case Encoding::Message: {
      // Fields with default values may be missing from the bytes, so old contents would otherwise
      // show through.
      if (target == Target::Used) codec.type->assign(value, codec.message->defaultValue);
      const auto token = in.StartSubItem();
      ReadMessage(*codec.message, value, in);
      in.EndSubItem(token);
      break;
    }
    case Encoding::Optional:
      if (const Message* message = codec.element->message; message && message->HasSubclasses()) {
        const auto token = in.StartSubItem();
        void* object = ReadObject(*message, in);
        // Hands over ownership before EndSubItem, which may throw. The object can be null if its
        // class could not be created.
        codec.container->adopt(value, object);
        in.EndSubItem(token);
      } else {
        readValue(*codec.element, codec.container->add(value), Target::Fresh, in);
      }
      break;
    default:
      break;  // nested lists: already rejected when the table was made
  }
}

}  // namespace

void ReadMessage(const Message& message, void* object, ProtoReader& in) {
  while (const int32_t number = in.ReadFieldHeader()) {
    const Field* field = message.find(number);
    if (!field) {
      in.SkipField();
      continue;
    }
    void* value = field->In(object);
    if (field->marks & kSubtype) {
      // Fields read before the subtype belong to a plain object, which this one replaces.
      message.type->assign(object, message.defaultValue);
    }
    if (!field->codec->IsRepeated()) {
      readValue(*field->codec, value, Target::Used, in);
      continue;
    }
    readElements(*field, value, in);
  }
}

// Returns an object that the caller owns, as a pointer to the class of `message`, or null if
// nothing could be created. Each level handles its own fields and leaves a subclass's part to a
// nested call.
void* ReadObject(const Message& message, ProtoReader& in) {
  struct Owned {
    const Message& message;
    void* object = nullptr;
    // Frees the unfinished object when malformed input throws further down.
    ~Owned() {
      if (object) message.destroy(object);
    }
  } owned{message};
  bool isReplaced = false;
  while (const int32_t number = in.ReadFieldHeader()) {
    if (const Message::Subtype* subtype = message.FindSubtype(number)) {
      const auto token = in.StartSubItem();
      void* object = ReadObject(*subtype->message, in);
      if (owned.object) message.destroy(owned.object);
      // The base part may lie at another address than the subclass object, so the pointer has to
      // be converted. Storing it before EndSubItem means that it is freed if that throws.
      owned.object = object ? subtype->toBase(object) : nullptr;
      // Stays set even if the nested call returned null. The base's own fields are then skipped,
      // and no plain base object takes the place of the subclass.
      isReplaced = true;
      in.EndSubItem(token);
      continue;
    }
    const Field* field = message.find(number);
    // Created only when an own field arrives before any subtype. Should a subtype still follow,
    // this object is destroyed along with what was read into it.
    if (field && !owned.object && !isReplaced && message.create) owned.object = message.create();
    if (!field || !owned.object) {
      in.SkipField();
    } else if (!field->codec->IsRepeated()) {
      readValue(*field->codec, field->In(owned.object), Target::Used, in);
    } else {
      readElements(*field, field->In(owned.object), in);
    }
  }
  // Empty messages, and those with only unknown fields, still yield a default object unless the
  // class is abstract.
  if (!owned.object && !isReplaced && message.create) owned.object = message.create();
  // Clears the holder so that its destructor does not destroy the returned object.
  return std::exchange(owned.object, nullptr);
}

}  // namespace game::wire
