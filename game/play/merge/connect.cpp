// Which buttons and fingers open the screens of this room.
#include "engine/scene/object.h"
#include "engine/scene/safely.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_root.h"
#include "game/play/merge/merge_mode.h"
#include "game/play/merge/refusal.h"
#include "game/play/merge/show.h"
#include "game/shell/model_root.h"
#include "game/view/shared_size.h"
#include "game/view/shown_board.h"

namespace game {

static constexpr float kStretch = 0.08f;  // a building that is held long enough to be lifted

// The handlers refer to `root` and its input system without owning them, so both have to outlive
// the returned subscriptions.
base::Subscriptions connectMergeScreens(ModelRoot& root) {
  base::Subscriptions asked;
  GameboardInputSystem& input = *root.GameboardInputSystem;
  asked += input.MergeAsked.on(engine::safely(ShowMerge));
  // The finger may be on another tile of a large building than its first, so the origin tile is
  // looked up. Without a shown board or a building there, nothing happens.
  const auto stretch = [&root](TileCoordinates tile, float share) {
    engine::SceneObject* building =
        root.ShownBoard ? root.ShownBoard->city.GetBuilding(root.GameboardModel->GetOriginTile(tile)) : nullptr;
    // At share 0.5 the building is 1.04 times as high; share 0 gives it its own height again.
    if (building) SharedSize::Set(*building, SharedSize::By::Hold, {1, 1 + kStretch * share, 1});
  };
  // A full share means that the hold is complete, so the stretch ends.
  asked += input.OnHold.on(
      engine::safely([stretch](TileCoordinates tile, float share) { stretch(tile, share < 1 ? share : 0); }));
  asked += input.HeldTooEarly.on(
      engine::safely([&root](TileCoordinates tile) { SayNo(root.ShownBoard, tile, "StillBuilt"); }));
  asked += input.OnSetDown.on(engine::safely([stretch](TileCoordinates tile) { stretch(tile, 0); }));
  // Without a hud, the input handlers above are still connected.
  if (auto* hud = UIRootViewModel::Instance()) {
    hud->HeldFromStore = HeldFromStore;
    asked += hud->BuildAsked.on(engine::safely(ShowBuildTools));
    asked += hud->MergeAsked.on(engine::safely(ShowStorage));
    asked += hud->TwinsAsked.on(engine::safely(ShowTwins));
    asked += hud->StoreAsked.on(engine::safely([] { ShowStorePanel(); }));
    // The hud is looked up again at each change instead of being captured, as it can be gone by
    // then.
    asked += input.HoldPercent.Changed.on(engine::safely([&input] {
      if (auto* hud = UIRootViewModel::Instance()) hud->ShowHold(input.HoldPercent.Value(), input.HoldPoint);
    }));
  }
  return asked;
}

}  // namespace game
