// Checks of the values that experiments propose for settings, callable from expressions.
#pragma once

#include <string_view>

namespace game {

class FunctionTable;

struct OverrideValidationExpressionFunctionRegistry {
  static void ProtoExpressionInit(FunctionTable& table);
};

// Whether the text is a list of 32-bit integers separated by commas; an empty text is an empty list.
bool IsCommaSeparatedIntegerList(std::string_view text);

}  // namespace game
