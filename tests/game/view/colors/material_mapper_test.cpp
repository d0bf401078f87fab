/*
 * Swaps the materials of models for variants such as SHEEN or FADE and puts the originals back.
 * The mapper is one shared instance that remembers which variant belongs to which material, so
 * equal materials get the same variant and the way back is known. The tests follow that memory:
 * how it is reused, how ForgetUnused empties it, and how a list of presets in a scene fills it
 * with finished materials.
 */
#include "game/view/colors/material_mapper.h"

#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(MaterialMapper, SharesOneVariantAndRestoresTheOriginal) {
  kit::Stage stage;
  const auto roof = std::make_shared<engine::Material>("Model", "Roof");
  engine::SceneObject& house = engine::makeObject("house");
  auto& first = house.add<engine::MeshRenderer>();
  engine::SceneObject& hidden = engine::makeObject("chimney", &house);
  auto& second = hidden.add<engine::MeshRenderer>();
  // Renderers on inactive children must be changed too, or the chimney would show the old look
  // once it appears.
  hidden.setActive(false);
  // The empty slot must be passed over, not mapped.
  first.setMaterials({roof, nullptr}), second.setMaterials({roof});

  MaterialMapper& mapper = MaterialMapper::Instance();
  // The second round meets materials that are already variants. It must leave them alone, or the
  // name would become Roof-SHEEN-SHEEN and the way back would lead to a variant.
  for (int round = 0; round < 2; ++round) mapper.RemapMaterials(house, MaterialMapType::SHEEN);
  const auto sheen = first.materials()[0];
  EXPECT_TRUE(sheen->enabled("_VARIANT_SHEEN"));
  EXPECT_EQ(sheen->name, "Roof-SHEEN");
  EXPECT_FALSE(roof->enabled("_VARIANT_SHEEN"));
  EXPECT_EQ(second.materials()[0], sheen);
  mapper.RestoreMaterials(house, MaterialMapType::FADE);
  EXPECT_EQ(first.materials()[0], sheen) << "other materials must not be changed";
  mapper.RestoreMaterials(house, MaterialMapType::SHEEN);
  EXPECT_EQ(first.materials()[0], roof);
  EXPECT_EQ(second.materials()[0], roof);
  EXPECT_ANY_THROW(mapper.RemapMaterial(roof, static_cast<MaterialMapType>(9)));
}

TEST(MaterialMapper, KeepsNoPictureOfAModelThatIsGone) {
  kit::Stage stage;
  MaterialMapper& mapper = MaterialMapper::Instance();
  const auto shared = std::make_shared<engine::Material>();
  const auto used = mapper.RemapMaterial(shared, MaterialMapType::BEND);
  auto screen = std::make_shared<engine::Material>();
  // Watches the material without keeping it alive; once the test lets go of it, only the mapper
  // can still hold it.
  const std::weak_ptr<engine::Material> gone = screen;
  // Two variants, since a single one left behind would be enough to keep the original.
  for (const MaterialMapType type : {MaterialMapType::BEND, MaterialMapType::FADE}) mapper.RemapMaterial(screen, type);
  screen = nullptr;
  mapper.ForgetUnused();
  EXPECT_TRUE(gone.expired());
  // The test still holds this material, so clearing up must not cost it its variant.
  EXPECT_EQ(mapper.RemapMaterial(shared, MaterialMapType::BEND), used);
}

TEST(MaterialMapper, PrefersALookMadeByHand) {
  kit::Stage stage;
  engine::MaterialAsset glass, frosted;
  // These assets come from no bundle, so they are told by hand that they are loaded before their
  // materials are used.
  for (engine::MaterialAsset* material : {&glass, &frosted}) material->onLoaded();
  frosted.material()->enable("_VARIANT_FADE");
  const MaterialMapper::MaterialMapPreset preset{engine::Ref<engine::MaterialAsset>(&glass),
                                                 engine::Ref<engine::MaterialAsset>(&frosted), MaterialMapType::FADE};
  MaterialMapper& mapper = MaterialMapper::Instance();
  engine::SceneObject& scene = engine::makeObject("Scene");
  // The second entry has the same original but no replacement, and must not displace the first.
  scene.add<MaterialMapPresetList>()._presets = {preset, {preset._original, {}, MaterialMapType::FADE}};  // incomplete
  stage.frames(2);
  EXPECT_FALSE(scene.get<MaterialMapPresetList>()) << "the component is no longer needed";
  EXPECT_EQ(mapper.RemapMaterial(glass.material(), MaterialMapType::FADE), frosted.material());
  // The preset also has to work backwards, although RemapMaterial didn't make this variant.
  EXPECT_EQ(mapper.RestoreMaterial(frosted.material(), MaterialMapType::FADE), glass.material());
}

}  // namespace
}  // namespace game
