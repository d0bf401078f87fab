/*
 * Lets the picture of a removed bubble shrink while the camera may still move. Begin strips the
 * object of its behaviour and records place, offset and scale; each late update then projects the
 * place again, until the time is over and the object is destroyed.
 */
#include "game/play/markers/leaving_bubble.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/graphic.h"
#include "engine/ui/opacity_group.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/makes_room.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/binder.h"
#include "game/ui/context/ui_context.h"

namespace game {

// Gives nothing if a camera is missing or the place is not in front of the city camera, where a
// projection would be meaningless.
std::optional<glm::vec3> LeavingBubble::screenPositionOf(const glm::vec3& position) {
  const ModelRoot* root = ModelRoot::Current();
  const UIContext* context = root ? root->UIContext : nullptr;
  if (!context || !context->CityCamera || !context->UICamera) return std::nullopt;
  const glm::vec3 screen = context->CityCamera->worldToScreen(position);
  if (screen.z <= 0) return std::nullopt;
  return context->UICamera->screenToWorld({screen.x, screen.y, 0});
}

void LeavingBubble::Begin(engine::SceneObject& bubble, const glm::vec3& position, float seconds) {
  bubble.each<engine::Component>(
      [](engine::Component& part) {
        if (dynamic_cast<ViewModelBase*>(&part) || dynamic_cast<UIBinderBase*>(&part) ||
            dynamic_cast<GuitarPick*>(&part) || dynamic_cast<MakesRoom*>(&part))
          engine::destroy(engine::Ref<engine::Component>(&part));
      },
      engine::Search::All);
  bubble.rename("Leaving");  // a new bubble may already have the old name
  // The shrinking picture must not catch touches.
  bubble.getOrAdd<engine::OpacityGroup>().takesTouches = false;
  if (auto* touched = bubble.get<engine::NonDrawingGraphic>()) touched->touchTarget = false;
  const glm::vec3 start = bubble.transform().position();
  auto& leavingBubble = bubble.add<LeavingBubble>();
  leavingBubble.seconds_ = seconds;
  leavingBubble.place_ = position;
  // The bubble may stand beside its place, pushed there by the screen's edge; the offset keeps
  // that distance. Without a projection it is zero.
  leavingBubble.offset_ = start - screenPositionOf(position).value_or(start);
  leavingBubble.scale_ = bubble.transform().localScale();
}

void LeavingBubble::onLateUpdate() {
  // With 0.2 seconds and frames of 0.06, the share goes 0.7, 0.4, 0.1, and the fourth frame
  // destroys the object.
  shareLeft_ -= engine::frameSeconds() / seconds_;
  const auto position = screenPositionOf(place_);
  if (shareLeft_ <= 0 || !position) return engine::destroy(engine::Ref<engine::SceneObject>(&object()));
  transform().setLocalScale(scale_ * shareLeft_);
  transform().setPosition(*position + offset_);
}

}  // namespace game
