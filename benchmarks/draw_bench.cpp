// The cost of a frame of a grown city: 900 tiles in four layers and 200 agents. The work of the graphics card is
// counted, not timed, as times mean little on a machine without one.
#include <chrono>
#include <glm/gtc/matrix_transform.hpp>
#include <memory>

#include "benchmarks/bench.h"
#include "engine/draw/camera.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/mesh_renderer.h"
#include "tests/kit/scene/stage.h"

namespace {

using namespace engine;
using bench::Figure;

// Builds a scene of 3,600 tiles and 200 moving agents and measures one frame of it in two ways.
// The first figure times the main thread as it collects what is visible and plans the batches for
// picture and shadows, without a graphics device. The others draw to an offscreen device and
// report its counts. In both, the agents move before each frame, so that a frame never repeats the
// one before.
struct City {
  static constexpr int kSide = 30, kLayers = 4, kAgents = 200, kLooks = 24;
  kit::Stage stage;
  std::vector<std::shared_ptr<Mesh>> looks;
  std::shared_ptr<Material> card = std::make_shared<Material>();
  std::vector<Ref<SceneObject>> agents;
  Frame frame;

  City() {
    for (int i = 0; i < kLooks; ++i) {
      auto mesh = std::make_shared<Mesh>();
      // Each look is a separate mesh with the same shape, so there are 24 different meshes to draw
      // although they look alike.
      mesh->assign(missingMesh()->vertices(), missingMesh()->indices());
      looks.push_back(mesh);
    }
    for (int layer = 0; layer < kLayers; ++layer) {
      SceneObject& root = makeObject("Layer");
      // Tiles use looks 0 to 19 and leave the last four to the agents. Tile 31, for example,
      // stands at x = 1, z = 1 with look 31 * 7 % 20 = 17.
      for (int i = 0; i < kSide * kSide; ++i) add(root, i % kSide, i / kSide, i * 7 % (kLooks - 4));
    }
    for (int i = 0; i < kAgents; ++i)
      agents.emplace_back(add(makeObject("Agent"), i % kSide, i / kSide, kLooks - 1 - i % 4));
    Camera& camera = makeObject("Camera").add<Camera>();
    camera.transform().setPosition({15, 55, -28});
    camera.transform().setEuler({51, 0, 0});
    camera.shadowDistance = 200;
    // The same size that steadyCost() passes to the device.
    setScreenSize({270, 480});
  }
  SceneObject& add(SceneObject& parent, int x, int z, int look) {
    SceneObject& tile = makeObject("Tile", &parent);
    tile.transform().setLocalPosition({static_cast<float>(x), 0, static_cast<float>(z)});
    tile.add<MeshFilter>().setMesh(looks[look]);
    auto& renderer = tile.add<MeshRenderer>();
    renderer.setMaterials({card});
    // The colours are written to each renderer on its own, while the material is shared by all
    // objects.
    ValueBlock colours;
    colours.set(propertyId("_ColorSetA"), glm::mat4(0.5f));
    renderer.write(0, colours);
    return tile;
  }
  void moveAgents() {
    for (const Ref<SceneObject>& agent : agents)
      agent->transform().setLocalPosition(agent->transform().localPosition() + glm::vec3(0.01f, 0, 0));
  }
};

const Figure cpuTime(
    "draw: main thread, 900 tiles in 4 layers and 200 agents",
    [] {
      City city;
      RenderQueue queue;
      // Kept outside the loop, so that later runs reuse the memory that earlier ones reserved.
      std::vector<Batch> batches;
      std::vector<Instance> instances;
      double best = 1e9;
      for (int run = 0; run < 40; ++run) {
        const auto from = std::chrono::steady_clock::now();
        city.moveAgents();
        collectVisible(city.frame);
        // Emptied once per run and not between the two plans, so picture and shadows share the
        // same lists.
        batches.clear();
        instances.clear();
        // Refers into the frame, so it is taken only after collectVisible() has filled it for this
        // run.
        const View& view = city.frame.views.front();
        queue.plan(city.frame.items, view, view.projection * view.view, RenderQueue::Purpose::Picture, batches,
                   instances);
        queue.plan(city.frame.items, view, shadowMatrix(view, {-0.7f, 0.58f, 0.42f}), RenderQueue::Purpose::Shadows,
                   batches, instances);
        best =
            std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - from).count());
      }
      return best;
    },
    2, "ms");

DrawCost steadyCost() {
  static const DrawCost cost = [] {
    // The context must exist before the device and outlive it; the order of declaration ensures
    // both.
    const gl::Offscreen context;
    gl::Device device;
    City city;
    DrawCost last;
    for (int i = 0; i < 5; ++i) {
      city.moveAgents();
      collectVisible(city.frame);
      // Only the cost of the fifth frame is returned, so that what is uploaded just once at the
      // start doesn't count as the cost of a steady frame.
      last = device.draw(city.frame, 270, 480);
    }
    return last;
  }();
  return cost;
}

const Figure calls(
    "draw: calls of that frame, shadows included", [] { return static_cast<double>(steadyCost().calls); }, 60);
// Reads the same stored cost as the figure above, so the scene is drawn only once for both.
const Figure uploaded(
    "draw: sent to the graphics memory for it", [] { return static_cast<double>(steadyCost().uploadedBytes) / 1024; },
    120, "KB");

}  // namespace
