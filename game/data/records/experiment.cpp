/*
 * Finds the value that an override holds for a given key, and ties the experiment structs to names
 * and wire numbers. Both getters share valueFor, one over texts and one over bytes, and return a
 * pointer into the override's own list, so changing that list can invalidate it.
 */
#include "game/data/records/experiment.h"

#include "game/data/records/field_facts.h"

namespace game {

template <class Pair>
static const auto* valueFor(const std::vector<Pair>& pairs, std::string_view key) {
  // The first pair with the key decides, even if it has no value: for "a" without a value followed
  // by "a" with "x", the key "a" gives null.
  for (const Pair& pair : pairs)
    if (pair.Key == key) return pair.Value ? &*pair.Value : nullptr;
  // The cast gives both returns the same pointer type, which auto needs. decltype does not
  // evaluate its operand, so front() is not called on an empty list.
  return static_cast<decltype(&*pairs.front().Value)>(nullptr);
}

const std::string* ProtoDataOverride::GetValueForString(std::string_view key) const {
  return valueFor(overrideKeyValuePairs, key);
}
const std::vector<uint8_t>* ProtoDataOverride::GetBinaryForString(std::string_view key) const {
  return valueFor(overrideBinaries, key);
}

}  // namespace game

CITY_TABLE(OverrideText, field<&T::Key>("Key").wire(1), field<&T::Value>("Value").wire(2));

CITY_TABLE(OverrideBytes, field<&T::Key>("Key").wire(1), field<&T::Value>("Value").wire(2));

CITY_TABLE(ProtoAbexExperiment, field<&T::defaultValue>("defaultValue").wire(2));

// protoObjectId refers to the base ProtoData, so it may be the id of a record of any kind.
CITY_TABLE(ProtoDataOverride,
           field<&T::experimentName>("experimentName").wire(2).about(&kRefersTo<ProtoAbexExperiment>),
           field<&T::variableName>("variableName").wire(3),
           field<&T::protoObjectId>("protoObjectId").wire(4).about(&kRefersTo<ProtoData>),
           field<&T::overrideFieldIndex>("overrideFieldIndex").wire(5),
           field<&T::overrideKeyValuePairs>("overrideKeyValuePairs").wire(6),
           field<&T::overrideType>("overrideType").wire(7), field<&T::validateExpression>("validateExpression").wire(9),
           field<&T::overrideBinaries>("overrideBinaries").wire(10));
