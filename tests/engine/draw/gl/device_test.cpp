/*
 * Small frames are drawn without a window, and the device is judged by the pixels, the draw calls
 * and the uploaded bytes. The fixture builds one frame of two views, a lit board and a flat
 * interface above it; the tests change that frame and draw it again. A frame holds plain pointers
 * to meshes, materials and values, so all of them must live until the drawing is done.
 */
#include "engine/draw/gl/device.h"

#include <gtest/gtest.h>

#include <glm/gtc/matrix_transform.hpp>

#include "engine/draw/gl/program.h"
#include "tests/kit/pictures/golden.h"

namespace engine::gl {
namespace {

// The scaling is applied before the move, so x and y are not scaled with the box.
glm::mat4 boxMatrix(float x, float y, float width, float height) {
  return glm::scale(glm::translate(glm::mat4(1), glm::vec3(x, y, 0)), glm::vec3(width, height, 1));
}

class Drawing : public testing::Test {
 protected:
  // Comes first, so that a context is current while the device is built and until it is destroyed.
  Offscreen context;
  Device device;
  Frame frame;
  Material model, ground{"Ground"}, panel{"Interface"}, letters{"Interface"}, framed;
  ValueBlock red, clipped;

  // A board with three boxes, a panel over it with a model in the middle, and a picture that is cut off by a mask.
  Drawing() {
    setEveningLight(frame.globals);
    View board;
    board.eye = {0, 4, -6};
    board.view = lookMatrix(board.eye, {0, -0.55f, 0.8f});
    board.projection = perspective(40, 0.75f, 0.1f, 50);
    // The layers are a bit mask: 1 is layer 0 with the board, 1 << 5 is layer 5 with the
    // interface.
    board.layers = 1;
    board.background = {0.74f, 0.73f, 0.91f, 1};
    board.shadowDistance = 30;
    board.shadowSize = 512;
    frame.views.push_back(board);
    View screen;
    screen.view = lookMatrix({0, 0, -50}, {0, 0, 1});
    screen.projection = orthographic(400, 0.75f, 0.1f, 100);
    screen.layers = 1 << 5;
    screen.depth = 1;
    // The colours of the board stay, but its depth is cleared, so nothing on it can hide the
    // interface.
    screen.clear = View::Clear::Depth;
    frame.views.push_back(screen);

    red.set(propertyId("_Color"), glm::vec4(0.9f, 0.4f, 0.3f, 1));
    // Two corners: x from -100 to 20 and y from -170 to -100. The ring drawn with it spans -45 to
    // 45 and -175 to -85, so it loses its right part and a strip at the top and bottom.
    clipped.set(propertyId("_ClipRect"), glm::vec4(-100, -170, 20, -100));
    framed.enable("_VARIANT_UI");
    auto ring = std::make_shared<Texture>(32, 32, PixelFormat::Alpha);
    for (int y = 0; y < 32; ++y) {
      for (int x = 0; x < 32; ++x) {
        // 15.5 is the middle between the pixels 0 and 31. The ring covers distances from 8 to 15,
        // and rows from 20 on stay empty.
        const float r = std::hypot(x - 15.5f, y - 15.5f);
        ring->pixels()[y * 32 + x] = r < 15 && r > 8 && y < 20 ? 255 : 0;  // open below
      }
    }
    letters.setMainTexture(ring);
    letters.values.set(propertyId("_Color"), glm::vec4(0.29f, 0.2f, 0.4f, 1));
    // The quad is first turned by 90 degrees to lie flat and then enlarged to 20 units.
    const glm::mat4 flat =
        glm::rotate(glm::scale(glm::mat4(1), glm::vec3(20)), glm::radians(90.0f), glm::vec3(1, 0, 0));
    frame.items.push_back({quadMesh().get(), &ground, flat});
    for (int i = -1; i <= 1; ++i)
      frame.items.push_back({missingMesh().get(), &model, glm::translate(glm::mat4(1), glm::vec3(i * 1.5f, 0, i))});
    // The addresses of the arguments are kept in the frame, which is why the value blocks are
    // members and not locals. The last value is the number of items so far, so it rises from one
    // interface item to the next.
    const auto add = [this](const Mesh& mesh, const Material& material, const glm::mat4& transform,
                            const ValueBlock* values) {
      frame.items.push_back(
          {&mesh, &material, transform, values, nullptr, 0, 5, true, static_cast<int>(frame.items.size())});
    };
    add(*quadMesh(), panel, boxMatrix(0, -130, 260, 100), nullptr);
    add(*quadMesh(), letters, boxMatrix(0, -130, 90, 90), &clipped);
    add(*missingMesh(), framed,
        glm::scale(glm::rotate(glm::translate(glm::mat4(1), glm::vec3(80, -160, 0)), 0.6f, glm::vec3(0.3f, 1, 0)),
                   glm::vec3(50)),
        nullptr);
    add(*quadMesh(), panel, boxMatrix(100, -150, 30, 30), &red);
  }
};

TEST_F(Drawing, BoardPanelMaskAndModelLookAsApproved) {
  device.draw(frame, 300, 400);
  EXPECT_EQ(tests::differenceFromGolden(device.picture(), "draw_board_and_panel"), "");
}

TEST(Shaders, AreReplacedOnceIfTheDriverRefusesThem) {
  const Offscreen context;
  int requests = 0;
  std::string broken = "Balloon";
  // Adding words that are no GLSL makes the driver refuse the fragment shader, and the counter
  // shows how often a source is asked for.
  Programs programs([&](std::string_view shader, uint32_t variants, Target target, int shape) {
    ++requests;
    Source source = shaderSource(shader, variants, target, shape);
    if (shader == broken || broken == "all") source.fragment += "no such word";
    return source;
  });
  Program* const replacement = programs.get("Balloon", 0, Target::Picture);
  EXPECT_TRUE(replacement);
  EXPECT_EQ(programs.get("Missing", 0, Target::Picture), replacement);
  EXPECT_EQ(programs.get("Balloon", 0, Target::Picture), replacement);
  // One request for "Balloon", which fails, and one for "Missing", which replaces it. The other
  // calls are answered from memory, so a refused shader is not compiled again for every frame.
  EXPECT_EQ(requests, 2);
  EXPECT_EQ(programs.get("Balloon", 0, Target::ShadowMap), nullptr) << "it just has no shadow";
  EXPECT_NE(programs.get("Model", 0, Target::Picture), replacement);
  // Without this the programs built above would still be in use. Now even the replacement fails,
  // and nothing is left to return.
  programs.forget();
  broken = "all";
  EXPECT_EQ(programs.get("Model", 0, Target::Picture), nullptr) << "only this program is left out; the rest is drawn";
}

TEST_F(Drawing, ASecondFrameSendsOnlyWhatMoved) {
  const auto calls = device.draw(frame, 300, 400).calls;
  // The buffers may need a few frames to settle. The fourth drawing of an unchanged frame must
  // send nothing.
  for (int i = 0; i < 2; ++i) device.draw(frame, 300, 400);
  EXPECT_EQ(device.draw(frame, 300, 400).uploadedBytes, 0u);
  // Item 0 is the ground, so this is the first box; column 3 of the matrix holds its position.
  frame.items[1].world[3].x += 0.1f;
  const DrawCost cost = device.draw(frame, 300, 400);
  EXPECT_EQ(cost.calls, calls);
  EXPECT_GT(cost.uploadedBytes, 0u);
  EXPECT_LE(cost.uploadedBytes, 2 * 16 * sizeof(Instance));
}

// Otherwise every building that the player has seen would fill the memory of the graphics chip.
TEST_F(Drawing, WhatHasNotBeenVisibleForLongIsFreed) {
  const std::vector<DrawItem> items = frame.items;
  // Draws the given number of empty frames and then the full one. The bytes sent for that one tell
  // what the device had freed in between.
  const auto sentAfterPause = [&](int frames) {
    frame.items.clear();
    for (int i = 0; i < frames; ++i) device.draw(frame, 30, 40);
    frame.items = items;
    return device.draw(frame, 30, 40).uploadedBytes;
  };
  // Nothing has been drawn before, so this includes all meshes. After 100 empty frames part of it
  // is still there; after 700 all of it must be sent again.
  const auto everything = sentAfterPause(1);
  EXPECT_LT(sentAfterPause(100), everything);
  EXPECT_EQ(sentAfterPause(700), everything);
}

TEST_F(Drawing, AnotherSizeAndALostContextShowTheSamePicture) {
  device.draw(frame, 300, 400);
  const Image before = device.picture();
  device.draw(frame, 150, 200);
  EXPECT_EQ(device.picture().width, 150);
  // The new context becomes current and knows none of the device's objects, so onContextLost must
  // make the device forget them before it draws.
  const Offscreen other;  // as after a reset of the graphics chip
  device.onContextLost();
  device.draw(frame, 300, 400);
  EXPECT_EQ(device.picture().rgba, before.rgba);
}

// Between two scenes only the interface may be visible.
TEST_F(Drawing, ThePictureStaysIfNoCameraClearsIt) {
  device.draw(frame, 300, 400);
  const Image before = device.picture();
  // Removes the board, the only view that clears the colours. The interface view clears just the
  // depth.
  frame.views.erase(frame.views.begin());
  frame.items.clear();
  for (int i = 0; i < 2; ++i) device.draw(frame, 300, 400);
  EXPECT_EQ(device.picture().rgba, before.rgba);
}

TEST_F(Drawing, SmokeHidesNoOtherSmokeAndTheSkyFillsTheRest) {
  std::vector<Vertex> corners;
  std::vector<uint32_t> indices;
  // The red puff is near and comes first in the mesh, the blue one is a unit farther away. If
  // smoke wrote its depth, the red would hide the blue.
  for (const bool far : {false, true}) {  // particles of a mesh are in no order
    const auto first = static_cast<uint32_t>(corners.size());
    for (Vertex corner : quadMesh()->vertices()) {
      corner.position = corner.position * 3.0f + glm::vec3(0, 0, far);
      corner.color = far ? Color32{0, 0, 255, 128} : Color32{255, 0, 0, 128};
      corners.push_back(corner);
    }
    // Each quad counts its corners from 0, so the second one is shifted by the corners already
    // there.
    for (const uint32_t index : quadMesh()->indices()) indices.push_back(first + index);
  }
  Mesh puffs;
  puffs.assign(corners, indices);
  const Material smoke("Sprite"), sky("Sky");
  frame.views.resize(1);
  frame.items = {{&puffs, &smoke}};
  device.draw(frame, 300, 400);
  const Image withoutSky = device.picture();
  EXPECT_GT(withoutSky.at(150, 200)[2], withoutSky.at(150, 200)[0]) << "the blue puff behind the red one";
  frame.views[0].sky = &sky;
  device.draw(frame, 300, 400);
  // The puffs do not reach this corner of the picture, so the change comes from the sky.
  EXPECT_NE(device.picture().at(5, 5)[2], withoutSky.at(5, 5)[2]);
}

TEST_F(Drawing, ACameraDrawsIntoATextureThatAnotherShows) {
  const auto target = Texture::target(64, 64);
  View portrait = frame.views[0];
  portrait.target = target;
  // No layer is drawn, so the texture holds nothing but its background.
  portrait.layers = 0;
  portrait.depth = 9;  // pictures for display are still drawn first
  portrait.background = {0, 0, 1, 1};
  frame.views.push_back(portrait);
  Material material("Interface");
  material.setMainTexture(target);
  frame.items.push_back({quadMesh().get(), &material, boxMatrix(0, 150, 60, 60), nullptr, nullptr, 0, 5, true, 99});
  device.draw(frame, 300, 400);
  EXPECT_EQ(device.picture(*target).width, 64);
  // One unit is one pixel here: 125 is 25 left of the middle and 25 from the top is 175 above it.
  // The square around (0, 150) reaches 30 to each side, so the pixel lies in it.
  EXPECT_EQ(device.picture().at(125, 25)[2], 255) << "the blue background of the portrait";
  EXPECT_EQ(device.picture().at(125, 25)[0], 0);
}

TEST_F(Drawing, ValuesChooseThePatternOfTheBalloon) {
  Material envelope("Balloon");
  const glm::vec4 colours[] = {{1, 0, 0, 1}, {0, 0, 1, 1}};
  envelope.values.set(propertyId("_BalloonColors"), std::span<const glm::vec4>(colours));
  auto wall = std::make_shared<Mesh>();
  // A copy, because the edit below would otherwise change the quad that everyone shares.
  wall->assign(quadMesh()->vertices(), quadMesh()->indices());
  wall->edit([](std::vector<Vertex>& vertices) {
    // With the same coordinate at each corner the pattern has one value everywhere, so the wall
    // shows a single colour.
    for (Vertex& v : vertices) v.uv = {8, 0}, v.position.y += 1.1f;
  });
  ValueBlock choice;
  const auto count = [&](float rings) {  // pixels of the first and of the second colour
    choice.set(propertyId("_BalloonProperties"), glm::vec4(0, rings, 0, 0));
    choice.set(propertyId("_ColorProperties"), glm::vec4(2, 0, 0, 0));
    frame.items = {{wall.get(), &envelope, glm::mat4(1), &choice}};
    device.draw(frame, 150, 200);
    const Image picture = device.picture();
    std::pair<int, int> out;
    for (size_t i = 0; i < picture.rgba.size(); i += 4) {
      // The background has about 189 red and 232 blue. It is too blue for the first count and too
      // red for the second, so only the wall is counted.
      out.first += picture.rgba[i] > 150 && picture.rgba[i + 2] < 90;
      out.second += picture.rgba[i + 2] > 100 && picture.rgba[i] < 90;
    }
    return out;
  };
  EXPECT_GT(count(0).first, 100);
  EXPECT_EQ(count(0).second, 0);
  EXPECT_GT(count(8).second, 100);
}

}  // namespace
}  // namespace engine::gl
