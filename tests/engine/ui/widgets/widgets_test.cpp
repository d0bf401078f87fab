/*
 * Operates buttons, toggles, sliders, lists and text fields the way a player does. A JSON template
 * builds the objects, touches, keys, text and wheel turns go in as input, and a frame has to pass
 * before the widgets have dealt with what was posted. Results are read from the objects or from a
 * log that widgets fill by calling handlers that their template names. Touches are given in
 * interface units from the middle of the screen with y upwards, while events that are posted
 * directly need screen positions and go through the camera first. Within a test the steps build on
 * each other, as text, selection and log carry over.
 */
#include <gtest/gtest.h>

#include "base/text/text.h"
#include "engine/device/facts.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/scroll_view.h"
#include "engine/ui/widgets/slider.h"
#include "engine/ui/widgets/text_field.h"
#include "tests/kit/interface/interface.h"

namespace engine {

// Handlers that a template can connect its widgets to.
struct Notes : Component {
  std::string log;
  void Tapped() { log += "tapped "; }
  void Switched(bool on) { log += on ? "on " : "off "; }
  // Values are logged as rounded percentages, so that the expected strings do not depend on how a
  // float is printed.
  void Moved(float value) { log += std::to_string(std::lround(value * 100)) + " "; }
  void Typed(std::string text) { log += "\"" + text + "\" "; }
};

}  // namespace engine

template <>
struct base::Fields<engine::Notes> {
  // These are the names that a template can write after "call". A new handler needs an entry here,
  // with the signature that its event passes on.
  static constexpr Entry list[] = {call<&engine::Notes::Tapped>("Tapped"), call<&engine::Notes::Switched>("Switched"),
                                   call<&engine::Notes::Moved>("Moved"), call<&engine::Notes::Typed>("Typed")};
};

namespace engine {
namespace {

using Kind = InputEvent::Kind;

class Widgets : public testing::Test {
 protected:
  kit::Interface ui{{800, 1422}};
  Widgets() {
    ui.canvas->design = {0, 0};
    // The templates mention Notes, so the type has to be registered before the first one is shown.
    registerComponent<Notes>();
  }
  // Works only after a template with an object called Root that carries Notes has been shown.
  std::string& log() { return ui.find("Root").get<Notes>()->log; }
  void pressKey(Key key) {
    // Down and up arrive in the same frame, so widgets have to react to the events and cannot wait
    // to see a key held.
    input().post({.kind = Kind::KeyDown, .key = key});
    input().post({.kind = Kind::KeyUp, .key = key});
    ui.frame();
  }
  void typeText(const std::string& text) {
    input().post({.kind = Kind::Text, .text = text});
    ui.frame();
  }
};

TEST_F(Widgets, CallTheFunctionsThatTheTemplateNames) {
  ui.show(R"({"name": "Root", "Rect": {}, "Notes": {}, "children": [
    {"name": "Ok", "Rect": {"place": [0, 200], "size": [200, 88]}, "NonDrawingGraphic": {}, "Springy": {},
     "Button": {"tapped": [{"node": "", "call": "Tapped"}]},
     "children": [{"name": "Face", "Rect": {"anchors": "fill"}}]},
    {"name": "Mute", "Rect": {"size": [88, 88]}, "NonDrawingGraphic": {}, "Toggle": {"mark": {"node": "Mark"}, "blank": {"node": "Blank"}, "changed": [{"node": "", "call": "Switched"}]},
     "children": [{"name": "Mark", "Rect": {}}, {"name": "Blank", "Rect": {}}]},
    {"name": "Volume", "Rect": {"place": [0, -200], "size": [200, 88]}, "NonDrawingGraphic": {},
     "Slider": {"filled": {"node": "Filled"}, "changed": [{"node": "", "call": "Moved"}]}, "children": [{"name": "Filled", "Rect": {"anchors": "fill"}}]}]})");
  ui.frame();
  int sounds = 0;
  const base::Subscription subscription = Button::anyClicked().on([&] { ++sounds; });
  ui.tap(ui.find("Ok"));
  EXPECT_EQ(sounds, 1) << "every button can be heard";
  // The toggle is already off. Setting it again must not call Switched, which is why the log below
  // has no "off", yet the mark and the blank must show the right state.
  ui.find("Mute").get<Toggle>()->set(false);  // no change
  EXPECT_TRUE(!ui.find("Mark").activeSelf() && ui.find("Blank").activeSelf());
  ui.tap(ui.find("Mute"));
  EXPECT_TRUE(ui.find("Mark").activeSelf() && !ui.find("Blank").activeSelf());
  EXPECT_EQ(log(), "tapped on ");

  log().clear();
  // The slider reaches from -100 to 100, so -50 is a quarter of the way and 0 is half. The second
  // touch is above the slider and still counts, because the drag began on it. At 500 the value
  // stops at 1, and letting go there adds no further entry.
  ui.touch(Kind::TouchDown, {-50, -200});
  ui.touch(Kind::TouchMove, {0, -100});
  ui.touch(Kind::TouchMove, {500, -200});
  ui.touch(Kind::TouchUp, {500, -200});
  EXPECT_EQ(log(), "25 50 100 ");
  EXPECT_EQ(ui.find("Filled").get<Rect>()->size().x, 200);
  ui.find("Volume").get<Slider>()->setDirection(Slider::Direction::RightToLeft);
  // Counted from the right, -50 is 150 of 200 units away, which gives 75.
  ui.tap({-50, -200});
  EXPECT_EQ(log(), "25 50 100 75 ");
  ui.find("Volume").get<Slider>()->whole = true;
  // The same place still means 0.75, which is now rounded to 1.
  ui.tap({-50, -200});
  EXPECT_EQ(log(), "25 50 100 75 100 ") << "only whole numbers";
}

TEST_F(Widgets, AButtonGivesWayAndSpringsBackWhileTheGameIsPaused) {
  ui.show(
      R"({"name": "Ok", "Rect": {"size": [200, 88]}, "NonDrawingGraphic": {}, "Springy": {}, "Button": {},
    "children": [{"name": "Face", "Rect": {"anchors": "fill"}}]})");
  // With the game's time standing still, the movement below can come only from a clock that
  // ignores the scale.
  ui.app->time().scale = 0;
  ui.frame();
  const Transform& face = ui.find("Face").transform();
  ui.touch(Kind::TouchDown, {0, 0});
  ui.frames(6);
  EXPECT_FLOAT_EQ(face.localScale().x, 0.94f);
  ui.touch(Kind::TouchUp, {0, 0});
  float largestScale = 0;
  // The largest scale on the way is recorded, because the button swings past its size to about
  // 1.06 and has settled at 1 by the last frame.
  for (int i = 0; i < 14; ++i) {
    ui.frame();
    largestScale = std::max(largestScale, face.localScale().x);
  }
  EXPECT_NEAR(largestScale, 1.06f, 0.01f);
  EXPECT_FLOAT_EQ(face.localScale().x, 1);

  ui.touch(Kind::TouchDown, {0, 0});
  ui.frames(6);
  // Switching the button off and on while the finger is down stands for a screen that closes and
  // opens again.
  for (const bool open : {false, true}) ui.find("Ok").setActive(open);
  ui.frames(2);
  EXPECT_FLOAT_EQ(face.localScale().x, 1) << "its screen has closed, and opens with a whole button";
  ui.touch(Kind::TouchUp, {0, 0});
}

TEST_F(Widgets, AListFollowsTheFingerGlidesAndComesBackFromItsEnds) {
  ui.show(
      R"({"name": "List", "Rect": {"size": [200, 300]}, "NonDrawingGraphic": {}, "Mask": {}, "ScrollView": {"content": {"node": "Rows"}},
    "children": [{"name": "Rows", "Rect": {"anchors": "wide top", "size": [0, 1300]},
      "children": [{"name": "First", "Rect": {"anchors": "wide top", "size": [0, 100]}}]}]})");
  ui.frame();
  ScrollView& list = *ui.find("List").get<ScrollView>();
  const Rect& rows = *ui.find("Rows").get<Rect>();
  // The list shows 300 of 1300 units, so it can move by 1000. Position 1 is the beginning and 0 is
  // the end, where the rows have been moved up by 1000.
  EXPECT_FLOAT_EQ(list.position().y, 1);
  ui.touch(Kind::TouchDown, {0, -100});
  // Four steps of 20 move the rows by 80 with the finger. The 30 to the side are ignored, and the
  // even steps leave a speed for the glide after the finger is lifted.
  for (const float y : {-80.0f, -60.0f, -40.0f, -20.0f}) ui.touch(Kind::TouchMove, {30, y});
  EXPECT_NEAR(rows.anchored().y, 80, 0.01f);
  EXPECT_NEAR(rows.anchored().x, 0, 0.01f) << "only in the direction of the list";
  ui.touch(Kind::TouchUp, {30, -20});
  ui.frames(20);
  const float glided = rows.anchored().y;
  EXPECT_GT(glided, 150);
  ui.frames(30);
  EXPECT_GT(rows.anchored().y, glided);
  // The first row cannot be brought to the middle without a gap above it, so the list stops at its
  // beginning. It is still gliding at this point, and that has to end as well.
  list.centreOn(ui.find("First"));
  ui.frames(30);
  EXPECT_NEAR(rows.anchored().y, 0, 0.01f) << "the list must not glide past the row that it shows";

  ui.touch(Kind::TouchDown, {0, -100});
  for (const float y : {-80.0f, -60.0f, -40.0f, -20.0f}) ui.touch(Kind::TouchMove, {0, y});
  ui.touch(Kind::TouchUp, {0, -20});
  // The first number chooses the axis, 1 for up and down, and the second is the position on it.
  list.setPosition(1, 1);
  ui.frames(5);
  EXPECT_NEAR(rows.anchored().y, 0, 0.01f) << "nor past the place that it was set to";
  ui.touch(Kind::TouchDown, {0, 100});
  ui.touch(Kind::TouchMove, {0, 0});
  // The finger pulls down by 100, but the rows follow by less: 100 * 0.55 / 300 is 0.183, 1 - 1 /
  // 1.183 is 0.155, and 300 times that is about 46.5. However far the finger goes, the result
  // stays below the list's height of 300.
  EXPECT_NEAR(rows.anchored().y, -300 * (1 - 1 / (100 * 0.55f / 300 + 1)), 0.1f)
      << "a list resists when it is pulled past its end";
  ui.touch(Kind::TouchUp, {0, 0});
  ui.frames(60);
  EXPECT_NEAR(rows.anchored().y, 0, 0.1f);
  ui.touch(Kind::TouchDown, {0, 100});
  ui.touch(Kind::TouchMove, {0, 0});
  for (const bool open : {false, true}) list.object().setActive(open);  // its screen closes during the touch
  ui.frames(60);
  EXPECT_NEAR(rows.anchored().y, 0, 0.1f) << "the touch has ended";
  ui.touch(Kind::TouchUp, {0, 0});
  list.movement = ScrollView::Movement::Clamped;
  list.setPosition(1, 0);
  EXPECT_FLOAT_EQ(rows.anchored().y, 1000);
  // The list stands at its end and is 200 wide, so a wheel turn at 300 misses it and must change
  // nothing, while the same turn at 0 moves it back. The miss comes first, since the second turn
  // changes the position for good.
  for (const float x : {300.0f, 0.0f}) {  // beside the list, and over it
    input().post({.kind = Kind::MouseMove, .position = ui.canvas->camera()->worldToScreen({x, 0, 0})});
    input().post({.kind = Kind::Wheel, .wheel = 1});
    ui.frame();
    EXPECT_EQ(rows.anchored().y < 1000, x == 0);
  }
  // Even a huge turn towards the end cannot go beyond 1000 when the movement is clamped.
  list.OnScroll({0, 0}, -5000);
  EXPECT_FLOAT_EQ(rows.anchored().y, 1000);
  list.centreOn(ui.find("First"));
  EXPECT_NEAR(rows.anchored().y, 0, 0.01f) << "no gap above the first row";
  ui.find("Rows").get<Rect>()->setSizeDelta({0, 100});
  list.setPosition(1, 0);
  EXPECT_NEAR(rows.anchored().y, 0, 0.01f) << "a list that fits stays at its beginning";
  list.startsBelow = true;
  ui.frames(60);
  // 100 units of rows in a list of 300 leave 200 free, so the rows sit 200 lower than at the
  // beginning.
  EXPECT_NEAR(rows.anchored().y, -200, 0.1f) << "a list that fits is aligned to the lower end";
  // Both axes change in one line: vertical becomes false and horizontal its opposite.
  list.horizontal = !(list.vertical = false);
  // The anchors already span the list's width of 200, so the rows are 1200 wide and can again move
  // by 1000.
  ui.find("Rows").get<Rect>()->setSizeDelta({1000, 100});
  list.setPosition(0, 0);
  for (const float wheel : {-5000.0f, 5000.0f}) {
    list.OnScroll({0, 0}, wheel);
    EXPECT_FLOAT_EQ(list.position().x, wheel < 0 ? 1 : 0) << "the wheel also moves a list that lies across";
  }
}

TEST_F(Widgets, ATextFieldTypesOnlyWhileItIsSelected) {
  ui.show(R"({"name": "Root", "Rect": {}, "Notes": {}, "children": [
    {"name": "Name", "Rect": {"size": [200, 60]}, "Mask": {}, "TextField": {"label": {"node": "Letters"}, "hint": {"node": "Hint"}, "limit": 24, "text": "Lena",
       "changed": [{"node": "", "call": "Typed"}], "submitted": [{"node": "", "call": "Typed"}]},
     "children": [{"name": "Hint", "Rect": {"anchors": "fill"}, "Label": {"text": "Your name"}}, {"name": "Letters", "Rect": {"anchors": "fill"}, "Label": {}}]}]})");
  ui.frame();
  TextField& field = *ui.find("Name").get<TextField>();
  EXPECT_FALSE(ui.find("Hint").activeSelf());
  // Nothing is selected yet, so this text must not reach the field.
  typeText("lost");
  // The tap is far to the right of "Lena", which puts the cursor behind its last letter.
  ui.tap({90, 0});
  EXPECT_TRUE(wantsKeyboard());
  typeText(" <b>");
  pressKey(Key::Backspace);
  // Counted before the composed letter arrives, so that its corners and its underline show as an
  // increase.
  const size_t vertexCount = field.paintIfStale().vertices.size();
  input().post({.kind = Kind::Compose, .text = "に"});
  ui.frame();
  EXPECT_GT(field.paintIfStale().vertices.size(), vertexCount) << "unfinished letters are underlined";
  EXPECT_EQ(ui.find("Letters").get<Label>()->text(), "Lena <bに");
  typeText("日本");
  EXPECT_EQ(field.text(), "Lena <b日本");
  pressKey(Key::Enter);
  // One entry for each change of the real text, and the last one again for Enter. The composed に
  // causes none, as it was shown but not yet typed.
  EXPECT_EQ(log(), "\"Lena <b>\" \"Lena <b\" \"Lena <b日本\" \"Lena <b日本\" ");
  // The field already holds 9 UTF-16 units, so the first 15 of these 28 letters fit into the limit
  // of 24.
  typeText("a very long name that is cut");
  EXPECT_EQ(base::utf16Length(field.text()), 24u);
  EXPECT_LT(ui.find("Letters").get<Rect>()->anchored().x, -50) << "the cursor stays visible";
  // A tap outside the field takes the selection away, and typing then changes nothing.
  ui.tap({300, 300});
  EXPECT_FALSE(wantsKeyboard());
  typeText("lost");
  EXPECT_EQ(base::utf16Length(field.text()), 24u);
  field.setText("");
  EXPECT_TRUE(ui.find("Hint").activeSelf());
  ui.tap({90, 0});
  EXPECT_TRUE(wantsKeyboard());
  input().post({.kind = Kind::Compose, .text = "に"});
  ui.frame();
  // The field goes away in the middle of composing. It must give up the keyboard and take over the
  // unfinished letter as real text.
  field.object().setActive(false);
  EXPECT_FALSE(wantsKeyboard()) << "its screen has closed";
  EXPECT_EQ(field.text(), "に") << "letters that were still being composed must not be lost";
}

// Name is marked as the first field. Hidden lies completely under Cover, which comes later and is
// therefore on top, so neither a finger nor the Tab key should get to it.
constexpr const char* kTwoFields = R"({"name": "Root", "Rect": {}, "children": [
    {"name": "Name", "Rect": {"place": [0, 100], "size": [200, 60]}, "Mask": {}, "TextField": {"first": true, "label": {"node": "Letters"}},
     "children": [{"name": "Letters", "Rect": {"anchors": "fill"}, "Label": {}}]},
    {"name": "Secret", "Rect": {"size": [200, 60]}, "TextField": {}},
    {"name": "Hidden", "Rect": {"place": [0, -100], "size": [200, 60]}, "TextField": {}},
    {"name": "Cover", "Rect": {"place": [0, -100], "size": [300, 100]}, "NonDrawingGraphic": {}}]})";

TEST_F(Widgets, TextFieldsAreFilledFromTheKeyboard) {
  // Without a touch screen the first field is selected as soon as it is shown, so "anna" arrives
  // without a tap.
  deviceFacts().touchScreen = false;
  ui.show(kTwoFields);
  ui.frame();
  pressKey(Key::Back);
  EXPECT_TRUE(input().wentDown(Key::Back)) << "nothing is typed yet, so the screen may close";
  typeText("anna");
  // After something has been typed, Back only leaves the field. The press is used up there, so the
  // rest of the game does not see it.
  pressKey(Key::Back);
  EXPECT_FALSE(wantsKeyboard());
  EXPECT_FALSE(input().wentDown(Key::Back)) << "the text stays, and so does the screen";
  EventSystem::current().select(&ui.find("Name"));
  // No frame passes between Tab and the text after it, so the events must be handled in their
  // order: the selection moves to Secret first, and only then do the letters arrive.
  for (const Kind kind : {Kind::KeyDown, Kind::KeyUp}) input().post({.kind = kind, .key = Key::Tab});
  typeText("geheim");  // in the same frame, as on a slow computer
  // From Secret the next field would be Hidden. It is skipped and the round starts again at Name,
  // which is why the "!" ends up behind "anna".
  pressKey(Key::Tab);  // must not reach what is under the cover
  typeText("!");
  EXPECT_EQ(ui.find("Name").get<TextField>()->text(), "anna!");
  EXPECT_EQ(ui.find("Secret").get<TextField>()->text(), "geheim");

  // Fast typists have released Control before the frame comes.
  const auto shortcut = [&](Key letter) {
    // The order is Control down, letter down, Control up, letter up, all before one frame. Whoever
    // asks at the frame whether Control is held gets the wrong answer; it has to be known for the
    // moment of the letter.
    for (const Kind kind : {Kind::KeyDown, Kind::KeyUp}) {
      for (const Key key : {Key::Control, letter}) input().post({.kind = kind, .key = key});
    }
    ui.frame();
  };
  shortcut(Key::A);
  // Everything is selected by now, so one letter replaces the whole text.
  typeText("b");
  EXPECT_EQ(ui.find("Name").get<TextField>()->text(), "b");

  pressKey(Key::Tab);
  ui.find("Secret").get<TextField>()->secret = true;
  shortcut(Key::A);
  // Cutting would both copy and delete, so the unchanged text shows that the shortcut was refused.
  shortcut(Key::X);
  EXPECT_EQ(ui.find("Secret").get<TextField>()->text(), "geheim") << "a hidden text never reaches the clipboard";
}

TEST_F(Widgets, AMouseSelectsText) {
  ui.show(kTwoFields);
  ui.frame();
  TextField& field = *ui.find("Name").get<TextField>();
  field.setText("one two");
  const auto mouse = [&](Kind kind, float x) {
    input().post({.kind = kind, .position = ui.canvas->camera()->worldToScreen({x, 100, 0})});
    ui.frame();
  };
  // The field reaches from -100 to 100, so this drag goes from just inside its left edge to just
  // inside the right one and covers the whole text.
  mouse(Kind::MouseDown, -99);
  mouse(Kind::MouseMove, 99);
  EXPECT_EQ(field.editor().selected(), "one two");
  mouse(Kind::MouseUp, 99);
  // Byte 5 is behind the t of "two", so the second place is inside that word wherever the font
  // puts it.
  for (const auto& [x, word] : {std::pair(-95.0f, "one"), {-99 + field.label->placed().cursorStopAt(5).x, "two"}}) {
    // A pause between the words, so that the first click on the second one is not counted together
    // with the clicks before.
    ui.frames(60);
    for (int click = 0; click < 2; ++click) {
      mouse(Kind::MouseDown, x);
      mouse(Kind::MouseUp, x);
    }
    EXPECT_EQ(field.editor().selected(), word);
  }
}

TEST_F(Widgets, InAMirroredInterfaceStartAtTheRight) {
  mirrorInterface(true);
  // Mirroring applies to the whole interface, so it is turned back when this object goes out of
  // scope, also when a test ends early. Later tests would otherwise run mirrored.
  const base::Hold straight([] { mirrorInterface(false); });
  ui.show(kTwoFields);
  ui.frame();
  ui.tap(glm::vec2(0, 100));
  std::string words;
  // Sixty letters are far too wide for a field of 200 units, so the label has to move to keep the
  // cursor in view.
  for (int i = 0; i < 60; ++i) words += "م";
  typeText(words);
  const Label& letters = *ui.find("Letters").get<Label>();
  auto& label = const_cast<Label&>(letters);
  // The cursor's place is the sum of how far the label was moved, where its text begins and the
  // stop behind the last byte. It must lie within the field's 100 units to either side, with half
  // a unit for rounding.
  const float cursor = label.rect().anchored().x + label.origin().x + label.placed().cursorStopAt(words.size()).x;
  EXPECT_GE(cursor, -100.5f);
  EXPECT_LE(cursor, 100.5f) << "the cursor stays in the field";
  ui.show(R"({"name": "Volume", "Rect": {"place": [0, -300], "size": [200, 88]}, "NonDrawingGraphic": {},
     "Slider": {"filled": {"node": "Filled"}, "value": 0.25}, "children": [{"name": "Filled", "Rect": {"anchors": "fill"}}]})");
  ui.frame();
  // Mirrored, the slider counts from its right edge at 100, so 50 is 50 of 200 units along, or
  // 0.25. The filled part then begins at 1 - 0.25 = 0.75 of the width.
  ui.tap(glm::vec2(50, -300));
  EXPECT_FLOAT_EQ(ui.find("Volume").get<Slider>()->value(), 0.25f);
  EXPECT_FLOAT_EQ(ui.find("Filled").get<Rect>()->anchorMin().x, 0.75f);
  ui.show(R"({"name": "Name", "Rect": {"size": [400, 88]}, "Label": {"text": "Ada"}})");
  ui.show(R"({"name": "Progress", "Rect": {"size": [400, 88]}, "Bar": {"fill": "Horizontal", "amount": 0.3}})");
  ui.frame();
  for (const char* name : {"Name", "Progress"}) {
    const std::vector<Vertex>& corners = ui.find(name).get<Graphic>()->paintIfStale().vertices;
    // Without corners the loop below would pass without checking anything.
    EXPECT_FALSE(corners.empty()) << name;
    // The box reaches from -200 to 200. The short name starts at the right, and 0.3 of the bar
    // covers 120 units from there, so both stay right of the middle.
    for (const Vertex& corner : corners) EXPECT_GT(corner.position.x, 0) << name;
  }
  ui.show(R"({"name": "Price", "Rect": {"size": [400, 88]}, "Label": {"text": "20", "align": "End"}})");
  ui.frame();
  // End is the opposite side of the start, so in a mirrored interface the price stands on the
  // left.
  for (const Vertex& corner : ui.find("Price").get<Graphic>()->paintIfStale().vertices) EXPECT_LT(corner.position.x, 0);
}

}  // namespace
}  // namespace engine
