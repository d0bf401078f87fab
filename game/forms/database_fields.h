// The definitions as an object with a single field, number 1, which holds the records. A path adds the record's id:
// "1~CarSedan".
#pragma once

#include <string>
#include <string_view>

#include "base/error/error.h"
#include "game/data/definitions/proto_database.h"

namespace game {

struct ProtoDatabaseFields {
  // The first number of a path; `rest` is what follows it.
  static int32_t SplitField(std::string_view path, std::string& rest);
  static std::string SplitFieldString(std::string_view path, std::string& rest);

  // The record itself, not a copy. Null for any other field number; throws NotFound for an unknown id.
  static const ProtoData* GetValue(const ProtoDatabase& database, std::string_view path);
  // Adds the record, or replaces the one with the same id.
  static void OverrideValue(ProtoDatabase& database, std::string_view path, std::shared_ptr<ProtoData> value);
};

}  // namespace game
