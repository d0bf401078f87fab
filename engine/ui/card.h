// What panels are built from, in the theme's card styles. The colour tints them.
#pragma once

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

// What lies around its rectangle: a frame, or with no width the dark around a hole of light.
class Surround : public Graphic {
 public:
  Watched<float> radius{this, 28}, width{this, 0};

 protected:
  void paint(Painter& painter, const Box& box) override { painter.around(box, radius, color(), width); }
};

}  // namespace engine

template <>
struct base::Fields<engine::Card> {
  using Base = engine::Graphic;
  static constexpr Entry list[] = {engine::watched<&engine::Card::style>("style")};
};
template <>
struct base::Fields<engine::Bar> {
  using Base = engine::Picture;
  static constexpr Entry list[] = {engine::watched<&engine::Bar::style>("style")};
};
template <>
struct base::Fields<engine::Tail> {
  using Base = engine::Graphic;
  static constexpr Entry list[] = {engine::watched<&engine::Tail::style>("style")};
};
template <>
struct base::Fields<engine::Surround> {
  using Base = engine::Graphic;
  static constexpr Entry list[] = {engine::watched<&engine::Surround::radius>("radius"),
                                   engine::watched<&engine::Surround::width>("width")};
};
