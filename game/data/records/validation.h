// Checks of the content: the current place, and the faults found. Tools run them over all definitions before a release;
// the game itself runs none.
//
//   DataValidatorTestResult test({.ProtoDB = &db, .ValidationTargetName = "FixedDrops", .ProtoDataContext = &chest},
//                                "ChestLootTableValidator");
//   test.TrackAssert(!chest.FixedDrops.empty(), "is empty");
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/text/text.h"
#include "game/data/records/proto_data.h"

namespace game {

class IProtoDatabase;

struct DataValidationContext {
  const IProtoDatabase* ProtoDB = nullptr;
  std::string ProtoJsonFilePath;     // path of the source file
  std::string ValidationTargetName;  // the member under test
  std::string ProtoContractName;     // the class of the record or of the part inside it
  const void* ProtoContractContext = nullptr;
  const ProtoData* ProtoDataContext = nullptr;

  base::OptText ProtoId() const { return ProtoDataContext ? base::OptText(ProtoDataContext->id) : std::nullopt; }
};

struct DataValidatorTestResult {
  DataValidatorTestResult(DataValidationContext context, std::string_view attribute)
      : Context(std::move(context)), ValidationAttributeName(attribute) {}

  DataValidationContext Context;
  std::string ValidationAttributeName;
  int32_t NumAsserts = 0, NumSuccess = 0;
  std::vector<std::string> Failures, Errors;

  void TrackAssert(bool assertion, std::string messageIfFalse) {
    ++NumAsserts;
    if (assertion)
      ++NumSuccess;
    else
      Failures.push_back(std::move(messageIfFalse));
  }
  void TrackError(std::string message) { Errors.push_back(std::move(message)); }  // the check itself could not be made

  int32_t NumFailures() const { return static_cast<int32_t>(Failures.size()); }
  int32_t NumErrors() const { return static_cast<int32_t>(Errors.size()); }
  bool IsSuccess() const { return Failures.empty() && Errors.empty(); }
};

}  // namespace game
