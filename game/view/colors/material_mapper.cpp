/*
 * Swaps the materials of models for variants with one more shader keyword, and back again. For
 * each look there is a cache with two maps: from the original's id to the variant, and from the
 * variant's id to the original. RemapMaterial fills both on first use and RestoreMaterial reads
 * the second. Presets put authored variants into the same maps, so they have to be registered
 * before the first remap to be used from the beginning.
 */
#include "game/view/colors/material_mapper.h"

#include "base/data/per_run.h"
#include "base/error/error.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"

namespace game {

MaterialMapper& MaterialMapper::Instance() {
  static base::PerRun<MaterialMapper> instance;
  return *instance;
}

// In the same order as `engine::kVariantKeywords`.
constexpr const char* kSuffixes[] = {"-UI",    "-FADE", "-BRIGHT", "-TINTED",
                                     "-SHEEN", "-BEND", "-MERGE",  "-SUBDIVISION-BORDER"};
static std::string_view keywordOf(MaterialMapType type) {
  // The types count from 1, so UI has index 0. A type of 0 or less wraps round to a huge index and
  // fails the check below as well.
  const auto index = static_cast<size_t>(static_cast<int32_t>(type) - 1);
  if (index >= std::size(engine::kVariantKeywords))
    throw base::BadArgument("Unimplemented material category: " + std::to_string(static_cast<int32_t>(type)));
  return engine::kVariantKeywords[index];
}

MaterialMapper::Cache& MaterialMapper::cacheOf(MaterialMapType type) {
  // Called just for its range check, which throws before the array is accessed.
  keywordOf(type);
  return caches_[static_cast<size_t>(type) - 1];
}

MaterialMapper::MaterialPtr MaterialMapper::RemapMaterial(const MaterialPtr& material, MaterialMapType type) {
  const std::string_view keyword = keywordOf(type);
  // The keyword check also prevents a variant from being copied again for the same look.
  if (!material || material->enabled(keyword)) return material;
  Cache& cache = cacheOf(type);
  MaterialPtr& variant = cache.variants[material->id()];
  if (!variant) {
    // The source may itself be a variant of another look; the copy then has both keywords and both
    // suffixes. Such looks must be restored in reverse order, because each cache knows only the
    // variants made for its own look.
    variant = std::make_shared<engine::Material>(*material);
    variant->name += kSuffixes[static_cast<size_t>(type) - 1];
    variant->enable(keyword);
    cache.sources[variant->id()] = material;
  }
  return variant;
}

MaterialMapper::MaterialPtr MaterialMapper::RestoreMaterial(const MaterialPtr& material, MaterialMapType type) const {
  if (!material || !material->enabled(keywordOf(type))) return material;
  const Cache& cache = caches_[static_cast<size_t>(type) - 1];
  const auto source = cache.sources.find(material->id());
  // A variant with no entry, for example after ClearCache, stays as it is.
  return source == cache.sources.end() ? material : source->second;
}

void MaterialMapper::ForgetUnused() {
  for (Cache& cache : caches_) {
    std::erase_if(cache.variants, [&](const auto& entry) {
      const MaterialPtr& variant = entry.second;
      // A count of 1 means that only this map still holds the variant; authored ones have a second
      // owner in authored_. The source entry is erased along with it, which also releases the
      // original. A variant that serves as the source of a later look is still held by that cache,
      // so it goes in the next call at the earliest.
      return variant.use_count() == 1 && cache.sources.erase(variant->id()) > 0;
    });
  }
}

template <class F>
static void replace(engine::MeshRenderer& model, F&& change) {
  // Works on a copy of the list and sets it in one go; each material keeps its slot.
  std::vector<MaterialMapper::MaterialPtr> materials = model.materials();
  for (MaterialMapper::MaterialPtr& material : materials) material = change(material);
  model.setMaterials(std::move(materials));
}

void MaterialMapper::Remap(engine::MeshRenderer& model, MaterialMapType type) {
  replace(model, [&](const MaterialPtr& material) { return RemapMaterial(material, type); });
}

void MaterialMapper::RemapMaterials(engine::SceneObject& root, MaterialMapType type) {
  root.each<engine::MeshRenderer>([&](engine::MeshRenderer& model) { Remap(model, type); }, engine::Search::All);
}

void MaterialMapper::RestoreMaterials(engine::SceneObject& root, MaterialMapType type) {
  root.each<engine::MeshRenderer>(
      [&](engine::MeshRenderer& model) {
        replace(model, [&](const MaterialPtr& material) { return RestoreMaterial(material, type); });
      },
      engine::Search::All);
}

void MaterialMapper::SetupPresetMap(const MaterialMapPreset& preset) {
  if (!preset._original || !preset._mapped) return;
  const MaterialPtr &original = preset._original->material(), &mapped = preset._mapped->material();
  if (!original || !mapped) return;
  Cache& cache = cacheOf(preset._type);
  // Replaces a generated variant if there is one, but models that already use that one keep it.
  // RestoreMaterial recognises the authored material only if it has the look's keyword enabled.
  cache.variants[original->id()] = mapped;
  cache.sources[mapped->id()] = original;
  authored_.push_back(mapped);
}

void MaterialMapPresetList::onStarted() {
  for (const auto& preset : _presets) MaterialMapper::Instance().SetupPresetMap(preset);
  engine::destroy(engine::Ref<engine::Component>(this));
}

}  // namespace game
