#pragma once

#include "engine/draw/mesh_renderer.h"
#include "engine/ui/paint/sprite.h"

namespace sdk {

// A flat picture in the scene. It is drawn like any other model: a rectangle of the sprite's size around its pivot.
class SpriteRenderer : public engine::MeshRenderer {
 public:
  const engine::Sprite& Sprite() const { return sprite_; }
  void SetSprite(engine::Sprite sprite);
  const engine::Color& Color() const { return color_; }
  void SetColor(const engine::Color& color);
  engine::Bounds Bounds() const;  // in local units; a point without a sprite

 private:
  void shape();
  engine::Sprite sprite_;
  engine::Color color_;
};

}  // namespace sdk

template <>
struct base::Fields<sdk::SpriteRenderer> {
  using Base = engine::MeshRenderer;
  static constexpr std::array<Entry, 0> list{};
};
