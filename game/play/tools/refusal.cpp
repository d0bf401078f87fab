/*
 * The overload that takes a reason turns it into a text key and hands it to the other one, which
 * plays the sound and lets the words rise from a short-lived anchor at the tile's centre.
 */
#include "game/play/tools/refusal.h"

#include "game/city/planning/tool_selection.h"
#include "game/shell/sound.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/board/shown_board.h"

namespace game {

void ShowRefusal(const ShownBoard* shown, TileCoordinates tile, std::string textKey, int32_t amount) {
  RaiseAudio("No");
  if (!shown) return;
  engine::SceneObject& anchor = engine::makeObject("Refusal", &shown->root);
  anchor.transform().setPosition(TileCentre(shown->root.transform(), tile));
  engine::destroyLater(&anchor, 3);
  static engine::Ref<engine::SceneObject> last;  // replaces the last answer instead of piling up
  if (last) engine::destroy(last);
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/refusal", anchor);
  // What has to go next time is the object of the ViewportFollower around the words, not the words
  // themselves, so that one is remembered.
  last = words.object().above<ViewportFollower>()->object();
  words.Initialize(std::move(textKey), amount);
}

void ShowRefusal(const ShownBoard* shown, TileCoordinates tile, Refusal refusal) {
  const auto textKey = [refusal] {
    switch (refusal) {
      case Refusal::None:
        break;
      case Refusal::NoRoad:
        return "BuildZoneError";
      case Refusal::Taken:
        return "PlaceTaken";
      case Refusal::Locked:
        return "LandLocked";
      case Refusal::AtZoneLimit:  // the toolbox has more exact words
        return "AtZoneLimit";
      case Refusal::CannotAfford:
        return "NotEnoughCoinFlyoff";
      case Refusal::Unfinished:
        return "TwinUnfinished";
      case Refusal::Lesson:
        return "PlaceNotNow";
    }
    // Refusal::None ends up here. The switch has no default, so a compiler that warns about
    // unhandled enumerators can point out a new reason.
    return "";
  };
  ShowRefusal(shown, tile, textKey());
}

}  // namespace game
