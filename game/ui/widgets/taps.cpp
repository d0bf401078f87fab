/*
 * Routes taps to whoever should react: to listeners, to the click handler of another object or to
 * a web page. It also keeps a lock state in the bindings up to date and puts the blocker on its
 * own layer.
 */
#include "game/ui/widgets/taps.h"

#include "engine/scene/layers.h"
#include "engine/ui/label.h"
#include "game/shell/web_pages.h"

namespace game {

void InputBlocker::onCreated() { object().setLayer(engine::findLayer(kLayer)); }

void TapReceiver::onCreated() {
  // A binder set in advance wins over the one on the object.
  if (!touchTrackingBinder)
    touchTrackingBinder = engine::Ref<UITouchTrackingBinder>(object().get<UITouchTrackingBinder>());
}

void TapReceiver::OnPointerClicked(engine::PointerEvent&) {
  engine::callAll(OnTap);
  if (touchTrackingBinder) touchTrackingBinder->OnGesture();
}

void TapForwarder::OnPointerClicked(engine::PointerEvent& event) {
  if (!_target) return;
  for (const auto& part : _target->object().components()) {
    // Inactive handlers are passed over; the first active one gets the same event, and the search
    // ends.
    auto* clicked = part->active() ? dynamic_cast<engine::IClickHandler*>(part.get()) : nullptr;
    if (clicked) return clicked->OnPointerClicked(event);
  }
}

void CameraLockScrim::onStarted() {
  Initialize();
  listen(CameraLockSystem::Instance().State.Changed, [this] { NotifyPropertyChanged("GetState"); });
  NotifyAllPropertiesChanged();
}

void ClickableLinkHandler::OnPointerClicked(engine::PointerEvent& event) {
  const auto* label = object().get<engine::Label>();
  const auto link = label ? label->linkAt(event.position) : std::nullopt;
  if (link && (link->starts_with("https://") || link->starts_with("http://"))) WebPages::Open(*link);
}

}  // namespace game
