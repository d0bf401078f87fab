// Models in the scene. A MeshFilter holds the mesh, a MeshRenderer the materials: one for each part of the mesh, the
// last one for all remaining parts. Materials are shared; values of a single object go into its value blocks.
#pragma once

#include <memory>
#include <vector>

#include "base/data/field_table.h"
#include "engine/draw/material_asset.h"
#include "engine/draw/mesh.h"
#include "engine/draw/visible.h"
#include "engine/scene/asset.h"
#include "engine/scene/component.h"

namespace engine {

class MeshFilter : public Component {
 public:
  Ref<SharedAsset<Mesh>> asset;  // as authored

  const std::shared_ptr<Mesh>& mesh() const;  // null: nothing is drawn
  void setMesh(std::shared_ptr<Mesh> mesh) { mesh_ = std::move(mesh); }

 private:
  std::shared_ptr<Mesh> mesh_;
};

class MeshRenderer : public Component, public Visible {
 public:
  std::vector<Ref<MaterialAsset>> assets;  // as authored; read when the object is made
  bool throwsShadow = true;
  int order = 0;  // among transparent things, lower is drawn earlier
  int part = -1;  // shows only this part of the mesh; -1: all

  const std::vector<std::shared_ptr<Material>>& materials();
  void setMaterials(std::vector<std::shared_ptr<Material>> materials);

  // Values for all slots, or for one; a slot's own values take precedence. `read` returns the last written block.
  void read(ValueBlock& block) const { block = values_; }
  void read(int slot, ValueBlock& block) const;
  void write(const ValueBlock& block) { values_ = block; }
  void write(int slot, const ValueBlock& block);

  void onEnabled() override { show(); }
  void onDisabled() override { hide(); }
  void addTo(Frame& frame) override;

 private:
  std::vector<std::shared_ptr<Material>> materials_;
  bool hasLoadedMaterials_ = false;  // materials were loaded from the assets
  ValueBlock values_;
  std::vector<ValueBlock> slotValues_;
};

}  // namespace engine

CITY_FIELDS_OF(engine, MeshFilter);

CITY_FIELDS_OF(engine, MeshRenderer);
