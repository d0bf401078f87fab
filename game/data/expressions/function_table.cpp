/*
 * Keeps the callable functions by name and checks each call against what was declared for them.
 * RegisterFunction stores the function and returns its entry, on which the chained Returns and
 * Takes calls then fill in the types. During evaluation the entry is found by name, its arguments
 * are checked and widened before the call, and its result is checked afterwards.
 */
#include "game/data/expressions/function_table.h"

#include <unicode/uchar.h>

namespace game {

namespace {

std::string parameterText(const ParameterInfo& parameter) {
  return base::nameOf(parameter.Type) + " " + parameter.Name;
}

bool isFunctionName(std::string_view name) {
  for (size_t position = 0; position < name.size();) {
    // Taken before nextCode moves the position, because a digit is refused only at the start: "f2"
    // passes, "2f" does not.
    const bool isFirst = position == 0;
    const auto code = static_cast<UChar32>(base::nextCode(name, position));
    if (code != '_' && !u_isalpha(code) && (isFirst || !u_isdigit(code))) return false;
  }
  return true;
}

}  // namespace

FunctionInfo& FunctionInfo::Returns(VariantType type) {
  const auto& allowed = AllowedReturnTypes;
  // Repeated calls add alternatives, so a function may be allowed several types; naming one twice
  // changes nothing.
  if (std::find(allowed.begin(), allowed.end(), type) == allowed.end()) AllowedReturnTypes.push_back(type);
  return *this;
}

FunctionInfo& FunctionInfo::Takes(VariantType type, std::string name) {
  // The first parameter switches checking on; the order of the calls is the order of the
  // arguments.
  if (!Parameters) Parameters.emplace();
  Parameters->push_back({type, std::move(name)});
  return *this;
}

FunctionInfo& FunctionInfo::WithUsageHint(std::string hint) {
  usageHint_ = std::move(hint);
  return *this;
}

std::string FunctionInfo::UsageHint() const {
  if (usageHint_) return *usageHint_;
  if (!Parameters) return "...";
  std::string hint;
  for (const ParameterInfo& parameter : *Parameters) hint += parameterText(parameter);
  return hint;
}

void FunctionInfo::CheckArguments(std::span<Variant> arguments) const {
  if (!Parameters) return;
  const size_t count = Parameters->size();
  if (arguments.size() != count) {
    std::string list;
    for (const ParameterInfo& parameter : *Parameters) list += (list.empty() ? "" : ", ") + parameterText(parameter);
    throw base::BadArgument(Identifier + " takes " + std::to_string(count) +
                            (count == 0   ? " arguments."
                             : count == 1 ? " argument: " + list + "."
                                          : " arguments: " + list + "."));
  }
  for (size_t i = 0; i < count; ++i) {
    const ParameterInfo& parameter = (*Parameters)[i];
    if (arguments[i].Type == parameter.Type) continue;
    try {
      // Converts the argument in place, so the function sees the declared type. Arguments before
      // one that fails have already been converted.
      UnaryNumericPromotion(arguments[i], parameter.Type);
    } catch (const base::WrongType&) {
      throw base::BadArgument(Identifier + " argument type mismatch: " + parameter.Name + " expects " +
                              base::nameOf(parameter.Type) + " but got " + base::nameOf(arguments[i].Type) + ".");
    }
  }
}

void FunctionInfo::CheckReturnType(const Variant& value) const {
  const auto& allowed = AllowedReturnTypes;
  // The match is exact: unlike arguments, results are not widened, so an Int from a function that
  // declares only Long throws.
  if (allowed.empty() || std::find(allowed.begin(), allowed.end(), value.Type) != allowed.end()) return;
  std::string names;
  for (const VariantType type : allowed) names += (names.empty() ? "" : " or ") + base::nameOf(type);
  throw base::WrongType(Identifier + " is expected to return (" + names + ") but returned " + base::nameOf(value.Type) +
                        " instead.");
}

FunctionInfo& FunctionTable::RegisterFunction(std::string_view name, ProtoExpressionFunction function) {
  if (!isFunctionName(name)) {
    throw base::Error("Malformed function name passed to RegisterFunction: " + std::string(name));
  }
  // Assigning a new entry also drops the types and hint declared for an earlier function of this
  // name. The reference stays valid when other functions are added, since the map does not move
  // its elements.
  return functions_[std::string(name)] = FunctionInfo(std::string(name), std::move(function));
}

const FunctionInfo* FunctionTable::GetFunction(std::string_view name) const {
  const auto found = functions_.find(name);
  return found == functions_.end() ? nullptr : &found->second;
}

}  // namespace game
