/*
 * Treats the database as an object with one field and resolves paths into it. Both access methods
 * split off the field number first and use the rest as the record's id.
 */
#include "game/forms/database_fields.h"

#include "base/text/number.h"

namespace game {

std::string ProtoDatabaseFields::SplitFieldString(std::string_view path, std::string& rest) {
  // The copy is made before `rest` is written, so `path` may be a view of the same string.
  const std::string whole(path);
  // Only the first '~' splits: "1~CarSedan" gives "1" and "CarSedan". Without one, the whole path
  // is the first part and `rest` becomes empty.
  const size_t end = whole.find('~');
  rest = end == std::string::npos ? std::string() : whole.substr(end + 1);
  return whole.substr(0, end);
}

int32_t ProtoDatabaseFields::SplitField(std::string_view path, std::string& rest) {
  const std::string first = SplitFieldString(path, rest);
  int32_t number = 0;
  switch (base::parse(first, number)) {
    case base::Parse::Ok:
      return number;
    case base::Parse::Overflow:
      throw base::Overflow("\"" + first + "\" does not fit.");
    default:
      throw base::BadFormat("\"" + first + "\" is not in the right form.");
  }
}

const ProtoData* ProtoDatabaseFields::GetValue(const ProtoDatabase& database, std::string_view path) {
  std::string id;
  if (SplitField(path, id) != 1) return nullptr;
  if (const ProtoData* record = database.GetDataByTypeAndId<ProtoData>(id)) return record;
  throw base::NotFound("No record has the id \"" + id + "\".");
}

void ProtoDatabaseFields::OverrideValue(ProtoDatabase& database, std::string_view path,
                                        std::shared_ptr<ProtoData> value) {
  std::string id;
  // Another field number is ignored silently, even with a null value.
  if (SplitField(path, id) != 1) return;
  if (!value) throw base::WrongType("Only a record can stand there.");
  database.LoadCustom([&](ProtoDatabase::DataMap& data) {
    data.set(id, std::move(value));
    return true;
  });
}

}  // namespace game
