// The functions that expressions may call, by name, with what they take and return:
//
//   table.RegisterFunction("GetGameSettingInt", call).ReturnsInt().TakesString("settingName");
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/data/ordered.h"
#include "game/data/expressions/variant.h"

namespace game {

class ProtoExpressionEvalContext;

// The arguments belong to the call: they may be changed, but not kept.
using ProtoExpressionFunction = std::function<Variant(const ProtoExpressionEvalContext&, std::span<Variant>)>;

struct ParameterInfo {
  VariantType Type;
  std::string Name;
};

class FunctionInfo {
 public:
  FunctionInfo() = default;
  FunctionInfo(std::string name, ProtoExpressionFunction function)
      : Identifier(std::move(name)), Function(std::move(function)) {}

  std::string Identifier;
  ProtoExpressionFunction Function;
  std::vector<VariantType> AllowedReturnTypes;           // empty: any
  std::optional<std::vector<ParameterInfo>> Parameters;  // none: arguments are not looked at

  FunctionInfo& Returns(VariantType type);
  FunctionInfo& ReturnsString() { return Returns(VariantType::String); }
  FunctionInfo& ReturnsBool() { return Returns(VariantType::Bool); }
  FunctionInfo& ReturnsInt() { return Returns(VariantType::Int); }
  FunctionInfo& ReturnsLong() { return Returns(VariantType::Long); }
  FunctionInfo& ReturnsFloat() { return Returns(VariantType::Float); }
  FunctionInfo& ReturnsDouble() { return Returns(VariantType::Double); }

  FunctionInfo& Takes(VariantType type, std::string name);
  FunctionInfo& TakesString(std::string name) { return Takes(VariantType::String, std::move(name)); }
  FunctionInfo& TakesBool(std::string name) { return Takes(VariantType::Bool, std::move(name)); }
  FunctionInfo& TakesInt(std::string name) { return Takes(VariantType::Int, std::move(name)); }
  FunctionInfo& TakesLong(std::string name) { return Takes(VariantType::Long, std::move(name)); }
  FunctionInfo& TakesFloat(std::string name) { return Takes(VariantType::Float, std::move(name)); }
  FunctionInfo& TakesDouble(std::string name) { return Takes(VariantType::Double, std::move(name)); }

  FunctionInfo& WithUsageHint(std::string hint);
  std::string UsageHint() const;  // made from the parameters where none was given

  // Widens numbers to what the function takes; throws BadArgument when the arguments do not fit.
  void CheckArguments(std::span<Variant> arguments) const;
  // Throws WrongType when the function may not return this kind.
  void CheckReturnType(const Variant& value) const;

 private:
  std::optional<std::string> usageHint_;
};

class FunctionTable {
 public:
  // Takes the place of a function registered under this name before.
  FunctionInfo& RegisterFunction(std::string_view name, ProtoExpressionFunction function);
  const FunctionInfo* GetFunction(std::string_view name) const;

 private:
  struct Hash : base::KeyHash<std::string> {
    using is_transparent = void;
  };
  std::unordered_map<std::string, FunctionInfo, Hash, std::equal_to<>> functions_;
};

}  // namespace game
