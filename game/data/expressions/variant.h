// The tokens and values of expressions: a text, a bool, a number of one of four types, a name or an operator.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "base/data/compact_text.h"
#include "base/data/names.h"
#include "base/error/error.h"
#include "base/text/number.h"
#include "base/text/text.h"

namespace game {

enum class VariantType : int32_t { String, Bool, Int, Long, Float, Double, Identifier, Operator };

enum class Operator : int32_t {
  Invalid,
  Not,
  Add,
  Sub,
  Mul,
  Div,
  Mod,
  GT,
  LT,
  GE,
  LE,
  EQ,
  NE,
  LogicalAnd,
  LogicalOr,
  Call
};

// Stored tokens may have any number as their type: never use it as an index.
struct Variant {
  VariantType Type = VariantType::String;
  std::optional<base::CompactText> StringValue;  // for String and Identifier
  int64_t LongValue = 0;                         // for Int, Long and Operator; 1 or 0 for Bool
  double DoubleValue = 0;                        // for Double, and for Float after widening

  Variant() = default;
  Variant(std::string_view text) : StringValue(text) {}
  Variant(const std::string& text) : StringValue(text) {}
  Variant(const char* text) : StringValue(text) {}
  Variant(const base::OptText& text) {
    if (text) StringValue = *text;
  }
  template <class T>
  requires std::is_same_v<T, bool> Variant(T value) : Type(VariantType::Bool), LongValue(value) {}
  Variant(int32_t value) : Type(VariantType::Int), LongValue(value) {}
  Variant(int64_t value) : Type(VariantType::Long), LongValue(value) {}
  Variant(float value) : Type(VariantType::Float), DoubleValue(value) {}
  Variant(double value) : Type(VariantType::Double), DoubleValue(value) {}
  Variant(Operator value) : Type(VariantType::Operator), LongValue(static_cast<int64_t>(value)) {}
  static Variant Identifier(std::string_view name) {
    Variant variant(name);
    variant.Type = VariantType::Identifier;
    return variant;
  }

  // The value as bool, int32_t, int64_t, float, double, OptText or Operator. Numbers convert to each other, rounded
  // towards zero and cut to their low bits; any other conversion throws WrongType.
  template <class T>
  T As() const;

  base::OptText ToString() const;  // empty for names and operators
};

// Brings both to the wider of their kinds; throws WrongType unless both are numbers.
VariantType BinaryNumericPromotion(Variant& a, Variant& b);
// Widens a number to the wanted type; throws WrongType for anything else that is not of that type.
void UnaryNumericPromotion(Variant& argument, VariantType wanted);

template <class T>
T Variant::As() const {
  const bool isWhole = Type == VariantType::Int || Type == VariantType::Long;
  const bool isReal = Type == VariantType::Float || Type == VariantType::Double;
  if constexpr (std::is_same_v<T, bool>) {
    if (Type == VariantType::Bool) return LongValue == 1;
  } else if constexpr (std::is_same_v<T, base::OptText>) {
    if (Type == VariantType::String) return StringValue ? base::OptText(StringValue->str()) : std::nullopt;
  } else if constexpr (std::is_same_v<T, Operator>) {
    if (Type == VariantType::Operator) return static_cast<Operator>(LongValue);
  } else if constexpr (std::is_integral_v<T>) {
    if (isWhole) return static_cast<T>(LongValue);
    if (isReal) return base::saturated<T>(DoubleValue);
  } else {
    static_assert(std::is_floating_point_v<T>);
    if (isWhole) return static_cast<T>(LongValue);
    if (isReal) return static_cast<T>(DoubleValue);
  }
  throw base::WrongType("Specified cast is not valid.");
}

}  // namespace game

template <>
struct base::Names<game::VariantType> {
  using enum game::VariantType;
  static constexpr EnumName list[] = {{"String", String},
                                      {"Bool", Bool},
                                      {"Int", Int},
                                      {"Long", Long},
                                      {"Float", Float},
                                      {"Double", Double},
                                      {"Identifier", Identifier},
                                      {"Operator", Operator}};
};

template <>
struct base::Names<game::Operator> {
  using enum game::Operator;
  static constexpr EnumName list[] = {{"Invalid", Invalid},
                                      {"Not", Not},
                                      {"Add", Add},
                                      {"Sub", Sub},
                                      {"Mul", Mul},
                                      {"Div", Div},
                                      {"Mod", Mod},
                                      {"GT", GT},
                                      {"LT", LT},
                                      {"GE", GE},
                                      {"LE", LE},
                                      {"EQ", EQ},
                                      {"NE", NE},
                                      {"LogicalAnd", LogicalAnd},
                                      {"LogicalOr", LogicalOr},
                                      {"Call", Call}};
};
