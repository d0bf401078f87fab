// Conditions and formulas of the definitions, stored as tokens in postfix order. "The setting is at least 3" is
//
//   "level_cap"  1  GetGameSettingInt  Call  3  GE
//
// where 1 is the number of arguments. All errors are thrown to the caller.
#pragma once

#include <vector>

#include "game/data/expressions/variant.h"

namespace game {

class ProtoExpressionEvalContext;

class ProtoExpression {
 public:
  std::vector<Variant> RPNStream;
  base::OptText InfixExpr;  // for debugging; never stored

  // Returns true if there are no tokens; only then may the context be null.
  Variant RPNEvaluate(const ProtoExpressionEvalContext* evalContext) const;
  std::string ToString() const { return InfixExpr.value_or("ProtoExpression"); }
};

inline bool IsNullOrEmpty(const ProtoExpression* expression) { return !expression || expression->RPNStream.empty(); }

// The default is used only for an absent or empty expression, not for one that fails. T is bool, int32_t, int64_t,
// float, double or OptText; every result can be converted to text.
template <class T>
T EvaluateOrDefault(const ProtoExpression* expression, T defaultValue, const ProtoExpressionEvalContext* context) {
  if (IsNullOrEmpty(expression)) return defaultValue;
  const Variant result = expression->RPNEvaluate(context);
  if constexpr (std::is_same_v<T, base::OptText>) {
    return result.ToString();
  } else {
    return result.As<T>();
  }
}

}  // namespace game
