/*
 * Walks a parsed value and a type description side by side and writes the result straight into
 * memory of that type. The general read chooses the way: references first, then readers registered
 * for the exact type, then the type's shape. Records and containers call it again for their parts.
 * Each step into a key or index puts an At on the location stack, so an error can name the whole
 * place. A failure throws midway and leaves what was already written.
 */
#include "engine/scene/authored.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

#include "base/data/any.h"
#include "base/error/error.h"
#include "engine/scene/copying.h"

namespace engine {

using base::Entry;
using base::Kind;
using base::Record;
using base::Shape;
using base::Type;
using base::Value;

// Keyed by the address of the description, so a reader applies to exactly that Type object.
// Registering a type again replaces its reader.
static std::unordered_map<const Type*, ValueReader>& valueReaders() {
  static std::unordered_map<const Type*, ValueReader> readers;
  return readers;
}

void registerValue(const Type& type, ValueReader reader) { valueReaders()[&type] = std::move(reader); }

void AuthoredReader::fail(const std::string& cause) const { throw base::BadFormat(withPlace(cause)); }

std::string AuthoredReader::withPlace(const std::string& cause) const {
  std::string location;
  for (const Step& step : location_) {
    // Keys carry the index -1. The steps "parts", 2 and "name" give "parts[2].name".
    if (step.index >= 0) {
      location += '[' + std::to_string(step.index) + ']';
    } else {
      location += (location.empty() ? "" : ".") + std::string(step.key);
    }
  }
  return file_ + (location.empty() ? "" : ", " + location) + ": " + cause;
}

static std::string expected(std::string_view description, const Value& found) {
  return "expected " + std::string(description) + ", found " + std::string(base::kindName(found.kind()));
}

void AuthoredReader::readInteger(const Type& type, void* to, const Value& from) {
  if (from.kind() != Kind::Int) fail(expected("a whole number", from));
  const int64_t number = from.asInt();
  const int bits = 8 * static_cast<int>(type.size);
  // One signed byte has 8 bits and takes -128 to 127, an unsigned one 0 to 255. The test for 64
  // bits comes first, because the shifts and the negation would overflow there.
  const bool fits = type.isSigned
                        ? bits == 64 || (number >= -(int64_t{1} << (bits - 1)) && number < int64_t{1} << (bits - 1))
                        : number >= 0 && (bits == 64 || number < int64_t{1} << bits);
  if (!fits) fail(std::to_string(number) + " does not fit " + std::string(type.name));
  // The low bytes come first and also carry the sign: -2 in two bytes is FE FF.
  std::memcpy(to, &number, type.size);  // little-endian
}

void AuthoredReader::readEnum(const Type& type, void* to, const Value& from) {
  // A number is checked only against the size of the enum, not against its names.
  if (type.names.empty() || from.kind() == Kind::Int) return readInteger(type, to, from);
  if (!from.isText()) fail(expected("a name of " + std::string(type.shortName()), from));
  int64_t number = 0;
  std::string_view rest = from.asText();
  // With A = 1 and B = 4, "A, B" gives 5: the first pass cuts at the comma and skips two
  // characters, the second finds no comma and ends. The separator must be a comma and one space;
  // "A,B" is looked up as a single name.
  while (true) {  // "A, B" joins flags
    const size_t comma = rest.find(", ");
    const base::EnumName* name = base::findValue(type.names, rest.substr(0, comma));
    if (!name) fail("\"" + std::string(rest.substr(0, comma)) + "\" is not a " + std::string(type.shortName()));
    number |= name->value;
    if (comma == std::string_view::npos) break;
    rest.remove_prefix(comma + 2);
  }
  std::memcpy(to, &number, type.size);
}

void AuthoredReader::readMap(const Type& type, void* to, const Value& from) {
  const Type& keyType = type.container->key();
  for (const auto& [name, value] : from.asMap()) {
    const At location(*this, std::string_view(name));
    if (keyType.shape == Shape::Text) {
      const std::string key{std::string_view(name)};
      // put gives the place of the element for this key, and the value is read directly into it.
      read(type.container->element(), type.container->put(to, &key), value);
    } else if (keyType.shape == Shape::Enum && keyType.size <= 8) {
      // Wide enough for the sizes allowed above. The key in the file is a text, so it goes through
      // readEnum like an authored name.
      int64_t key = 0;
      readEnum(keyType, &key, Value(std::string_view(name)));
      read(type.container->element(), type.container->put(to, &key), value);
    } else {
      fail("maps are authored with texts or names as keys");
    }
  }
}

void AuthoredReader::readItems(const Type& type, void* to, const Value& from) {
  const Type& element = type.container->element();
  const auto& items = from.asList();
  for (size_t i = 0; i < items.size(); ++i) {
    const At location(*this, i);
    if (type.shape == Shape::List) {
      read(element, type.container->add(to), items[i]);
    } else if (element.shape == Shape::Text) {
      // An item of a set is read completely before it is put in, since its value decides its place
      // there. A list item is instead added first and filled where it lies.
      std::string text;
      read(text, items[i]);
      type.container->put(to, &text);
    } else {
      int64_t item = 0;
      if (element.shape != Shape::Int && element.shape != Shape::Enum)
        fail("sets are authored with texts, names or whole numbers");
      read(element, &item, items[i]);
      type.container->put(to, &item);
    }
  }
}

void AuthoredReader::read(const Type& type, void* to, const Value& from) {
  if (const RefAccess* ref = detail::refAccess(type)) return readRef(*ref, to, from);
  // A registered reader wins over the shape, so a record with one can be authored in a form of its
  // own, such as a list.
  if (const auto special = valueReaders().find(&type); special != valueReaders().end())
    return special->second(*this, to, from);
  switch (type.shape) {
    case Shape::Bool:
      if (from.kind() != Kind::Bool) fail(expected("true or false", from));
      *static_cast<bool*>(to) = from.asBool();
      return;
    case Shape::Int:
      return readInteger(type, to, from);
    case Shape::Enum:
      return readEnum(type, to, from);
    case Shape::Real:
      if (!from.isNumber()) fail(expected("a number", from));
      if (type.size == sizeof(float)) {
        *static_cast<float*>(to) = static_cast<float>(from.asDouble());
      } else {
        *static_cast<double*>(to) = from.asDouble();
      }
      return;
    case Shape::Text:
      if (!from.isText()) fail(expected("a text", from));
      *static_cast<std::string*>(to) = from.asText();
      return;
    case Shape::Record:
      if (!from.isMap()) fail(expected("the fields of " + std::string(type.shortName()), from));
      return readFields(*type.record(), to, from);
    case Shape::Optional:
    case Shape::Pointer:
      // Clearing first makes null mean empty and lets no earlier content survive.
      type.container->clear(to);
      if (from.isNull()) return;
      // Checked after null, so a type that cannot make its content can still be authored as null.
      if (!type.container->add) fail(std::string(type.name) + " cannot be authored");
      return read(type.container->element(), type.container->add(to), from);
    case Shape::List:
    case Shape::Set:
      if (!from.isList()) fail(expected("a list", from));
      // The authored list replaces what a default may have put there; it does not extend it.
      type.container->clear(to);
      return readItems(type, to, from);
    case Shape::Map:
      if (!from.isMap()) fail(expected("a map", from));
      type.container->clear(to);
      return readMap(type, to, from);
    case Shape::Other:
      break;
  }
  fail(std::string(type.name) + " cannot be authored");
}

// Fields that the map does not mention keep the values they had, so defaults survive.
void AuthoredReader::readFields(const Record& record, void* to, const Value& from,
                                std::initializer_list<std::string_view> skipped) {
  if (!from.isMap()) fail(expected("the fields of " + std::string(record.type->shortName()), from));
  for (const auto& [key, value] : from.asMap()) {
    const std::string_view name(key);
    const Record::Member* member = record.find(name);
    // A real field wins over a skipped name: the list matters only for names that the record
    // lacks.
    if (!member && std::find(skipped.begin(), skipped.end(), name) != skipped.end()) continue;
    // Set before the unknown name is reported, so that the message includes it.
    const At location(*this, name);
    if (!member) {
      onUnknownName("unknown field of " + std::string(record.type->shortName()));
      continue;
    }
    if (member->entry->kind == Entry::Kind::Field) {
      read(member->entry->type(), member->value(to), value);
    } else if (member->entry->write) {
      const Type& type = member->entry->type();
      if (!type.make) fail("cannot be authored");
      // A property has no memory to read into, so its value is completed in a temporary and handed
      // to the setter once. That needs a type that can be made without arguments.
      base::Any property = base::Any::construct(type, type.make);
      read(type, property.data(), value);
      member->set(to, property);
    } else {
      fail("can only be read or called, not authored");
    }
  }
}

}  // namespace engine
