/*
 * Answers a failed action with a sound and, where a board is given, a short text at the tile.
 */
#include "game/play/merge/refusal.h"

#include "game/shell/sound.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/shown_board.h"

namespace game {

void ShowRefusal(const ShownBoard* shown, TileCoordinates tile, std::string textKey, int32_t amount) {
  RaiseAudio("No");
  if (!shown) return;
  engine::SceneObject& anchor = engine::makeObject("Refusal", &shown->root);
  anchor.transform().setPosition(MiddleOf(shown->root.transform(), tile));
  engine::destroyLater(&anchor, 3);
  static engine::Ref<engine::SceneObject> last;  // replaces the last answer instead of piling up
  if (last) engine::destroy(last);
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/refusal", anchor);
  // Keeps the ancestor with the follower, not the text's own object, so that the next call removes
  // the whole piece.
  last = words.object().above<ViewportFollower>()->object();
  words.Initialize(std::move(textKey), amount);
}

}  // namespace game
