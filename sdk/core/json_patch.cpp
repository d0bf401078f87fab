/*
 * Converts patch operations between JSON and structs. Reading pulls members from a shared
 * `JsonReader` and builds the struct once the object ends; writing sends each operation to a
 * `JsonWriter`, and the overloads that return a fragment wrap those that take a writer.
 */
#include "sdk/core/json_patch.h"

#include "base/error/error.h"
#include "sdk/core/json.h"
#include "sdk/core/json_reader.h"

namespace sdk {

// Writes just the members its kind uses, so a removal gives {"op":"remove","path":"/a"}.
void JsonPatchOperation::ToJson(JsonWriter& json) const {
  json.ObjectBegin();
  json.Put("op", base::nameOf(Op));
  if (Op == Kind::Copy || Op == Kind::Move) json.Put("from", From);
  json.Put("path", Path);
  if (Op == Kind::Add || Op == Kind::Replace || Op == Kind::Test) {
    // Throws with the object already begun, so the writer's output should be dropped.
    if (!Value) throw base::NoObject("The operation has no value.");
    json.Put("value", *Value);
  }
  json.ObjectEnd();
}

JsonFragment JsonPatchOperation::ToJson() const {
  JsonFragment json;
  ToJson(json);
  return json;
}

std::optional<JsonPatchOperation> JsonPatchOperation::Parse(JsonReader& reader) {
  if (!reader.ReadObjectStart()) return std::nullopt;
  // Runs only when called, right after its key was read, since it takes the reader's next value.
  const auto text = [&] {
    const auto value = reader.ReadString();
    if (!value) throw base::NoObject("An operation needs texts for \"op\" and \"path\".");
    return value->ToString();
  };
  std::string op;
  base::OptText path, from;
  std::optional<std::string> value;
  while (const auto key = reader.ReadKey()) {
    if (*key == "op") {
      op = text();
    } else if (*key == "from") {
      const auto read = reader.ReadString();
      from = read ? base::OptText(read->ToString()) : std::nullopt;
    } else if (*key == "path") {
      path = text();
    } else if (*key == "value") {
      // Ids and times may be too large for an exact double.
      const base::Value read = reader.ReadObject(true);
      if (!read.isNull()) value = Json::Serialize(read);
    } else {
      // The value must be consumed, or the next `ReadKey` would start on it.
      reader.IgnoreObject();
    }
  }
  // Resolved after the loop because members may come in any order. A missing "op" leaves the text
  // empty and ends in `BadFormat`.
  const auto kind = base::parseName<Kind>(op);
  if (!kind) throw base::BadFormat("Unexpected operation type: " + op);
  std::optional<JsonFragment> fragment;
  if (value) fragment.emplace(std::string_view(*value));
  return JsonPatchOperation{*kind, std::move(path), std::move(from), std::move(fragment)};
}

std::optional<JsonPatchOperationUtil::List> JsonPatchOperationUtil::Parse(std::string_view jsonStr) {
  JsonReader reader(jsonStr);
  return JsonReaderUtils::ParseList(reader, [](JsonReader& r) { return JsonPatchOperation::Parse(r); });
}

JsonFragment JsonPatchOperationUtil::ToJson(const std::vector<JsonPatchOperation>& operations) {
  JsonFragment json;
  // Passing the address picks the overload that takes a writer.
  ToJson(&operations, json);
  return json;
}

// A null pointer writes null, whereas an empty list writes [].
void JsonPatchOperationUtil::ToJson(const std::vector<JsonPatchOperation>* operations, JsonWriter& json) {
  if (!operations) return json.WriteNull();
  json.ArrayBegin();
  for (const auto& operation : *operations) operation.ToJson(json);
  json.ArrayEnd();
}

}  // namespace sdk
