// What is seen of the interface. A graphic paints itself into its rectangle when something about it changed; the canvas
// keeps the result and puts it into place. An object has one graphic at most. Below no canvas it stands in the world by
// itself, as a sign on a roof does.
#pragma once

#include "base/data/field_table.h"
#include "engine/draw/visible.h"
#include "engine/scene/watched.h"
#include "engine/ui/paint/painter.h"
#include "engine/ui/rect.h"

namespace engine {

// Rewrites what the graphic of its object has painted: gradients, for instance. A triangle is a rectangle whose last
// two corners are one.
class PaintEffect {
 public:
  virtual ~PaintEffect() = default;
  virtual void change(Painter& painter) = 0;
};

class Graphic : public Component, public RectFollower, public Visible {
 public:
  Color color() const { return color_ ? *color_ : plainColor(); }
  void setColor(const Color& color);
  float alpha() const { return color().a; }
  void setAlpha(float alpha) { setColor(color().withAlpha(alpha)); }
  // To another colour in so many real seconds: also while the game stands still.
  void fade(const Color& color, float seconds, bool alsoAlpha = true);

  bool touchTarget = false;            // takes touches, within its rectangle
  std::shared_ptr<Material> material;  // of its own; none: the common one. It is shared, never changed

  Rect& rect() const;  // added when missing
  void repaint();      // at the next picture

  // For the canvas.
  const Painter& painted();
  uint32_t version() const { return version_; }  // changes with every painting

  void onEnabled() override;
  void onDisabled() override;
  void onResized() override { repaint(); }
  void onFieldChanged() override { repaint(); }
  void addTo(Frame& frame) override;  // in the world

 protected:
  virtual void paint(Painter& painter, const Box& box) = 0;
  virtual Color plainColor() const { return {}; }  // while none is set

 private:
  friend struct base::Fields<Graphic>;
  static Routine fading(Ref<Graphic> graphic, Color from, Color to, float seconds, int number);
  void show(const Color& color);
  void paintWhole();
  std::optional<Color> color_;
  Painter painter_;
  uint32_t version_ = 0, letters_ = 0;
  bool stale_ = true;
  mutable Ref<Rect> rect_;
  struct Standing;  // what it needs in the world
  std::shared_ptr<Standing> standing_;
  int fades_ = 0;  // the newest ends the others
};

// Takes touches and shows nothing.
class NonDrawingGraphic : public Graphic {
 public:
  NonDrawingGraphic() { touchTarget = true; }

 protected:
  void paint(Painter&, const Box&) override {}
};

}  // namespace engine

CITY_FIELDS_OF(engine, Graphic);
CITY_FIELDS_UPON(engine, NonDrawingGraphic, engine::Graphic);
