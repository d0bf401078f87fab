// The functions that expressions may call, by name, with their parameters and return types:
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

// The arguments are only valid during the call; the function may change them.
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
  std::optional<std::vector<ParameterInfo>> Parameters;  // null: arguments are not checked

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
  std::string UsageHint() const;  // generated from the parameters if none was set

  // Widens numbers to the parameters' types; throws BadArgument if the arguments do not fit.
  void CheckArguments(std::span<Variant> arguments) const;
  // Throws WrongType if the function may not return this type.
  void CheckReturnType(const Variant& value) const;

 private:
  std::optional<std::string> usageHint_;
};

class FunctionTable {
 public:
  // Replaces an earlier function with this name.
  FunctionInfo& RegisterFunction(std::string_view name, ProtoExpressionFunction function);
  const FunctionInfo* GetFunction(std::string_view name) const;

 private:
  struct Hash : base::KeyHash<std::string> {
    using is_transparent = void;
  };
  std::unordered_map<std::string, FunctionInfo, Hash, std::equal_to<>> functions_;
};

}  // namespace game
