// Colours what the graphic of its object has painted by a gradient that runs over it:
//
//   "Picture": {}, "GradientMeshEffect": {"gradient": {"alphas": [[0, 0], [0.5, 1], [1, 0]]}}
//
// Colours run evenly between corners, so shapes are cut where the gradient has a key.
#pragma once

#include "base/data/names.h"
#include "engine/motion/gradient.h"
#include "engine/scene/watched.h"
#include "engine/ui/graphic.h"

namespace engine {

class GradientMeshEffect final : public Component, public PaintEffect {
 public:
  enum class Type : int32_t { Horizontal, Vertical, Diagonal };  // from the left, from the top, from the upper left
  Watched<Type> type{this, Type::Horizontal};
  Watched<bool> modifyVertices{this, true};  // cuts shapes at the keys; off: colours only existing vertices
  Watched<float> offset{this, 0};            // shifts the gradient, as a share of its length
  Watched<float> zoom{this, 1};              // 2 shows the middle half of the gradient
  Watched<Gradient> gradient{this, Gradient{{{0, {0, 0, 0}}, {1, {1, 1, 1}}}, {}}};

  void change(Painter& painter) override;
  void onFieldChanged() override { repaint(); }
  void onEnabled() override { repaint(); }
  void onDisabled() override { repaint(); }

 private:
  void repaint() const;
};

}  // namespace engine

template <>
struct base::Names<engine::GradientMeshEffect::Type> {
  using E = engine::GradientMeshEffect::Type;
  static constexpr EnumName list[] = {
      {"Horizontal", E::Horizontal}, {"Vertical", E::Vertical}, {"Diagonal", E::Diagonal}};
};
CITY_FIELDS_OF(engine, GradientMeshEffect);
