// Margins for a notch, round corners or a home bar. The canvas itself always shows at least 800 by 1422 units; these
// keep pieces of it where they can be seen and touched.
//
//   "UISafeArea": {}                          fills its parent except for the margins
//   "ResolutionToHUD": {"Mode": "HideTop"}    covers the area of the counters, and their upper bar
//   "ResolutionToRect": {}                    inside of those: a background that still covers the whole screen
#pragma once

#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

// The margins at the left, bottom, right and top, in units of the interface.
glm::vec4 UnsafeMargins(const engine::SceneObject& object);

// Fits itself at the start, and whenever the screen or its own rectangle has changed.
class ScreenFitter : public engine::Component, public engine::RectFollower {
 public:
  void onStarted() override;
  void onLateUpdate() override;  // after a change of the screen, when everything around it has its new size
  void onResized() override;
  // The share of the margins inside its rectangle, which pieces in it still have to avoid.
  virtual float RemainingMarginShare() const { return 1; }

 protected:
  virtual void fit(engine::Rect& rect) = 0;
  void refit();
  glm::vec4 remainingMargins() const;  // the margins that its parents have not taken off yet

 private:
  bool isFitting_ = false;
};

// Fills its parent except for the margins, or for half of them where a piece may be nearer to the edge.
class UISafeArea final : public ScreenFitter {
 public:
  float share = 1;
  engine::Ref<engine::Rect> UpperArea, LowerArea;  // bars at its ends, which other pieces avoid

  enum class Mode : int32_t { HideNone, HideTop, HideBottom };  // which bar may be covered
  struct Place {
    glm::vec2 size, middle;  // `middle`: from the centre of its parent
  };
  Place GetSafeArea(Mode mode) const;
  base::Event<> Fitted;
  float RemainingMarginShare() const override { return 1 - share; }

 protected:
  void fit(engine::Rect& rect) override;
};

// Covers the area of the counters. Until they exist, and without any, it keeps the place from its template.
class ResolutionToHUD final : public ScreenFitter {
 public:
  UISafeArea::Mode Mode = UISafeArea::Mode::HideNone;
  float RemainingMarginShare() const override { return area_ ? area_->RemainingMarginShare() : 1; }

 protected:
  void fit(engine::Rect& rect) override;

 private:
  void findHudArea();
  engine::Ref<UISafeArea> area_;
};

// Covers the whole screen, whatever the size of its parent. The parent must not move.
class ResolutionToRect final : public ScreenFitter {
 public:
  enum class Mode : int32_t {
    MatchMinSize,
    MatchMinSizeSafeArea,    // keeps half of the margins free
    MatchResolutionExactly,  // one unit per pixel
  };
  Mode SizeMode = Mode::MatchMinSize;
  float RemainingMarginShare() const override { return SizeMode == Mode::MatchMinSizeSafeArea ? 0.5f : 1; }

 protected:
  void fit(engine::Rect& rect) override;
};

// A strip behind a bar at an edge, as high as `height` and the margin together.
class SafeAreaToHudBackgroundRect final : public ScreenFitter {
 public:
  enum class WhichZone : int32_t { TOP, BOTTOM };
  WhichZone whichZone = WhichZone::TOP;
  float height = 0;

 protected:
  void fit(engine::Rect& rect) override;
};

// For developers: shows what the cut-outs of a phone hide, one picture per orientation. Shift with an arrow key turns
// it.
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
