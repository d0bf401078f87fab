#include "sdk/forms/sprite_renderer.h"

#include "engine/scene/object.h"

namespace sdk {

void SpriteRenderer::SetSprite(engine::Sprite sprite) {
  sprite_ = std::move(sprite);
  const auto material = std::make_shared<engine::Material>("Sprite", sprite_.name);
  material->setMainTexture(sprite_.texture);
  setMaterials({material});
  shape();
}

void SpriteRenderer::SetColor(const engine::Color& color) {
  color_ = color;
  shape();
}

engine::Bounds SpriteRenderer::Bounds() const {
  return {glm::vec3(-sprite_.pivot * sprite_.size, 0), glm::vec3((1.0f - sprite_.pivot) * sprite_.size, 0)};
}

void SpriteRenderer::shape() {
  if (!sprite_.texture) return;
  const engine::Bounds bounds = Bounds();
  std::vector<engine::Vertex> vertices(4);
  const glm::vec2 corners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  for (size_t i = 0; i < 4; ++i) {
    vertices[i].position = glm::mix(bounds.low, bounds.high, glm::vec3(corners[i], 0));
    vertices[i].normal = engine::PackedNormal(glm::vec3(0, 0, -1));
    vertices[i].uv = glm::mix(sprite_.uv.low, sprite_.uv.high, corners[i]);
    vertices[i].color = color_;
  }
  auto mesh = std::make_shared<engine::Mesh>();
  mesh->name = sprite_.name;
  mesh->assign(std::move(vertices), {0, 1, 2, 0, 2, 3});
  object().getOrAdd<engine::MeshFilter>().setMesh(std::move(mesh));
}

}  // namespace sdk
