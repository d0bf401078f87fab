// What a notch, round corners or a home bar take from the screen. The canvas itself always shows 800 by 1422 units at
// least; these keep pieces of it where they can be seen and touched.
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
  void onResized() override;

 protected:
  virtual void fit(engine::Rect& rect) = 0;

 private:
  void refit();
  base::Subscription changed_;
  bool fitting_ = false;
};

// Fills what is around it, but for the margins: all of them, or half, where a piece may lean towards the edge.
class UISafeArea final : public FitsScreen {
 public:
  float share = 1;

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

}  // namespace game

template <>
struct base::Names<game::SafeAreaToHudBackgroundRect::WhichZone> {
  using E = game::SafeAreaToHudBackgroundRect::WhichZone;
  static constexpr EnumName list[] = {{"TOP", E::TOP}, {"BOTTOM", E::BOTTOM}};
};
AUTHORED(UISafeArea, share);
AUTHORED(SafeAreaToHudBackgroundRect, whichZone, height);
