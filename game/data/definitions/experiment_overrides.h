// Lets the variants that the player was assigned change single fields of records, and takes the changes back.
//
// An experiment counts only when the player has a variant for which every one of its overrides has a value. A value
// that fails its condition is reported and written all the same: the condition is there to find faults in the content.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/data/any.h"
#include "base/data/event.h"
#include "base/data/ordered.h"
#include "base/data/value.h"
#include "game/data/records/experiment.h"
#include "game/data/records/i_proto_database.h"

namespace game {

class FunctionTable;

struct ExperimentVariant {
  base::OptText variant;
  base::OrderedMap<std::string, base::OptText> variables;

  // "red", or {"variant":"red","vars":{"speed":2}}. Never fails; what cannot be read is logged.
  static ExperimentVariant Parse(std::string_view data);
  base::OptText GetValue(const ProtoDataOverride& pdover) const;
  const std::vector<uint8_t>* GetBinary(const ProtoDataOverride& pdover) const;
};

class ExperimentOverrides {
 public:
  // Gives the record with an id for writing; null for an unknown one.
  using Find = std::function<ProtoData*(std::string_view id)>;
  struct OriginalValue {
    ProtoData* Obj;
    std::string Path;
    base::Any Value;
  };

  explicit ExperimentOverrides(const IProtoDatabase& protodb) : protodb_(protodb) {}

  // Writes every override that holds, in the order of the content, over the records as they were loaded. Returns those
  // that it has changed.
  base::OrderedMap<std::string, ProtoData*> Apply(const base::Value& variants, const Find& find);
  void RestoreOriginalValues();
  // What was overwritten, in order. New content must not get values of the old one: whoever replaces records takes
  // these out and puts them back only together with the records.
  std::vector<OriginalValue> originalValues;

  // The same for copies: which records the variants change, and one of those with its changes.
  base::OrderedSet<std::string> GetOverriddenKeys(const base::Value& variants);
  std::unique_ptr<ProtoData> ApplyTo(const ProtoData& objectToCloneAndModify, const base::Value& variants);

  base::Event<const ProtoDataOverride&> ValidationFailed;
  std::function<void(FunctionTable&)> RegisterAdditionalValidationFunctions;

  // ---- the steps of all this ----
  struct Choice {
    const ProtoDataOverride* over;
    std::shared_ptr<const ExperimentVariant> variant;
  };
  // Those of the overrides that hold for these variants, in their order.
  std::vector<Choice> FilterInvalidOverrides(const base::Value& variants, const Records<ProtoDataOverride>& pdovers);
  // Writes one value, a text or bytes. False when nothing was written; the log says why.
  bool OverrideValue(const ProtoDataOverride& protoOverride, const base::Any& overrideValue, ProtoData* target,
                     bool trackOriginalValue);

 private:
  std::vector<Choice> choices(const base::Value& variants) {
    return FilterInvalidOverrides(variants, protodb_.GetDataByType<ProtoDataOverride>());
  }
  template <class Write>
  static void eachValue(const Choice& choice, Write write);

  const IProtoDatabase& protodb_;
  std::optional<std::vector<Choice>> kept_;  // for ApplyTo
};

}  // namespace game
