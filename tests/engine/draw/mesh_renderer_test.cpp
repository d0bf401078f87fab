/*
 * Renderers are set up on a stage, collectVisible turns them into the draw items of a frame, and
 * the tests read those items. One test sets values in code, the other loads a template with its
 * mesh and material from files. The frame is used again between calls, so each collection has to
 * replace the items of the last.
 */
#include "engine/draw/mesh_renderer.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/draw/camera.h"
#include "engine/draw/draw_types.h"
#include "engine/draw/particle_renderer.h"
#include "engine/scene/assets.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

const PropertyId kFade = propertyId("_Fade"), kColor = propertyId("_Color");

TEST(MeshRenderer, SettingOneValueOfASlotKeepsTheOthers) {
  const kit::Stage stage;
  SceneObject& object = makeObject("House");
  object.add<MeshFilter>().setMesh(missingMesh());
  auto& renderer = object.add<MeshRenderer>();
  renderer.setMaterials({std::make_shared<Material>()});
  ValueBlock shared;  // reused for every renderer, as game code does
  // Writing replaces all values of the slot, so the block has to be read first. Without the second
  // read the colour could still arrive while the fade depended on what the block happened to hold.
  renderer.read(0, shared);
  shared.set(kFade, 0.4f);
  renderer.write(0, shared);
  renderer.read(0, shared);
  shared.set(kColor, glm::vec4(1, 0, 0, 1));
  renderer.write(0, shared);
  // The renderer must have its own copy, or the values checked below would be gone.
  shared.clear();

  object.setLayer(18);
  Frame frame;
  collectVisible(frame);
  ASSERT_EQ(frame.items.size(), 1u);
  EXPECT_EQ(frame.items[0].layer, 18);
  EXPECT_EQ(frame.items[0].slotValues->getFloat(kFade), 0.4f);
  EXPECT_EQ(frame.items[0].slotValues->getVector(kColor), glm::vec4(1, 0, 0, 1));
  EXPECT_TRUE(frame.globals.has(propertyId("_LightDir")));

  // The item has to show the part as it is at the time of collecting.
  renderer.part = 1;
  collectVisible(frame);
  EXPECT_EQ(frame.items.at(0).part, 1);
  renderer.setEnabled(false);
  collectVisible(frame);
  EXPECT_TRUE(frame.items.empty());
}

TEST(MeshRenderer, ComesFromATemplateWithItsModelAndMaterial) {
  kit::Stage stage;
  // The template names its components as text, so their types must be known before it is loaded.
  registerDrawTypes();
  const base::TempFolder folder;
  base::makeFolder(folder.file("looks"));
  // Written from the built-in mesh, so that its corners can be compared after the way through the
  // file.
  base::writeFile(folder.file("looks/house.mesh"), writeMesh(*missingMesh()));
  base::writeFile(folder.file("card.json"), R"({"type": "Material", "keywords": ["_VARIANT_UI"], "color": "#FF0000"})");
  // Assets are named by their path in the folder without an ending: "looks/house" is
  // looks/house.mesh.
  base::writeFile(folder.file("house.json"),
                  R"({"components": [{"type": "MeshFilter", "mesh": {"asset": "looks/house"}},
    {"type": "MeshRenderer", "materials": [{"asset": "card"}], "order": 3},
    {"type": "ParticleSystem"}, {"type": "ParticleRenderer", "material": {"asset": "card"}}]})");
  stage.app->assets().addFolder(folder.path());
  // Both copies come from the same template. They are separate objects, but must point to one
  // material, and so must the particle renderer.
  const SceneObject &first = copy(*load<SceneObject>("house")), &second = copy(*load<SceneObject>("house"));
  const auto material = first.get<MeshRenderer>()->materials().at(0);
  EXPECT_EQ(material, second.get<MeshRenderer>()->materials().at(0)) << "materials are shared";
  EXPECT_EQ(material, second.get<ParticleRenderer>()->material());
  EXPECT_TRUE(material->enabled("_VARIANT_UI"));
  EXPECT_EQ(material->values.getVector(kColor), glm::vec4(1, 0, 0, 1));
  EXPECT_EQ(first.get<MeshFilter>()->mesh()->vertices(), missingMesh()->vertices());
  Frame frame;
  collectVisible(frame);
  // The order given in the template must survive both the copying and the collecting.
  EXPECT_EQ(frame.items.at(0).order, 3);
}

}  // namespace
}  // namespace engine
