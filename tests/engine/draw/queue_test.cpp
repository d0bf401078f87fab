/*
 * Checks how a render queue turns a list of draw items into batches, which are the draw calls, and
 * instances, one for each object drawn. A test fills a Scene, calls plan() and reads back what was
 * grouped, left out or reordered. An instance is recognised by the last column of its matrix:
 * rows[0].w is the object's x and rows[2].w its z. Items and batches hold plain pointers to
 * meshes, materials and items, so these have to stay where they are while the results are read.
 * The tests at the end cover unknown shaders and the reading of mesh files.
 */
#include "engine/draw/queue.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <glm/gtc/matrix_transform.hpp>
#include <map>
#include <set>

#include "base/error/error.h"
#include "engine/draw/frame.h"

namespace engine {
namespace {

struct Scene {
  std::vector<DrawItem> items;
  std::vector<Batch> batches;
  std::vector<Instance> instances;
  View view;
  RenderQueue queue;  // used again for each picture

  Scene() {
    view.eye = {0, 10, -10};
    // From 10 up and 10 back, looking down at 45 degrees, the middle of the picture is the origin,
    // and a greater z is farther away.
    view.view = lookMatrix(view.eye, {0, -0.7f, 0.7f});
    view.projection = perspective(40, 0.6f, 0.1f, 100);
  }
  // The returned reference lasts only until the next add(), which may move the vector's contents.
  DrawItem& add(const Material& material, float x, float z) {
    items.push_back({missingMesh().get(), &material, glm::translate(glm::mat4(1), glm::vec3(x, 0, z))});
    return items.back();
  }
  void plan(RenderQueue::Purpose purpose = RenderQueue::Purpose::Picture) {
    // The lists are emptied first so that the counts belong to one plan, while the queue keeps
    // whatever it remembers from the plan before.
    batches.clear();
    instances.clear();
    queue.plan(items, view, view.projection * view.view, purpose, batches, instances);
  }
};

TEST(RenderQueue, DrawsObjectsWithTheSameMeshAndMaterialTogether) {
  const Material walls, roofs;
  Scene scene;
  // The two materials have equal contents but are separate objects, and they alternate, so the
  // queue has to sort the items to get two batches of ten.
  for (int i = 0; i < 20; ++i) scene.add(i % 2 ? walls : roofs, i * 0.05f, 0);
  scene.add(walls, 500, 0);           // out of sight
  scene.add(walls, 0, 0).layer = 18;  // a layer that this camera doesn't draw
  scene.view.layers = ~(1u << 18);
  scene.plan();
  ASSERT_EQ(scene.batches.size(), 2u);
  // A sum of 20 out of 22 items shows that neither of the two extra ones got through.
  EXPECT_EQ(scene.batches[0].instanceCount + scene.batches[1].instanceCount, 20u);
}

TEST(RenderQueue, DrawsOnlyShadowsThatFallIntoThePicture) {
  const Material walls;
  Scene scene;
  scene.view.shadowDistance = 60;
  // The sun stands towards negative x, so shadows fall towards positive x: the object at -4 can
  // throw one into the picture, the one at 4 can't.
  const glm::vec3 toSun = glm::normalize(glm::vec3(-1, 1, 0));
  for (const float x : {0.0f, -4.0f, 4.0f})
    scene.add(walls, x, 0);  // inside; outside on the side of the sun; outside on the other side
  // Scene::plan() would pass the camera's matrix; shadows are planned with the sun's, while the
  // view still tells what the picture shows.
  RenderQueue().plan(scene.items, scene.view, shadowMatrix(scene.view, toSun), RenderQueue::Purpose::Shadows,
                     scene.batches, scene.instances);
  ASSERT_EQ(scene.instances.size(), 2u);
  for (const Instance& instance : scene.instances) EXPECT_LE(instance.rows[0].w, 0);
}

// Triangles in a row, starting at `x`; the transparent ones are at the end.
std::shared_ptr<Mesh> triangleRow(Color32 paint, int solid, int clear, float clearness = 0.7f,
                                  std::vector<Mesh::Part> parts = {}, float width = 1) {
  std::vector<Vertex> corners;
  std::vector<uint32_t> indices;
  for (int i = 0; i < (solid + clear) * 3; ++i) {
    Vertex& v = corners.emplace_back();
    // Corner i lies at x = i / 3 + i % 3, so the first triangle has x 0, 1, 2 and the next one 1,
    // 2, 3; z alternates between 0 and 1.
    v.position = {width * static_cast<float>(i / 3 + i % 3), 0, static_cast<float>(i % 2)};
    // Only solid corners get the paint and only transparent ones the clearness, so rows of
    // different paint have identical transparent parts.
    if (i < solid * 3) v.color = paint;
    if (i >= solid * 3) v.uv1.x = clearness;
    indices.push_back(static_cast<uint32_t>(i));
  }
  auto mesh = std::make_shared<Mesh>();
  mesh->assign(std::move(corners), std::move(indices), std::move(parts));
  return mesh;
}

TEST(RenderQueue, HousesOfDifferentColoursDrawTheirShadowsTogether) {
  const Material walls;
  const auto red = triangleRow({255, 0, 0, 255}, 4, 2), blue = triangleRow({0, 0, 255, 255}, 4, 2),
             other = triangleRow({0, 0, 255, 255}, 4, 3);
  Scene scene;
  for (const auto& mesh : {red, blue, other, red}) scene.add(walls, 0, 0).mesh = mesh.get();
  scene.plan();
  std::map<bool, std::multiset<uint32_t>> copies;  // instances, by call
  for (const Batch& batch : scene.batches) copies[batch.solid].insert(batch.instanceCount);
  // Solid parts carry the colour: the two red ones go together, blue and the other mesh go alone.
  EXPECT_EQ(copies[true], (std::multiset<uint32_t>{1, 1, 2}));
  // The transparent parts of red, blue and red are the same and share a call; the other mesh has
  // three such triangles instead of two and stays apart.
  EXPECT_EQ(copies[false], (std::multiset<uint32_t>{1, 3}));

  // Very transparent parts cast no shadow; thin glass does.
  const auto glass = triangleRow({}, 4, 2, 0.3f);
  // With clearness 0.7 only the 4 solid triangles are left, 12 indices; with 0.3 all 6 count, 18
  // indices, and still in a single call.
  for (const auto& [mesh, triangles] : {std::pair(red, 4u), std::pair(glass, 6u)}) {
    scene.items.resize(1);
    scene.items[0].mesh = mesh.get();
    scene.plan(RenderQueue::Purpose::Shadows);
    ASSERT_EQ(scene.batches.size(), 1u);
    EXPECT_EQ(scene.batches[0].indexCount, triangles * 3);
  }
}

TEST(RenderQueue, SolidPartsOfALandscapeAreNotDrawnWithTransparentOnes) {
  const Material ground("Ground");
  // Ten triangles give 30 indices in five parts of six: parts 0 to 2 are solid and end at index
  // 18, parts 3 and 4 are transparent.
  const auto land = triangleRow({}, 6, 4, 0.7f, {{0, 6}, {6, 6}, {12, 6}, {18, 6}, {24, 6}}, 10);
  Scene scene;
  // The very wide angle keeps the whole stretched row in sight, so that no part is dropped for its
  // place.
  scene.view.projection = perspective(170, 1, 0.1f, 1000);
  for (const uint16_t part : {0, 2, 3, 4}) {  // the second is invisible
    DrawItem& field = scene.add(ground, 0, 0);
    field.mesh = land.get();
    field.part = part;
  }
  scene.plan();
  ASSERT_EQ(scene.batches.size(), 2u);
  EXPECT_EQ(scene.batches[0].firstIndex, 0u);
  // Parts 0 and 2 are joined across the gap, so indices 6 to 11 are drawn as well: 18 instead of
  // 12.
  EXPECT_EQ(scene.batches[0].indexCount, 18u);
  EXPECT_TRUE(scene.batches[0].solid);
  EXPECT_EQ(scene.batches[1].firstIndex, 18u);
  EXPECT_EQ(scene.batches[1].indexCount, 12u);
  EXPECT_EQ(scene.batches[1].instanceCount, 1u);
}

TEST(RenderQueue, ValuesOfTheSlotWinOverRendererAndMaterial) {
  Material material;
  material.values.set(propertyId("_Color"), glm::vec4(1, 0, 0, 1));
  // Red comes from the material, green from the renderer and blue from the slot. Each property is
  // looked up by itself, so the renderer's fade still counts where the slot has only a colour.
  ValueBlock renderer, slot;
  renderer.set(propertyId("_Color"), glm::vec4(0, 1, 0, 1));
  renderer.set(propertyId("_Fade"), 0.25f);
  slot.set(propertyId("_Color"), glm::vec4(0, 0, 1, 1));
  Scene scene;
  scene.add(material, 0, 0);
  DrawItem& item = scene.add(material, 0, 0);
  item.rendererValues = &renderer;
  item.slotValues = &slot;
  scene.plan();
  ASSERT_EQ(scene.batches.size(), 1u) << "values of single objects do not break the batch";
  EXPECT_EQ(scene.instances[0].color, glm::vec4(1, 0, 0, 1));
  EXPECT_EQ(scene.instances[1].color, glm::vec4(0, 0, 1, 1));
  EXPECT_EQ(scene.instances[1].amounts.y, 0.25f);

  const glm::vec4 others = scene.instances[1].more;
  slot.set(propertyId("_Tiling"), glm::vec4(1, 2, 3, 4));  // game code sets it for every building
  scene.plan();
  EXPECT_EQ(scene.batches.size(), 1u);
  // A property that instances do not carry must neither change the instance nor split the batch.
  EXPECT_EQ(scene.instances[1].more, others);
  material.instancing = false;
  scene.plan();
  EXPECT_EQ(scene.instances[1].color, glm::vec4(1, 0, 0, 1)) << "without instancing a material takes no colours";

  const Material balloon("Balloon");
  scene.items[0].material = scene.items[1].material = &balloon;
  // The item with values of its own now comes first, so a shared call would hand its values to the
  // plain one behind it.
  std::swap(scene.items[0], scene.items[1]);
  scene.plan();
  EXPECT_EQ(scene.batches.size(), 2u) << "the second balloon must not get the first one's pattern";
}

TEST(RenderQueue, FadedThingsComeLastFromFarToNear) {
  const Material solid;
  Material faded;
  faded.enable("_VARIANT_FADE");
  Scene scene;
  scene.add(faded, 0, 0);
  scene.add(faded, 0, 3);
  scene.add(solid, 0, 1);
  scene.plan();
  ASSERT_EQ(scene.instances.size(), 3u);
  // The solid one is drawn first although it was added last; then follow the faded ones at z 3 and
  // z 0.
  EXPECT_EQ(scene.instances[0].rows[2].w, 1);
  EXPECT_EQ(scene.instances[1].rows[2].w, 3);
  EXPECT_EQ(scene.instances[2].rows[2].w, 0);
  // A higher order outweighs depth: the new one at z 3 comes after the old one at z 0, though it
  // is farther away. Its x of 0.1 tells it from the old one at the same z.
  for (const float z : {3.0f, 0.0f}) scene.add(faded, 0.1f, z).order = 1;
  scene.plan();
  ASSERT_EQ(scene.instances.size(), 5u);
  EXPECT_EQ(scene.instances[3].rows[2].w, 3) << "these are in front of the others, in the same order";
  EXPECT_EQ(scene.instances[3].rows[0].w, 0.1f);
  EXPECT_EQ(scene.instances[4].rows[2].w, 0);
}

// A fading car, another kind of car, and one like the first: one call only if nothing is between them.
TEST(RenderQueue, FadedObjectsOfAKindAreDrawnTogetherUnlessAnotherIsBetween) {
  Material faded;
  faded.enable("_VARIANT_FADE");
  const auto other = triangleRow({255, 0, 0, 255}, 2, 0);
  // With offset 0 the other car is in line between the two, which takes three calls; moved 2.5
  // aside it covers neither, and the two equal ones share a call.
  for (const auto& [offset, calls] : {std::pair(0.0f, 3u), std::pair(2.5f, 2u)}) {
    Scene scene;
    scene.add(faded, 0, 3);
    scene.add(faded, offset, 1.5f).mesh = other.get();
    scene.add(faded, 0, 0);
    scene.plan();
    EXPECT_EQ(scene.batches.size(), calls) << offset;
    EXPECT_EQ(scene.instances[0].rows[2].w, 3);
  }
}

TEST(RenderQueue, PanelsKeepTheirOrderAndModelsBetweenThemTheirDepth) {
  const Material panel("Interface");
  Material model;
  model.enable("_VARIANT_UI");
  Scene scene;
  int order = 0;
  // The casts give all four pointers one type, without which the list in braces would not compile.
  for (const Material* material :
       {&panel, static_cast<const Material*>(&model), &panel, static_cast<const Material*>(&model)}) {
    scene.add(*material, 0, 0).order = order++;
  }
  scene.plan();
  ASSERT_EQ(scene.batches.size(), 4u);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(scene.batches[i].item, &scene.items[i]);
    // Models, at the odd places, start with a cleared depth, so that nothing drawn before can hide
    // them.
    EXPECT_EQ(scene.batches[i].clearDepth, i % 2 == 1);
  }
}

TEST(Materials, AnUnknownShaderIsReportedOnceAndReplaced) {
  std::vector<std::string> reports;
  onMissing([&reports](const std::string& text) { reports.push_back(text); });
  const Material a("Velvet"), b("Velvet");
  // The handler refers to a local list, so it has to be taken away before the test ends.
  onMissing(nullptr);
  EXPECT_EQ(reports.size(), 1u);
  EXPECT_THAT(reports.at(0), testing::HasSubstr("Velvet"));
  EXPECT_EQ(&b.shader(), &missingShader());
  // The replacement is not entered under the unknown name, so a search still finds nothing.
  EXPECT_EQ(findShader("Velvet"), nullptr);
}

TEST(Meshes, FilesAreReadAsWrittenAndDamagedOnesAreRefused) {
  const std::string file = writeMesh(*missingMesh());
  const auto reread = readMesh(file);
  EXPECT_EQ(reread->vertices(), missingMesh()->vertices());
  EXPECT_EQ(reread->indices(), missingMesh()->indices());
  EXPECT_ANY_THROW(readMesh(file.substr(0, file.size() - 1)));
  EXPECT_ANY_THROW(readMesh("MSH3"));
  std::string wild = file;
  // The length stays right, so only a check of the index values themselves can notice this.
  wild[wild.size() - 1] = 0x7f;                   // an index far beyond the last vertex
  EXPECT_THROW(readMesh(wild), base::BadFormat);  // the game skips such a file
}

TEST(Meshes, FilesOfOlderReleasesOpen) {
  const Mesh& mesh = *missingMesh();
  std::string file = "MSH2";
  const auto append = [&file](const auto& list) {
    // Copies the structs byte by byte, so a change to the layout of Vertex or Mesh::Part also
    // changes the old file that this test makes.
    file.append(reinterpret_cast<const char*>(std::data(list)), std::size(list) * sizeof *std::data(list));
  };
  // The mark is followed by three 32-bit counts, and then the lists in the order parts, vertices,
  // indices.
  append(std::to_array({static_cast<uint32_t>(mesh.vertices().size()), static_cast<uint32_t>(mesh.indices().size()),
                        static_cast<uint32_t>(mesh.parts().size())}));
  append(mesh.parts());
  append(mesh.vertices());
  append(mesh.indices());
  const auto reread = readMesh(file);
  EXPECT_EQ(reread->vertices(), mesh.vertices());
  EXPECT_EQ(reread->indices(), mesh.indices());
}

}  // namespace
}  // namespace engine
