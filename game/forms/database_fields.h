// The definitions as one object with one field: 1 holds the records, and behind it stands a record's id ("1~CarSedan").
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

  // The record itself, no copy. None for another number; throws NotFound for an id that nobody has.
  static const ProtoData* GetValue(const ProtoDatabase& database, std::string_view path);
  // Adds the record, or puts it in the place of the one with this id.
  static void OverrideValue(ProtoDatabase& database, std::string_view path, std::shared_ptr<ProtoData> value);
};

}  // namespace game
