// Particles and animated pictures, as they reach the frame.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/draw/camera.h"
#include "engine/draw/particle_renderer.h"
#include "engine/draw/video.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

// Writes red, blue and alpha into each 4-byte pixel and leaves green as the constructor made it,
// so a picture can be told by its first pixel.
Image plainImage(uint8_t red, uint8_t blue) {
  Image image(16, 16);
  for (size_t i = 0; i < image.rgba.size(); i += 4) {
    image.rgba[i] = red;
    image.rgba[i + 2] = blue;
    image.rgba[i + 3] = 255;
  }
  return image;
}

TEST(VideoPlayer, ShowsItsFramesByTheClockAndReportsItsEnd) {
  kit::Stage stage;
  const base::TempFolder folder;
  const std::vector<Image> frames = {plainImage(250, 0), plainImage(0, 250), plainImage(120, 120)};
  // At 10 pictures a second each lasts 0.1 s, so one step of 0.1 s below moves on by one picture.
  base::writeFile(folder.file("sign.video"), packVideo(frames, 10));
  auto& player = makeObject("Billboard").add<VideoPlayer>();
  player.path = folder.file("sign.video");
  int prepared = 0, ended = 0;
  const auto first = player.prepared().on([&] { ++prepared, player.play(); });
  const auto last = player.ended().on([&] { ++ended; });
  player.prepare();
  EXPECT_EQ(prepared, 0) << "the event must not be raised inside the call";
  stage.frame(0.1);
  EXPECT_EQ(prepared, 1);
  // Fetched once: both lambdas read this object after each step, so they also fail if the player
  // writes later pictures into another texture.
  const auto texture = player.texture();
  const auto isRed = [&] { return texture->pixels()[0] > 200; };
  const auto isBlue = [&] { return texture->pixels()[2] > 200; };
  EXPECT_TRUE(isRed());
  stage.frame(0.1);
  EXPECT_TRUE(isBlue());
  // The first step shows the third picture, the second wraps round to red and counts as an end.
  stage.frames(2, 0.1);
  EXPECT_TRUE(isRed()) << "the video starts from the beginning";
  EXPECT_EQ(ended, 1);
  player.loop = false;
  stage.frames(5, 0.1);
  EXPECT_EQ(ended, 2);
  EXPECT_FALSE(player.playing());
  EXPECT_EQ(player.texture(), texture) << "materials keep the texture";
}

TEST(VideoPlayer, RefusesDamagedFiles) {
  kit::Stage stage;
  const base::TempFolder folder;
  const std::string video = packVideo(std::vector<Image>{plainImage(1, 2)}, 10);
  // Nothing at all, a mark without contents, a file that lacks its last five bytes, and one
  // shifted by an extra byte in front.
  for (const std::string& bytes :
       {std::string(), std::string("VID1"), video.substr(0, video.size() - 5), "x" + video}) {
    base::writeFile(folder.file("bad.video"), bytes);
    EXPECT_ANY_THROW(VideoFile(folder.file("bad.video")));
  }
  auto& player = makeObject("Billboard").add<VideoPlayer>();
  player.path = folder.file("none.video");
  // A missing file makes play() neither throw nor start, and the same player can try again once
  // the file is there.
  player.play();
  stage.frames(2);
  EXPECT_FALSE(player.playing() || player.isPrepared());
  base::writeFile(player.path, video);
  player.play();
  EXPECT_TRUE(player.playing()) << "its download has come";
}

TEST(ParticleRenderer, PicturesFaceTheCameraAndModelsTakeTheirColour) {
  kit::Stage stage;
  Camera& camera = makeObject("Camera").add<Camera>();
  camera.transform().setEuler({40, 30, 0});
  SceneObject& smoke = makeObject("Smoke");
  smoke.transform().setEuler({0, 90, 0});
  auto& system = smoke.add<ParticleSystem>();
  system.setSeed(1);
  system.startColor = Color(1, 0, 0, 0.5f);
  smoke.add<ParticleRenderer>();
  system.simulate(0.5f);
  ASSERT_GT(system.count(), 2);
  SceneObject& otherChimney = makeObject("Other chimney");
  otherChimney.transform().setPosition({100, 0, 0});
  otherChimney.transform().setEuler({0, 90, 0});
  auto& others = otherChimney.add<ParticleSystem>();
  // The same seed, colour, rotation and time give both systems equal particles, so the checks may
  // use the count of one for both.
  others.setSeed(1);
  others.startColor = Color(1, 0, 0, 0.5f);
  otherChimney.add<ParticleRenderer>();
  others.simulate(0.5f);
  Frame frame;
  collectVisible(frame);
  ASSERT_EQ(frame.items.size(), 1u) << "one draw call for all of them";
  const Mesh& mesh = *frame.items[0].mesh;
  ASSERT_EQ(mesh.vertices().size(), 8u * system.count());
  const auto corner = [&](size_t i) {
    return glm::vec3(frame.items[0].world * glm::vec4(mesh.vertices()[i].position, 1));
  };
  // Four corners make a picture, so this index is the first corner of the second system, 100 to
  // the side of its twin.
  EXPECT_NEAR(corner(4u * system.count()).x - corner(0).x, 100, 1e-4f);
  const glm::vec3 side = corner(1) - corner(0);
  EXPECT_NEAR(glm::dot(side, camera.transform().forward()), 0, 1e-4f);
  // 0.5 of 255 is 127.5, which is rounded up.
  EXPECT_EQ(mesh.vertices()[0].color.a, 128);

  otherChimney.add<MeshFilter>().setMesh(missingMesh());
  // The reference `mesh` dates from the first call, so the mesh of the pictures has to be refilled
  // in place.
  collectVisible(frame);
  ASSERT_EQ(frame.items.size(), 2u);
  EXPECT_EQ(mesh.vertices().size(), 4u * system.count()) << "only the other chimney's";
  const Mesh& models = *frame.items[1].mesh;
  EXPECT_EQ(models.vertices().size(), missingMesh()->vertices().size() * others.count());
  // The start colour has no blue, so the models' own vertex colour must have been tinted by it.
  EXPECT_EQ(models.vertices()[0].color.b, 0);
}

}  // namespace
}  // namespace engine
