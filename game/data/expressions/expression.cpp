/*
 * Evaluates an expression by walking its postfix tokens once with a stack of values. RPNEvaluate
 * pushes operand tokens as they are and passes operators to Evaluation, which works on the same
 * stack: it pops what the operator needs and pushes one result. A name stays unresolved until it
 * is popped, and the kind of pop decides whether it is looked up as a variable. Stacks and
 * argument lists are borrowed from pools and go back even when an error is thrown.
 */
#include "game/data/expressions/expression.h"

#include <cmath>

#include "game/data/expressions/eval_context.h"
#include "game/data/expressions/pool.h"

namespace game {

namespace {

using Values = std::vector<Variant>;

// Clearing keeps a vector's capacity, so a reused one allocates only when it outgrows its earlier
// sizes.
Pool<Values> makePool(size_t room) {
  const auto create = [room] {
    auto values = std::make_unique<Values>();
    values->reserve(room);
    return values;
  };
  return Pool<Values>(2, create, [](Values& values) { values.clear(); });
}
Pool<Values>& stackPool() {
  static Pool<Values> pool = makePool(32);
  return pool;
}
Pool<Values>& argsPool() {
  static Pool<Values> pool = makePool(8);
  return pool;
}

template <class N>
N arithmetic(Operator op, N a, N b) {
  switch (op) {
    case Operator::Add:
      return a + b;
    case Operator::Sub:
      return a - b;
    case Operator::Mul:
      return a * b;
    default:
      break;
  }
  // Only integers need these checks: a floating-point division by zero gives infinity or NaN
  // instead. Integer division drops the fraction, so 7 / -2 is -3 and 7 % -2 is 1.
  if constexpr (std::is_integral_v<N>) {
    if (b == 0) throw base::DivideByZero("Attempted to divide by zero.");
    if (b == -1) return op == Operator::Div ? N(0) - a : N(0);  // dividing the smallest number by -1 would trap
    return op == Operator::Div ? a / b : a % b;
  } else {
    return op == Operator::Div ? a / b : std::fmod(a, b);
  }
}

template <class N>
bool compare(Operator op, const N& a, const N& b) {
  switch (op) {
    case Operator::GT:
      return a > b;
    case Operator::LT:
      return a < b;
    case Operator::GE:
      return a >= b;
    case Operator::LE:
      return a <= b;
    case Operator::EQ:
      return a == b;
    default:
      return a != b;
  }
}

template <class N>
Variant numeric(Operator op, const Variant& left, const Variant& right) {
  const N a = left.As<N>(), b = right.As<N>();
  // Depends on the enum's order: arithmetic operators must not come after Mod, and comparisons
  // must.
  if (op <= Operator::Mod) return arithmetic(op, a, b);
  return compare(op, a, b);
}

// The promotion picks one type for both operands, and the work is done in it: 7 / 2 is 3 as Int
// but 3.5 as Double.
Variant numeric(Operator op, Variant left, Variant right) {
  switch (BinaryNumericPromotion(left, right)) {
    case VariantType::Int:
      return numeric<int32_t>(op, left, right);
    case VariantType::Long:
      return numeric<int64_t>(op, left, right);
    case VariantType::Float:
      return numeric<float>(op, left, right);
    default:
      return numeric<double>(op, left, right);
  }
}

// One evaluation: its operands and variables.
class Evaluation {
 public:
  Evaluation(const ProtoExpressionEvalContext& context, Values& stack) : context_(context), stack_(stack) {}

  void execute(Operator op) {
    switch (op) {
      case Operator::Not:
        return negate();
      case Operator::Add:
      case Operator::Sub:
      case Operator::Mul:
      case Operator::Div:
      case Operator::Mod:
      case Operator::GT:
      case Operator::LT:
      case Operator::GE:
      case Operator::LE:
      case Operator::EQ:
      case Operator::NE:
      case Operator::LogicalAnd:
      case Operator::LogicalOr:
        return combine(op);
      case Operator::Call:
        return call();
      default:
        throw base::BadOperation("Operator not implemented: " + base::nameOf(op));
    }
  }

  // Pops an operand and replaces a name by the variable's value. The base context knows no
  // variables, so with it a name popped here throws.
  Variant popValue() {
    Variant top = pop();
    if (top.Type != VariantType::Identifier) return top;
    const std::string_view name = top.StringValue ? top.StringValue->view() : std::string_view();
    if (auto value = context_.GetVariable(name)) return *std::move(value);
    throw base::Error("Could not get the value of the variable: " + std::string(name));
  }

 private:
  // Leaves a name as it stands, which call() needs for the function's name. An operator with too
  // few operands finds the stack empty.
  Variant pop() {
    if (stack_.empty()) throw base::BadOperation("Stack empty.");
    Variant top = std::move(stack_.back());
    stack_.pop_back();
    return top;
  }

  void negate() {
    const Variant operand = popValue();
    if (operand.Type != VariantType::Bool) {
      throw base::Error("operator ! expects boolean operand, but got " + base::nameOf(operand.Type));
    }
    stack_.emplace_back(!operand.As<bool>());
  }

  void combine(Operator op) {
    // The right operand was pushed last, so it comes off first: 7 2 Sub is 7 - 2. Both sides are
    // already computed, so && and || do not short-circuit, and an error in the right side is
    // thrown even if the left is false.
    Variant right = popValue();
    Variant left = popValue();
    const bool areBools = left.Type == VariantType::Bool && right.Type == VariantType::Bool;
    if (op == Operator::LogicalAnd || op == Operator::LogicalOr) {
      const bool isAnd = op == Operator::LogicalAnd;
      if (!areBools) {
        throw base::Error(std::string("operator ") + (isAnd ? "&&" : "||") + " expects boolean operands, but got " +
                          base::nameOf(left.Type) + " and " + base::nameOf(right.Type));
      }
      const bool a = left.As<bool>(), b = right.As<bool>();
      stack_.emplace_back(isAnd ? a && b : a || b);
    } else if ((op == Operator::EQ || op == Operator::NE) && areBools) {
      stack_.emplace_back(compare(op, left.As<bool>(), right.As<bool>()));
    } else if ((op == Operator::EQ || op == Operator::NE) && left.Type == VariantType::String &&
               right.Type == VariantType::String) {
      // For NE this inverts the equality: equal texts give true == false, which is false.
      stack_.emplace_back((left.StringValue == right.StringValue) == (op == Operator::EQ));
    } else {
      stack_.push_back(numeric(op, std::move(left), std::move(right)));
    }
  }

  void call() {
    const Variant name = pop();
    const Variant count = pop();
    if (name.Type != VariantType::Identifier || count.Type != VariantType::Int) {
      throw base::Error(
          "RPN stack is corrupt; expected a function name and argument count to be on the top of the stack.");
    }
    // Each call borrows its own list, so a function that evaluates another expression does not
    // overwrite these arguments.
    const Pool<Values>::Loan arguments(argsPool());
    // The count is downloaded, so it must not allocate more than there are operands.
    if (count.LongValue > static_cast<int64_t>(stack_.size())) throw base::BadOperation("Stack empty.");
    if (count.LongValue > 0) arguments->resize(static_cast<size_t>(count.LongValue));
    // The last argument is on top, so the list is filled from the back: for f(a, b), b goes to
    // index 1 first.
    for (size_t i = arguments->size(); i-- > 0;) (*arguments)[i] = popValue();

    const std::string_view functionName = name.StringValue ? name.StringValue->view() : std::string_view();
    const FunctionInfo* function = context_.GetFunction(functionName);
    if (!function) throw base::Error("Unknown function: " + std::string(functionName));
    // Must precede the call: it can widen arguments in place, and a function may index them
    // without testing their number, as validateStringLength does.
    function->CheckArguments(*arguments);
    Variant result = function->Function(context_, *arguments);
    function->CheckReturnType(result);
    stack_.push_back(std::move(result));
  }

  const ProtoExpressionEvalContext& context_;
  Values& stack_;
};

}  // namespace

Variant ProtoExpression::RPNEvaluate(const ProtoExpressionEvalContext* evalContext) const {
  if (RPNStream.empty()) return true;
  if (!evalContext) throw base::BadArgument("Value cannot be null. Parameter name: evalContext");
  const Pool<Values>::Loan stack(stackPool());
  Evaluation evaluation(*evalContext, *stack);
  for (const Variant& token : RPNStream) {
    if (token.Type == VariantType::Operator) {
      evaluation.execute(token.As<Operator>());
    } else {
      stack->push_back(token);
    }
  }
  // Popped as an operand, so a lone name gives the variable's value. Values left below are ignored
  // and cleared when the loan ends.
  return evaluation.popValue();
}

}  // namespace game
