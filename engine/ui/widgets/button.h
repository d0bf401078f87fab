#pragma once

#include "base/data/event.h"
#include "base/data/field_table.h"
#include "engine/scene/component.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/widgets/listener.h"

namespace engine {

// Something to tap. Templates say in `tapped` what it calls; code listens to `clicked`.
class Button : public Component, public IPressHandler, public IClickHandler {
 public:
  Listeners tapped;
  base::Event<> clicked;
  static base::Event<>& anyClicked();  // one event per run, raised after the button's own listeners

  void OnPointerPressed(PointerEvent&) override {}
  void OnPointerClicked(PointerEvent& event) override;
};

// A button on which a drag of the surrounding list can begin.
class DraggableButton : public Button, public IAllowsDragInput {};

// Shrinks while pressed and springs back beyond its size on release. It scales the object that shows the widget, by
// default the first child, about its pivot. It also moves while the game is paused.
class Springy : public Component, public IPressHandler, public IReleaseHandler {
 public:
  Ref<SceneObject> face;
  float pressed = 0.94f, over = 1.06f;  // scales while pressed, and at the peak after the release
  float pressSeconds = 0.08f, releaseSeconds = 0.18f;

  void OnPointerPressed(PointerEvent&) override;
  void OnPointerReleased(PointerEvent&) override;
  void onUpdate() override;
  void onDisabled() override;

 private:
  SceneObject* scaledObject() const;
  void scale(float size);
  enum class ScalePhase { Still, Down, Back } scalePhase_ = ScalePhase::Still;
  double startedAt_ = 0;
  float startScale_ = 1, currentScale_ = 1;
};

// On or off. Tells only about real changes. `mark` is shown while it is on, `blank` while it is off.
class Toggle : public Component, public IPressHandler, public IClickHandler {
 public:
  Ref<SceneObject> mark, blank;
  Listeners changed;  // with the state
  base::Event<bool> switched;

  bool on() const { return isOn_; }
  void set(bool on);
  void onEnabled() override { updateMarks(); }
  void OnPointerPressed(PointerEvent&) override {}
  void OnPointerClicked(PointerEvent&) override { set(!isOn_); }

 private:
  friend struct base::Fields<Toggle>;
  void updateMarks();
  bool isOn_ = false;
};

}  // namespace engine

CITY_FIELDS_OF(engine, Button);
CITY_FIELDS_DERIVED_OF(engine, DraggableButton, engine::Button);
CITY_FIELDS_OF(engine, Springy);
CITY_FIELDS_OF(engine, Toggle);
