/*
 * Looks up keys in plain values and renders values as text. The tolerant reads treat a null like a
 * missing key, while the strict ones throw a different error for each.
 */
#include "sdk/core/collections_util.h"

namespace sdk {

using base::Value;

Value CollectionsUtil::GetObject(Dict dict, Key key, Value defaultValue) {
  const Value* value = dict.find(key);
  return value && !value->isNull() ? *value : defaultValue;
}

Value CollectionsUtil::GetDictionary(Dict dict, Key key) {
  const Value* value = dict.find<base::Kind::Map>(key);
  return value ? *value : Value();
}

Value CollectionsUtil::GetDictionaryOrDefault(Dict dict, Key key) {
  const Value* value = dict.find<base::Kind::Map>(key);
  // The new map isn't stored in dict, so what is added to it doesn't show up there.
  return value ? *value : Value::map();
}

Value CollectionsUtil::GetObjectOrThrow(Dict dict, Key key) {
  const Value* value = dict.find(key);
  if (!value) throw base::NotFound("The given dictionary does not have an entry for " + std::string(key));
  if (value->isNull()) throw base::NoObject("The value for " + std::string(key) + " in the dictionary was null.");
  return *value;
}

Value CollectionsUtil::getOfKindOrThrow(Dict dict, Key key, base::Kind kind) {
  const Value value = GetObjectOrThrow(dict, key);
  // The kinds must match exactly; nothing is converted. The message below carries at most the
  // first 200 bytes of the value.
  if (value.kind() == kind) return value;
  throw base::WrongType("The value for " + std::string(key) + " is not of type " + std::string(base::kindName(kind)) +
                        ": " + Convert<std::string>(value).substr(0, 200) +
                        ", actual type: " + std::string(base::kindName(value.kind())));
}

std::string CollectionsUtil::GetContentsAsString(const Value& items) {
  std::string text;
  if (items.isMap()) {
    for (const auto& [key, item] : items.asMap()) {
      text += (text.empty() ? "" : ", ") + key.str() + " = " + GetContentsAsString(item);
    }
    return "{ " + text + " }";
  }
  if (items.isList()) {
    // An element can render as empty text, so a flag marks the first one instead of a test for
    // empty text: an empty text and "a" give "[ , a ]".
    bool isFirst = true;
    for (const Value& item : items.asList())
      text += (std::exchange(isFirst, false) ? "" : ", ") + GetContentsAsString(item);
    return "[ " + text + " ]";
  }
  return items.isNull() ? "null" : Convert<std::string>(items);
}

}  // namespace sdk
