// Other looks of the same models: a copy of each material with one keyword more, made once and shared by all that show
// it.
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
  static MaterialMapper& Instance();  // one for each run of the game

  // None gives none, a material that shows the look already itself.
  MaterialPtr RemapMaterial(const MaterialPtr& material, MaterialMapType type);
  // Leaves alone what does not show the look.
  MaterialPtr RestoreMaterial(const MaterialPtr& material, MaterialMapType type) const;
  void Remap(engine::MeshRenderer& model, MaterialMapType type);
  // All models below, hidden ones too.
  void RemapMaterials(engine::SceneObject& root, MaterialMapType type);
  void RestoreMaterials(engine::SceneObject& root, MaterialMapType type);
  void ClearCache(MaterialMapType type) { kind(type) = {}; }

  // A look that was made by hand takes the place of the one that would be made. Incomplete ones are ignored.
  struct MaterialMapPreset {
    engine::Ref<engine::MaterialAsset> _original, _mapped;
    MaterialMapType _type = MaterialMapType::UI;
  };
  void SetupPresetMap(const MaterialMapPreset& preset);

 private:
  // By number: a material that is gone never comes back under the same one.
  struct Kind {
    std::unordered_map<uint64_t, MaterialPtr> variants, sources;
  };
  Kind& kind(MaterialMapType type);
  std::array<Kind, std::size(engine::kLookKeywords)> kinds_;
};

// Looks made by hand that belong to a scene. It tells them at its start, and is gone.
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
