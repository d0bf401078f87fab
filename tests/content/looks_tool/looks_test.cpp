/*
 * Checks the path from JSON descriptions to what the game ships: formulas, the solids built from
 * looks, their baked light, the stickers, and the files written or packed at the end. Small cases
 * go through buildLook or complaint, which wrap a fragment in a whole book; others read the real
 * content folder by a relative path, so the tests must be started from the folder that holds it. A
 * StickerBook takes its colours from a LookBook, which is therefore filled before a sticker is
 * drawn.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/looks_tool/bake.h"
#include "content/looks_tool/book.h"
#include "content/looks_tool/formula.h"
#include "content/looks_tool/pack.h"
#include "content/looks_tool/sticker.h"
#include "engine/draw/mesh.h"
#include "engine/draw/video.h"
#include "tests/kit/error_message.h"

namespace content {
namespace {

base::Value readAuthored(const char* path) { return base::parseAuthoredJson(base::readText(path), path); }

// Wraps the pieces in a book with one look, "it", and the colour red, then builds it. The text
// around the arguments has no line breaks, so a line number in an error is 1 plus the breaks
// passed within parts and pieces.
Shape buildLook(const std::string& pieces, const std::string& parts = "{}") {
  LookBook book;
  book.read(R"({"colors": {"red": "#FF0000"}, "parts": )" + parts + R"(, "looks": {"it": )" + pieces + "}}",
            "test.json");
  return book.build("it");
}

std::string complaint(const std::string& pieces, const std::string& parts = "{}") {
  return kit::errorMessageOf([&] { buildLook(pieces, parts); });
}

TEST(Formula, FollowsTheUsualOrderOfOperations) {
  // The name w is 0.6 and the random source stands at 0.5, so rand(2, 4) is 2 + 0.5 * 2 = 3.
  // Angles are in degrees: cos(60) * 2 is 1. A comparison gives 1 or 0.
  Formula formula([](std::string_view name) { return name == "w" ? std::optional(0.6) : std::nullopt; },
                  [] { return 0.5; });
  const std::pair<const char*, double> cases[] = {{"1 + 2*3", 7},  {"-(w/2) + 0.1", -0.2}, {"7 % 4 == 3", 1},
                                                  {"w < 0.5", 0},  {"rand(2, 4)", 3},      {"max(w, 1) - min(2, 1)", 0},
                                                  {"cos(60)*2", 1}};
  for (const auto& [text, value] : cases) EXPECT_NEAR(formula.value(text), value, 1e-9) << text;
  for (const char* text : {"", "1 +", "(1", "h", "2 3", "rand(1)"}) EXPECT_ANY_THROW(formula.value(text)) << text;
}

// Every solid is closed where it can be seen: from outside its triangles face the viewer.
TEST(Solids, FaceOutwards) {
  // The last box is mirrored by its scale of -1, which turns the winding of its triangles round
  // unless the builder swaps it back.
  for (const char* piece :
       {R"({"box": [1, 1, 1], "faces": "fblrtu"})", R"({"stack": [[1, 1, 0], [0.5, 0.6, 1]], "bevel": 0.1})",
        R"({"ball": 0.5, "round": 0})", R"({"lathe": [[0.5, 0], [0.6, 0.5], [0.1, 1]]})",
        R"({"card": [[0.5, 0.5], [0.5, -0.5], [-0.5, -0.5], [-0.5, 0.5]], "thick": 1})",
        R"({"box": [1, 1, 1], "scale": [-1, 1, 1], "faces": "fblrtu"})"}) {
    const Shape shape = buildLook(piece);
    ASSERT_FALSE(shape.corners.empty()) << piece;
    for (size_t i = 0; i < shape.corners.size(); i += 3) {
      const glm::vec3 &a = shape.corners[i].at, &b = shape.corners[i + 1].at, &c = shape.corners[i + 2].at;
      // Just the signs matter, so nothing is normalized. Outwards is measured from (0, 0.5, 0),
      // which must lie inside a solid that is added to the list; a hollow or off-centre shape
      // could fail here though it is built well.
      const glm::vec3 face = glm::cross(b - a, c - a), outwards = (a + b + c) / 3.0f - glm::vec3(0, 0.5f, 0);
      EXPECT_GT(glm::dot(face, outwards), 0) << piece << " triangle " << i / 3;
      EXPECT_GT(glm::dot(face, shape.corners[i].normal), 0) << piece << " triangle " << i / 3;
    }
  }
}

TEST(Looks, SharedPartsTakeValuesAndUnknownOnesAreReported) {
  const std::string post =
      R"({"post": {"h": 1, "paint": "red", "make": [{"box": [0.1, "h", 0.1], "paint": "paint", "copies": 2, "step": [1, 0, 0]}]}})";
  // h becomes 2 instead of its default of 1, while paint keeps its default. The second copy stands
  // 1 further along x, so its right side is at 1 + 0.1 / 2 = 1.05.
  const Shape shape = buildLook(R"({"use": "post", "h": "1 + 1"})", post);
  float top = 0, right = 0;
  for (const Corner& c : shape.corners) top = std::max(top, c.at.y), right = std::max(right, c.at.x);
  EXPECT_FLOAT_EQ(top, 2);
  EXPECT_FLOAT_EQ(right, 1.05f);
  EXPECT_EQ(shape.corners[0].paint, glm::vec3(1, 0, 0));
  EXPECT_EQ(complaint(R"({"use": "post", "height": 2})", post),
            "test.json:1: look it: part \"post\" takes no \"height\"");
  EXPECT_THAT(complaint(R"({"use": "a"})", R"({"a": {"make": {"use": "a"}}})"), testing::HasSubstr("contains itself"));
}

TEST(Looks, MistakesAreRefusedWithTheirPlace) {
  const std::string colors = "there is no colour \"rad\": looks/colors.json names them all";
  EXPECT_EQ(complaint(R"({"box": [1, 1, 1], "paint": "rad"})"), "test.json:1: look it: " + colors);
  EXPECT_EQ(complaint(R"({"use": "post"})", "{\n\"post\": {\"make\": {\"box\": [1, 1, 1], \"paint\": \"rad\"}}}"),
            "test.json:2: look it: test.json:2: part post: " + colors);
  EXPECT_EQ(complaint(R"({"box": [1, 1, 1], "pain": "red"})"),
            "test.json:1: look it: a box has no \"pain\": the first lines of looks_tool/book.h name all options");
  EXPECT_NE(complaint(R"({"bux": [1, 1, 1]})"), "");
  LookBook book;
  EXPECT_EQ(kit::errorMessageOf([&] { book.read("{\n\"cabin\": []}", "new.json"); }),
            "new.json:2: \"cabin\" must be inside \"looks\": {...}, or inside \"parts\": {...} if other looks use it");
  StickerBook stickers(book);
  stickers.read("{\n\"dot\": [{\"oval\": [50, 50, 20], \"pain\": \"red\"}]}", "icons.json");
  EXPECT_EQ(
      kit::errorMessageOf([&] { stickers.draw("dot", 10); }),
      "icons.json:2: sticker dot: a piece has no \"pain\": the first lines of looks_tool/sticker.h name all options");
  const base::TempFolder folder;
  base::writeFile(folder.file("coin.png"), "");
  EXPECT_THAT(kit::errorMessageOf([&] { stickers.readFolder(folder.path()); }), testing::HasSubstr("/coin.png: "));
  EXPECT_THAT(kit::errorMessageOf([&] { book.readFolder(folder.path()); }), testing::HasSubstr("/coin.png: "));
}

TEST(Looks, TheExampleForAuthorsCanBeBuilt) {
  std::string example;
  // Collects the indented block that begins with {"looks" and stops once the text ends with }}.
  // Lines without the indent are passed over while it is open. A later block with the same
  // beginning would be appended too, which would spoil the JSON.
  for (const std::string& line : base::split(base::readText("content/looks/README.md"), "\n"))
    if (line.starts_with("    {\"looks\"") ||
        (!example.empty() && !example.ends_with("}}") && line.starts_with("    ")))
      example += (example.empty() ? "" : "\n") + line;
  LookBook book;
  book.readFolder("content/looks");
  book.read(example, "cabin.json");
  EXPECT_FALSE(book.build("cabin").corners.empty());
}

TEST(Looks, CornersNearOtherWallsAreDarker) {
  Shape shape = buildLook(R"([{"box": [1, 1, 1], "at": [0, 0, 0]}, {"box": [1, 1, 1], "at": [1.1, 0, 0]}])");
  bakeLight(shape);
  float gap = 1, open = 0;
  // The two walls face each other at x 0.5 and 0.6. Corners below 0.9 are left out; of the others,
  // gap takes the darkest on the first box's wall and open the brightest on the roofs.
  for (const Corner& c : shape.corners) {
    if (c.at.y < 0.9f) continue;
    if (c.normal.x > 0.9f && c.at.x < 0.6f) gap = std::min(gap, c.light);
    if (c.normal.y > 0.9f) open = std::max(open, c.light);
  }
  EXPECT_LT(gap, 0.9f);
  EXPECT_FLOAT_EQ(open, 1);
}

// People walk at +z, between the object and the street. An object as long as its tile needs a gap for the door.
TEST(Looks, WhatStandsOnThePavementLeavesRoomForPeople) {
  constexpr float kStep = 0.02f, kHead = 0.19f, kLane = 0.021f, kDoor = 0.06f, kWhole = 0.8f;
  const base::Value board = readAuthored("content/templates/board/look.json");
  LookBook book;
  book.readFolder("content/looks");
  for (const base::Value& sight : board["Sights"].asList()) {
    if (sight.find("Homes")) continue;
    for (const base::Value& thing : sight["Things"].asList()) {
      // Drops the folder before the first slash. Without a slash, find gives npos, npos + 1 is 0,
      // and the whole text is the name.
      const std::string path(thing["asset"].asText()), name = path.substr(path.find('/') + 1);
      const Shape shape = book.build(name);
      // The bounds start inside out, so the first triangle that counts sets them. If none does,
      // high.z stays -9 and both checks pass.
      glm::vec3 low(9), high(-9);
      bool blocksDoor = false;
      for (size_t i = 0; i + 2 < shape.corners.size(); i += 3) {
        const glm::vec3 &a = shape.corners[i].at, &b = shape.corners[i + 1].at, &c = shape.corners[i + 2].at;
        const glm::vec3 from = glm::min(a, glm::min(b, c)), to = glm::max(a, glm::max(b, c));
        // Skips triangles that lie wholly below a step or above a head. One that crosses this band
        // counts with its full extent, not just the part inside.
        if (to.y < kStep || from.y > kHead) continue;
        low = glm::min(low, from), high = glm::max(high, to);
        // A triangle blocks the door if its extent in x reaches into the strip from -0.06 to 0.06.
        // An object 0.9 wide therefore needs a gap of 0.12 in the middle, one 0.7 wide does not.
        blocksDoor |= from.x < kDoor && to.x > -kDoor;
      }
      EXPECT_LT(high.z, kLane) << name;
      EXPECT_FALSE(blocksDoor && high.x - low.x > kWhole) << name;
    }
  }
}

// A new level without them would lose its flowers when two houses merge.
TEST(Looks, HomesOfAllLevelsGetWindowBoxes) {
  const base::Value board = readAuthored("content/templates/board/look.json");
  const base::Value records = readAuthored("content/records/buildings.json");
  std::set<std::string> decorated;
  for (const base::Value& sight : board["Sights"].asList()) {
    if (!sight.find("Homes")) continue;
    EXPECT_EQ(sight["Homes"].asList().size(), sight["Things"].asList().size());
    for (const base::Value& home : sight["Homes"].asList()) decorated.emplace(home.asText());
  }
  for (const auto& [id, record] : records.asMap()) {
    const std::string name(id);
    EXPECT_EQ(decorated.contains(name), name.starts_with("BuildingHomeBasic_")) << name;
  }
}

TEST(Looks, AllThatTheGameShipsCanBeBuilt) {
  // Uses what the build has already baked.
  const std::string build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  const auto files = packLooks("content", build + "/content/baked");
  EXPECT_GT(files.size(), 100u);
  for (const auto& [name, bytes] : files) {
    if (name.ends_with(".mesh")) {
      const auto mesh = engine::readMesh(bytes);
      EXPECT_FALSE(mesh->empty()) << name;
      const bool isLand = name.find("land") != std::string::npos;
      EXPECT_LT(mesh->indices().size() / 3, isLand ? 60000u : 20000u) << name;
    } else if (name.ends_with(".video")) {
      const base::TempFolder folder;
      base::writeFile(folder.file("film"), bytes);
      EXPECT_GT(engine::VideoFile(folder.file("film")).seconds(), 10) << name;
    } else if (!name.ends_with(".json")) {
      const bool isSheet = name == "textures/shop_signs.texture";  // sixteen pictures in one
      EXPECT_EQ(engine::decodeImage(bytes).width, name.ends_with(".png") ? 192 : isSheet ? 256 : 64) << name;
    }
  }
}

// Otherwise the machine that built them would go on showing looks that no other machine has.
TEST(Looks, WhatIsNoLongerDescribedIsDeleted) {
  const base::TempFolder folder;
  for (const char* inner : {"looks", "stickers"}) base::makeFolder(folder.file(inner));
  // The text in colors leaves its outer brace open, so that looks can add further keys before the
  // last brace closes it. Each call writes to the same folders, as a second build would.
  const auto write = [&](const std::string& looks, const std::string& stickers) {
    const std::string colors = R"({"colors": {"white": "#FFFFFF", "card_edge": "#808080"})";
    base::writeFile(folder.file("looks/a.json"), colors + looks + "}");
    base::writeFile(folder.file("stickers/a.json"), stickers);
    writeLooks(folder.path(), folder.file("out"), folder.file("delivered"), "");
  };
  write(R"(, "looks": {"shed": {"box": [1, 1, 1], "paint": "white"}}, "buildings": {"Shed": ["shed"]})",
        R"({"dot": [{"oval": [50, 50, 20], "paint": "white"}],
            "puff": {"texture": true, "make": [{"oval": [50, 50, 20], "paint": "white"}]}})");
  const std::vector<std::string> files = {
      "out/looks/shed.mesh",  "out/models/shed.json",      "out/Prefabs/Buildings/shed.json",
      "out/stickers/dot.png", "out/textures/puff.texture", "delivered/Buildings/Shed.json"};
  for (const std::string& file : files) EXPECT_TRUE(base::fileExists(folder.file(file))) << file;
  // The first run did not write this file, so a list of that run's own files would not be enough
  // to find it.
  base::writeFile(folder.file("delivered/videos/old.video"), "");
  write("", "{}");
  for (const std::string& file : files) EXPECT_FALSE(base::fileExists(folder.file(file))) << file;
  EXPECT_FALSE(base::fileExists(folder.file("delivered/videos/old.video")));
  EXPECT_TRUE(base::fileExists(folder.file("delivered/Buildings/Site.json"))) << "every building has one";
}

// Otherwise each changed model would take ten seconds.
TEST(Stickers, AreDrawnAgainOnlyIfTheirOwnPictureChanges) {
  const auto sourceOf = [](const std::string& red, const std::string& dot, const std::string& other) {
    LookBook book;
    book.read(R"({"colors": {"red": ")" + red + R"(", "blue": "#0000FF"}})", "colors.json");
    StickerBook stickers(book);
    stickers.read(R"({"dot": [)" + dot + R"(], "two": [{"use": "dot"}], "other": [)" + other + "]}", "icons.json");
    return stickers.source("two");
  };
  const std::string dot = R"({"oval": [50, 50, 20], "paint": "red"})", blue = R"({"oval": [9, 9, 9], "paint": "blue"})";
  const std::string before = sourceOf("#FF0000", dot, dot);
  // The source of "two" covers the pieces of "dot", which it uses, and the values of their
  // colours, but not the sticker "other".
  EXPECT_EQ(sourceOf("#FF0000", dot, blue), before);
  EXPECT_NE(sourceOf("#FF0001", dot, dot), before);
  EXPECT_NE(sourceOf("#FF0000", blue, dot), before);
}

TEST(Stickers, HaveASmoothLightBorderAroundTheirPieces) {
  LookBook colors;
  colors.read(R"({"colors": {"white": "#FFFFFF", "card_edge": "#808080", "red": "#FF0000"}})", "colors.json");
  StickerBook stickers(colors);
  stickers.read(
      R"({"dot": [{"oval": [50, 50, 20], "paint": "red"}], "two": [{"use": "dot", "at": [0, 25], "size": 0.5}]})",
      "test.json");
  const engine::Image dot = stickers.draw("dot", 100);
  const auto pixel = [](const engine::Image& image, int x, int y) {
    return std::vector<int>(image.at(x, y), image.at(x, y) + 4);
  };
  // The oval reaches from 30 to 70 in y. At 27 lies the white border, at 76 the grey of card_edge,
  // and the corner is transparent.
  EXPECT_EQ(pixel(dot, 50, 50), (std::vector{255, 0, 0, 255}));
  EXPECT_EQ(pixel(dot, 50, 27), (std::vector{255, 255, 255, 255}));
  EXPECT_EQ(pixel(dot, 50, 76), (std::vector{128, 128, 128, 255})) << "the card's cut edge is visible below";
  EXPECT_EQ(pixel(dot, 5, 5)[3], 0);
  // Half the size moves the centre from (50, 50) to (25, 25), and "at" then shifts it by (0, 25).
  EXPECT_EQ(pixel(stickers.draw("two", 100), 25, 50), (std::vector{255, 0, 0, 255}));
  // A sticker that reaches over its field keeps its border: it moves, and shrinks where it must.
  stickers.read(
      R"({"aside": [{"oval": [90, 50, 20], "paint": "red"}], "wide": [{"box": [-10, 40, 130, 20], "paint": "red"}]})",
      "cut.json");
  // "aside" would reach to 90 + 20 = 110 on a field of 100, and "wide" is longer than the field,
  // so a move alone can't make it fit.
  for (const char* name : {"aside", "wide"}) {
    const engine::Image image = stickers.draw(name, 100);
    for (int i = 0; i < 100; ++i) {
      // Looks at the outermost pixels of all four sides. Alpha must stay below 130, about half, as
      // a border cut off there would be opaque.
      for (const uint8_t* rim : {image.at(0, i), image.at(99, i), image.at(i, 0), image.at(i, 99)})
        ASSERT_LT(rim[3], 130) << name << " is cut";
    }
  }
  EXPECT_EQ(pixel(stickers.draw("aside", 100), 74, 50), (std::vector{255, 0, 0, 255}));
  // Both are accepted by read; drawing follows "use" and meets the missing name or the loop.
  stickers.read(R"({"lost": [{"use": "nobody"}], "endless": [{"use": "endless"}]})", "wrong.json");
  for (const char* name : {"lost", "endless"}) EXPECT_ANY_THROW(stickers.draw(name, 10)) << name;
}

}  // namespace
}  // namespace content
