// Every screen of this room, by the function that shows it.
#pragma once

#include <functional>

#include "base/data/event.h"

namespace game {

struct ModelRoot;
struct ProtoSubdivision;
struct Twins;

void ShowBuildTools();               // the tool box; a tool that the plan names already is in the hand
void ShowMerge();                    // for the building that the plan targets
void ShowTwins(const Twins* twins);  // how these are merged; without any, the tools
void ShowStorage();                  // what waits in the store for a place
void ShowSubdivisionPurchase(const ProtoSubdivision& land);
void ShowStorePanel(std::function<void()> closeCallback = {});  // the shop

base::Subscriptions connectMergeScreens(ModelRoot& root);  // the buttons and fingers that ask for them

}  // namespace game
