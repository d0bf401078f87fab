// Sets a transparent model's place in the drawing order, as authored in its template.
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class RendererSortingOrderBase : public engine::Component {
 public:
  int32_t sortingOrder = 0;  // lower is drawn earlier
  bool setChildren = false;  // also applies to all visible models below
  void onStarted() override;
};

class MeshRendererSortingOrder final : public RendererSortingOrderBase {};
// For animated bodies, whose limbs are ordinary models here.
class SkinnedMeshRendererSortingOrder final : public RendererSortingOrderBase {};

// Draws a model between interface elements, with a single material and without shadows. The canvas determines its place
// among them.
class RenderMeshOnCanvas final : public engine::Component {
 public:
  engine::Ref<engine::MaterialAsset> material;
  void onStarted() override;
};

}  // namespace game

AUTHORED(RendererSortingOrderBase, sortingOrder, setChildren);
BINDABLE(MeshRendererSortingOrder, RendererSortingOrderBase);
BINDABLE(SkinnedMeshRendererSortingOrder, RendererSortingOrderBase);
AUTHORED(RenderMeshOnCanvas, material);
