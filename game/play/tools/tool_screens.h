// Functions that open the building screens.
#pragma once

#include <functional>

#include "base/data/event.h"
#include "game/city/planning/tool_selection.h"

namespace game {

struct CityRoot;
struct ProtoSubdivision;
struct Twins;

void ShowBuildTools(const ToolSelection::Target& tool = {});  // opens the toolbox with this tool, or the storage
void HoldBuilding(const ToolSelection::Focus& focus);         // from the board, or a new one; opens the merge screen
void ShowTwins(const CityRoot& root, const Twins* twins);     // shows how to merge this pair; null opens the tools
void ShowStorage();                                           // shows the stored buildings
void ShowSubdivisionPurchase(const ProtoSubdivision& land);
void ShowStorePanel(std::function<void()> closeCallback = {});  // the shop

base::Subscriptions ConnectMergeScreens(CityRoot& root);  // opens them on buttons and touches

}  // namespace game
