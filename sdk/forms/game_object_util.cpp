/*
 * Creates, copies and removes scene objects and places sprites in depth. Where an object gets a
 * new parent, its local pose is written afterwards, so that the pose holds relative to that
 * parent. Switching off particle effects records which ones were on, and switching them on again
 * works from that record. The depth functions turn height and layer into the local z, with y and
 * -y giving the same depth.
 */
#include "sdk/forms/game_object_util.h"

#include <cmath>

#include "base/data/per_run.h"
#include "engine/draw/particle_renderer.h"
#include "engine/scene/assets.h"

namespace sdk {

using engine::SceneObject;

void Xform::Set(const engine::Transform& transform) {
  Position = transform.localPosition();
  Scale = transform.localScale();
  Rotation = transform.localRotation();
}

void Xform::ApplyTo(SceneObject& object) const {
  object.transform().setLocalPosition(Position);
  object.transform().setLocalScale(Scale);
  object.transform().setLocalRotation(Rotation);
}

void Xform::SetParent(SceneObject& object, SceneObject& parent) {
  // Read before the parent changes and written back after, so a local x of 2 is still 2 under the
  // new parent, whatever setParent does to it.
  const Xform pose(object.transform());
  object.setParent(&parent);
  pose.ApplyTo(object);
}

SceneObject* GameObjectUtil::CreatePrefabObject(std::string_view prefab, const std::optional<std::string>& name) {
  const auto original = engine::load<SceneObject>(prefab);
  if (!original) return nullptr;
  SceneObject& object = engine::copy(*original);
  if (name) object.rename(*name);
  return &object;
}

SceneObject* GameObjectUtil::CreateFromPrefab(std::string_view prefabName, SceneObject* parent,
                                              const std::optional<std::string>& name) {
  // One counter shared by all prefabs and advanced only for copies without a name: Tree_0 can be
  // followed by Rock_1.
  static int id = 0;
  const auto original = engine::load<SceneObject>(prefabName);
  if (!original) return nullptr;
  SceneObject& object = engine::copy(*original);
  object.rename(name ? *name : original->name() + "_" + std::to_string(id++));
  if (parent) Xform::SetParent(object, *parent);
  return &object;
}

void GameObjectUtil::DestroyChildren(SceneObject& parent) {
  // Copied, so that the loop does not run over the parent's own list while its members are
  // destroyed.
  const std::vector<SceneObject*> children(parent.children().begin(), parent.children().end());
  for (size_t i = children.size(); i-- > 0;) engine::destroyNow(engine::Ref<SceneObject>(*children[i]));
}

SpriteRenderer* GameObjectUtil::CloneSprite(SceneObject& sourceObject, SceneObject& newObject) {
  auto* source = sourceObject.get<SpriteRenderer>();
  // Checked before anything is added, so without a source sprite the new object stays as it was.
  if (!source) return nullptr;
  auto& copy = newObject.add<SpriteRenderer>();
  copy.SetSprite(source->Sprite());
  copy.SetColor(source->Color());
  copy.order = source->order;
  newObject.setParent(sourceObject.parent());
  Xform(sourceObject.transform()).ApplyTo(newObject);
  return &copy;
}

namespace {

base::PerRun<std::vector<engine::Ref<engine::ParticleRenderer>>> hiddenParticles;

}  // namespace

void GameObjectUtil::DisableParticleSystems() {
  std::vector<engine::Ref<engine::ParticleRenderer>> hidden;
  for (engine::ParticleRenderer* renderer :
       engine::World::current().all<engine::ParticleRenderer>(engine::Search::All)) {
    // Effects that are already off are left out, or EnableParticleSystems would switch them on.
    if (!renderer->enabled()) continue;
    renderer->setEnabled(false);
    hidden.emplace_back(*renderer);
  }
  // A second call that finds nothing enabled keeps the earlier list; an empty one in its place
  // would leave nothing to switch back on.
  if (!hidden.empty()) *hiddenParticles = std::move(hidden);
}

void GameObjectUtil::EnableParticleSystems() {
  for (const auto& renderer : *hiddenParticles) {
    if (renderer) renderer->setEnabled(true);
  }
}

float SpriteUtil::GetZSortingOrder(float yPos, float offset) {
  // A y of 50 or -50 gives 2 - 2.4 = -0.4 before the offset.
  return std::abs(yPos / RESOLUTION_SCALE) + STARTING_ZDEPTH_OFFSET + offset;
}

glm::vec3 SpriteUtil::GetSlopeLocalPosition(const glm::vec3& at, int sortingOrder, float offset) {
  // The layer is scaled like the height: layer 5 at y 50 gives 0.2 + 2 - 2.4 = -0.2.
  // SetPositionWithSortingOrder adds the layer whole and gives 4.6.
  return {at.x, at.y,
          sortingOrder / RESOLUTION_SCALE + std::abs(at.y / RESOLUTION_SCALE) + STARTING_ZDEPTH_OFFSET + offset};
}

void SpriteUtil::SetSortingOrder(const engine::Ref<SceneObject>& sprite, int sortingOrder, float offset) {
  if (!sprite) return;
  sprite->transform().setLocalPosition(
      GetSlopeLocalPosition(sprite->transform().localPosition(), sortingOrder, offset));
  // The layer is now part of z, so the renderer's own order is set to 0.
  if (auto* renderer = sprite->get<SpriteRenderer>()) renderer->order = 0;
}

void SpriteUtil::SetPositionWithSortingOrder(engine::Transform& transform, int sortingOrder) {
  glm::vec3 at = transform.localPosition();
  at.z = std::abs(at.y / RESOLUTION_SCALE) + static_cast<float>(sortingOrder) + STARTING_ZDEPTH_OFFSET;
  transform.setLocalPosition(at);
}

int SpriteUtil::GetSortingOrder(const engine::Ref<SceneObject>& sprite) {
  return sprite ? static_cast<int>(sprite->transform().localPosition().z) : 0;
}

SpriteRenderer& SpriteUtil::CreateSpriteRendererObject(const engine::Sprite& sprite) {
  auto& renderer = engine::makeObject(sprite.name).add<SpriteRenderer>();
  renderer.SetSprite(sprite);
  return renderer;
}

void SpriteUtil::SetColor(const engine::Ref<SceneObject>& sprite, const engine::Color& color) {
  if (auto* renderer = sprite ? sprite->get<SpriteRenderer>() : nullptr) renderer->SetColor(color);
}

void SpriteUtil::FitSpriteToRect(SceneObject& sprite, const Rect& rect, float z) {
  const auto* renderer = sprite.get<SpriteRenderer>();
  if (!renderer || !renderer->Sprite().texture) return;
  // With the high corner at (2, 4), a rectangle of 6 by 8 gives the scale (3, 2).
  const glm::vec2 size = rect.max - rect.min, corner(renderer->Bounds().high);
  sprite.transform().setLocalPosition({rect.min, z});
  sprite.transform().setLocalScale({size / corner, 1});
}

}  // namespace sdk
