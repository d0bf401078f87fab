/*
 * Turns the particles of a system into draw items, afresh on each call of addTo. Without a usable
 * mesh on the object, each particle becomes a rectangle facing the camera, and other enabled
 * renderers with the same material, order and layer may add theirs to the same mesh. With a mesh,
 * untinted particles become one item each, while tinted ones are baked into a single mesh that
 * carries their colours in its vertices. For baked geometry addTo clears the buffers, the add
 * methods append to them, and then mesh_ is filled.
 */
#include "engine/draw/particle_renderer.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "engine/scene/object.h"

namespace engine {

namespace {

const std::shared_ptr<Texture>& softDot() {
  static const std::shared_ptr<Texture> texture = [] {
    constexpr int kDotPixels = 64;
    auto dot = std::make_shared<Texture>(kDotPixels, kDotPixels, PixelFormat::Alpha);
    for (int y = 0; y < kDotPixels; ++y) {
      for (int x = 0; x < kDotPixels; ++x) {
        const float distance =
            std::hypot(static_cast<float>(x) + 0.5f - kDotPixels / 2, static_cast<float>(y) + 0.5f - kDotPixels / 2) /
            (kDotPixels / 2);
        const float light = std::clamp(1 - distance, 0.0f, 1.0f);
        // Smooths the falloff at centre and rim: half way out, light is 0.5, which gives 0.25 * 2
        // = 0.5 and is stored as 127. The corners lie further out than 1 and were clamped to 0.
        dot->pixels()[y * kDotPixels + x] = static_cast<uint8_t>(light * light * (3 - 2 * light) * 255);
      }
    }
    dot->name = "Soft dot";
    return dot;
  }();
  return texture;
}

// Scales first, then turns about a fixed tilted axis, then moves. The result is in the system's
// own space unless its particles live in the world.
glm::mat4 placeOf(const Particle& particle, const ParticleSystem& system) {
  glm::mat4 transform = glm::translate(glm::mat4(1), particle.position);
  transform = glm::rotate(transform, glm::radians(particle.turn), glm::normalize(glm::vec3(0.4f, 1, 0.2f)));
  return glm::scale(transform, glm::vec3(system.sizeOf(particle)));
}

// True if all particles keep their model's colours.
bool untinted(const ParticleSystem& system) {
  // Copies carry no particle colour, so a system with any tint has to take the path through
  // addModels.
  return system.colorOverLife.empty() && Color32(system.startColor) == Color32();
}

ActiveList<ParticleRenderer>& enabledRenderers() {
  static ActiveList<ParticleRenderer> active;
  return active;
}

}  // namespace

void ParticleRenderer::onEnabled() {
  show();
  enabledRenderers().add(*this);
}

void ParticleRenderer::onDisabled() {
  hide();
  enabledRenderers().remove(*this);
}

// The first material found is kept, so a later change of `asset` has no effect. Renderers without
// an asset share one material object, which lets addTo merge them, as it compares pointers.
const std::shared_ptr<Material>& ParticleRenderer::material() {
  if (material_) return material_;
  if (asset) return material_ = asset->material();
  static const std::shared_ptr<Material> dots = [] {
    auto dotMaterial = std::make_shared<Material>("Sprite", "Dots");
    dotMaterial->setMainTexture(softDot());
    return dotMaterial;
  }();
  return material_ = dots;
}

// Reads the particles, transform and stretch of `renderer` but appends to the buffers of this
// object. `renderer` must have a ParticleSystem; showsPictures checks that for the others.
void ParticleRenderer::addPictures(const ParticleRenderer& renderer, const View& view, const glm::vec3& origin) {
  const ParticleSystem& system = *renderer.object().get<ParticleSystem>();
  const glm::mat4 toWorld = system.inWorld ? glm::mat4(1) : renderer.transform().matrix();
  // The transpose of a pure rotation is its inverse, so the columns are the camera's axes in the
  // world.
  const glm::mat3 cameraAxes = glm::transpose(glm::mat3(view.view));  // the camera's own axes
  const glm::vec3 right = cameraAxes[0], up = cameraAxes[1];
  for (const Particle& particle : system.particles()) {
    const Color32 color = system.colorOf(particle);
    const float half = system.sizeOf(particle) / 2;
    float angle = glm::radians(particle.turn), length = 1;
    if (renderer.stretch > 0) {
      const glm::vec3 velocity = glm::mat3(toWorld) * particle.velocity;
      const glm::vec2 flight(glm::dot(velocity, right), glm::dot(velocity, up));
      length += glm::length(flight) * renderer.stretch;
      // The picture's y axis points along (sin, cos) of the angle, hence x before y. A flight of
      // (3, 0) gives 90 degrees, and with a stretch of 0.5 a length of 2.5. Flight straight at the
      // camera leaves the particle's own turn.
      if (length > 1) angle = std::atan2(flight.x, flight.y);
    }
    const glm::vec3 x = (right * std::cos(angle) - up * std::sin(angle)) * half,
                    y = (right * std::sin(angle) + up * std::cos(angle)) * half * length,
                    middle = glm::vec3(toWorld * glm::vec4(particle.position, 1)) - origin;
    const auto first = static_cast<uint32_t>(vertices_.size());
    for (const glm::vec2& corner : {glm::vec2(0, 0), glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)}) {
      Vertex& v = vertices_.emplace_back();
      v.position = middle + x * (corner.x * 2 - 1) + y * (corner.y * 2 - 1);
      v.color = color;
      v.uv = corner;
    }
    for (const uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices_.push_back(first + i);
  }
}

// Every particle gets a full copy of the vertices, but only the indices of the first part.
void ParticleRenderer::addModels(const ParticleSystem& system, const Mesh& model) {
  const Mesh::Part& part = model.parts().front();
  for (const Particle& particle : system.particles()) {
    const Color32 color = system.colorOf(particle);
    const glm::mat4 transform = placeOf(particle, system);
    const glm::mat3 rotation(transform);
    const auto first = static_cast<uint32_t>(vertices_.size());
    for (Vertex v : model.vertices()) {
      v.position = transform * glm::vec4(v.position, 1);
      v.normal = PackedNormal(rotation * v.normal.unpacked());
      const auto tint = [](uint8_t original, uint8_t factor) { return static_cast<uint8_t>(original * factor / 255); };
      v.color = {tint(v.color.r, color.r), tint(v.color.g, color.g), tint(v.color.b, color.b), v.color.a};
      // Opacity goes into uv1.x instead of the colour's alpha: 255 keeps the model's value, 0
      // gives 1, and 51 turns 0 into 0.8.
      v.uv1.x = 1 - (1 - v.uv1.x) * static_cast<float>(color.a) / 255;
      vertices_.push_back(v);
    }
    for (uint32_t i = part.first; i < part.first + part.count; ++i) indices_.push_back(first + model.indices()[i]);
  }
}

// Copies of one model are drawn in one call, such as the smoke of all chimneys.
void ParticleRenderer::addCopies(const ParticleSystem& system, const Mesh& model, int layer, Frame& frame) {
  const glm::mat4 toWorld = system.inWorld ? glm::mat4(1) : transform().matrix();
  for (const Particle& particle : system.particles()) {
    DrawItem& item = frame.items.emplace_back();
    item.mesh = &model;
    item.material = material().get();
    item.world = toWorld * placeOf(particle, system);
    item.layer = static_cast<uint8_t>(layer);
    item.order = order;
    item.throwsShadow = false;
  }
}

const Mesh* ParticleRenderer::model() const {
  const auto filter = object().get<MeshFilter>();
  return filter && filter->mesh() && !filter->mesh()->empty() ? filter->mesh().get() : nullptr;
}

bool ParticleRenderer::showsPictures() { return object().get<ParticleSystem>() && !model(); }

void ParticleRenderer::addTo(Frame& frame) {
  const auto system = object().get<ParticleSystem>();
  if (!system || system->particles().empty() || !material()) return;
  const View* view = nullptr;
  const int layer = frame.layerOverride >= 0 ? frame.layerOverride : object().layer();
  for (const View& candidate : frame.views) {
    // The first view that shows the layer is taken, but a later one without a target replaces it.
    // Pictures can face only one camera.
    if (candidate.layers >> layer & 1 && (!view || !candidate.target)) view = &candidate;
  }
  if (!view) return;
  vertices_.clear();
  indices_.clear();
  glm::mat4 world = system->inWorld ? glm::mat4(1) : transform().matrix();
  if (const Mesh* model = this->model()) {
    if (untinted(*system)) return addCopies(*system, *model, layer, frame);
    addModels(*system, *model);
  } else {
    const glm::vec3 origin = world[3];
    // Turn and scale of the object are already in the vertices, so only the shift remains. It also
    // gives the queue a position for sorting by distance.
    world = glm::translate(glm::mat4(1), origin);
    addPictures(*this, *view, origin);
    // Systems with the same material are drawn in one call, such as the sparks of all cars. Among panels each keeps its
    // place.
    if (frame.layerOverride < 0)
      enabledRenderers().walk([&](ParticleRenderer& other) {
        // An equal layer means that the view chosen above suits the other renderer too.
        if (&other == this || other.claimed() || other.order != order || other.object().layer() != layer ||
            !other.showsPictures() || other.material() != material())
          return;
        // Keeps further renderers from adding these particles again, as the check above skips
        // claimed ones.
        other.claim();
        addPictures(other, *view, origin);
      });
  }
  mesh_.assign(vertices_, indices_);
  DrawItem& item = frame.items.emplace_back();
  // The item only points to mesh_, so this renderer must outlive the drawing of the frame.
  item.mesh = &mesh_;
  item.material = material().get();
  item.world = world;
  item.layer = static_cast<uint8_t>(layer);
  item.order = order;
  item.throwsShadow = false;  // else the city's shadows would be redrawn each frame
}

}  // namespace engine

CITY_TABLE_OF(engine, ParticleRenderer, field<&T::asset>("material"), field<&T::stretch>("stretch"),
              field<&T::order>("order"));
