// Applies the player's experiment variants, which change single fields of records, and undoes these changes.
//
// An experiment counts only if the player has a variant with a value for each of its overrides. A value that fails its
// condition is reported but still written: the condition is only there to find faults in the content.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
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

  // Parses "red" or {"variant":"red","vars":{"speed":2}}. Never fails; unreadable data is logged.
  static ExperimentVariant Parse(std::string_view data);
  base::OptText GetValue(const ProtoDataOverride& dataOverride) const;
  const std::vector<uint8_t>* GetBinary(const ProtoDataOverride& dataOverride) const;
};

class ExperimentOverrides {
 public:
  // Returns the record with that id for writing; null if unknown.
  using Find = std::function<ProtoData*(std::string_view id)>;
  struct OriginalValue {
    ProtoData* Obj;
    std::string Path;
    base::Any Value;
  };

  explicit ExperimentOverrides(const IProtoDatabase& db) : db_(db) {}

  // Writes all valid overrides to the records as loaded, in the order of the content. Returns the changed records.
  base::OrderedMap<std::string, ProtoData*> Apply(const base::Value& variants, const Find& find);
  void RestoreOriginalValues();
  // The overwritten values, in order. They must not get into new content: code that replaces records has to take these
  // out, and put them back only together with the records.
  std::vector<OriginalValue> originalValues;

  // The same for copies: the ids of the records that the variants change, and a changed copy of one of them.
  base::OrderedSet<std::string> GetOverriddenKeys(const base::Value& variants);
  std::unique_ptr<ProtoData> ApplyTo(const ProtoData& objectToCloneAndModify, const base::Value& variants);

  base::Event<const ProtoDataOverride&> ValidationFailed;
  std::function<void(FunctionTable&)> RegisterAdditionalValidationFunctions;

  // ---- the steps of Apply ----
  struct Choice {
    const ProtoDataOverride* dataOverride;
    std::shared_ptr<const ExperimentVariant> variant;
  };
  // The overrides that apply to these variants, in order.
  std::vector<Choice> FilterInvalidOverrides(const base::Value& variants,
                                             const Records<ProtoDataOverride>& dataOverrides);
  // Writes one value, a text or bytes. Returns false if nothing was written; the log has the reason.
  bool OverrideValue(const ProtoDataOverride& protoOverride, const base::Any& overrideValue, ProtoData* target,
                     bool trackOriginalValue);

 private:
  std::vector<Choice> choices(const base::Value& variants) {
    return FilterInvalidOverrides(variants, db_.GetDataByType<ProtoDataOverride>());
  }
  template <class Write>
  static void eachValue(const Choice& choice, Write write);

  const IProtoDatabase& db_;
  std::optional<std::vector<Choice>> cachedChoices_;  // for ApplyTo
};

}  // namespace game
