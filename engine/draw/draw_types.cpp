#include "engine/draw/draw_types.h"

#include "engine/draw/camera.h"
#include "engine/draw/light.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/particle_renderer.h"
#include "engine/draw/video.h"
#include "engine/motion/motion_types.h"
#include "engine/scene/faults.h"

namespace engine {

void registerDrawTypes() {
  registerMotionTypes();
  registerComponents<Camera, MeshFilter, MeshRenderer, Light, SceneValues, ParticleRenderer, VideoPlayer>();
  AssetType::add({"Material", &base::recordOf<MaterialAsset>(),
                  [] { return std::unique_ptr<Asset>(new MaterialAsset()); },
                  [](Asset& asset) -> void* { return static_cast<MaterialAsset*>(&asset); }});
  registerAssetFile(".mesh", [](const std::string& file, std::string bytes) -> std::unique_ptr<Asset> {
    auto mesh = std::make_shared<Mesh>();
    try {
      mesh = readMesh(bytes);
    } catch (const base::BadFormat& error) {  // like a missing file: it must not keep the game from starting
      reportWarning(file + ": " + error.message());
    }
    return std::make_unique<SharedAsset<Mesh>>(std::move(mesh));
  });
  registerAssetFile(".texture", [](const std::string& file, std::string bytes) -> std::unique_ptr<Asset> {
    auto texture = std::make_shared<Texture>(decodeImage(bytes));
    texture->name = file;
    texture->mipmaps = true;  // most are seen small
    return std::make_unique<SharedAsset<Texture>>(std::move(texture));
  });
}

}  // namespace engine
