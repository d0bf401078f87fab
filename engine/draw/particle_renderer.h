// Shows the particles of the system on the same object: as copies of the model of its MeshFilter, else as flat pictures
// that face the camera.
#pragma once

#include "base/data/field_table.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/motion/particles.h"

namespace engine {

class ParticleRenderer : public Component, public Visible {
 public:
  Ref<MaterialAsset> asset;  // null: soft dots
  float stretch = 0;         // how much longer a picture gets in flight direction, per unit of speed
  int order = 0;

  const std::shared_ptr<Material>& material();

  void onEnabled() override;
  void onDisabled() override;
  void addTo(Frame& frame) override;

 private:
  friend ActiveList<ParticleRenderer>;
  const Mesh* model() const;
  bool showsPictures();
  void addPictures(const ParticleRenderer& renderer, const View& view, const glm::vec3& origin);
  void addModels(const ParticleSystem& system, const Mesh& model);
  void addCopies(const ParticleSystem& system, const Mesh& model, int layer, Frame& frame);

  int activeIndex_ = -1;
  std::shared_ptr<Material> material_;
  Mesh mesh_;
  std::vector<Vertex> vertices_;
  std::vector<uint32_t> indices_;
};

}  // namespace engine

CITY_FIELDS_OF(engine, ParticleRenderer);
