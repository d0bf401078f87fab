// Gives models an alternative look: each material is copied once with an additional shader keyword, and the copy is
// shared by all that need it.
//
//   MaterialMapper::Instance().RemapMaterials(building, MaterialMapType::SHEEN);
#pragma once

#include <array>
#include <memory>
#include <unordered_map>

#include "engine/draw/material_asset.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace engine {
class MeshRenderer;
}

namespace game {

enum class MaterialMapType : int32_t { UI = 1, FADE, BRIGHT, TINTED, SHEEN, BEND, MERGE_TARGET, SUBDIVISION_BORDER };

class MaterialMapper {
 public:
  using MaterialPtr = std::shared_ptr<engine::Material>;
  static MaterialMapper& Instance();  // the current run's

  // Returns null for null, and a material that has the look already unchanged.
  MaterialPtr RemapMaterial(const MaterialPtr& material, MaterialMapType type);
  // Leaves materials without the look unchanged.
  MaterialPtr RestoreMaterial(const MaterialPtr& material, MaterialMapType type) const;
  void Remap(engine::MeshRenderer& model, MaterialMapType type);
  // Includes all models below, even hidden ones.
  void RemapMaterials(engine::SceneObject& root, MaterialMapType type);
  void RestoreMaterials(engine::SceneObject& root, MaterialMapType type);
  void ClearCache(MaterialMapType type) { cacheOf(type) = {}; }
  // Frees the copies that no model has now, and with them the pictures of screens that are gone.
  void ForgetUnused();

  // An authored material that replaces the generated one. Incomplete presets are ignored.
  struct MaterialMapPreset {
    engine::Ref<engine::MaterialAsset> _original, _mapped;
    MaterialMapType _type = MaterialMapType::UI;
  };
  void SetupPresetMap(const MaterialMapPreset& preset);

 private:
  // Keyed by material id, as ids are never reused.
  struct Cache {
    std::unordered_map<uint64_t, MaterialPtr> variants, sources;
  };
  Cache& cacheOf(MaterialMapType type);
  std::array<Cache, std::size(engine::kVariantKeywords)> caches_;
  std::vector<MaterialPtr> authored_;  // always in use
};

// A scene's authored materials. Registers them at the start, then removes itself.
class MaterialMapPresetList final : public engine::Component {
 public:
  std::vector<MaterialMapper::MaterialMapPreset> _presets;
  void onStarted() override;
};

}  // namespace game

template <>
struct base::Names<game::MaterialMapType> {
  using enum game::MaterialMapType;
  static constexpr EnumName list[] = {{"UI", UI},
                                      {"FADE", FADE},
                                      {"BRIGHT", BRIGHT},
                                      {"TINTED", TINTED},
                                      {"SHEEN", SHEEN},
                                      {"BEND", BEND},
                                      {"MERGE_TARGET", MERGE_TARGET},
                                      {"SUBDIVISION_BORDER", SUBDIVISION_BORDER}};
};
AUTHORED(MaterialMapper::MaterialMapPreset, _original, _mapped, _type);
AUTHORED(MaterialMapPresetList, _presets);
