// Fills in what follows from the other sources, so that the records of buildings need not say it.
#pragma once

#include <set>
#include <string>

#include "content/records_tool/records.h"

namespace content {

// Each building gets the look with its id, and each level finds the previous one by that one's `UpgradeTo`.
// `looks`: the ids of all that have one. A building without a look is a fault; bare land and roads need none.
void completeBuildings(RecordMap& records, const std::set<std::string>& looks, Faults& faults);

}  // namespace content
