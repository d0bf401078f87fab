#include "engine/draw/types.h"

#include "engine/draw/camera.h"
#include "engine/draw/light.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/motion/types.h"

namespace engine {

void registerDrawTypes() {
  registerMotionTypes();
  registerComponent<Camera>();
  registerComponent<MeshFilter>();
  registerComponent<MeshRenderer>();
  registerComponent<Light>();
  AssetType::add({"Material", &base::recordOf<MaterialAsset>(),
                  [] { return std::unique_ptr<Asset>(new MaterialAsset()); },
                  [](Asset& asset) -> void* { return static_cast<MaterialAsset*>(&asset); }});
  registerAssetFile(".mesh", [](const std::string&, std::string bytes) -> std::unique_ptr<Asset> {
    return std::make_unique<SharedAsset<Mesh>>(readMesh(bytes));
  });
}

}  // namespace engine
