/*
 * Evaluates expressions given as token lists in reverse Polish order, where values are pushed on a
 * stack and operators or calls replace their operands with a result. The helper evaluate() turns a
 * result or a base::Error into text, so tables can list successes and failures side by side.
 * Functions are looked up in the context's FunctionTable, which has to be filled before a call.
 * Further tests cover conversions between value types, the functions that judge a proposed
 * override, and a pool of reusable objects.
 */
#include "game/data/expressions/expression.h"
#include "game/data/expressions/eval_context.h"

#include <cmath>

#include "game/data/expressions/override_validation.h"
#include "game/data/expressions/pool.h"
#include "game/data/expressions/simple_functions.h"

namespace game {
namespace {

using enum Operator;

struct Settings : IGameSettings {
  int32_t value = 3;
  int32_t SettingAsInt(std::string_view id) const override { return id == "the_level_cap_of_cities" ? value : 0; }
  bool SettingAsBool(std::string_view) const override { return true; }
  base::OptText SettingAsText(std::string_view) const override { return std::nullopt; }
};

// The result as kind and text, or the error message.
std::string evaluate(std::vector<Variant> tokens,
                     const ProtoExpressionEvalContext& context = ProtoExpressionEvalContext()) {
  ProtoExpression expression;
  expression.RPNStream = std::move(tokens);
  try {
    const Variant value = expression.RPNEvaluate(&context);
    // An absent text must differ from an empty one in the result, hence the word in its place.
    return base::nameOf(value.Type) + " " + value.ToString().value_or("absent");
  } catch (const base::Error& error) {
    return std::string(error.name()) + ": " + error.message();
  }
}

TEST(Expression, EveryOperatorUsesTheWiderTypeOfItsOperands) {
  const Variant none;
  // An empty stream counts as true, and with values left over the top one is the result. Int
  // arithmetic wraps: 2147483647 + 1 gives -2147483648, while one Long operand gives 2147483648.
  // The smallest Int divided by -1 has no Int result and is undefined in plain C++, so the
  // evaluator must treat it specially. It is written as a subtraction because 2147483648 does not
  // fit an int literal. Division by zero is an error for Int but Infinity for Double.
  const std::pair<std::vector<Variant>, std::string> cases[] = {
      {{}, "Bool true"},
      {{5}, "Int 5"},
      {{1, 2}, "Int 2"},
      {{none}, "String absent"},
      {{7, 2, Div}, "Int 3"},
      {{-7, 2, Mod}, "Int -1"},
      {{7, 2.0, Div}, "Double 3.5"},
      {{2147483647, 1, Add}, "Int -2147483648"},
      {{-2147483647 - 1, -1, Div}, "Int -2147483648"},
      {{-2147483647 - 1, -1, Mod}, "Int 0"},
      {{2147483647, int64_t{1}, Add}, "Long 2147483648"},
      {{0.1f, 0, Add}, "Float 0.1"},
      {{0.1f, 0.0, Add}, "Double 0.100000001490116"},
      {{-7.5, 2.0, Mod}, "Double -1.5"},
      {{1.0, 0.0, Div}, "Double Infinity"},
      {{1, 2, LT}, "Bool true"},
      {{2, 2, LT}, "Bool false"},
      {{1, 0, Div}, "DivideByZero: Attempted to divide by zero."},
      {{static_cast<double>(NAN), 1.0, GE}, "Bool false"},
      {{static_cast<double>(NAN), 1.0, NE}, "Bool true"},
      {{"a", "a", EQ}, "Bool true"},
      {{"", none, EQ}, "Bool false"},
      {{true, false, NE}, "Bool true"},
      {{true, false, LogicalOr, Not}, "Bool false"},
      {{"1", 1, EQ}, "WrongType: Specified cast is not valid."},
      {{true, true, Add}, "WrongType: Specified cast is not valid."},
      {{"1", "1", Add}, "WrongType: Specified cast is not valid."},
      {{true, 1, LogicalAnd}, "Error: operator && expects boolean operands, but got Bool and Int"},
      {{1, Not}, "Error: operator ! expects boolean operand, but got Int"},
      {{1, Add}, "BadOperation: Stack empty."},
      {{Invalid}, "BadOperation: Operator not implemented: Invalid"},
      {{static_cast<Operator>(99)}, "BadOperation: Operator not implemented: 99"},
      {{Variant::Identifier("coins")}, "Error: Could not get the value of the variable: coins"},
  };
  for (const auto& [tokens, expected] : cases) EXPECT_EQ(evaluate(tokens), expected);
}

TEST(Expression, CallsFunctionsWithCheckedArguments) {
  Settings settings;
  const ProtoExpressionBaseEvalContext context(nullptr, &settings);
  TransactionExpressionFunctionRegistry::RegisterFunctions(*context.FunctionTable);
  const auto call = [](const char* name) { return Variant::Identifier(name); };

  // A call is laid out as arguments, argument count, name, Call. The setting is read anew at each
  // evaluation: 3 >= 3 is true, and after the change 2 >= 3 is false.
  std::vector<Variant> capIsThree{"the_level_cap_of_cities", 1, call("GetGameSettingInt"), Call, 3, GE};
  EXPECT_EQ(evaluate(capIsThree, context), "Bool true");
  settings.value = 2;
  EXPECT_EQ(evaluate(capIsThree, context), "Bool false");

  // Declares Int or Long but returns a Double on purpose, to trigger the check of the result. The
  // Int 3 passes as the Double argument, so the call gets that far.
  context.FunctionTable
      ->RegisterFunction("half", [](const auto&, auto arguments) { return arguments[0].template As<double>() / 2; })
      .ReturnsInt()
      .ReturnsLong()
      .TakesDouble("of");
  constexpr const char* kCorrupt =
      "Error: RPN stack is corrupt; expected a function name and argument count to be on the top of the stack.";
  // True accepts surplus arguments, and names are case-sensitive. A count larger than the stack
  // ends in an error once the values run out. The name must be an Identifier token and the count a
  // number, or the stack is reported as corrupt.
  const std::pair<std::vector<Variant>, std::string> cases[] = {
      {{1, 2, 3, 3, call("True"), Call}, "Bool true"},
      {{0, call("GetGameSettingInt"), Call}, "BadArgument: GetGameSettingInt takes 1 argument: String settingName."},
      {{"x", 1, call("half"), Call}, "BadArgument: half argument type mismatch: of expects Double but got String."},
      {{3, 1, call("half"), Call}, "WrongType: half is expected to return (Int or Long) but returned Double instead."},
      {{0, call("true"), Call}, "Error: Unknown function: true"},
      {{1, 2147483647, call("True"), Call}, "BadOperation: Stack empty."},
      {{0, "True", Call}, kCorrupt},
      {{"0", call("True"), Call}, kCorrupt},
  };
  for (const auto& [tokens, expected] : cases) EXPECT_EQ(evaluate(tokens, context), expected);

  for (const char* name : {"1a", "a-b"}) {
    EXPECT_THROW(context.FunctionTable->RegisterFunction(name, nullptr), base::Error);
  }
}

TEST(Expression, TheDefaultIsUsedOnlyForAnAbsentExpression) {
  ProtoExpression expression;
  // A null expression and one without tokens both yield the default, and then even a null context
  // is accepted. Once there are tokens, a failed conversion or a null context throws instead of
  // falling back to 7.
  EXPECT_EQ(EvaluateOrDefault<int32_t>(nullptr, 7, nullptr), 7);
  EXPECT_EQ(EvaluateOrDefault<int32_t>(&expression, 7, nullptr), 7);
  const ProtoExpressionEvalContext context;
  expression.RPNStream = {2.9};
  EXPECT_EQ(EvaluateOrDefault<int32_t>(&expression, 7, &context), 2);
  EXPECT_EQ(EvaluateOrDefault<base::OptText>(&expression, std::nullopt, &context), "2.9");
  EXPECT_THROW(EvaluateOrDefault<bool>(&expression, true, &context), base::WrongType);
  EXPECT_THROW(EvaluateOrDefault<bool>(&expression, true, nullptr), base::BadArgument);
}

TEST(Variant, StaysWithinTheRequestedType) {
  // 4294967297 is 2^32 + 1, and the low 32 bits leave 1. A Double is cut towards zero, or held at
  // the limit when too large.
  EXPECT_EQ(Variant(int64_t{4294967297}).As<int32_t>(), 1);
  EXPECT_EQ(Variant(-2.7).As<int64_t>(), -2);
  EXPECT_EQ(Variant(1e300).As<int32_t>(), 2147483647);
  Variant odd = true;
  // A Bool whose stored number is 2 does not read as true, although 2 is not zero.
  odd.LongValue = 2;
  EXPECT_FALSE(odd.As<bool>());
  // Promotion may only widen, so Double to Int throws here where As would convert.
  EXPECT_THROW(UnaryNumericPromotion(odd = 1.0, VariantType::Int), base::WrongType);
}

TEST(OverrideValidation, JudgesTheProposedValue) {
  ProtoExpressionOverrideValidationContext context;
  OverrideValidationExpressionFunctionRegistry::ProtoExpressionInit(*context.FunctionTable);
  // Appends the name and Call to the tokens, which must therefore end with the argument count. An
  // evaluation error also counts as false.
  const auto judge = [&](const char* function, base::OptText value, std::vector<Variant> tokens = {0}) {
    context.overrideValue = std::move(value);
    tokens.insert(tokens.end(), {Variant::Identifier(function), Call});
    return evaluate(tokens, context) == "Bool true";
  };
  // The text takes 7 bytes in UTF-8 but 5 units in UTF-16.
  EXPECT_TRUE(judge("validateStringLength", "\U0001F600abc", {5, 1}));
  EXPECT_FALSE(judge("validateStringLength", "abc", {int64_t{3}, 1})) << "a 64-bit integer is not converted to 32 bits";
  EXPECT_TRUE(judge("validateUnixTimestamp", " 1700000000"));
  EXPECT_FALSE(judge("validateUnixTimestamp", "17a"));
  EXPECT_TRUE(judge("validateCommaSeparatedIntegerList", "1, -2,3"));
  EXPECT_TRUE(judge("validateCommaSeparatedIntegerList", ""));
  EXPECT_FALSE(judge("validateCommaSeparatedIntegerList", "1,,2"));
  EXPECT_TRUE(judge("validatePerfTierClassificationRules", "{}"));
  const auto overriding = [](std::string output, std::string value) {
    return R"({"config": [{"name": null, "rules": [], "overrides": {")" + output + R"(": ")" + value + R"("}}]})";
  };
  EXPECT_TRUE(judge("validatePerfTierOverrideRules", overriding("RackFPS", "30")));
  EXPECT_FALSE(judge("validatePerfTierOverrideRules", overriding("RackFPS", "fast")));
  EXPECT_FALSE(judge("validatePerfTierClassificationRules", overriding("RackFPS", "30")));

  // Shares the function table but carries no proposed value, so the function answers false instead
  // of failing.
  const ProtoExpressionBaseEvalContext other(context.FunctionTable, nullptr, nullptr, false);
  EXPECT_EQ(evaluate({0, Variant::Identifier("validateUnixTimestamp"), Call}, other), "Bool false");
}

TEST(Pool, ReusesWhatWasReturned) {
  int made = 0, emptied = 0;
  Pool<int> pool(
      2, [&] { return std::make_unique<int>(++made); }, [&](int&) { ++emptied; });
  {
    // The third loan exceeds the initial 2 and makes another object instead of failing. At the end
    // of the block all three are emptied once and kept, so the next loan makes nothing new.
    const Pool<int>::Loan a(pool), b(pool), c(pool);
    EXPECT_EQ(made, 3);
    EXPECT_EQ(pool.Ready(), 0u);
  }
  EXPECT_EQ(pool.Ready(), 3u);
  EXPECT_EQ(emptied, 3);
  const Pool<int>::Loan loan(pool);
  EXPECT_EQ(made, 3);
}

}  // namespace
}  // namespace game
