/*
 * Checks what a canvas draws: order, masks, opacity, text, missing pictures, and how little it
 * rebuilds when little has changed. A test builds its tree from JSON with ui.show(), changes
 * objects found by name, and then calls ui.frame() and ui.picture() before it reads ui.drawn,
 * ui.cost or the count of rebuilt parts. Some tests use picture() just for this and ignore the
 * image. Others skip drawing and ask a graphic for its vertices with paintIfStale(), which shows a
 * change without a further frame.
 */
#include "engine/ui/canvas.h"

#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/shader.h"
#include "engine/motion/clip.h"
#include "engine/ui/card.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "tests/kit/interface/interface.h"
#include "tests/kit/pictures/golden.h"

namespace engine {
namespace {

// A list cut off by its mask, with a model between the row behind it and the label in front of it.
constexpr const char* kList =
    R"({"name": "Panel", "Rect": {"size": [300, 360]}, "Card": {"style": "panel"}, "children": [
  {"name": "Title", "Rect": {"anchors": "wide top", "place": [0, -10], "size": [0, 50]}, "Label": {"style": "title", "text": "Homes", "align": "Centre"}},
  {"name": "View", "Rect": {"anchors": "fill", "inset": [20, 28, 20, 70]}, "Mask": {}, "children": [
    {"name": "Row", "Rect": {"anchors": "wide top", "size": [0, 120]}, "Card": {"style": "frame"}, "children": [
      {"name": "Model", "position": [-70, -60, -60], "rotation": [-20, 35, 0], "scale": [80, 80, 80]},
      {"name": "Label", "Rect": {"anchors": "right", "size": [100, 40]}, "Label": {"text": "Box", "color": "warning"}}]},
    {"name": "Cut", "Rect": {"anchors": "wide top", "place": [60, -140], "size": [0, 200]}, "Card": {"style": "primary"}, "OpacityGroup": {"alpha": 0.5}}]}]})";

class Canvases : public testing::Test {
 protected:
  kit::Interface ui{{400, 500}};
  Material model;
  // Without a design size the canvas is not scaled to fit one, so the tests can count in pixels of
  // the 400 by 500 window.
  Canvases() { ui.canvas->design = {0, 0}; }
  // Call it after show(), since it looks up "Model" in the tree. The mesh serves as a marker by
  // which the tests find the model among the drawn items. The material is a copy, so a test must
  // change the one held by the renderer, not the fixture's.
  void addModel() {
    ui.find("Model").add<MeshFilter>().setMesh(missingMesh());
    ui.find("Model").add<MeshRenderer>().setMaterials({std::make_shared<Material>(model)});
  }
};

TEST_F(Canvases, DrawModelsAndMasksInTheOrderOfTheTree) {
  ui.show(kList);
  addModel();
  // Both layers must give the same picture, and the model must be drawn once, not by the canvas
  // and a scene camera together.
  for (const int layer : {Layer::Board, Layer::Interface}) {
    ui.find("Model").setLayer(layer);
    ui.frame();
    EXPECT_EQ(tests::differenceFromGolden(ui.picture(), "ui_list_with_model"), "");
    EXPECT_EQ(std::ranges::count(ui.drawn.items, missingMesh().get(), &DrawItem::mesh), 1) << "not in the city, too";
  }
  // On another camera's layer the model is not part of the canvas.
  ui.find("Model").setLayer(18);
  ui.frame();
  ui.picture();
  for (const DrawItem& item : ui.drawn.items) {
    // Any item with the model's mesh must be free of the mask's clip, since the canvas no longer
    // draws it.
    EXPECT_TRUE(item.mesh != missingMesh().get() || !item.clip);
  }
}

TEST_F(Canvases, AModelInAPanelFollowsTheValuesOfItsMaterial) {
  ui.show(kList);
  addModel();
  const PropertyId color = propertyId("_Color");
  const auto drawnColor = [&] {
    ui.frame();
    ui.picture();
    const auto item = std::ranges::find(ui.drawn.items, missingMesh().get(), &DrawItem::mesh);
    return item->material->values.getVector(color);
  };
  // This first drawing matters: the new color is set afterwards on a material already in use, and
  // the next frame has to pick it up without any call to the canvas.
  drawnColor();
  ui.find("Model").get<MeshRenderer>()->materials()[0]->values.set(color, glm::vec4(1, 0, 0, 1));
  EXPECT_EQ(drawnColor(), glm::vec4(1, 0, 0, 1));
}

TEST_F(Canvases, AListShowsTheEndOfATextWhoseBoxIsScrolledAway) {
  // The box spans 120 to 140 above the centre while the mask ends at 100, so the box is entirely
  // outside. The six lines run out of it downwards into the visible part, and a label skipped
  // because of its box alone would vanish.
  ui.show(R"({"Rect": {"size": [200, 200]}, "Mask": {}, "children": [
    {"Rect": {"place": [0, 130], "size": [180, 20]}, "Label": {"text": "1<br>2<br>3<br>4<br>5<br>6"}}]})");
  ui.frame();
  ui.picture();
  EXPECT_FALSE(ui.drawn.items.empty());
}

TEST_F(Canvases, SendOnlyWhatChanged) {
  ui.show(kList);
  SceneObject& row = ui.find("Row");
  // The copies hang directly on the panel, outside the mask of the original row.
  for (int i = 0; i < 200; ++i) copy(row, &ui.find("Panel"));
  ui.frame();
  ui.picture();
  EXPECT_LT(ui.cost.calls, 12) << "two hundred rows, each with a label";
  // Nothing was touched since the last frame, so nothing may be rebuilt. Each count below belongs
  // to the latest frame, which is why every change gets a frame of its own.
  ui.frame();
  ui.picture();
  EXPECT_EQ(ui.canvas->rebuilt(), 0);
  ui.find("Title").get<Label>()->setText("Shops");
  ui.frame();
  ui.picture();
  EXPECT_EQ(ui.canvas->rebuilt(), 1);
  // A turned panel moves everything inside it, so one rebuilt part is not enough here.
  ui.find("Panel").transform().setLocalEuler({0, 0, 10});
  ui.frame();
  ui.picture();
  EXPECT_GT(ui.canvas->rebuilt(), 1);
}

TEST_F(Canvases, AMissingSpriteIsReportedOnceAndReplaced) {
  std::vector<std::string> reports;
  // The handler writes to a local list, so it must be removed before the test returns. The picture
  // and the sprite in the text name the same missing file, yet only one report may come.
  onMissing([&](const std::string& text) { reports.push_back(text); });
  ui.show(R"({"Rect": {}, "Picture": {"sprite": "no/such"}, "children": [
    {"name": "Text", "Rect": {}, "Label": {"text": "<sprite name=\"no/such\">"}}]})");
  ui.frame();
  const Image picture = ui.picture();
  onMissing({});
  EXPECT_EQ(reports.size(), 1u);
  // The point is 30 pixels left of and above the centre of the window, inside the picture. Red and
  // blue are full in both magenta and white, so green is not checked.
  EXPECT_EQ(picture.at(170, 220)[0], 255) << "missing pictures are magenta or white";
  EXPECT_EQ(picture.at(170, 220)[2], 255);
}

TEST_F(Canvases, AFadedPanelFadesTheGroupsInside) {
  ui.show(R"({"Rect": {}, "OpacityGroup": {"alpha": 0.5}, "children": [
    {"Rect": {"size": [200, 200]}, "OpacityGroup": {"alpha": 0.5}, "Picture": {}}]})");
  ui.frame();
  ui.picture();
  // Nested opacities multiply: 0.5 * 0.5 * 255 is about 64.
  EXPECT_NEAR(ui.drawn.items.at(0).mesh->vertices().at(0).color.a, 64, 1);
}

TEST_F(Canvases, APictureShowsWhatItWasGivenLast) {
  ui.show(R"({"name": "Face", "Rect": {}, "Picture": {"sprite": "no/such"}})");
  Picture& face = *ui.find("Face").get<Picture>();
  face.setSprite(Sprite{.size = {7, 7}});  // a download
  EXPECT_EQ(face.shown()->size, glm::vec2(7));
  face.setSprite("no/such");
  // The sprite set by name must replace the one set directly, even though that name is missing and
  // was already the first one.
  EXPECT_NE(face.shown()->size, glm::vec2(7));
}

TEST_F(Canvases, ALabelShrinksToFitAndSaysWhichLinkIsTouched) {
  ui.show(R"({"name": "Text", "Rect": {"size": [200, 40]},
    "Label": {"text": "read the <link=\"https://a.example\">terms</link>", "least": 10, "wraps": false, "size": 60}})");
  ui.frame();
  Label& label = *ui.find("Text").get<Label>();
  EXPECT_LE(label.placed().size.x, 200.1f);
  // The text must shrink no more than needed. A label that fell straight to its least size of 10
  // would fit as well, but would miss this lower limit.
  EXPECT_GT(label.placed().size.x, 180);
  const glm::vec3 position = ui.canvas->camera()->worldToScreen({90, 0, 0});
  EXPECT_EQ(label.linkAt(position), "https://a.example");
  EXPECT_EQ(label.linkAt(ui.canvas->camera()->worldToScreen({-90, 0, 0})), std::nullopt);
}

// A frame draws only a limited number of new letters.
TEST_F(Canvases, ANewTitleComesWholeAndAChangedOneNeverBlinks) {
  ui.show(R"({"name": "Panel", "Rect": {"size": [300, 360]}, "children": [
    {"name": "Story", "Rect": {"anchors": "fill"}, "Label": {}},
    {"name": "Title", "Rect": {"anchors": "fill"}, "Label": {"style": "title", "text": "ÞÐÆŒŁ"}}]})");
  Label &story = *ui.find("Story").get<Label>(), &title = *ui.find("Title").get<Label>();
  // Makes a run of consecutive letters in UTF-8. It writes two bytes for each, so it works only
  // from 0x80 to 0x7FF; 0x400, for example, becomes 0xD0 0x80.
  const auto unseen = [](char32_t first, int count) {
    std::string text;
    for (char32_t letter = first; letter < first + count; ++letter)
      text += {static_cast<char>(0xC0 | letter >> 6), static_cast<char>(0x80 | (letter & 63))};
    return text;
  };
  // A letter is a quad of four vertices. Asking for them also paints the label if it is out of
  // date.
  const auto lettersOf = [](Label& label) { return label.paintIfStale().vertices.size() / 4; };
  story.setText(unseen(0x400, 62));
  ui.frame();
  // The story is painted before the title is asked, so its 62 letters use up most of the frame's
  // share. The title then stays empty rather than showing a part of itself.
  story.paintIfStale();
  EXPECT_EQ(lettersOf(title), 0u) << "only two of its five letters are drawn";
  ui.frame();
  EXPECT_EQ(lettersOf(title), 5u);

  // These 62 letters end at 0x13D, just before the title's Ł at 0x141, so the two labels share
  // none. The title needs three more, and until they are ready it keeps showing its old five.
  story.setText(unseen(0x100, 62));
  title.setText("ÞÐÆŒŁ¿§¶");
  ui.frame();
  story.paintIfStale();
  EXPECT_GE(lettersOf(title), 5u);
  ui.frame();
  EXPECT_EQ(lettersOf(title), 8u);
}

TEST_F(Canvases, ALabelWithoutACanvasIsPartOfTheWorld) {
  SceneObject& eye = makeObject("Eye");
  eye.transform().setPosition({0, 0, -10});
  eye.add<Camera>().setLayers({18});
  eye.get<Camera>()->background = {0, 0, 0};
  // The interface is drawn over the eye's picture, so its camera may clear only the depth or the
  // red letter would be lost.
  ui.canvas->camera()->clear = View::Clear::Depth;
  Label& sign = makeObject("Sign").add<Label>();
  sign.object().setLayer(18);
  sign.object().transform().setLocalScale({0.05f, 0.05f, 0.05f});
  sign.setColor({1, 0, 0});
  sign.setSize(100);
  sign.setText("I");
  sign.align = TextAlign::Centre;
  ui.frame();
  const Image picture = ui.picture();
  int red = 0;
  // Four bytes make a pixel; those with much red and little green are counted.
  for (size_t i = 0; i < picture.rgba.size(); i += 4) red += picture.rgba[i] > 200 && picture.rgba[i + 1] < 50;
  EXPECT_GT(red, 500);
  sign.object().setParent(&ui.canvas->object());
  ui.frame();
  ui.picture();
  EXPECT_EQ(ui.drawn.items.size(), 1u) << "drawn once, by the canvas";
}

TEST_F(Canvases, AClipMovesWhatItNames) {
  ui.show(R"({"name": "Panel", "Rect": {"size": [100, 50]}, "children": [
    {"name": "Inside", "Rect": {"anchors": "fill"}, "Label": {"text": "Hi", "color": "#FF0000"}}]})");
  ui.frame();
  Clip clip;
  // An empty path means the object the pose was made for, and "Inside" is looked up below it. At
  // time 1 the curves give their end values, 200 and 0.
  clip.tracks = {{"", "Rect.size.x", Curve::linear(100, 200)}, {"Inside", "Label.color.a", Curve::linear(1, 0)}};
  const ClipPose pose(&clip, ui.find("Panel"));
  pose.show(1);
  Label& label = *ui.find("Inside").get<Label>();
  // The label fills the panel, so its own rect shows the panel's new width. The height has no
  // track and stays 50.
  EXPECT_EQ(label.rect().size(), glm::vec2(200, 50));
  EXPECT_EQ(label.color(), Color(1, 0, 0, 0));
  EXPECT_EQ(label.paintIfStale().vertices.at(0).color.a, 0);
}

TEST_F(Canvases, FadesInRealTimeAndTheNewestFadeWins) {
  ui.show(R"({"name": "Wash", "Rect": {}, "Picture": {}})");
  ui.app->time().scale = 0;  // the game is paused
  Picture& wash = *ui.find("Wash").get<Picture>();
  ui.frame(0.1);
  wash.fade({1, 0, 0, 0}, 0.2f);
  ui.frame(0.1);
  EXPECT_NEAR(wash.alpha(), 0.5f, 0.01f);
  wash.setColor({0, 0, 1, 1});  // this ends the fade
  // Three frames last 0.3 seconds, longer than the fade would have taken, so a fade still running
  // would have changed the color by now.
  ui.frames(3, 0.1);
  EXPECT_EQ(wash.color(), Color(0, 0, 1, 1));
  wash.object().setActive(false);
  wash.fade({1, 0, 0, 1}, 0.2f);
  EXPECT_EQ(wash.color(), Color(1, 0, 0, 1)) << "a hidden graphic must change at once";
}

}  // namespace
}  // namespace engine
