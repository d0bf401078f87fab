/*
 * Turns authored values into record objects by walking the field tables of the wire messages, so
 * no kind of record needs code of its own. readRecords completes an entry with the one that it is
 * "like", makes an object of the kind in "type" and hands both to a RecordReader. The reader then
 * goes down through fields, list items and nested messages, and keeps the path to where it is, so
 * that a fault is noted there and reading goes on. Order matters in the source, as "like" finds
 * just the entries that came before it.
 */
#include <cmath>

#include "base/data/hash.h"
#include "base/error/error.h"
#include "content/records_tool/expression_text.h"
#include "content/records_tool/records.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/setting.h"
#include "game/data/records/tile_coordinates.h"
#include "game/data/wire/plain.h"

namespace content {

using base::Kind;
using base::Value;
using game::wire::Codec;
using game::wire::Field;
using game::wire::Message;
using Encoding = Codec::Encoding;

namespace {

bool isNegative(const Value& value) { return value.isNumber() && value.asDouble() < 0; }

// One reader serves one record. Its calls form a circle that follows the nesting of the source:
// record, member, read, value, message and, for a map, record again.
class RecordReader {
 public:
  RecordReader(std::string_view id, Faults& faults) : id_(id), faults_(faults) {}

  // Also reads nested maps, through message(). Fields that the source does not mention keep what
  // the new object already holds.
  void record(const Message& message, void* object, const Value& source) {
    for (const auto& [name, value] : source.asMap()) {
      // Parts of records may have fields with these names.
      const bool isDirective = path_.empty() && (name == "type" || name == "like" || name == "lots");
      if (!isDirective) member(message, object, name, value);
    }
  }

 private:
  // Thrown for a fault at the current path. It is no base::Error, so readRecords would not catch
  // it: whatever throws it has to run inside within().
  struct Wrong {
    std::string what;
  };

  // Adds faults with the path to the field, and continues with the next one.
  template <class Work>
  void within(std::string_view step, Work work) {
    // Cutting back to the old length restores the path after a fault too. Steps are joined by a
    // dot, except indexes: "ZoneData" and "Type" give "ZoneData.Type", while "MyTags" and "[0]"
    // give "MyTags[0]".
    const size_t before = path_.size();
    if (!path_.empty() && step[0] != '[') path_ += '.';
    path_ += step;
    try {
      work();
    } catch (const Wrong& wrong) {
      // As the exception ends here, a bad field or item does not stop its siblings from being
      // read.
      faults_.add(id_, path_, wrong.what);
    } catch (const base::Error& error) {
      faults_.add(id_, path_, error.message());
    }
    path_.resize(before);
  }

  // The message's own fields are tried first, then those of its subtype part, so a name that both
  // have means the outer one.
  void member(const Message& message, void* object, std::string_view name, const Value& value) {
    within(name, [&] {
      for (const Field& field : message.fields) {
        // The subtype field cannot be named in a source, as its fields are written beside the
        // others.
        if (field.marks & game::wire::kSubtype) continue;
        if (field.entry->name == name) return read(field, field.In(object), value);
      }
      const Field* subtype = subtypeOf(message);
      const Message* part = subtype ? subtype->codec->element->message : nullptr;
      for (const Field& field : part ? part->fields : std::vector<Field>()) {
        if (field.entry->name != name) continue;
        void* pointer = subtype->In(object);
        // The first field of the part creates it, and later ones must find the same object again,
        // or they would be spread over several.
        void* existing = subtype->codec->container->get(pointer);
        return read(field, field.In(existing ? existing : subtype->codec->container->add(pointer)), value);
      }
      throw Wrong{"there is no such field"};
    });
  }

  // Looks at the first field alone. This relies on tables that put the subtype there, as does
  // message() when it skips one field.
  static const Field* subtypeOf(const Message& message) {
    const bool hasSubtype = !message.fields.empty() && message.fields[0].marks & game::wire::kSubtype;
    return hasSubtype ? &message.fields[0] : nullptr;
  }

  void read(const Field& field, void* to, const Value& source) {
    const Codec& codec = *field.codec;
    if (codec.encoding != Encoding::List) return value(codec, game::FactsOf(*field.entry), to, source);
    if (!source.isList()) throw Wrong{"must be a list"};
    // A new object may come with default items; the authored list replaces them instead of being
    // added to them.
    codec.container->clear(to);
    size_t index = 0;
    for (const Value& item : source.asList()) {
      within("[" + std::to_string(index++) + "]", [&] {
        // An item of four values stands for an area and appends its tiles itself, so no element is
        // added for it. The index in a fault's path therefore counts authored items, not tiles.
        if (codec.element->type == &base::typeOf<game::ProtoTileCoordinate>() && item.size() == 4) {
          return addArea(*static_cast<std::vector<game::ProtoTileCoordinate>*>(to), item.asList());
        }
        void* element = codec.container->add(to);
        value(*codec.element, game::FactsOf(*field.entry), element, item);
        // member() makes a subtype part when one of its fields is written. In a list marked this
        // way, an item that names none of them, such as {}, gets its part here.
        const Field* subtype = field.marks & game::wire::kSubtypesOnly ? subtypeOf(*codec.element->message) : nullptr;
        if (subtype && !subtype->codec->container->get(subtype->In(element))) {
          subtype->codec->container->add(subtype->In(element));
        }
      });
    }
  }

  // Corners are x and z of the first, then x and z of the last tile, both included: [-2, -2, 4, 1]
  // gives 7 times 4, so 28 tiles. The lower corner has to come first, as a reversed range adds
  // nothing.
  static void addArea(std::vector<game::ProtoTileCoordinate>& tiles, const base::ValueList& corners) {
    const auto coordinate = [&](size_t i) { return static_cast<int32_t>(corners[i].asInt()); };
    for (int32_t x = coordinate(0); x <= coordinate(2); ++x)
      for (int32_t z = coordinate(1); z <= coordinate(3); ++z) tiles.push_back({x, z});
  }

  void value(const Codec& codec, const game::FieldFacts& facts, void* to, const Value& source) {
    // Comes before the choice of encoding, so it also covers optional values. Numbers inside a
    // nested record are judged by the facts of their own fields.
    if (isNegative(source) && !facts.isSigned) throw Wrong{"must not be negative"};
    // VisitPlain calls the function with the typed target and tells whether the codec was a plain
    // one; the others are left to the switch below.
    const bool isPlain = game::wire::VisitPlain(codec, to, [&]<class T>(T& typed) {
      if constexpr (std::is_same_v<T, bool>) {
        typed = source.asBool();
      } else if constexpr (std::is_same_v<T, int32_t>) {
        // Enumerations and flags arrive here as well, so names have to be understood and not just
        // numbers.
        typed = readWholeNumber(codec, facts, source);
      } else if constexpr (std::is_integral_v<T>) {
        typed = source.asInt();
      } else if constexpr (std::is_floating_point_v<T>) {
        typed = static_cast<T>(source.asDouble());
      } else if constexpr (std::is_same_v<T, std::vector<uint8_t>>) {
        const std::string bytes = base::fromBase64(std::string(source.asText()));
        typed.assign(bytes.begin(), bytes.end());
      } else if (std::is_same_v<T, base::OptText> && source.isNull()) {
        typed = T();
      } else {
        typed = std::string(source.asText());
      }
    });
    if (isPlain) return;
    switch (codec.encoding) {
      case Encoding::Message:
        message(*codec.message, to, source);
        break;
      case Encoding::Surrogate:
        if (codec.type != &base::typeOf<game::ProtoExpression>()) throw Wrong{"cannot be written in a source"};
        *static_cast<game::ProtoExpression*>(to) = readExpression(source.asText());
        break;
      // The content is read with the facts of the same field, so its names and its rule about
      // signs still apply.
      case Encoding::Optional:
        if (source.isNull())
          codec.container->clear(to);
        else
          value(*codec.element, facts, codec.container->add(to), source);
        break;
      default:
        throw Wrong{"cannot be written in a source"};
    }
  }

  void message(const Message& message, void* to, const Value& source) {
    if (source.isMap()) return record(message, to, source);
    if (!source.isList()) throw Wrong{"must be a record"};
    // Values in a list are matched to fields by position, and the subtype field takes none. The
    // subtraction below cannot wrap, as `first` is 1 only if there is a field. Fewer values than
    // fields are fine; the rest stay as they are.
    const size_t first = subtypeOf(message) ? 1 : 0;
    if (source.size() > message.fields.size() - first) throw Wrong{"has more values than fields"};
    for (size_t i = 0; i < source.size(); ++i) {
      const Field& field = message.fields[first + i];
      within(field.entry->name, [&] { read(field, field.In(to), source.asList()[i]); });
    }
  }

  // Takes a name, a list of flag names or a number. Names come from the field's flags if it has
  // any, otherwise from the enumeration of the type. Flags with the values 1 and 4 in a list give
  // 5, and an empty list gives 0.
  static int32_t readWholeNumber(const Codec& codec, const game::FieldFacts& facts, const Value& source) {
    const base::EnumTable names = facts.flags.empty() ? codec.type->names : facts.flags;
    const auto valueOf = [&](const Value& name) {
      const base::EnumName* found = base::findValue(names, name.asText());
      if (found) return static_cast<int32_t>(found->value);
      std::string choices;
      for (const base::EnumName& entry : names) choices.append(choices.empty() ? "" : ", ").append(entry.name);
      throw Wrong{"\"" + std::string(name.asText()) + "\" is not one of " + choices};
    };
    if (source.isText() && !names.empty()) return valueOf(source);
    if (source.isList() && !facts.flags.empty()) {
      int32_t bits = 0;
      for (const Value& name : source.asList()) bits |= valueOf(name);
      return bits;
    }
    const int64_t number = source.asInt();
    // The cast changes a number that needs more than 32 bits: 3000000000 would become -1294967296,
    // so the two differ and it is refused.
    if (number != static_cast<int32_t>(number)) throw Wrong{std::to_string(number) + " does not fit"};
    return static_cast<int32_t>(number);
  }

  // A view, so the string behind it must outlive the reader.
  std::string_view id_;
  Faults& faults_;
  // Empty at the outermost level, which is how record() knows where "type", "like" and "lots" are
  // directives.
  std::string path_;
};

// Settings are kept as text, whatever plain kind they were written in. Maps do not get here, as
// readRecords takes them for records.
std::string settingText(const Value& value) {
  switch (value.kind()) {
    case Kind::Bool:
      return value.asBool() ? "true" : "false";
    case Kind::Int:
      return base::toText(value.asInt());
    case Kind::Double:
      return base::toExactText(value.asDouble());
    case Kind::Text:
      return std::string(value.asText());
    default:
      throw base::WrongType("a record needs a map, a setting a plain value");
  }
}

// Maps are merged; anything else in `changes` replaces the old value.
Value withChanges(const Value& before, const Value& changes) {
  // {"a": 1, "b": {"c": 2, "d": 3}} changed by {"b": {"c": 5}} gives {"a": 1, "b": {"c": 5, "d":
  // 3}}. A null replaces the old value like any other; it does not remove the field.
  if (!before.isMap() || !changes.isMap()) return changes;
  base::ValueMap merged = before.asMap();
  for (const auto& [name, value] : changes.asMap()) merged.set(name, withChanges(before[name.view()], value));
  return merged;
}

// Null if no subtype has this name. The pointer goes through toBase before it is cast, as a base
// class need not begin at the address of the whole object.
std::shared_ptr<game::ProtoData> makeRecord(std::string_view kind) {
  const Message& baseMessage = game::wire::MessageOf<game::ProtoData>();
  for (const Message::Subtype& subtype : baseMessage.subtypes) {
    if (subtype.message->type->shortName() != kind) continue;
    return std::shared_ptr<game::ProtoData>(static_cast<game::ProtoData*>(subtype.toBase(subtype.message->create())));
  }
  return nullptr;
}

}  // namespace

void readRecords(std::string_view file, const Value& source, RecordMap& records, Faults& faults) {
  if (!source.isMap()) return faults.add(std::string(file) + ": must map ids to records");
  base::ValueMap completeValues;  // complete, with everything that they take over
  for (const auto& [key, written] : source.asMap()) {
    const std::string id = key.str();
    // Refused before setFile, so the id stays assigned to the file that had it first.
    if (records.contains(id)) {
      faults.add(std::string(file) + ": " + id + ": another file holds a record with this id");
      continue;
    }
    faults.setFile(id, file);
    try {
      const Value* like = written.find("like");
      const Value* model = like ? completeValues.find(like->asText()) : nullptr;
      if (like && !model) {
        faults.add(id, "like", "no record above has this id");
        continue;
      }
      const Value value = model ? withChanges(*model, written) : written;
      // Stored with all it took over, so a chain of "like" needs one lookup per entry. It is
      // stored before the kind is checked: others can build on an entry that has faults of its
      // own.
      completeValues.set(key, value);
      if (!value.isMap()) {
        if (isNegative(value)) faults.add(id, "", "must not be negative");
        records.set(id, std::make_shared<game::ProtoSetting>(id, settingText(value)));
        continue;
      }
      const Value* kind = value.find<Kind::Text>("type");
      const std::shared_ptr<game::ProtoData> record = kind ? makeRecord(kind->asText()) : nullptr;
      if (!record) {
        faults.add(id, "type", kind ? "there is no kind \"" + std::string(kind->asText()) + "\"" : "is missing");
        continue;
      }
      record->id = id;
      // Added before its fields are read, so a record with faulty fields still exists and its id
      // counts as taken.
      records.set(id, record);
      const Message::Subtype& subtype = *game::wire::MessageOf<game::ProtoData>().SubtypeOf(record.get());
      RecordReader(id, faults).record(*subtype.message, subtype.toSubclass(record.get()), value);
      const Value* lots = value.find("lots");
      // The record itself is the first lot: "lots": 3 on "A" adds "A_2" and "A_3". Copies are read
      // from the source again, so they share no parts with the first.
      for (int64_t lot = 2; lots && lot <= lots->asInt(); ++lot) {
        const auto copy = makeRecord(kind->asText());
        copy->id = id + "_" + std::to_string(lot);
        RecordReader(id, faults).record(*subtype.message, subtype.toSubclass(copy.get()), value);
        if (records.contains(copy->id)) faults.add(id, "lots", "another record is called " + copy->id);
        records.set(copy->id, copy);
      }
    } catch (const base::Error& error) {
      // An error from outside the fields has no path; it is noted for the entry as a whole, and
      // the next one follows.
      faults.add(id, "", error.message());
    }
  }
}

}  // namespace content
