/*
 * Checks text on its way from markup to pixels. Tags are read into spans, spans are shaped with a
 * font, and arranging the result for a size and a width gives lines, letters, cursor stops and
 * link boxes, which a painter turns into corners that point into the letter atlas. Numbers are
 * compared where they tell enough, and one picture is compared as a whole. The atlas, the fonts
 * and the handler for missing things are shared by the program, so the tests measure differences,
 * take back what they set or run in a process of their own.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <glm/gtc/matrix_transform.hpp>

#include "base/io/files.h"
#include "engine/draw/gl/device.h"
#include "engine/draw/shader.h"
#include "engine/ui/label.h"
#include "engine/ui/paint/painter.h"
#include "engine/ui/text/colour_letter.h"
#include "engine/ui/text/glyph_atlas.h"
#include "tests/kit/pictures/golden.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

ShapedText shapeText(std::string_view text, std::string_view font = "Body") { return {readMarkup(text), font}; }

// A label's text, with the style of its spans in brackets.
std::string spansOf(const RichText& rich) {
  std::string out;
  for (const TextSpan& span : rich.spans) {
    std::string style;
    if (!span.font.empty()) style += " " + span.font;
    // The cast cuts off the fraction, so a half is added first; a scale that is stored just below
    // 0.8 would otherwise read as 79%.
    if (span.scale != 1) style += " " + std::to_string(static_cast<int>(span.scale * 100 + 0.5f)) + "%";
    if (span.color) style += " colour";
    if (span.link >= 0) style += " ->" + rich.links[static_cast<size_t>(span.link)];
    if (span.sprite >= 0) style += " *" + rich.sprites[static_cast<size_t>(span.sprite)];
    // A sprite is shown by its name alone, so whatever holds its place in the text does not appear
    // in the expected strings.
    const std::string text = span.sprite >= 0 ? "" : rich.text.substr(span.from, span.to - span.from);
    out += style.empty() ? text : "[" + text + style + "]";
  }
  return out;
}

TEST(Markup, TagsThatWeKnowTakeEffectAndTheRestStaysText) {
  // Bold text shows up as the font Title. Sizes multiply when they are nested, so 50% inside 50%
  // gives 25%. The two spaces in "[one  Title]" are the text's own last space and the one that
  // stands before each style. Tags that are unknown, incomplete or out of range are expected back
  // letter by letter.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"12 <sprite name=\"coin\"> left", "12 [ *coin] left"},
      {"<b>Big</b> <size=80%>small <color=#F00>red</color></size>", "[Big Title] [small  80%][red 80% colour]"},
      {"<size=50%><size=50%>x</size></size>", "[x 25%]"},
      {"<b>one <color=#00FF00>two</b> three</color>",
       "[one  Title][two Title colour][ three colour]"},  // tags closed out of order
      {"<link=\"https://a.example/?q=1\">terms</link>", "[terms ->https://a.example/?q=1]"},
      {"a<br>b", "a\nb"},
      {"I <3 you, a < b > c </b> <sprite> <size=9999%> <colour=red>",
       "I <3 you, a < b > c </b> <sprite> <size=9999%> <colour=red>"},
      {"open <b", "open <b"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(spansOf(readMarkup(text)), expected) << text;
}

TEST(Markup, TextOfOtherPlayersShowsAsTyped) {
  const std::string name = "<size=400%>Max</size><sprite name=\"coin\"><link=\"file:///x\">";
  // The bold tag around the name is real and the tags inside it are escaped, so the name must come
  // out as a single Title span without a size, a sprite or a link.
  EXPECT_EQ(spansOf(readMarkup("<b>" + escapeMarkup(name) + "</b> visits")), "[" + name + " Title] visits");
  EXPECT_EQ(withoutMarkup(escapeMarkup(name)).text, name) << "a label without rich text shows it, too";
}

TEST(Text, BreaksWhereTheLanguageAllowsIt) {
  // The width is given in ems, so 4.2 at size 10 makes a line of 42 units.
  const auto lines = [](std::string_view text, float ems) {
    std::vector<std::string> out;
    const ShapedText label = shapeText(text);
    for (const auto& line : label.arrange({.size = 10, .width = ems * 10}).lines) {
      out.push_back(label.source().text.substr(line.from, line.to - line.from));
    }
    return out;
  };
  using Lines = std::vector<std::string>;
  // The space at a break stays with the line before it, and so does a newline, so the lines put
  // together give the whole text again. A newline at the very end opens one more line, which is
  // empty.
  EXPECT_EQ(lines("one two three", 4.2f), (Lines{"one two ", "three"}));
  EXPECT_EQ(lines("one\n\ntwo\n", 99), (Lines{"one\n", "\n", "two\n", ""}));
  EXPECT_EQ(lines("เมืองเล็กเติบโต", 5), (Lines{"เมืองเล็ก", "เติบโต"})) << "Thai has words but no spaces";
  EXPECT_GT(lines("Donaudampfschifffahrt", 5).size(), 1u) << "a word that is longer than the line";
  EXPECT_EQ(lines("", 5), Lines{""});

  const ShapedText label = shapeText("A text fits into the width that it asked for");
  // The width is measured at size 1, so 27 times as much is exactly what the text needs at size
  // 27. The slightest rounding in the wrong direction would push the last word into a second line.
  EXPECT_EQ(label.arrange({.size = 27, .width = label.width() * 27}).lines.size(), 1u);
}

TEST(Text, ReadsFromTheRightWithNumbersFromTheLeft) {
  const ShapedText label = shapeText("مدينة 24");
  const PlacedText placed = label.arrange({.size = 10, .width = 300, .cursorStops = true});
  EXPECT_NEAR(placed.lines[0].right, 300, 0.1f) << "Arabic text starts at the right";
  // Stops are looked up by byte. These Arabic letters take two bytes each, so byte 2 is the start
  // of the second letter.
  EXPECT_GT(placed.cursorStopAt(0).x, placed.cursorStopAt(2).x) << "the second letter is left of the first";
  const PlacedText open = shapeText("مدينة ").arrange({.size = 10, .width = 300, .cursorStops = true});
  // Five letters of two bytes and one space make 11, the end of the text. The stop there lies
  // outside the left edge of the line, so that edge does not include the trailing space.
  EXPECT_LT(open.cursorStopAt(11).x, open.lines[0].left) << "a space moves the cursor to the left";
  const size_t two = label.source().text.find('2');
  // Digits keep their own direction inside Arabic text, so here the stop of the later byte lies
  // further to the right.
  EXPECT_LT(placed.cursorStopAt(two).x, placed.cursorStopAt(two + 1).x);
}

TEST(Text, EveryScriptHasLettersAndAnUnknownFontIsNamedOnce) {
  std::vector<std::string> reports;
  onMissing([&](const std::string& text) { reports.push_back(text); });
  // Two rounds of four texts ask for the unknown font eight times, and a single report is expected
  // from all of them.
  for (int i = 0; i < 2; ++i) {
    for (const std::string_view text : {"Größe", "Улица", "مدينة", "เมือง"}) {
      // Glyph 0 is what a font shows for a letter that it lacks. Any other number means that some
      // font had the letter, even though "Comic" itself is unknown.
      for (const auto& letter : shapeText(text, "Comic").arrange({}).letters) EXPECT_NE(letter.glyph, 0u) << text;
    }
  }
  // The handler refers to a local variable, so it is removed before the next line, which can leave
  // the test early.
  onMissing({});
  ASSERT_EQ(reports.size(), 1u);
  EXPECT_THAT(reports[0], testing::HasSubstr("\"Comic\""));
}

// The font has one letter, a house, stored like the emoji of phones: a picture without an outline.
TEST(Text, EmojiFontsContainPictures) {
  const std::string file = base::readFile("tests/engine/ui/text/house.ttf");
  const Face face("Emoji", file);
  ASSERT_TRUE(isColoured(face) && face.has(U'\U0001F3E0'));
  // The 1 is the number of a glyph and not a character: 0 is kept for missing letters, so the only
  // letter comes next.
  const ColourLetter house = colourLetter(face, 1);
  ASSERT_GT(house.image.width, 50);
  const auto* wall = house.image.at(house.image.width / 2, house.image.height / 2);
  EXPECT_EQ(wall[3], 255);
  // If red and blue changed places there would still be a picture, so a clear lead of red is
  // required.
  EXPECT_GT(wall[0], wall[2] + 50) << "the house is red, not blue";
  EXPECT_NEAR(house.place.size().y, 1.17f, 0.1f);
  EXPECT_GT(face.ascent(), 0.5f);
}

// Its space is as wide as a house, so the game has to use its own.
[[noreturn]] void showABlankBehindAHouse() {
  // This runs in a process of its own, since it changes HOME and ends the program. The exit code
  // carries the result, 0 when all conditions in the last line hold. HOME has to be set before the
  // first text is shaped, or the house would not be among the fonts that are read.
  const base::TempFolder home;
  // On Linux the fonts of a user are looked for in this folder below HOME.
  const std::string fonts = home.file(".local/share/fonts");
  base::makeFolder(fonts);
  base::writeFile(fonts + "/house.ttf", base::readFile("tests/engine/ui/text/house.ttf"));
  ::setenv("HOME", home.path().c_str(), 1);
  // Shaped before the wait for the device's fonts, so it must report itself as stale once they
  // have arrived.
  const ShapedText early = shapeText("🏠 a");
  awaitDeviceFonts();
  const auto width = [](std::string_view text) { return shapeText(text).width(); };
  // Both values are the width of one blank, found by taking away what stands around it: once
  // between two letters and once behind the house. If the blank came from the emoji font, the
  // second would be as wide as a house.
  const float blank = width("a a") - 2 * width("a"), behind = width("🏠 a") - width("🏠") - width("a");
  Painter painter;
  const ShapedText house = shapeText("🏠");
  painter.text(house.arrange({}), house.source(), {}, {});
  // One picture means four corners in a single part that brings its own texture.
  const bool isPicture = painter.vertices.size() == 4 && painter.parts.size() == 1 && painter.parts[0].texture;
  const bool isOne = width("🏠\u200D🏠") == width("🏠");  // the font has no picture for two houses
  std::exit(early.isStale() && width("🏠") > 1 && std::abs(behind - blank) < 0.01f && isOne && isPicture ? 0 : 1);
}

TEST(TextDeathTest, TheSpaceAfterAnEmojiComesFromTheGamesFont) {
  // In this style the child starts the program again instead of copying the running one, in which
  // earlier tests may already have read the fonts.
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // the device's fonts are read once per program
  EXPECT_EXIT(showABlankBehindAHouse(), testing::ExitedWithCode(0), "");
}

// Other players use them in the chat, and this device may have no font for them.
TEST(Text, EveryEmojiIsDrawnAsOneGlyph) {
  for (const std::string_view text : {"👨‍👩‍👧", "👩🏽‍🚀", "❤️‍🔥", "🏴‍☠️", "🪺",
                                      "🇩🇪", "1️⃣", "سلام 👨‍👩‍👧 a"}) {
    const ShapedText label = shapeText(text);
    for (const auto& letter : label.arrange({}).letters) EXPECT_NE(letter.glyph, 0u) << text;
  }
  // A family that fell apart into its members would be wider than the man alone.
  EXPECT_EQ(shapeText("👨‍👩‍👧").width(), shapeText("👨").width());
  // Flags are pairs of special letters with nothing between them, so four in a row must be split
  // after the second: neither one wide glyph nor four narrow ones.
  EXPECT_EQ(shapeText("🇩🇪🇫🇷").width(), 2 * shapeText("🇩🇪").width());
  EXPECT_EQ(shapeText("1️⃣").width(), shapeText("1").width());
  // The man takes bytes 0 to 3 and the joiner 4 to 6, so byte 8 is inside the woman. A place
  // within the family leads back to its beginning.
  EXPECT_EQ(shapeText("👨‍👩‍👧 we").arrange({.cursorStops = true}).cursorStopAt(8).byte, 0u)
      << "the cursor skips the whole emoji at once";
}

// Needed for a chat in Chinese or Japanese.
TEST(Text, ThousandsOfLettersFindRoom) {
  const Face& face = *fontNamed("Latin").main;
  GlyphAtlas& letters = GlyphAtlas::shared();
  const auto show = [&](uint32_t glyphs) {
    // The count belongs to the whole program and goes on from earlier use, so only the growth
    // during this round is of interest.
    const uint32_t before = letters.missingLetters();
    for (uint32_t glyph = 1; glyph <= glyphs; ++glyph) letters.cell(face, glyph);
    const uint32_t missingLetters = letters.missingLetters() - before;
    // Room is made after the round and not for each letter. Letters that found no place are
    // counted as missing and get their chance when the next round asks for them again.
    letters.makeRoom();
    return missingLetters;
  };
  const auto pictureOf = [&](uint32_t glyph) {
    const Box uv = letters.cell(face, glyph).uv;
    // One side serves for both directions and one byte for each pixel, so the copy below relies on
    // a square texture with a single channel.
    const auto side = static_cast<float>(letters.texture()->width());
    std::vector<uint8_t> picture;
    // Texture coordinates rise upwards while rows are stored from the top, so the high edge gives
    // the first row: with a side of 1024, a high.y of 0.75 starts at row 256.
    for (auto row = std::lround((1 - uv.high.y) * side); row < std::lround((1 - uv.low.y) * side); ++row) {
      const uint8_t* const line =
          letters.texture()->pixels() + static_cast<size_t>(row) * letters.texture()->rowBytes();
      picture.insert(picture.end(), line + std::lround(uv.low.x * side), line + std::lround(uv.high.x * side));
    }
    return picture;
  };
  // The pixels are copied out now, because the letter may move to another cell when the atlas
  // grows.
  const std::vector<uint8_t> first = pictureOf(40);
  kit::Stage stage;
  Label& label = makeObject("Name").add<Label>();
  label.rect().setSizeDelta({200, 40});
  label.setText("Ada");
  const auto letterPlace = [&] { return label.paintIfStale().vertices.at(0).uv; };
  const glm::vec2 place = letterPlace();
  // Each round asks for the same 2800 glyphs until none is missing. The bound turns an atlas that
  // no longer grows into a failure instead of an endless loop.
  int frames = 1;
  while (show(2800) > 0) ASSERT_LT(++frames, 60);
  EXPECT_EQ(pictureOf(40), first) << "drawn before there was more room";
  EXPECT_NE(letterPlace(), place) << "a label that is already shown must find its letters again";
  const uint32_t generation = letters.generation();
  EXPECT_EQ(show(2800), 0u);
  // All glyphs were present in that round, so its call to makeRoom had nothing to do. A new
  // generation would make labels look up their letters again for no reason.
  EXPECT_EQ(letters.generation(), generation) << "the letter texture must not be rebuilt without a change";
}

TEST(Text, FindsLinksAndPlacesOfTheCursor) {
  const PlacedText placed =
      shapeText("read <link=\"a\">these terms</link> now").arrange({.size = 20, .width = 100, .cursorStops = true});
  ASSERT_EQ(placed.links.size(), 2u) << "the link continues in the second line";
  EXPECT_TRUE(placed.linkAt(placed.links[1].box.centre()));
  EXPECT_FALSE(placed.linkAt({2, 100})) << "too far for a finger";
  // Bytes are counted without the tags: "read these terms now" has 20 of them, so 20 is the stop
  // behind the last letter, and 12 lies within the link.
  for (const size_t byte : {0u, 3u, 12u, 20u}) {
    const auto stop = placed.cursorStopAt(byte);
    const auto& line = placed.lines[stop.line];
    // Half a unit beside a stop, in the middle of its line, must lead back to the same byte, so
    // finding a place and finding a byte are each other's inverse.
    EXPECT_EQ(placed.byteAt({stop.x + 0.5f, (line.top + line.bottom) / 2}), byte);
  }
}

TEST(Text, LooksAsApproved) {
  // The context comes before the device, so it exists when the device is made and is destroyed
  // after it.
  gl::Offscreen context;
  gl::Device device;
  Frame frame;
  View view;
  view.view = lookMatrix({0, 0, -50}, {0, 0, 1});
  // The view is 200 units high and 1.6 times as wide, which is 320 by 200 like the picture, so a
  // unit is a pixel and the origin lies in the middle.
  view.projection = orthographic(200, 1.6f, 0.1f, 100);
  view.background = {1, 0.97f, 0.9f, 1};
  frame.views.push_back(view);

  Painter painter;
  const Color plum = *parseColor("#4A3365");
  const auto write = [&](std::string_view text, std::string_view font, float size, glm::vec2 position,
                         const TextPaint& paint) {
    const ShapedText label = shapeText(text, font);
    painter.text(label.arrange({.size = size, .width = 150}), label.source(), position, paint);
  };
  painter.box({{-156, -96}, {156, 96}}, 20, *parseColor("#FFFBF3"), *parseColor("#E7DDF5"));
  write("A perfect <color=#F2694F>pair</color>!", "Title", 24, {-146, 90}, {plum});
  write("Merge two cottages into one house.", "Body", 15, {-146, 55}, {plum});
  write("Пять домов", "Title", 24, {10, 90}, {plum});
  write("مدينة 24", "Title", 24, {-10, 50}, {plum});
  write("เมืองเล็กเติบโต", "Body", 20, {10, 15}, {plum});
  write("+12", "Title", 62, {-146, 0},
        {*parseColor("#FFD24A"), plum, *parseColor("#331F4D78"), 0.14f, {0, -0.08f}, 0.05f});
  Mesh mesh;
  std::vector<uint32_t> corners;
  // The painter leaves four corners for each box or letter. They become two triangles that share a
  // diagonal: 0 1 2 and 0 2 3, then 4 5 6 and 4 6 7.
  for (uint32_t i = 0; i < painter.vertices.size(); i += 4)
    corners.insert(corners.end(), {i, i + 1, i + 2, i, i + 2, i + 3});
  mesh.assign(painter.vertices, corners);
  Material material("Interface");
  // The texture is fetched after all texts have been painted, so it holds the letters that their
  // corners point to.
  material.values.set(propertyId("_Letters"), GlyphAtlas::shared().texture());
  frame.items.push_back({&mesh, &material});
  device.draw(frame, 320, 200);
  EXPECT_EQ(tests::differenceFromGolden(device.picture(), "ui_text"), "");
}

}  // namespace
}  // namespace engine
