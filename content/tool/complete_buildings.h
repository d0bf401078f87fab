// Fills in what follows from the other sources, so that the records of buildings need not say it.
#pragma once

#include <set>
#include <string>

#include "content/tool/records.h"

namespace content {

// Every building is shown by the look of its id, and a level knows the one before it by that one's `UpgradeTo`.
// `looks`: the ids of all that have one. A building without a look is a fault; bare land and roads need none.
void completeBuildings(RecordMap& records, const std::set<std::string>& looks, Faults& faults);

}  // namespace content
