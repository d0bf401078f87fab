/*
 * Makes the drawing components, the material asset and the readers of mesh and texture files known
 * to the engine, after the motion types.
 */
#include "engine/draw/types.h"

#include "engine/draw/camera.h"
#include "engine/draw/light.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/particle_renderer.h"
#include "engine/draw/video.h"
#include "engine/motion/types.h"

namespace engine {

void registerDrawTypes() {
  registerMotionTypes();
  registerComponent<Camera>();
  registerComponent<MeshFilter>();
  registerComponent<MeshRenderer>();
  registerComponent<Light>();
  registerComponent<SceneValues>();
  registerComponent<ParticleRenderer>();
  registerComponent<VideoPlayer>();
  // The last function casts to the exact type before the address becomes a `void*`, since a base
  // class may lie at another address.
  AssetType::add({"Material", &base::recordOf<MaterialAsset>(),
                  [] { return std::unique_ptr<Asset>(new MaterialAsset()); },
                  [](Asset& asset) -> void* { return static_cast<MaterialAsset*>(&asset); }});
  registerAssetFile(".mesh", [](const std::string&, std::string bytes) -> std::unique_ptr<Asset> {
    return std::make_unique<SharedAsset<Mesh>>(readMesh(bytes));
  });
  // The content is decoded as PNG or JPEG whatever the ending says; other bytes throw `BadFormat`.
  registerAssetFile(".texture", [](const std::string& file, std::string bytes) -> std::unique_ptr<Asset> {
    auto texture = std::make_shared<Texture>(decodeImage(bytes));
    texture->name = file;
    return std::make_unique<SharedAsset<Texture>>(std::move(texture));
  });
}

}  // namespace engine
