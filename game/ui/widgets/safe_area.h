// What a notch, round corners or a home bar take from the screen. The canvas itself always shows 800 by 1422 units at
// least; these keep pieces of it where they can be seen and touched.
//
//   "UISafeArea": {}                          fills what is around it, but for the margins
//   "ResolutionToHUD": {"Mode": "HideTop"}    lies over the area of the counters, also over their upper bar
//   "ResolutionToRect": {}                    inside of those: a background that covers the screen all the same
#pragma once

#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

// Units at the left, below, at the right and above that nobody should need.
glm::vec4 unsafeMargins(const engine::SceneObject& object);

// Does its work at the start and whenever the screen or its own rectangle has changed.
class FitsScreen : public engine::Component, public engine::RectFollower {
 public:
  void onStarted() override;
  void onLateUpdate() override;  // after a change of the screen: by then all around it has its new size
  void onResized() override;
  // Which part of the margins lies inside of its rectangle, so that the pieces in it have to mind them.
  virtual float openMargins() const { return 1; }

 protected:
  virtual void fit(engine::Rect& rect) = 0;
  void refit();
  glm::vec4 marginsLeft() const;  // that what is around it has not taken off yet

 private:
  bool fitting_ = false;
};

// Fills what is around it, but for the margins: all of them, or half, where a piece may lean towards the edge.
class UISafeArea final : public FitsScreen {
 public:
  float share = 1;
  engine::Ref<engine::Rect> UpperArea, LowerArea;  // bars at its ends, which other pieces leave free

  enum class Mode : int32_t { HideNone, HideTop, HideBottom };  // which bar may be covered
  struct Place {
    glm::vec2 size, middle;  // from the middle of what is around it
  };
  Place GetSafeArea(Mode mode) const;
  base::Event<> Fitted;
  float openMargins() const override { return 1 - share; }

 protected:
  void fit(engine::Rect& rect) override;
};

// Lies where the counters have their room. Without them it keeps the place that its template gives it.
class ResolutionToHUD final : public FitsScreen {
 public:
  UISafeArea::Mode Mode = UISafeArea::Mode::HideNone;
  void onStarted() override;
  float openMargins() const override { return area_ ? area_->openMargins() : 1; }

 protected:
  void fit(engine::Rect& rect) override;

 private:
  engine::Ref<UISafeArea> area_;
};

// The whole screen, wherever its parent ends. That one stands still.
class ResolutionToRect final : public FitsScreen {
 public:
  enum class Mode : int32_t {
    MatchMinSize,
    MatchMinSizeSafeArea,    // half of the margins are left free
    MatchResolutionExactly,  // one unit for a pixel
  };
  Mode SizeMode = Mode::MatchMinSize;
  float openMargins() const override { return SizeMode == Mode::MatchMinSizeSafeArea ? 0.5f : 1; }

 protected:
  void fit(engine::Rect& rect) override;
};

// A strip behind a bar at an edge: as high as it is authored, and the margin there.
class SafeAreaToHudBackgroundRect final : public FitsScreen {
 public:
  enum class WhichZone : int32_t { TOP, BOTTOM };
  WhichZone whichZone = WhichZone::TOP;
  float height = 0;

 protected:
  void fit(engine::Rect& rect) override;
};

// For developers: what the cut-outs of a phone hide, one picture for each way to hold it. Shift with an arrow turns it.
class IPhoneXOverlayController final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight;
  void onLateUpdate() override;

 private:
  bool isUpsideDown_ = false, isRight_ = false;
};

}  // namespace game

template <>
struct base::Names<game::UISafeArea::Mode> {
  using E = game::UISafeArea::Mode;
  static constexpr EnumName list[] = {
      {"HideNone", E::HideNone}, {"HideTop", E::HideTop}, {"HideBottom", E::HideBottom}};
};
template <>
struct base::Names<game::ResolutionToRect::Mode> {
  using E = game::ResolutionToRect::Mode;
  static constexpr EnumName list[] = {{"MatchMinSize", E::MatchMinSize},
                                      {"MatchMinSizeSafeArea", E::MatchMinSizeSafeArea},
                                      {"MatchResolutionExactly", E::MatchResolutionExactly}};
};
template <>
struct base::Names<game::SafeAreaToHudBackgroundRect::WhichZone> {
  using E = game::SafeAreaToHudBackgroundRect::WhichZone;
  static constexpr EnumName list[] = {{"TOP", E::TOP}, {"BOTTOM", E::BOTTOM}};
};
AUTHORED(UISafeArea, share, UpperArea, LowerArea);
AUTHORED(ResolutionToHUD, Mode);
AUTHORED(ResolutionToRect, SizeMode);
AUTHORED(SafeAreaToHudBackgroundRect, whichZone, height);
AUTHORED(IPhoneXOverlayController, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight);
