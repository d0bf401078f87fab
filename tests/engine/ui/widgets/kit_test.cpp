// The pieces that all screens are built from, together and on three shapes of screen.
#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "tests/kit/interface/interface.h"
#include "tests/kit/pictures/golden.h"

namespace engine {
namespace {

// "use" brings in a ready piece, and a child with "at" changes a part that is already inside it,
// such as the Amount of the counter. Places are measured from the anchors: the counter at [44,
// -40] stays near the top left corner on all three screens, while pieces without anchors keep
// their distance from the middle.
constexpr const char* kScreen = R"({"layer": "Interface", "Rect": {"anchors": "fill"}, "children": [
  {"name": "Coins", "use": "ui/counter", "Rect": {"anchors": "top left", "place": [44, -40], "size": [190, 71]}, "children": [{"at": "Amount", "Label": {"text": "1,284"}}]},
  {"use": "ui/button_icon", "Rect": {"anchors": "top right", "place": [-12, -31], "size": [88, 88]}},
  {"use": "ui/task", "Rect": {"anchors": "top left", "place": [20, -136], "size": [352, 120]}, "children": [{"at": "Words", "Label": {"text": "Open 2 bakeries"}}]},
  {"use": "ui/marker", "position": [-220, 260, 0], "children": [{"at": "Ground", "Card": {"style": "marker_sky"}}]},
  {"use": "ui/tooltip", "position": [130, 250, 0], "children": [{"at": "Header", "Label": {"text": "Baker's hours"}}, {"at": "Body", "Label": {"text": "Fresh bread until six, then only what is left."}}]},
  {"use": "ui/fly", "position": [260, 490, 0]},
  {"name": "Dialog", "use": "ui/dialog_card", "Rect": {"place": [0, 60]}, "children": [
    {"at": "Title", "Label": {"text": "Name your street"}}, {"at": "Body", "Label": {"text": "Everybody who visits will read it."}},
    {"at": "Buttons", "children": [{"use": "ui/button_secondary", "children": [{"at": "Label", "Label": {"text": "Later"}}]}, {"use": "ui/button"}]}]},
  {"use": "ui/text_field", "Rect": {"place": [0, -260]}},
  {"use": "ui/slider", "Rect": {"place": [-70, -350]}, "Slider": {"value": 0.4}}, {"use": "ui/toggle", "Rect": {"place": [220, -350]}, "Toggle": {"on": true}},
  {"use": "ui/row", "Rect": {"place": [0, -450]}},
  {"use": "ui/toast", "Rect": {"anchors": "bottom", "place": [0, 30], "size": [0, 84]}}
]})";

TEST(Kit, LooksAsApprovedOnEveryScreen) {
  // Upright screens with sides of 16:9, 19.5:9 and 4:3, each with a golden picture of its own.
  const std::pair<glm::ivec2, const char*> screens[] = {
      {{405, 720}, "ui_kit"}, {{324, 702}, "ui_kit_tall"}, {{384, 512}, "ui_kit_tablet"}};
  for (const auto& [size, name] : screens) {
    kit::Interface ui(size);
    Image dot(64, 64);  // used for every sticker
    for (int y = 0; y < 64; ++y) {
      for (int x = 0; x < 64; ++x) {
        // The middle of 64 pixels lies between 31 and 32, hence 31.5. Up to a distance of 24 the
        // dot is yellow, then it has a pale rim, and from 30 on it is transparent: the corner
        // pixel is about 44.5 away.
        const float r = std::hypot(x - 31.5f, y - 31.5f);
        const uint8_t pixel[] = {255, static_cast<uint8_t>(r > 24 ? 251 : 196), static_cast<uint8_t>(r > 24 ? 243 : 58),
                                 static_cast<uint8_t>(r < 30 ? 255 : 0)};
        std::copy_n(pixel, 4, dot.at(x, y));
      }
    }
    for (const char* sticker : {"coin", "gear", "quest", "home", "info"})
      ui.write("stickers/" + std::string(sticker) + ".png", encodePng(dot));
    ui.show(kScreen);
    ui.frames(2);
    const Image picture = ui.picture();
    EXPECT_EQ(tests::differenceFromGolden(picture, name), "");
    // The whole screen has to get by with eight draw calls, so a piece that can no longer be drawn
    // together with its neighbours shows up here.
    EXPECT_LE(ui.cost.calls, 8);
    // The same screen is drawn once more in the other way and compared with the first picture byte
    // by byte, not with the golden one.
    ui.programPerShape = true;
    EXPECT_TRUE(ui.picture().rgba == picture.rgba) << "the result must be the same as on a graphics chip";
  }
}

// The board has its own camera; a marker finds its roof through both cameras.
TEST(Kit, AMarkerStandsOnItsRoofOnEveryScreen) {
  for (const auto& [size, name] :
       {std::pair(glm::ivec2(216, 384), "ui_marker"), std::pair(glm::ivec2(216, 468), "ui_marker_tall"),
        std::pair(glm::ivec2(307, 410), "ui_marker_tablet")}) {
    kit::Interface ui(size);
    // The interface clears depth and leaves the colours alone, otherwise it would wipe out the
    // board that is drawn beneath it.
    ui.canvas->camera()->clear = View::Clear::Depth;
    ui.write("stickers/coin.png", encodePng(Image(8, 8)));
    SceneObject& eye = makeObject("Eye");
    eye.transform().setPosition({0, 7, -9});
    eye.transform().setEuler({38, 0, 0});
    Camera& board = eye.add<Camera>();
    // This camera is kept to the board's layer, so the marker, which is on the interface layer, is
    // left to the other camera.
    board.setLayers({Layer::Board});
    board.background = *parseColor("#A3CF5B");
    SceneObject& house = makeObject("House");
    // A built-in mesh takes the place of a house, so no model file is needed, and its bounds give
    // the height of the roof below.
    house.add<MeshFilter>().setMesh(missingMesh());
    house.add<MeshRenderer>().setMaterials({std::make_shared<Material>("Model")});
    house.transform().setPosition({0.8f, 0, 1});
    SceneObject& marker = ui.show(R"({"layer": "Interface", "use": "ui/marker"})");
    // The top of the mesh goes from the house's own space into the world and through the board's
    // camera to a place on the screen. The house and the camera must have their final positions by
    // now, as the result is not updated later.
    const glm::vec3 roof = board.worldToScreen(house.transform().toWorld({0, missingMesh()->bounds().high.y, 0}));
    // The interface camera leads from the screen back to interface units. Depth is replaced by 0,
    // because a distance from the board's camera means nothing on the flat interface.
    marker.transform().setPosition(glm::vec3(glm::vec2(ui.canvas->camera()->screenToWorld(roof)), 0));
    ui.frames(2);
    EXPECT_EQ(tests::differenceFromGolden(ui.picture(), name), "");
  }
}

}  // namespace
}  // namespace engine
