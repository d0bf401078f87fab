// A visible piece of the interface. A graphic paints itself into its rectangle when something about it changed; the
// canvas keeps the result and places it. An object has at most one graphic. Without a canvas above it, it is drawn in
// the world by itself, such as a sign on a roof.
#pragma once

#include "base/data/field_table.h"
#include "engine/draw/visible.h"
#include "engine/scene/watched.h"
#include "engine/ui/paint/painter.h"
#include "engine/ui/rect.h"

namespace engine {

// Changes what the graphic of its object has painted, such as a gradient. Triangles are rectangles whose last two
// corners are equal.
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
  // Fades to another colour in real time, so also while the game is paused.
  void fade(const Color& color, float seconds);

  bool touchTarget = false;            // takes touches, within its rectangle
  std::shared_ptr<Material> material;  // its own material; null: the common one. Shared, so do not change it

  Rect& rect() const;  // added when missing
  void repaint();      // before the next frame is drawn

  // For the canvas.
  const Painter& paintIfStale();
  uint32_t version() const { return version_; }  // changes each time it is painted

  void onEnabled() override;
  void onDisabled() override;
  void onResized() override { repaint(); }
  void onFieldChanged() override { repaint(); }
  void addTo(Frame& frame) override;  // in the world

 protected:
  virtual void paint(Painter& painter, const Box& box) = 0;
  virtual Color plainColor() const { return {}; }  // used while no colour is set

 private:
  friend struct base::Fields<Graphic>;
  static Routine fadeRoutine(Ref<Graphic> graphic, Color from, Color to, float seconds, int number);
  void show(const Color& color);
  void paintWithEffects();
  std::optional<Color> color_;
  Painter painter_;
  uint32_t version_ = 0, atlasGeneration_ = 0;
  bool isStale_ = true;
  mutable Ref<Rect> rect_;
  struct WorldDrawing;  // its mesh and values when drawn in the world
  std::shared_ptr<WorldDrawing> worldDrawing_;
  int latestFade_ = 0;  // number of the latest fade, which ends earlier ones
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
CITY_FIELDS_DERIVED_OF(engine, NonDrawingGraphic, engine::Graphic);
