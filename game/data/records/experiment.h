// Changes that experiments make to the content.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/data/expressions/expression.h"
#include "game/data/records/proto_data.h"

namespace game {

enum class OverrideType : int32_t { OverrideIdWithValue };

// A value for one variant.
struct OverrideText {
  base::OptText Key;
  base::OptText Value;
};
struct OverrideBytes {
  base::OptText Key;
  std::optional<std::vector<uint8_t>> Value;
};

struct ProtoAbexExperiment : ProtoData {
  std::string defaultValue;
};

// Changes one field of one record, with a value for each variant of an experiment.
struct ProtoDataOverride : ProtoData {
  std::string experimentName;
  std::string variableName;  // when set, the variant's variable of that name holds the value
  std::string protoObjectId;
  std::string overrideFieldIndex;  // path to the field: "400~2~3", see field_access.h
  std::vector<OverrideText> overrideKeyValuePairs;
  OverrideType overrideType = OverrideType::OverrideIdWithValue;
  std::shared_ptr<ProtoExpression> validateExpression;
  std::vector<OverrideBytes> overrideBinaries;

  const std::string* GetValueForString(std::string_view key) const;
  const std::vector<uint8_t>* GetBinaryForString(std::string_view key) const;
};

}  // namespace game

CITY_FIELDS(OverrideText);
CITY_FIELDS(OverrideBytes);
CITY_FIELDS_DERIVED(ProtoAbexExperiment, ProtoData, 315);
CITY_FIELDS_DERIVED(ProtoDataOverride, ProtoData, 318);

template <>
struct base::Names<game::OverrideType> {
  using enum game::OverrideType;
  static constexpr EnumName list[] = {{"OverrideIdWithValue", OverrideIdWithValue}};
};
