// Definition records as authors write them, by the field tables of the game:
//
//   "BuildingHomeBasic_0": {"type": "ProtoBuilding", "CityScore": 1, "MyTags": ["HOME"], "ZoneData": {"Type": "HOME"}},
//   "BuildingHomeBasic_1": {"like": "BuildingHomeBasic_0", "CityScore": 3},
//   "maxOutingDistance": 20
//
// "like" takes over what a record above says, but for what stands here; lists are replaced as a whole.
// Members of enumerations and bits stand by name. A plain value is a setting. A list in place of a record gives its
// fields in order, so [3, -2] is a tile; among tiles, [-2, -2, 4, 1] is all from one corner to the other. What a drop
// or an effect has as a subtype stands beside its other fields. Expressions: see expression_text.h.
#pragma once

#include <memory>
#include <string_view>

#include "base/data/value.h"
#include "content/tool/faults.h"
#include "game/data/definitions/proto_database.h"

namespace content {

using RecordMap = game::ProtoDatabase::DataMap;

// Adds the records of one file. An id that is there already is a fault.
void readRecords(std::string_view file, const base::Value& source, RecordMap& records, Faults& faults);

// The same form back; fields that are as the record's class leaves them are not written.
base::Value writeRecord(const game::ProtoData& record);

}  // namespace content
