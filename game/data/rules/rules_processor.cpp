/*
 * Applies groups of rules, in order, to named values. `Run` does the work for both entry points:
 * with a map to write to it processes, without one it validates. `DoComparison` decides each rule
 * by converting the reference text to the type of the input, and overrides pass through the same
 * conversion to the type of their output. An invalid rule fails its group and makes the final
 * result false, but later groups are still handled.
 */
#include "game/data/rules/rules_processor.h"

#include <compare>

#include "base/text/number.h"
#include "base/text/pattern.h"

namespace game::rules {

namespace {

using base::Any;
using base::Shape;
using base::Type;

// Calls `use` with a null pointer of the C++ type that matches a simple type's description.
template <class F>
auto withNumberType(const Type& type, F&& use) {
  // The pointer only carries the type and must not be read. All branches must return the same
  // type, so the lambdas passed in state theirs.
  if (type.shape == Shape::Bool) return use(static_cast<bool*>(nullptr));
  if (type.shape == Shape::Real) {
    return type.size == 4 ? use(static_cast<float*>(nullptr)) : use(static_cast<double*>(nullptr));
  }
  switch (type.size) {
    case 1:
      return type.isSigned ? use(static_cast<int8_t*>(nullptr)) : use(static_cast<uint8_t*>(nullptr));
    case 2:
      return type.isSigned ? use(static_cast<int16_t*>(nullptr)) : use(static_cast<uint16_t*>(nullptr));
    case 4:
      return type.isSigned ? use(static_cast<int32_t*>(nullptr)) : use(static_cast<uint32_t*>(nullptr));
    default:
      return type.isSigned ? use(static_cast<int64_t*>(nullptr)) : use(static_cast<uint64_t*>(nullptr));
  }
}

// Bool counts as a number, so LESS_THAN and GREATER_THAN work on it, with false below true.
bool isNumber(const Type& type) {
  return type.shape == Shape::Bool || type.shape == Shape::Int || type.shape == Shape::Real;
}

template <class N>
bool read(std::string_view text, N& number) {
  // Small integers are parsed as 32 bits and must survive the narrowing. For int8_t, "300" becomes
  // 44, which differs from 300, so the text is refused.
  if constexpr (std::is_integral_v<N> && sizeof(N) < 4 && !std::is_same_v<N, bool>) {
    int32_t wideNumber = 0;
    if (base::parse(text, wideNumber) != base::Parse::Ok) return false;
    number = static_cast<N>(wideNumber);
    return number == wideNumber;
  } else {
    return base::parse(text, number) == base::Parse::Ok;
  }
}

// Both values must have the type of `a`, since `b` is read through it unchecked. The ordering is
// partial because of NaN, which is neither less nor greater than anything.
std::partial_ordering compareNumbers(const Any& a, const Any& b) {
  return withNumberType(a.type(), [&]<class N>(N*) -> std::partial_ordering {
    return *static_cast<const N*>(a.data()) <=> *static_cast<const N*>(b.data());
  });
}

class Run {
 public:
  Run(const Values& inputs, const Values& outputs, Values* written)
      : inputs_(inputs), outputs_(outputs), written_(written) {}

  bool apply(const RulesConfig& config) {
    for (const RulesAndOverrides& group : config.RulesAndOverridesArray) {
      const bool matches = allRulesPass(group);
      // While validating, the overrides of a group that does not match are checked as well.
      if (!matches && written_) continue;
      for (const auto& [output, text] : group.Overrides) applyOverride(output, text);
    }
    return areRulesValid_;
  }

 private:
  bool allRulesPass(const RulesAndOverrides& group) {
    // A group without rules therefore passes, and its overrides are applied unconditionally.
    bool haveAllPassed = true;
    for (const Rule& rule : group.Rules) {
      const Any* input = rule.InputName ? inputs_.find(*rule.InputName) : nullptr;
      std::optional<bool> outcome;
      if (input && *input) outcome = RulesProcessor::DoComparison(*input, rule.Comparison, rule.RefString);
      // A missing input, an input without a value and a senseless comparison all end here.
      if (!outcome) areRulesValid_ = false;
      haveAllPassed = haveAllPassed && outcome.value_or(false);
      // Processing stops at the first failed rule, so an invalid rule after it goes unnoticed.
      // Validation looks at every rule.
      if (!haveAllPassed && written_) break;
    }
    return haveAllPassed;
  }

  void applyOverride(const std::string& output, const base::OptText& text) {
    const Any* current = outputs_.find(output);
    Any next;
    // The output must already hold a value, because its type decides how the text is read: "2"
    // becomes a number for an int32_t output and stays text for a string.
    if (current && *current) next = RulesProcessor::ConvertToDesiredType(text, current->type());
    if (!next) {
      areRulesValid_ = false;
    } else if (written_) {
      written_->set(output, std::move(next));
    }
  }

  const Values& inputs_;
  const Values& outputs_;
  Values* written_;  // null while validating
  bool areRulesValid_ = true;
};

}  // namespace

bool RulesProcessor::ProcessRules(const RulesConfig& config, const Values& inputs, Values& outputs) {
  return Run(inputs, outputs, &outputs).apply(config);
}

bool RulesProcessor::ValidateRules(const RulesConfig& config, const Values& inputs, const Values& outputs) {
  return Run(inputs, outputs, nullptr).apply(config);
}

std::optional<bool> RulesProcessor::DoComparison(const Any& input, const base::OptText& comparison,
                                                 const base::OptText& reference) {
  // Comparing in the input's type matters: as numbers 512 is less than 1024, but as texts "512"
  // comes after "1024".
  const Any other = ConvertToDesiredType(reference, input.type());
  if (!other || !comparison) return std::nullopt;
  if (*comparison == "EQUAL") return input == other;
  if (*comparison == "NOT_EQUAL") return !(input == other);
  if (*comparison == "LESS_THAN" && isNumber(input.type())) return compareNumbers(input, other) < 0;
  if (*comparison == "GREATER_THAN" && isNumber(input.type())) return compareNumbers(input, other) > 0;
  if (const auto* text = input.as<std::string>(); text && *comparison == "REGEX_MATCH") {
    try {
      // `reference` has a text here, or `other` would have been empty above.
      return base::Pattern(*reference).isFoundIn(*text);
    } catch (const base::Error&) {  // invalid expression, or one that takes too long
    }
  }
  // Also reached by an unknown comparison, by LESS_THAN or GREATER_THAN on a text or enum, and by
  // REGEX_MATCH on anything but a text.
  return std::nullopt;
}

Any RulesProcessor::ConvertToDesiredType(const base::OptText& text, const Type& type) {
  if (!text) return {};
  if (type.shape == Shape::Text) return *text;
  if (type.shape == Shape::Enum) {
    const base::EnumName* member = base::findValue(type.names, *text);
    if (!member) return {};
    return Any::construct(type, [&](void* to) { std::memcpy(to, &member->value, type.size); });
  }
  // Tested before the numbers, so for a char "5" means the character and not the value 5.
  if (&type == &base::typeOf<char>()) return text->size() == 1 ? Any(text->front()) : Any();
  if (&type == &base::typeOf<char16_t>()) {
    // One UTF-16 unit is needed, not one byte: "é" fits, but an emoji outside the basic plane
    // takes two units and is refused.
    const std::u16string units = base::toUtf16(*text);
    return units.size() == 1 ? Any(units.front()) : Any();
  }
  if (!isNumber(type)) return {};
  return withNumberType(type, [&]<class N>(N*) -> Any {
    N number{};
    return read(*text, number) ? Any(number) : Any();
  });
}

}  // namespace game::rules
