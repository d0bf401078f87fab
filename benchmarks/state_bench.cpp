// Observable values, and the conditions in the content.
#include "benchmarks/bench.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/expressions/expression.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/observable/observable.h"
#include "game/data/observable/observable_dictionary.h"

namespace {

using namespace game;
using bench::Comparison;
using bench::Figure;
using bench::keep;

// Compares an Observable with a plain assignment and calls through std::function, and a condition
// in reverse Polish notation with the same test in C++. Two further figures count allocations,
// after a warm-up that keeps first-time costs out of them. Watched gives both of its sides the
// same number of handlers with the same body, so the difference lies in how they are reached. The
// handlers capture its address, so a Watched must not be moved or copied.
struct Watched {
  explicit Watched(int handlers) {
    for (int i = 0; i < handlers; ++i) {
      seen += value.Changed.on([this] { ++changes; });
      plain.push_back([this] { ++changes; });
    }
  }
  // A hundred changes, since one alone is too short to measure.
  void set() {
    // The next run goes from 99 back to 0, so every step brings a new value, except perhaps the
    // very first 0.
    for (int i = 0; i < 100; ++i) value.SetValue(i);
  }
  void setPlain() {
    for (int i = 0; i < 100; ++i) {
      // Without keep the compiler could drop all assignments but the last.
      keep(assigned = i);
      for (const auto& call : plain) call();
    }
  }
  Observable<int> value;
  int assigned = 0, changes = 0;
  // Declared after value, so the subscriptions end before the observable they belong to is
  // destroyed.
  base::Subscriptions seen;
  std::vector<std::function<void()>> plain;
};
// Meant for 0, 1 or 4; any other count gets the one with four handlers. All three are built at the
// first call.
Watched& watched(int handlers) {
  static Watched none(0), one(1), four(4);
  return handlers == 0 ? none : handlers == 1 ? one : four;
}

const Comparison setAlone(
    "observable: 100 changes, 0 handlers", "plain assignment", 0, [] { watched(0).set(); },
    [] { watched(0).setPlain(); });
const Comparison setSeen(
    "observable: 100 changes, 1 handler", "assignment and call", 0, [] { watched(1).set(); },
    [] { watched(1).setPlain(); });
const Comparison setCrowded(
    "observable: 100 changes, 4 handlers", "assignment and calls", 0, [] { watched(4).set(); },
    [] { watched(4).setPlain(); });

const Figure silentTiles("observable: allocations of 900 tile changes without listeners", [] {
  ObservableDictionary<int, int> tiles;
  // The keys are inserted before the count starts, so the second loop replaces values, 0 by 1, and
  // adds no entries.
  for (int i = 0; i < 900; ++i) tiles.Set(i, 0);
  const long before = bench::allocations();
  for (int i = 0; i < 900; ++i) tiles.Set(i, 1);
  return static_cast<double>(bench::allocations() - before);
});

struct Settings : IGameSettings {
  std::unordered_map<std::string, int32_t> values{{"population_needed_for_chests", 3}};
  // An unknown id gives 0. The map is keyed by std::string, hence the conversion before the
  // search.
  int32_t SettingAsInt(std::string_view id) const override {
    const auto found = values.find(std::string(id));
    return found == values.end() ? 0 : found->second;
  }
  bool SettingAsBool(std::string_view) const override { return false; }
  base::OptText SettingAsText(std::string_view) const override { return std::nullopt; }
};

// "population_needed_for_chests" >= 3 and 7 * 2 != 15
struct Condition {
  // The context gets the address of settings, so a Condition has to stay in place; the static in
  // condition() sees to that.
  Condition() : context(nullptr, &settings) {
    TransactionExpressionFunctionRegistry::RegisterFunctions(*context.FunctionTable);
    using enum Operator;
    // Call uses up the first three entries and leaves the setting, 3. Then 3 >= 3 is true, 7 * 2 =
    // 14 differs from 15, and LogicalAnd joins the two to true.
    expression.RPNStream = {"population_needed_for_chests",
                            1,
                            Variant::Identifier("GetGameSettingInt"),
                            Call,
                            3,
                            GE,
                            7,
                            2,
                            Mul,
                            15,
                            NE,
                            LogicalAnd};
  }
  Settings settings;
  ProtoExpressionBaseEvalContext context;
  ProtoExpression expression;
};
Condition& condition() {
  static Condition condition;
  return condition;
}

const Comparison expression(
    "expression: a condition on a setting", "the same in C++", 0,
    [] { keep(condition().expression.RPNEvaluate(&condition().context).LongValue); },
    [] {
      // Being volatile, two is read at run time, so 7 * two != 15 can't be settled by the
      // compiler.
      volatile int two = 2;
      keep(condition().settings.SettingAsInt("population_needed_for_chests") >= 3 && 7 * two != 15);
    });

const Figure quietExpression("expression: allocations of 1000 evaluations", [] {
  using enum Operator;
  ProtoExpression sum;
  // The texts are too long for a string's inner buffer, so copying one during an evaluation would
  // show up as an allocation. They differ, 1 < 2 holds, and the result is true.
  sum.RPNStream = {
      "a text that is longer than any that fits inside", "another text that is quite as long", EQ, 1, 2, LT, LogicalOr};
  const ProtoExpressionEvalContext context;
  // A first evaluation outside the count takes whatever is allocated once.
  sum.RPNEvaluate(&context);
  const long before = bench::allocations();
  for (int i = 0; i < 1000; ++i) sum.RPNEvaluate(&context);
  return static_cast<double>(bench::allocations() - before);
});

}  // namespace
