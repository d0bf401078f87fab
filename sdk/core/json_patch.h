// The operation lists of JSON Patch, as team data sends and receives them. They are read and written, never applied.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/names.h"
#include "sdk/core/json_writer.h"

namespace sdk {

class JsonReader;

struct JsonPatchOperation {
  enum class Kind { Add, Remove, Replace, Copy, Move, Test };

  Kind Op;
  base::OptText Path;                 // a JSON pointer
  base::OptText From;                 // of Copy and Move
  std::optional<JsonFragment> Value;  // of Add, Replace and Test

  static JsonPatchOperation Add(std::string path, JsonFragment value) {
    return {Kind::Add, std::move(path), {}, std::move(value)};
  }
  static JsonPatchOperation Remove(std::string path) { return {Kind::Remove, std::move(path), {}, {}}; }
  static JsonPatchOperation Replace(std::string path, JsonFragment value) {
    return {Kind::Replace, std::move(path), {}, std::move(value)};
  }
  static JsonPatchOperation Copy(std::string from, std::string path) {
    return {Kind::Copy, std::move(path), std::move(from), {}};
  }
  static JsonPatchOperation Move(std::string from, std::string path) {
    return {Kind::Move, std::move(path), std::move(from), {}};
  }
  static JsonPatchOperation Test(std::string path, JsonFragment value) {
    return {Kind::Test, std::move(path), {}, std::move(value)};
  }

  void ToJson(JsonWriter& json) const;
  JsonFragment ToJson() const;
  static std::optional<JsonPatchOperation> Parse(JsonReader& reader);  // empty for null
};

struct JsonPatchOperationUtil {
  static constexpr std::string_view MediaType = "application/json-patch+json";
  using List = std::vector<std::optional<JsonPatchOperation>>;

  static std::optional<List> Parse(std::string_view jsonStr);  // empty for null
  static JsonFragment ToJson(const std::vector<JsonPatchOperation>& operations);
  static void ToJson(const std::vector<JsonPatchOperation>* operations, JsonWriter& json);  // null if there is no list
};

}  // namespace sdk

template <>
struct base::Names<sdk::JsonPatchOperation::Kind> {
  using K = sdk::JsonPatchOperation::Kind;
  static constexpr EnumName list[] = {{"add", K::Add},   {"remove", K::Remove}, {"replace", K::Replace},
                                      {"copy", K::Copy}, {"move", K::Move},     {"test", K::Test}};
};
