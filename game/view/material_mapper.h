// Other looks of the same models: a copy of each material with one keyword more, made once and shared by all that show
// it.
//
//   MaterialMapper::Instance().RemapMaterials(building, MaterialMapType::SHEEN);
#pragma once

#include <array>
#include <memory>
#include <unordered_map>

#include "engine/draw/material.h"
#include "engine/scene/object.h"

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
  // All models below, hidden ones too.
  void RemapMaterials(engine::SceneObject& root, MaterialMapType type);
  void RestoreMaterials(engine::SceneObject& root, MaterialMapType type);
  void ClearCache(MaterialMapType type) { kind(type) = {}; }

 private:
  // By number: a material that is gone never comes back under the same one.
  struct Kind {
    std::unordered_map<uint64_t, MaterialPtr> variants, sources;
  };
  Kind& kind(MaterialMapType type);
  std::array<Kind, std::size(engine::kLookKeywords)> kinds_;
};

}  // namespace game
