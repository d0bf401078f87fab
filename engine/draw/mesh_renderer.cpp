/*
 * Turns an object's mesh and materials into draw items for a frame. Items hold plain pointers to
 * the mesh, materials and value blocks, so those must stay in place while the items are in use.
 */
#include "engine/draw/mesh_renderer.h"

#include "engine/scene/object.h"

namespace engine {

const std::shared_ptr<Mesh>& MeshFilter::mesh() const {
  // A mesh set directly wins over the asset. The static null exists because a reference is
  // returned.
  if (mesh_) return mesh_;
  static const std::shared_ptr<Mesh> none;
  return asset ? asset->value : none;
}

const std::vector<std::shared_ptr<Material>>& MeshRenderer::materials() {
  // A flag, not an empty list, marks loading, so an empty list from setMaterials stays empty.
  if (!hasLoadedMaterials_) {
    hasLoadedMaterials_ = true;
    for (const auto& asset : assets) materials_.push_back(asset ? asset->material() : nullptr);
  }
  return materials_;
}

void MeshRenderer::setMaterials(std::vector<std::shared_ptr<Material>> materials) {
  hasLoadedMaterials_ = true;
  materials_ = std::move(materials);
}

void MeshRenderer::read(int slot, ValueBlock& block) const {
  if (slot >= 0 && static_cast<size_t>(slot) < slotValues_.size()) {
    block = slotValues_[slot];
  } else {
    // Drops what the caller's block held before.
    block.clear();
  }
}

void MeshRenderer::write(int slot, const ValueBlock& block) {
  if (slot < 0) return;
  // Only grows: writing slot 2 first leaves slots 0 and 1 with empty blocks.
  if (static_cast<size_t>(slot) >= slotValues_.size()) slotValues_.resize(slot + 1);
  slotValues_[slot] = block;
}

void MeshRenderer::addTo(Frame& frame) {
  const auto filter = object().get<MeshFilter>();
  const Mesh* mesh = filter ? filter->mesh().get() : nullptr;
  // The call to materials() also fills materials_, which the lambdas below read directly; slotOf
  // needs it to be non-empty.
  if (!mesh || materials().empty()) return;
  const auto add = [&](uint16_t number, size_t slot) {
    if (!materials_[slot]) return;
    DrawItem& item = frame.items.emplace_back();
    item.mesh = mesh;
    item.part = number;
    item.material = materials_[slot].get();
    item.world = transform().matrix();
    if (!values_.empty()) item.rendererValues = &values_;
    if (slot < slotValues_.size() && !slotValues_[slot].empty()) item.slotValues = &slotValues_[slot];
    item.layer = static_cast<uint8_t>(object().layer());
    item.throwsShadow = throwsShadow;
    item.order = order;
  };
  // The last material serves all further parts: with two materials, parts 0 to 3 use slots 0, 1,
  // 1, 1.
  const auto slotOf = [&](size_t number) { return std::min(number, materials_.size() - 1); };
  if (part >= 0) {
    add(static_cast<uint16_t>(part), slotOf(static_cast<size_t>(part)));
  } else if (materials_.size() == 1 && mesh->part(Mesh::kWhole).count && !mesh->isLandscape()) {
    add(Mesh::kWhole, 0);  // one call for all parts
  } else {
    // Reached with several materials, with parts that are not contiguous, or for a landscape.
    for (size_t i = 0; i < mesh->parts().size(); ++i) add(static_cast<uint16_t>(i), slotOf(i));
  }
}

}  // namespace engine

CITY_TABLE_OF(engine, MeshFilter, field<&T::asset>("mesh"));
CITY_TABLE_OF(engine, MeshRenderer, field<&T::assets>("materials"), field<&T::throwsShadow>("throwsShadow"),
              field<&T::order>("order"), field<&T::part>("part"));
