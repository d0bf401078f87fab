// Where a model stands among others that mix, as its template says.
#pragma once

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class RendererSortingOrderBase : public engine::Component {
 public:
  int32_t sortingOrder = 0;  // lower is drawn earlier
  bool setChildren = false;  // all models below, too, as long as they are shown
  void onStarted() override;
};

class MeshRendererSortingOrder final : public RendererSortingOrderBase {};
// For bodies that clips move: here each of their limbs is a model like any other.
class SkinnedMeshRendererSortingOrder final : public RendererSortingOrderBase {};

// A model between cards: one material for all of it, and no shadow. The canvas gives it its place among them.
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
