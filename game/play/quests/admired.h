// What was built last stands there whole and in all its colours, and what rises over the city has been read: nobody
// speaks before that.
//
//   co_yield UntilAdmired(root);
#pragma once

#include <optional>

#include "engine/scene/routine.h"
#include "game/view/gameboard_view_city.h"

namespace game {

struct ModelRoot;

engine::Routine UntilAdmired(const ModelRoot& root);
bool IsNewestAdmired(const ModelRoot& root);                                   // the first half of that
std::optional<GameboardViewCity::Newest> BuiltJustNow(const ModelRoot& root);  // none once it is admired
double SecondsUntilJustBegunStands(const ModelRoot& root);

}  // namespace game
