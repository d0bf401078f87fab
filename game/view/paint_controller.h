// A plane of sixteen by sixteen tiles around its object, each of which can have a colour of its own: marks on the
// ground. Nothing is seen of a tile without one.
//
//   marks.ClearPaintVerts(0);
//   marks.PaintVerts(2, -1, {98, 165, 72, 90});
//   marks.RealizePaintVerts();
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "game/shell/bindable.h"

namespace game {

class PaintController final : public engine::Component {
 public:
  static constexpr int32_t kHalf = 8, kSide = 2 * kHalf;  // tiles; each is one unit wide

  engine::Ref<engine::MeshRenderer> MyRenderer;  // none: its own
  uint8_t clearAlpha = 0;
  bool useUVCoords = false;  // each corner's x and y are its texture coordinates too

  static PaintController* Instance();  // the last one that started

  void PaintVerts(float x, float z, engine::Color32 color);  // outside of the plane nothing happens
  void ClearPaintVerts(uint8_t alpha);
  void RealizePaintVerts();  // what was painted is seen from now on

  void onCreated() override;

 private:
  std::shared_ptr<engine::Mesh> mesh_;
  std::vector<engine::Color32> pending_;  // a colour for each tile; none: nothing has changed
};

}  // namespace game

AUTHORED(PaintController, MyRenderer, clearAlpha, useUVCoords);
