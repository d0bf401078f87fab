// Expressions as authors write them: tokens in postfix order, separated by spaces. 'texts' are in quotes; numbers are
// 3, 3L, 3.5f or 3.5; true and false, the operators (GE, LogicalAnd, Call ...) and the names of functions have no
// quotes:
//
//   'level_cap' 1 GetGameSettingInt Call 3 GE
#pragma once

#include <string>
#include <string_view>

#include "game/data/expressions/expression.h"

namespace content {

game::ProtoExpression readExpression(std::string_view text);  // throws BadFormat
std::string writeExpression(const game::ProtoExpression& expression);

}  // namespace content
