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
// Until all stands of which the builders have begun so lately; what takes long waits for nobody, nor does anybody for
// it.
double SecondsUntilBuilt(const ModelRoot& root, double begunWithin);

}  // namespace game
