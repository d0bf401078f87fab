/*
 * Builds the tables that describe how C++ types map to the wire format, and links subclasses to
 * their bases. A Message describes the fields of a record and a Codec describes one type of value;
 * their two builders call each other as they walk down the member types. The tables refer to one
 * another by address, so each sits in its own heap block and is kept for the whole process.
 * Building and linking hold one lock, but lookups in a finished table take none, so subclasses
 * must be registered before other threads read with these tables.
 */
#include "game/data/wire/message.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "base/error/error.h"
#include "base/text/text.h"
#include "game/data/wire/surrogate.h"

namespace game::wire {

namespace {

using base::Shape;
using Encoding = Codec::Encoding;

// All tables of the process. They are created once and never destroyed.
class Tables {
 public:
  static Tables& all() {
    static Tables* tables = new Tables();
    return *tables;
  }

  // Recursive because building a table runs outside code, such as a type's default constructor in
  // `fill`, and a call to MessageOf from there would lock again on the same thread.
  std::recursive_mutex lock;

  // Returns the table of a record, building it at the first request. The caller must hold `lock`.
  // References to map entries survive the nested insertions made by `fill`, since an unordered_map
  // does not move its elements when it grows.
  Message& message(const base::Type& type) {
    auto& entry = messages_[&type];
    if (entry) return *entry;
    if (!type.record) throw base::BadArgument("Invalid type!");
    entry = std::make_unique<Message>();
    Message& message = *entry;  // registered before its fields are read, as they may contain it again
    message.type = &type;
    fill(message, *type.record());
    return message;
  }

 private:
  void fill(Message& message, const base::Record& record) {
    // A record lists its base's members first. They are left to the base's own table, so that each
    // level of a class hierarchy describes just its own fields.
    const size_t inherited = record.base ? record.base->members.size() : 0;
    for (size_t i = inherited; i < record.members.size(); ++i) {
      const base::Entry& entry = *record.members[i].entry;
      if (entry.number <= 0) continue;
      if (!entry.member) throw base::BadArgument(std::string(entry.name) + " is computed and cannot be written.");
      // Any aligned address works for finding the member's offset.
      char* const address = reinterpret_cast<char*>(uintptr_t{4096});
      const std::ptrdiff_t offset = static_cast<char*>(entry.member(address)) - address;
      const Codec& codec = this->codec(entry.type());
      // The number goes above the three bits of the wire type: a text with number 3 gets 3 << 3 |
      // 2 = 26.
      const auto tag = static_cast<uint32_t>(entry.number) << 3 | static_cast<uint32_t>(codec.GetWireType());
      message.fields.push_back({entry.number, entry.marks, offset, &codec, &entry, codec.encoding, tag});
    }
    // A subtype's own fields come first, because reading them may reset the object.
    std::sort(message.fields.begin(), message.fields.end(), [](const Field& a, const Field& b) {
      const bool isSubtypeA = a.marks & kSubtype, isSubtypeB = b.marks & kSubtype;
      return isSubtypeA != isSubtypeB ? isSubtypeA : a.number < b.number;
    });
    for (size_t i = 0; i < message.fields.size(); ++i) {
      const auto number = static_cast<size_t>(message.fields[i].number);
      // `byNumber` stores the place plus 1, so that 0 can mean "no such field". With the numbers
      // 1, 2 and 40 it has 41 entries, and entry 40 holds 3. Numbers from 64 on are left out to
      // keep it small; `find` looks them up with FindLarge.
      if (number >= 64) continue;
      if (message.byNumber.size() <= number) message.byNumber.resize(number + 1);
      message.byNumber[number] = static_cast<uint8_t>(i + 1);
    }
    const base::Type& type = *message.type;
    if (type.make) {
      // Constructed in raw storage, as the type is known only at run time. Readers copy this value
      // over an object to reset it, so it must stay unchanged.
      void* defaultValue = ::operator new(type.size, std::align_val_t(type.align));
      type.make(defaultValue);
      message.defaultValue = defaultValue;
    }
  }

  const Codec& codec(const base::Type& type) {
    auto& entry = codecs_[&type];
    if (entry) return *entry;
    entry = std::make_unique<Codec>();
    Codec& codec = *entry;
    codec.type = &type;
    codec.container = type.container;
    const auto refuse = [&] {
      throw base::BadArgument("Invalid type! " + std::string(type.name) + " cannot be written.");
    };
    // A surrogate takes precedence over the shape, so a type that has one is not examined further.
    codec.surrogate = SurrogateOf(type);
    if (codec.surrogate) return codec.encoding = Encoding::Surrogate, codec;
    switch (type.shape) {
      case Shape::Bool:
        codec.encoding = Encoding::Boolean;
        break;
      case Shape::Enum:
      case Shape::Int:
        // VisitPlain accesses these values as int32_t or int64_t, so another size would make it
        // touch the wrong bytes.
        if (type.size != 4 && type.size != 8) refuse();
        codec.encoding = type.size == 4 ? Encoding::Int32 : Encoding::Int64;
        break;
      case Shape::Real:
        codec.encoding = type.size == 4 ? Encoding::Single : Encoding::Double;
        break;
      case Shape::Text:
        codec.encoding = Encoding::Text;
        break;
      case Shape::Record:
        // Set before the table is built: a member that leads back to this type gets this same
        // codec and needs its encoding at once, for IsRepeated and GetWireType.
        codec.encoding = Encoding::Message;
        codec.message = &message(type);
        break;
      case Shape::Optional:
      case Shape::Pointer:
        codec.encoding = Encoding::Optional;
        break;
      case Shape::List:
        codec.encoding = Encoding::List;
        break;
      case Shape::Set:
        codec.encoding = Encoding::Set;
        break;
      case Shape::Map:
        codec.encoding = Encoding::Map;
        break;
      default:
        refuse();
    }
    if (!type.container) return codec;
    // These two have a container but are encoded as one value. They must be picked out before the
    // element's codec is requested, and their encodings do not count as repeated.
    if (&type == &base::typeOf<std::vector<uint8_t>>()) return codec.encoding = Encoding::Bytes, codec;
    if (&type == &base::typeOf<base::OptText>()) return codec.encoding = Encoding::OptionalText, codec;
    codec.element = &this->codec(type.container->element());
    // Elements of a list are told apart only by their repeated field header, so a list directly
    // inside a list would lose its boundaries.
    if (codec.element->IsRepeated()) refuse();
    const bool isMap = codec.encoding == Encoding::Map, isSet = codec.encoding == Encoding::Set;
    // Keys of maps and elements of sets are read into a std::string and handed to the container by
    // address, so no other key type would fit.
    if ((isMap && type.container->key().shape != Shape::Text) || (isSet && codec.element->encoding != Encoding::Text))
      refuse();
    return codec;
  }

  std::unordered_map<const base::Type*, std::unique_ptr<Message>> messages_;
  std::unordered_map<const base::Type*, std::unique_ptr<Codec>> codecs_;
};

}  // namespace

// The reference stays valid because tables are not destroyed. The template overload keeps it in a
// static, so it comes here and locks only on first use.
const Message& MessageOf(const base::Type& type) {
  Tables& tables = Tables::all();
  std::lock_guard lock(tables.lock);
  return tables.message(type);
}

// Optional and List pass the question on to their element, as they add no bytes of their own: a
// list of bool has a Variant header before each element. What is left over, such as texts,
// messages and map entries, starts with a length and is a String.
WireType Codec::GetWireType() const {
  switch (encoding) {
    case Encoding::Boolean:
    case Encoding::Int32:
    case Encoding::Int64:
      return WireType::Variant;
    case Encoding::Single:
      return WireType::Fixed32;
    case Encoding::Double:
      return WireType::Fixed64;
    case Encoding::Optional:
    case Encoding::List:
      return element->GetWireType();
    default:
      return WireType::String;
  }
}

// Handles numbers beyond the end of `byNumber`, including those that no field has.
const Field* Message::FindLarge(int number) const {
  for (const Field& field : fields)
    if (field.number == number) return &field;
  return nullptr;
}

// The binary search relies on LinkSubtype keeping `subtypes` sorted by tag.
const Message::Subtype* Message::FindSubtype(int tag) const {
  const auto found = std::lower_bound(subtypes.begin(), subtypes.end(), tag,
                                      [](const Subtype& subtype, int tag) { return subtype.tag < tag; });
  return found != subtypes.end() && found->tag == tag ? &*found : nullptr;
}

// Adds a class and looks up all subtypes again, as they have moved in memory.
static void addSlot(Message& message, const std::type_info& info, int tag) {
  std::vector<Message::SubclassSlot> slots = std::move(message.slots);
  std::erase_if(slots, [](const Message::SubclassSlot& slot) { return !slot.info; });
  slots.push_back({&info, tag});
  // SlotOf masks with the size minus 1, which needs a power of two, and stops at an empty slot, so
  // there must be one. The table is at most half full: 4 classes fit into 8 slots, 5 need 16.
  size_t size = 8;
  while (size < slots.size() * 2) size *= 2;
  message.slots.assign(size, {});
  for (Message::SubclassSlot& slot : slots) {
    slot.subtype = message.FindSubtype(slot.tag);
    message.slots[message.SlotOf(slot.info)] = slot;
  }
}

namespace detail {

// Enters one class under its direct base, then under the ancestors above. A class that the base
// already knows is left alone, so repeated registration changes nothing.
void LinkSubtype(const base::Type& base, const Class& baseClass, const base::Type& type, const Class& ownClass,
                 Message::Subtype subtype) {
  Tables& tables = Tables::all();
  std::lock_guard lock(tables.lock);
  Message& parent = tables.message(base);
  if (!parent.slots.empty() && parent.slots[parent.SlotOf(&ownClass.info)].info) return;
  const auto learn = [](Message& message, const Class& facts) {
    message.info = &facts.info;
    message.create = facts.create;
    message.destroy = facts.destroy;
    message.classOf = facts.classOf;
    message.writesEmptyTexts = facts.writesEmptyTexts;
  };
  Message& message = tables.message(type);
  learn(parent, baseClass);
  // This also sets `destroy`, so HasSubclasses becomes true even for a class with no subclasses of
  // its own, and pointers to it are read with ReadObject.
  learn(message, ownClass);
  subtype.message = &message;
  const auto it = std::lower_bound(parent.subtypes.begin(), parent.subtypes.end(), subtype.tag,
                                   [](const Message::Subtype& entry, int tag) { return entry.tag < tag; });
  if (it != parent.subtypes.end() && it->tag == subtype.tag) {
    throw base::BadArgument(std::string(type.name) + " has the tag of " + std::string(it->message->type->name));
  }
  // Inserting may move the other subtypes, to which the slots point. The addSlot call that follows
  // renews those pointers.
  parent.subtypes.insert(it, subtype);
  addSlot(parent, ownClass.info, subtype.tag);
  // Tell the classes above that this one is reached through its base.
  for (const base::Record* level = base.record(); level->base; level = level->base) {
    Message& upper = tables.message(*level->base->type);
    const auto found = std::find_if(upper.subtypes.begin(), upper.subtypes.end(),
                                    [&](const Message::Subtype& entry) { return entry.message->type == level->type; });
    // If C derives from B and B from A, registering C adds a slot to A that leads to B's entry;
    // B's own table then leads on to C. When B is not yet registered in A, nothing is found here
    // and A does not learn of C, which is why bases go first.
    if (found != upper.subtypes.end()) addSlot(upper, ownClass.info, found->tag);
  }
}

}  // namespace detail

}  // namespace game::wire
