// Help from people: a page with answers, where the player can also write to us. Whoever reads his letter sees who he
// is.
#pragma once

#include <string>
#include <vector>

#include "base/data/value.h"

namespace game {

void ShowSupport();

// What the page is told. With tags it shows only answers that carry any or all of them, as `tagOperator` says.
base::Value SupportConfiguration(int64_t player, const std::vector<std::string>& tags = {},
                                 const std::string& tagOperator = "", bool isFeedback = false);

}  // namespace game
