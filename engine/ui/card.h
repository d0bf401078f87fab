// What panels are built from, in the theme's card styles. The colour tints them.
#pragma once

#include "base/data/field_table.h"
#include "engine/ui/picture.h"

namespace engine {

class Card : public Graphic {
 public:
  Watched<std::string> style{this, "panel"};
  void setStyle(const std::string& name) { style = name; }

 protected:
  void paint(Painter& painter, const Box& box) override;
};

// A card that is as long as its amount: the filled part of a bar. It never gets narrower than it is high.
class Bar : public Picture {
 public:
  Watched<std::string> style{this, "bar"};

 protected:
  void paint(Painter& painter, const Box& box) override;
};

// The tip of a bubble, pointing down to the middle of its lower side.
class Tail : public Graphic {
 public:
  Watched<std::string> style{this, "panel"};

 protected:
  void paint(Painter& painter, const Box& box) override;
};

// Draws the area around its rectangle: a frame, or with width 0 everything outside, as for a spotlight.
class Surround : public Graphic {
 public:
  Watched<float> radius{this, 28}, width{this, 0};

 protected:
  void paint(Painter& painter, const Box& box) override { painter.surround(box, radius, color(), width); }
};

}  // namespace engine

CITY_FIELDS_DERIVED_OF(engine, Card, engine::Graphic);
CITY_FIELDS_DERIVED_OF(engine, Bar, engine::Picture);
CITY_FIELDS_DERIVED_OF(engine, Tail, engine::Graphic);
CITY_FIELDS_DERIVED_OF(engine, Surround, engine::Graphic);
