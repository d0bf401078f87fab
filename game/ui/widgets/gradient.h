// A gradient over whatever a graphic shows: a word, a sticker, a bar. It is cut where the gradient has its keys, so the
// colours between them are right.
//
//   "GradientMeshEffect": {"Type": "Vertical", "EffectGradient": {"colors": [[0, "#FFE27A"], [1, "#FF8A63"]]}}
#pragma once

#include "engine/motion/gradient.h"
#include "engine/ui/graphic.h"
#include "game/shell/bindable.h"

namespace game {

enum class GradientType : int32_t { Horizontal, Vertical, Diagonal };

class GradientMeshEffect final : public engine::Component, public engine::PaintEffect {
 public:
  engine::Watched<GradientType> Type{this, GradientType::Horizontal};
  engine::Watched<bool> ModifyVertices{this, true};
  engine::Watched<float> Offset{this, 0.0f}, Zoom{this, 1.0f};  // Zoom 2: only the middle half of the gradient
  engine::Watched<engine::Gradient> EffectGradient{this};

  void change(engine::Painter& painter) override;
  void onFieldChanged() override;
  void onEnabled() override { onFieldChanged(); }
  void onDisabled() override { onFieldChanged(); }
};

// One picture out of many that share a texture of layers.
class ImageMaterialTextureArray final : public engine::Graphic {
 public:
  engine::Watched<int32_t> Index{this, 0};

 protected:
  void paint(engine::Painter& painter, const engine::Box& box) override;
};

}  // namespace game

template <>
struct base::Names<game::GradientType> {
  using E = game::GradientType;
  static constexpr EnumName list[] = {
      {"Horizontal", E::Horizontal}, {"Vertical", E::Vertical}, {"Diagonal", E::Diagonal}};
};
template <>
struct base::Fields<game::GradientMeshEffect> {
  using G = game::GradientMeshEffect;
  static constexpr Entry list[] = {engine::watched<&G::Type>("Type"), engine::watched<&G::ModifyVertices>("ModifyVertices"),
                                   engine::watched<&G::Offset>("Offset"), engine::watched<&G::Zoom>("Zoom"),
                                   engine::watched<&G::EffectGradient>("EffectGradient")};
};
template <>
struct base::Fields<game::ImageMaterialTextureArray> {
  using Base = engine::Graphic;
  using I = game::ImageMaterialTextureArray;
  static constexpr Entry list[] = {engine::watched<&I::Index>("Index")};
};
