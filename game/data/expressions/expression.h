// Conditions and formulas of the definitions, stored as tokens in postfix order. "The setting is at least 3" reads
//
//   "level_cap"  1  GetGameSettingInt  Call  3  GE
//
// where the 1 counts the arguments of the call. Every failure is thrown to the caller.
#pragma once

#include <vector>

#include "game/data/expressions/eval_context.h"

namespace game {

class ProtoExpression {
 public:
  std::vector<Variant> RPNStream;
  base::OptText InfixExpr;  // for people; never stored

  // True without tokens. Only then the context may be absent.
  Variant RPNEvaluate(const ProtoExpressionEvalContext* evalContext) const;
  std::string ToString() const { return InfixExpr.value_or("ProtoExpression"); }
};

inline bool IsNullOrEmpty(const ProtoExpression* expression) { return !expression || expression->RPNStream.empty(); }

// The default stands for an absent or empty expression only, not for one that fails.
// T is bool, int32_t, int64_t, float, double or OptText; every result has a text.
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
