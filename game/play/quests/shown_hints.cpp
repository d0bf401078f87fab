/*
 * Brings the hints on the screen in line with the wanted ones at each call: it ends what is no
 * longer wanted, creates what is missing, then places hands and marks. Hints are kept under their
 * button, tile index or record id, so one that stays wanted is not built anew. Gestures are only
 * created and ended, never moved.
 */
#include "game/play/quests/shown_hints.h"

#include "engine/scene/world.h"
#include "game/play/quests/interface_points.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/motion/motions.h"
#include "game/view/board/board_look.h"

namespace game {

using engine::SceneObject;

bool ShownHints::Update(const WantedHints& wanted, SceneObject& parent, const Object& handTemplate) {
  // Serves the list and both maps alike, as their entries all have the key first and the hint's
  // object second.
  const auto endUnless = [](auto& shown, const auto& isWanted) {
    std::erase_if(shown, [&](const auto& hint) {
      constexpr float kLeaveSeconds = 0.1f;
      if (isWanted(hint.first)) return false;
      if (hint.second) {
        PlayExits(*hint.second, kLeaveSeconds);
        // The object outlives its entry just long enough for the exit motion. If the hint is
        // wanted again meanwhile, a new one is created beside it.
        engine::destroyLater(hint.second, kLeaveSeconds);
      }
      return true;
    });
  };
  endUnless(hands_, [&](const Object& button) {
    // A button that no longer exists loses its hand, even if the wanted list still holds its empty
    // reference.
    return button && std::ranges::find(wanted.buttons, button) != wanted.buttons.end();
  });
  endUnless(marks_, [&](int32_t tileIndex) { return wanted.tiles.contains(tileIndex); });
  endUnless(gestures_, [&](const std::string& id) { return wanted.gestures.contains(id); });

  for (const Object& button : wanted.buttons) {
    if (!button || !handTemplate) continue;
    // Also finds hands added in this loop, so a button listed twice gets one hand.
    if (std::any_of(hands_.begin(), hands_.end(), [&](const auto& hand) { return hand.first == button; })) continue;
    SceneObject& hand = engine::copy(*handTemplate, &parent, engine::Attach::Fresh);
    hands_.emplace_back(button, Object(&hand));
  }
  for (const auto& [tileIndex, prefab] : wanted.tiles) {
    if (!marks_.count(tileIndex)) marks_[tileIndex] = Object(SpawnFromRecord(prefab, &parent));
  }
  for (const std::string& prefab : wanted.gestures) {
    if (!gestures_.count(prefab)) gestures_[prefab] = Object(SpawnFromRecord(prefab, &parent));
  }
  place();
  // Gestures alone need no further calls, as they follow nothing.
  return !hands_.empty() || !marks_.empty();
}

void ShownHints::place() const {
  for (const auto& [button, hand] : hands_) {
    if (!button || !hand) continue;
    const HandPose touch = HandPoseOn(*button);
    hand->transform().setPosition(touch.at);
    hand->transform().setEuler({0, 0, touch.turn});
    const glm::vec3 position = hand->transform().localPosition();
    // The position just set may have taken over the button's depth; this puts the hand back into
    // its parent's plane and keeps x and y.
    hand->transform().setLocalPosition({position.x, position.y, 0});
  }
  for (const auto& [tileIndex, mark] : marks_) {
    if (mark) mark->transform().setPosition(CityToInterface(TileCentre(TileCoordinates(tileIndex))));
  }
}

}  // namespace game
