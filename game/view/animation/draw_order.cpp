/*
 * Copies authored drawing settings to mesh renderers once, when their object starts.
 */
#include "game/view/animation/draw_order.h"

namespace game {

using engine::MeshRenderer;

void RendererSortingOrderBase::onStarted() {
  if (setChildren) {
    object().each<MeshRenderer>([this](MeshRenderer& model) { model.order = sortingOrder; });
  } else if (auto* model = object().get<MeshRenderer>()) {
    model->order = sortingOrder;
  }
}

void RenderMeshOnCanvas::onStarted() {
  if (!material) return;
  // An object without a renderer gets one here, but only if a material is set.
  auto& model = object().getOrAdd<MeshRenderer>();
  model.setMaterials({material->material()});
  model.throwsShadow = false;
}

}  // namespace game
