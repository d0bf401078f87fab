/*
 * Turns values of expressions into text and brings numbers to a common type. Both promotions
 * change their arguments in place and rely on the order Int, Long, Float, Double in the enum,
 * where a later type counts as wider.
 */
#include "game/data/expressions/variant.h"

#include "base/text/culture.h"

namespace game {

namespace {

// A range check, so a type inserted between Int and Double would count as a number.
bool isNumber(VariantType type) { return type >= VariantType::Int && type <= VariantType::Double; }

// Assigning a converted value replaces the type and the number together. Large whole numbers can
// lose digits: Long 16777217 becomes Float 16777216.
void widen(Variant& number, VariantType wanted) {
  switch (wanted) {
    case VariantType::Long:
      number = number.As<int64_t>();
      break;
    case VariantType::Float:
      number = number.As<float>();
      break;
    case VariantType::Double:
      number = number.As<double>();
      break;
    default:
      break;
  }
}

}  // namespace

base::OptText Variant::ToString() const {
  switch (Type) {
    case VariantType::String:
      return As<base::OptText>();
    case VariantType::Bool:
      return LongValue == 1 ? "true" : "false";
    case VariantType::Int:
    case VariantType::Long:
      return base::toText(LongValue);
    case VariantType::Float:
      return base::toText(static_cast<float>(DoubleValue), base::Culture::current());
    case VariantType::Double:
      return base::toText(DoubleValue, base::Culture::current());
    default:
      return std::nullopt;
  }
}

VariantType BinaryNumericPromotion(Variant& a, Variant& b) {
  if (!isNumber(a.Type) || !isNumber(b.Type)) throw base::WrongType("Specified cast is not valid.");
  // Long with Float gives Float, by enum order and not by precision.
  const VariantType wider = std::max(a.Type, b.Type);
  if (a.Type != wider) widen(a, wider);
  if (b.Type != wider) widen(b, wider);
  return wider;
}

void UnaryNumericPromotion(Variant& argument, VariantType wanted) {
  if (argument.Type == wanted) return;
  // Only widening is allowed: Int to Double passes, Double to Int throws.
  if (!isNumber(argument.Type) || !isNumber(wanted) || wanted < argument.Type) {
    throw base::WrongType("Specified cast is not valid.");
  }
  widen(argument, wanted);
}

}  // namespace game
