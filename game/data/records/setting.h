// Tuning values: texts by key, converted by the reader. A missing setting silently gives the default; an empty or
// unreadable one also logs an error.
//
//   const float range = db.SettingAsFloat("maxOutingDistance");
#pragma once

#include <string>
#include <vector>

#include "base/text/text.h"
#include "game/data/records/proto_data.h"

namespace game {

struct ProtoSetting : ProtoData {
  std::string stringValue;
  std::string comment;  // for authors

  ProtoSetting() = default;
  ProtoSetting(std::string_view key, std::string_view value) : stringValue(value) { id = key; }

  // "3, 4,,5" has three numbers; an unreadable piece counts as 0.
  std::vector<int32_t> ParseIntArray() const;
  static std::vector<int32_t> ParseStringToIntArray(std::string_view csv, std::string_view id);
};

bool AsBool(const ProtoSetting* setting);  // "true", "False", "1", "0"
int32_t AsInt32(const ProtoSetting* setting);
int64_t AsInt64(const ProtoSetting* setting);
float AsFloat(const ProtoSetting* setting);
base::OptText AsText(const ProtoSetting* setting);  // null if it is missing, which is logged

}  // namespace game

CITY_FIELDS_DERIVED(ProtoSetting, ProtoData, 300);
