// Checks of the values that experiments propose for settings, callable from expressions.
#pragma once

#include <string_view>

namespace game {

class FunctionTable;

struct OverrideValidationExpressionFunctionRegistry {
  static void ProtoExpressionInit(FunctionTable& table);
};

// Whole 32-bit numbers between commas; an empty text is an empty list.
bool isCommaSeparatedIntegerList(std::string_view text);

}  // namespace game
