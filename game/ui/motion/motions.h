// How things move on the screen, the same for all screens: templates put these on their pieces. Everything moves like
// thick card: it arrives with one small overshoot, and leaves in half the time.
//
//   "Arrives": {"how": "Dialog"}       when it is shown; and how it leaves, if its screen or its state hides it
//   "Swells": {}                       when its counter gets something; call "Swell"
//   "UICountBinder": {...}             numbers run to their new value
#pragma once

#include "engine/ui/label.h"
#include "game/ui/binding/asynchronous_binder.h"
#include "game/ui/binding/binder.h"
#include "game/ui/binding/show_animation.h"
#include "game/view/tween/tween.h"

namespace game {

// Runs each time its object is shown; until `delay` has passed, the object is invisible.
class Arrives final : public engine::Component, public IShowAnimation {
 public:
  enum class How : int32_t {
    Dialog,  // grows and rises a little; a sheet at the lower edge rises from below the screen
    Parts,   // its children rise one after the other
    Hop,     // jumps up, and squashes when it lands
    Stamp,   // comes down large
    Unroll,  // drops open from its upper edge, like an awning
    Pop,     // bursts out, a little too large
    Chest,   // falls heavily and trembles, until an open one beside it replaces it
    Opens,   // as low as a closed chest at first, then its lid springs up
    Cover,   // covers everything: rises from below the screen, and sinks again
    Light,   // rays that grow from nothing
    Dark,    // fades in and out
    Swap,    // replaces another piece in one frame, and grows a little; does not move when its screen opens
  };
  How how = How::Dialog;
  float delay = 0;
  void Leave(float seconds);  // a sheet sinks below the screen, light and dark fade, all others shrink to nothing
  void Show(bool isShown) override;  // hides its object once that has left; at once if nobody has seen it yet
  void onEnabled() override;
  void onDisabled() override;

 private:
  Sequence& addMove();
  Sequence& startAtScale(engine::SceneObject& object, const glm::vec2& size, float after);
  void grow(float from, float peak, float seconds);
  void stamp();
  bool slideInFromBelow();  // false if it is not at the lower edge
  static engine::Routine cover(engine::Ref<Arrives> self);
  void fallAndTremble();
  void openChest();
  void hop();
  void unroll();
  void raiseParts();
  void remember(engine::SceneObject& object);
  void fade(float from, float to, float seconds);
  void rise(engine::SceneObject& object, float height, float after);
  struct Home {  // where a piece rests
    engine::Ref<engine::SceneObject> object;
    glm::vec3 place, size;
  };
  std::vector<std::unique_ptr<Sequence>> moves_;
  std::vector<Home> restingPieces_;
  int64_t shownInFrame_ = 0;               // number of the frame
  bool isLeaving_ = false;                 // is hidden once it has left
  bool isStateChange_ = false;             // comes because a state has changed
  std::optional<glm::vec3> restingPlace_;  // place of a sheet that came from below
};

// Makes all pieces below leave that have an `Arrives`.
void PlayExits(engine::SceneObject& object, float seconds);

// A counter that grows for a moment when it gets something.
class Swells final : public engine::Component {
 public:
  float size = 1.16f;
  void Swell();
  void onDisabled() override;

 private:
  Sequence swell_;
};

// A number that runs to its new value, in the player's number format.
class UICountBinder final : public UIBinderBase, public IAsynchronousBinder {
 public:
  UICountBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::Label> _target;
  BoundProperty bindProperty;
  std::string stringFormat = "{0:N0}";  // empty: as `CounterNumber`
  float duration = 0.4f;
  bool IsBindComplete() const override { return !countSequence_.IsRunning(); }

 protected:
  void OnBind() override;

 private:
  void show(int64_t number);
  Sequence countSequence_;
  std::optional<int64_t> targetNumber_;
  int64_t shownNumber_ = 0;
};

}  // namespace game

template <>
struct base::Names<game::Arrives::How> {
  using E = game::Arrives::How;
  static constexpr EnumName list[] = {{"Dialog", E::Dialog}, {"Parts", E::Parts},   {"Hop", E::Hop},
                                      {"Stamp", E::Stamp},   {"Unroll", E::Unroll}, {"Pop", E::Pop},
                                      {"Chest", E::Chest},   {"Opens", E::Opens},   {"Cover", E::Cover},
                                      {"Light", E::Light},   {"Dark", E::Dark},     {"Swap", E::Swap}};
};
AUTHORED(Arrives, how, delay);
AUTHORED(Swells, size, Swell);
BINDABLE(UICountBinder, UIBinderBase, _target, bindProperty, stringFormat, duration);
