// What the sheets and their tools know about a record's members: from which sheet and column a value comes, what it
// refers to, how it is checked. A member is named "ProtoBuilding.CarType", a whole class "ProtoAction".
//
//   AttributeHelper::GetCustomAttribute<SpreadsheetReference>("ProtoBuilding.CarType")->GetFormattedReference()
//   // "CarListSheet:Sheet1:id"
//
// Most marks are derived from the field tables (field_facts.h), which the content build checks.
#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/any.h"
#include "base/error/demangled.h"
#include "game/data/expressions/override_validation.h"
#include "game/data/records/validation.h"

namespace game {

struct Attribute {
  virtual ~Attribute() = default;
};

// ---- sheets ----

struct SpreadsheetReference : Attribute {
  SpreadsheetReference(std::string columnName, std::string tableName, std::string sheetName)
      : SheetName(std::move(sheetName)),
        TableName(tableName.empty() ? "Sheet1" : std::move(tableName)),
        ColumnName(std::move(columnName)) {}
  std::string SheetName, TableName, ColumnName;
  std::string GetFormattedReference() const { return SheetName + ":" + TableName + ":" + ColumnName; }
};
struct SpreadsheetSubtable : Attribute {
  explicit SpreadsheetSubtable(std::string sheetName) : SheetName(std::move(sheetName)) {}
  std::string SheetName;
};
struct SpreadsheetColumnNames : Attribute {
  explicit SpreadsheetColumnNames(std::vector<std::string> names) : Names(std::move(names)) {}
  SpreadsheetColumnNames(std::string name, int32_t offset) : Names{std::move(name)}, Offset(offset) {}
  std::vector<std::string> Names;
  int32_t Offset = 0;
};
struct SpreadsheetColumnIndex : Attribute {
  int32_t index = 0;
};
struct SpreadsheetOnDeserialized : Attribute {
  SpreadsheetOnDeserialized(std::string className, std::string functionName)
      : ClassName(std::move(className)), FunctionName(std::move(functionName)) {}
  std::string ClassName, FunctionName;
};
struct SpreadsheetStrip : Attribute {};
struct SpreadsheetIgnore : Attribute {};
struct EnumFlagsAttribute : Attribute {
  explicit EnumFlagsAttribute(base::EnumTable type) : Type(type) {}
  base::EnumTable Type;
};

// ---- checks ----

struct DataValidatorAttribute : Attribute {};
struct ProtoIdReferenceValidator : DataValidatorAttribute {
  ProtoIdReferenceValidator() = default;
  ProtoIdReferenceValidator(const base::Type& /*dataType*/, bool /*required*/, const base::Type* /*altDataType*/) {}
  ProtoIdReferenceValidator(std::string_view /*prefix*/, std::string_view /*suffix*/) {}
};
struct ProtoIdArrayReferenceValidator : DataValidatorAttribute {
  ProtoIdArrayReferenceValidator() = default;
  ProtoIdArrayReferenceValidator(const base::Type& /*dataType*/, const base::Type* /*altDataType*/) {}
};
struct ProtoSettingIntegerListValidator : ProtoIdReferenceValidator {
  explicit ProtoSettingIntegerListValidator(bool required = false, const base::Type* altDataType = nullptr);
  static bool IsCommaSeparatedIntegerList(const base::OptText& str) {
    return game::IsCommaSeparatedIntegerList(str.value_or(""));
  }
};
template <class T>
struct RangeValidator : DataValidatorAttribute {
  RangeValidator() = default;
  RangeValidator(T min, T max) : Min(min), Max(max) {}
  T Min = 0, Max = std::numeric_limits<T>::max();
};
struct IntRangeValidator : RangeValidator<int32_t> {
  using RangeValidator::RangeValidator;
};
struct FloatRangeValidator : RangeValidator<float> {
  using RangeValidator::RangeValidator;
};
struct SpriteValidator : DataValidatorAttribute {
  explicit SpriteValidator(bool required = true) : required(required) {}
  bool required;
};
struct StringReferenceValidator : DataValidatorAttribute {
  StringReferenceValidator(std::string_view /*packageId*/, int32_t /*maxLen*/, bool /*optional*/) {}
};
struct CustomMethodValidator : DataValidatorAttribute {
  explicit CustomMethodValidator(std::string_view /*failureMessage*/ = {}) {}
};
struct ColorHexValidator : DataValidatorAttribute {};
struct ResourcePathValidator : DataValidatorAttribute {};
struct ResourcePathArrayValidator : DataValidatorAttribute {};
struct SoundListValidator : DataValidatorAttribute {};
struct ProtoSoundValidator : DataValidatorAttribute {};
struct ProtoInventoryItemValidator : DataValidatorAttribute {};
struct ChestLootTableValidator : DataValidatorAttribute {};
struct ProtoActionValidator : DataValidatorAttribute {};
struct ProtoDataOverrideValidator : DataValidatorAttribute {};

struct ProtoValidate : Attribute {
  virtual bool Eval(const base::Any& value) const = 0;
};
struct ProtoValidateNonNegativeInt32 : ProtoValidate {
  bool Eval(const base::Any& value) const override;  // throws WrongType for anything but an int32_t
};

// ---- experiments ----

struct ProtoSkipOverrideCodeGenAttribute : Attribute {};  // a class whose fields experiments cannot change
// How an experiment editor displays a field and converts it back.
struct ProtoCustomOverrideAttribute : Attribute {
  virtual std::string GetterConversionFunctionText() const = 0;
  virtual std::string SetterConversionFunctionText() const = 0;
  virtual const base::Type& TypeForOverrideEditor() const = 0;
};
struct OverrideViaUnixTimestampAttribute : ProtoCustomOverrideAttribute {
  std::string GetterConversionFunctionText() const override;
  std::string SetterConversionFunctionText() const override;
  const base::Type& TypeForOverrideEditor() const override;
};

// ---- the wire form ----

struct ProtoContractAttribute : Attribute {};  // a serialised class
struct ProtoMemberAttribute : Attribute {
  explicit ProtoMemberAttribute(int32_t tag) : Tag(tag) {}
  int32_t Tag;  // the number of the field
};
// Added to a base class for each subclass.
struct ProtoIncludeAttribute : Attribute {
  ProtoIncludeAttribute(int32_t tag, const base::Type& knownType) : Tag(tag), KnownType(knownType) {}
  int32_t Tag;
  const base::Type& KnownType;
};
struct ProtoDerivedFromData : Attribute {
  ProtoDerivedFromData(int32_t tag, const base::Type& baseType) : tag(tag), baseType(baseType) {}
  int32_t tag;
  const base::Type& baseType;
};
struct ProtoSurrogateFor : Attribute {
  explicit ProtoSurrogateFor(const base::Type& baseType) : baseType(baseType) {}
  const base::Type& baseType;
};
struct ProtoExclude : Attribute {
  explicit ProtoExclude(const base::Type& excludeType) : excludeType(excludeType) {}
  const base::Type& excludeType;
};
struct ProtoConverter : Attribute {
  explicit ProtoConverter(const base::Type& converter) : Converter(&converter) {}
  const base::Type* Converter;
};

// ---- reading them ----

using Attributes = std::vector<std::shared_ptr<const Attribute>>;

struct AttributeHelper {
  // The first mark of this kind, or null. Logs an error if the member does not exist.
  template <class T>
  static std::shared_ptr<const T> GetCustomAttribute(const base::OptText& mi) {
    if (!mi) return logAbsent(), nullptr;
    for (const auto& mark : all(*mi))
      if (auto found = std::dynamic_pointer_cast<const T>(mark)) return found;
    return nullptr;
  }
  // Members with marks beyond those from the field tables.
  static std::vector<std::string> MarkedMembers();
  // Whether a record or something inside one has this member.
  static bool IsMember(std::string_view mi);

 private:
  static Attributes all(const std::string& member);
  static void logAbsent();
};

// The result of checking one mark on one target.
struct MarkTestResult : DataValidatorTestResult {
  MarkTestResult(DataValidationContext context, std::shared_ptr<const DataValidatorAttribute> attribute)
      : DataValidatorTestResult(std::move(context), base::shortName(typeid(*attribute))),
        ValidationAttribute(std::move(attribute)) {}
  std::shared_ptr<const DataValidatorAttribute> ValidationAttribute;
};

}  // namespace game
