#include "engine/draw/camera.h"

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>
#include <limits>

#include "engine/draw/mesh.h"
#include "engine/draw/quality.h"
#include "engine/scene/object.h"

namespace engine {

static glm::ivec2 screen{1080, 1920};
glm::ivec2 screenSize() { return screen; }
void setScreenSize(glm::ivec2 pixels) {
  if (pixels.x > 0 && pixels.y > 0) screen = pixels;
}

Ray Ray::in(const Transform& space) const {
  return {space.toLocal(from), glm::vec3(space.inverse() * glm::vec4(direction, 0))};
}

std::optional<float> Ray::distanceTo(const Bounds& box) const {
  float enter = 0, leave = std::numeric_limits<float>::max();
  for (int axis = 0; axis < 3; ++axis) {
    if (std::abs(direction[axis]) < 1e-12f) {
      if (from[axis] < box.low[axis] || from[axis] > box.high[axis]) return std::nullopt;
      continue;
    }
    const float a = (box.low[axis] - from[axis]) / direction[axis], b = (box.high[axis] - from[axis]) / direction[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? std::optional(enter) : std::nullopt;
}

static std::vector<Camera*>& cameras() {
  static std::vector<Camera*> cameras;
  return cameras;
}

std::span<Camera* const> Camera::all() {
  std::stable_sort(cameras().begin(), cameras().end(),
                   [](const Camera* a, const Camera* b) { return a->depth < b->depth; });
  return cameras();
}

void Camera::onEnabled() { cameras().push_back(this); }
void Camera::onDisabled() { std::erase(cameras(), this); }

Camera* Camera::main() { return forLayer(0); }

Camera* Camera::forLayer(int layer) {
  Camera* offscreen = nullptr;  // a camera that draws into a texture, used only if none draws to the screen
  for (Camera* camera : all()) {
    if (!camera->draws(layer)) continue;
    if (!camera->target) return camera;
    if (!offscreen) offscreen = camera;
  }
  return offscreen;
}

std::vector<int> Camera::layers() const {
  std::vector<int> out;
  for (int layer = 0; layer < 32; ++layer) {
    if (draws(layer)) out.push_back(layer);
  }
  return out;
}

void Camera::setLayers(const std::vector<int>& layers) {
  mask = 0;
  for (const int layer : layers) {
    if (layer >= 0 && layer < 32) mask |= 1u << layer;
  }
}

glm::vec2 Camera::pixels() const {
  const glm::vec2 fullSize = target ? glm::vec2(target->width(), target->height()) : glm::vec2(screenSize());
  return {std::max(1.0f, fullSize.x * part.z), std::max(1.0f, fullSize.y * part.w)};
}

View Camera::view() const {
  const Transform& pose = transform();
  View out;
  out.eye = pose.position();
  out.view = lookMatrix(out.eye, pose.forward(), pose.up());
  out.projection = parallel ? orthographic(height, aspect(), nearest, farthest)
                            : perspective(fieldOfView, aspect(), nearest, farthest);
  out.layers = mask;
  out.depth = depth;
  out.part = part;
  out.clear = clear;
  out.background = {background.r, background.g, background.b, background.a};
  out.sky = sky ? sky->material().get() : nullptr;
  out.target = target;
  out.shadowDistance = graphicsQuality().shadows ? shadowDistance : 0;
  out.shadowSize = graphicsQuality().shadowSize;
  return out;
}

float Camera::viewHeight(float distance) const {
  return parallel ? height : 2 * distance * std::tan(glm::radians(fieldOfView) / 2);
}

glm::vec3 Camera::worldToViewport(const glm::vec3& point) const {
  const Transform& pose = transform();
  const glm::vec3 local = glm::conjugate(pose.rotation()) * (point - pose.position());
  const float visibleHeight = viewHeight(local.z);
  if (visibleHeight == 0) return {0.5f, 0.5f, 0};
  return {local.x / (visibleHeight * aspect()) + 0.5f, local.y / visibleHeight + 0.5f, local.z};
}

glm::vec3 Camera::viewportToWorld(const glm::vec3& point) const {
  const Transform& pose = transform();
  const float visibleHeight = viewHeight(point.z);
  return pose.position() + pose.rotation() * glm::vec3((point.x - 0.5f) * visibleHeight * aspect(),
                                                       (point.y - 0.5f) * visibleHeight, point.z);
}

// Always in screen pixels, even if the camera draws into a texture of another size.
glm::vec3 Camera::worldToScreen(const glm::vec3& point) const {
  const glm::vec3 viewport = worldToViewport(point);
  const glm::vec2 fullSize(screenSize());
  return {fullSize * (glm::vec2(part) + glm::vec2(viewport) * glm::vec2(part.z, part.w)), viewport.z};
}

glm::vec3 Camera::screenToWorld(const glm::vec3& point) const {
  const glm::vec2 fullSize(screenSize()), size = fullSize * glm::vec2(part.z, part.w),
                                          corner = fullSize * glm::vec2(part);
  return viewportToWorld({(glm::vec2(point) - corner) / size, point.z});
}

Ray Camera::ray(const glm::vec2& screenPoint) const {
  const glm::vec3 from = screenToWorld({screenPoint, parallel ? nearest : 0.0f}),
                  through = screenToWorld({screenPoint, nearest + 1});
  return {from, glm::normalize(through - from)};
}

}  // namespace engine

CITY_TABLE_OF(engine, Camera, field<&T::parallel>("parallel"), field<&T::fieldOfView>("fieldOfView"),
              field<&T::height>("height"), field<&T::nearest>("nearest"), field<&T::farthest>("farthest"),
              prop<&T::layers, &T::setLayers>("layers"), field<&T::depth>("depth"), field<&T::part>("part"),
              field<&T::clear>("clear"), field<&T::background>("background"),
              field<&T::shadowDistance>("shadowDistance"), field<&T::sky>("sky"));
