#include "engine/draw/mesh_renderer.h"

#include "engine/scene/object.h"

namespace engine {

const std::shared_ptr<Mesh>& MeshFilter::mesh() const {
  if (own_) return own_;
  static const std::shared_ptr<Mesh> none;
  return asset ? asset->value : none;
}

const std::vector<std::shared_ptr<Material>>& MeshRenderer::materials() {
  if (!taken_) {
    taken_ = true;
    for (const auto& asset : assets) materials_.push_back(asset ? asset->material() : nullptr);
  }
  return materials_;
}

void MeshRenderer::setMaterials(std::vector<std::shared_ptr<Material>> materials) {
  taken_ = true;
  materials_ = std::move(materials);
}

void MeshRenderer::read(int slot, ValueBlock& block) const {
  if (slot >= 0 && static_cast<size_t>(slot) < slotValues_.size()) {
    block = slotValues_[slot];
  } else {
    block.clear();
  }
}

void MeshRenderer::write(int slot, const ValueBlock& block) {
  if (slot < 0) return;
  if (static_cast<size_t>(slot) >= slotValues_.size()) slotValues_.resize(slot + 1);
  slotValues_[slot] = block;
}

void MeshRenderer::addTo(Frame& frame) {
  const auto* filter = object().get<MeshFilter>();
  const Mesh* mesh = filter ? filter->mesh().get() : nullptr;
  if (!mesh || materials().empty()) return;
  const glm::mat4& world = transform().matrix();
  for (size_t part = 0; part < mesh->parts().size(); ++part) {
    const size_t slot = std::min(part, materials_.size() - 1);
    if (!materials_[slot]) continue;
    DrawItem& item = frame.items.emplace_back();
    item.mesh = mesh;
    item.part = static_cast<uint16_t>(part);
    item.material = materials_[slot].get();
    item.world = world;
    if (!values_.empty()) item.rendererValues = &values_;
    if (slot < slotValues_.size() && !slotValues_[slot].empty()) item.slotValues = &slotValues_[slot];
    item.layer = static_cast<uint8_t>(object().layer());
    item.throwsShadow = throwsShadow;
    item.order = order;
  }
}

}  // namespace engine
