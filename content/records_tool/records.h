// Definition records as authors write them, by the field tables of the game:
//
//   "BuildingHomeBasic_0": {"type": "ProtoBuilding", "CityScore": 1, "MyTags": ["HOME"], "ZoneData": {"Type": "HOME"}},
//   "BuildingHomeBasic_1": {"like": "BuildingHomeBasic_0", "CityScore": 3},
//   "maxOutingDistance": 20
//
// "like" copies a record above, except for the fields given here; lists are replaced as a whole. "lots": 20 makes
// twenty equal records, for random draws. Enumerations and flags are written by name. A plain value is a setting. A
// list in place of a record gives its fields in order, so [3, -2] is a tile; in a list of tiles, [-2, -2, 4, 1] means
// all from one corner to the other. The subtype fields of a drop or an effect are written beside its other fields.
// Expressions: see expression_text.h.
#pragma once

#include <string_view>

#include "base/data/value.h"
#include "content/records_tool/faults.h"
#include "game/data/definitions/proto_database.h"

namespace content {

using RecordMap = game::ProtoDatabase::DataMap;

// Adds the records of one file. An existing id is a fault.
void readRecords(std::string_view file, const base::Value& source, RecordMap& records, Faults& faults);

// Back to the same form; fields with the default values of the record's class are left out.
base::Value writeRecord(const game::ProtoData& record);

}  // namespace content
