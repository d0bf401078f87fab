// Coloured marks on the ground: a plane of 16 × 16 tiles around its object, each with a colour of its own. Tiles
// without a colour are invisible.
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
  static constexpr int32_t kHalfSideTiles = 8, kSideTiles = 2 * kHalfSideTiles;  // a tile is one unit

  engine::Ref<engine::MeshRenderer> MyRenderer;  // null: its own
  uint8_t clearAlpha = 0;
  bool useUVCoords = false;  // use each corner's x and y as texture coordinates

  static PaintController* Instance();  // the last one that started

  void PaintVerts(float x, float z, engine::Color32 color);  // ignores positions outside of the plane
  void ClearPaintVerts(uint8_t alpha);
  void RealizePaintVerts();  // makes the painted colours visible

  void onCreated() override;

 private:
  std::shared_ptr<engine::Mesh> mesh_;
  std::vector<engine::Color32> pending_;  // colours by tile; empty: no changes
};

}  // namespace game

AUTHORED(PaintController, MyRenderer, clearAlpha, useUVCoords);
