// Connects buttons and touches to the building screens.
#include "game/play/tools/tool_screens.h"

#include <cmath>

#include "base/tasks/clock.h"
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/tool_box.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hold_ring.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/refusal.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/combined_scale.h"

namespace game {

// A share of the height: at the top of a hold the building stands 1.08 times as tall.
static constexpr float kLiftStretch = 0.08f;  // stretches a building when a long press picks it up

// The handlers keep references to root and its input system, so the returned subscriptions must be
// dropped before root goes away.
base::Subscriptions ConnectMergeScreens(CityRoot& root) {
  base::Subscriptions subscriptions;
  GameboardInputSystem& input = *root.GameboardInputSystem;
  subscriptions += input.HoldRequested.on(engine::safely(HoldBuilding));
  const auto stretch = [&root](TileCoordinates tile, float share) {
    // A touch can land on any tile of a building, so the object is looked up by its origin tile;
    // without a shown board nothing is stretched.
    engine::SceneObject* object =
        root.ShownBoard ? root.ShownBoard->buildings.GetBuilding(root.GameboardModel->GetOriginTile(tile)) : nullptr;
    if (object) CombinedScale::Set(*object, CombinedScale::Cause::Hold, {1, 1 + kLiftStretch * share, 1});
  };
  // A share of 0.5 gives a height of 1.04. At 1 the hold is complete and 0 is passed instead,
  // which puts the building back to its normal height.
  subscriptions += input.OnHold.on(
      engine::safely([stretch](TileCoordinates tile, float share) { stretch(tile, share < 1 ? share : 0); }));
  subscriptions += input.UnfinishedBuildingTouched.on(engine::safely([&root](TileCoordinates tile) {
    const TilePtr site = root.GameboardModel->GetWithOffsets(tile);
    // A tile with no site counts as 0 hours and gets the same answer as one with less than an hour
    // left. Longer waits are rounded up, so 2.3 hours are shown as 3.
    const double hours = site ? (site->ConstructionTime - base::offsetNow()).totalHours() : 0;
    if (hours < 1) return ShowRefusal(root.ShownBoard, tile, "StillBuilt");
    ShowRefusal(root.ShownBoard, tile, "BuiltInHours", static_cast<int32_t>(std::ceil(hours)));
  }));
  subscriptions += input.OnSetDown.on(engine::safely([stretch](TileCoordinates tile) { stretch(tile, 0); }));
  subscriptions += input.HoldPercent.Changed.on(engine::safely([&input] {
    if (HoldRing* ring = HoldRing::Instance()) ring->Show(input.HoldPercent.Value(), input.HoldPoint);
  }));
  // This is an assignment, not a subscription, so dropping the returned subscriptions does not
  // undo it.
  root.ToolBox->HeldNewBuildingId = HeldNewBuildingId;
  subscriptions += input.LandRequested.on(engine::safely([&root](TileCoordinates sign) {
    const ProtoSubdivision* land = root.LandSubdivisionSystem->GetSubdivision(sign.index);
    // The order of the tests matters: premium land goes straight to the purchase screen without an
    // unlock attempt, while other land is tried first and opens the screen only if that fails.
    if (land && (land->LandType == SubdivisionType::Premium || !root.LandSubdivisionSystem->TryUnlockSubdivision(sign)))
      ShowSubdivisionPurchase(*land);
  }));
  subscriptions += root.ScreenRequests->BuildRequested.on(engine::safely(ShowBuildTools));
  subscriptions +=
      root.ScreenRequests->TwinsRequested.on(engine::safely([&root](const Twins* twins) { ShowTwins(root, twins); }));
  subscriptions += root.ScreenRequests->StoreRequested.on(engine::safely([] { ShowStorePanel(); }));
  return subscriptions;
}

}  // namespace game
