#include "game/play/merge/refusal.h"

#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/shown_board.h"

namespace game {

void SayNo(TileCoordinates tile, std::string textKey, int32_t amount) {
  RaiseAudio("No");
  const ModelRoot* session = ModelRoot::Current();
  if (!session || !session->ShownBoard) return;
  engine::SceneObject& root = session->ShownBoard->root;
  engine::SceneObject& place = engine::makeObject("Refusal", &root);
  place.transform().setPosition(middleOf(root.transform(), tile));
  engine::destroyLater(&place, 3);
  static engine::Ref<engine::SceneObject> last;  // impatient fingers get one answer, not a pile of them
  if (last) engine::destroy(last);
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/refusal", place);
  last = words.object().above<ViewportFollower>()->object();
  words.Initialize(std::move(textKey), amount);
}

}  // namespace game
