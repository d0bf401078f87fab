// Help from people: a page with answers, where players can also write to us. Their message says who they are.
#pragma once

#include <string>
#include <vector>

#include "base/data/value.h"

namespace game {

void ShowSupport();

// What the page receives. With tags it only shows answers that have any or all of them, depending on `tagOperator`.
base::Value SupportConfiguration(int64_t player, const std::vector<std::string>& tags = {},
                                 const std::string& tagOperator = "", bool isFeedback = false);

}  // namespace game
