/*
 * Checks which objects lie under a point and which calls they get when touched. Most tests use
 * hitsAt(), which asks the event system for hits and joins their names from the topmost down,
 * without sending any event. The last test sends touches through the whole path, and small
 * components log the calls they receive. Device facts and the input module outlive a single call,
 * so the tests that change them set them back.
 */
#include <gtest/gtest.h>

#include "engine/device/facts.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/pointer/event_system.h"
#include "engine/ui/pointer/pick.h"
#include "tests/kit/interface/interface.h"

namespace engine {
namespace {

using Kind = InputEvent::Kind;

class TouchTargets : public testing::Test {
 protected:
  kit::Interface ui{{800, 1422}};
  TouchTargets() { ui.canvas->design = {0, 0}; }

  // Takes a point in canvas units from the centre and turns it into a screen position with the
  // camera of ui.canvas. A test that swaps ui.canvas therefore changes the camera used here as
  // well.
  std::string hitsAt(const glm::vec2& units) {
    std::vector<Hit> found;
    EventSystem::current().findHits(ui.canvas->camera()->worldToScreen({units, 0}), found);
    std::string names;
    for (const Hit& hit : found) names += (names.empty() ? "" : " ") + hit.object->name();
    return names;
  }
};

TEST_F(TouchTargets, AreFoundFromTheTopmostVisibleOneDown) {
  ui.show(R"({"name": "Back", "Rect": {"size": [400, 400]}, "NonDrawingGraphic": {}, "children": [
    {"name": "View", "Rect": {"size": [200, 200]}, "Mask": {}, "children": [
      {"name": "Row", "Rect": {"size": [300, 100]}, "NonDrawingGraphic": {}, "children": [
        {"name": "Text", "Rect": {"size": [300, 100]}, "Label": {"text": "no target"}},
        {"name": "Icon", "Rect": {"place": [60, 0], "size": [50, 50], "pivot": [0, 0]}, "rotation": [0, 0, 45], "Card": {"touchTarget": true}}]}]},
    {"name": "Ghosts", "Rect": {"size": [400, 400]}, "OpacityGroup": {"takesTouches": false}, "children": [
      {"name": "Ghost", "Rect": {"size": [400, 400]}, "NonDrawingGraphic": {}}]},
    {"name": "Off", "active": false, "Rect": {"size": [400, 400]}, "NonDrawingGraphic": {}}]})");
  ui.frame();
  EXPECT_EQ(hitsAt({0, 0}), "Row Back");
  // Turned by 45 degrees about its lower left corner at 60, 0, the icon stands on its tip and
  // covers points at least as far above it as beside it. 60, 30 is inside; 85, 5 would only be
  // inside the unturned square.
  EXPECT_EQ(hitsAt({60, 30}), "Icon Row Back") << "a rotated square";
  EXPECT_EQ(hitsAt({85, 5}), "Row Back") << "beside it";
  // The row reaches 150 to the right, but the mask ends at 100.
  EXPECT_EQ(hitsAt({120, 0}), "Back") << "the row is clipped there";
  destroy(&ui.find("Row"));
  EXPECT_EQ(hitsAt({0, 0}), "Back") << "destroyed immediately";
}

TEST_F(TouchTargets, OnTheHigherCanvasComeFirst) {
  Canvas* behind = ui.canvas;
  ui.show(R"({"name": "Behind", "Rect": {"size": [100, 100]}, "NonDrawingGraphic": {}})");
  for (const int order : {1, -1}) {
    SceneObject& object = makeObject("Other");
    object.setLayer(Layer::Interface);
    // show() and hitsAt() work on ui.canvas, so it points to the new canvas for a while. It must
    // go back to the old one once this one is destroyed.
    ui.canvas = &object.add<Canvas>();
    ui.canvas->order = order;
    ui.canvas->design = {0, 0};
    ui.show(R"({"name": "Other", "Rect": {"size": [100, 100]}, "NonDrawingGraphic": {}})");
    ui.frame();
    EXPECT_EQ(hitsAt({0, 0}), order > 0 ? "Other Behind" : "Behind Other");
    destroyNow(Ref<SceneObject>(&object));
    ui.canvas = behind;
  }
}

TEST_F(TouchTargets, InTheSceneAreFoundBehindTheInterfaceNearestFirst) {
  SceneObject& eye = makeObject("BoardCamera");
  eye.transform().setPosition({0, 0, -10});
  eye.add<Camera>().setLayers({Layer::Board});
  const auto volume = [](const char* name, float z) -> SceneObject& {
    SceneObject& object = makeObject(name);
    object.transform().setPosition({0, 0, z});
    return object;
  };
  // The farthest box is made first, so the expected order cannot come from the order of creation.
  volume("Far", 5).add<PickBox>();
  SceneObject& near = volume("Near", 0);
  near.add<PickBox>().size = {2, 2, 2};
  SceneObject& turned = volume("Turned", 2);
  turned.transform().setEuler({0, 45, 0});
  // A long, thin box turned by 45 degrees. It crosses the middle at a depth of about 2 and reaches
  // out sideways, where no other box is hit.
  turned.add<PickBox>().size = {8, 1, 0.1f};
  SceneObject& roof = volume("Roof", 4);
  roof.transform().setPosition({0, -3, 4});
  // The object stands 3 units too low and its box is moved up by 3, so the hit depends on the
  // box's centre and not on the object's position.
  roof.add<PickBox>().centre = {0, 3, 0};
  SceneObject& unseen = volume("Unseen", -5);
  unseen.add<PickBox>();
  unseen.setLayer(9);  // no camera draws it
  ui.show(R"({"name": "Panel", "Rect": {"size": [10, 10]}, "NonDrawingGraphic": {}})");
  ui.frame();
  EXPECT_EQ(hitsAt({0, 0}), "Panel Near Turned Roof Far");
  EXPECT_EQ(hitsAt({300, 0}), "Turned") << "the long box reaches there";
  destroy(&near);
  EXPECT_EQ(hitsAt({0, 0}), "Panel Turned Roof Far") << "destroyed immediately";
}

// Logs its calls; used in place of buttons, lists and buildings.
struct Note : Component, IPressHandler, IReleaseHandler, IClickHandler, IAntiClickHandler {
  std::string log;
  void OnPointerPressed(PointerEvent&) override { log += "press "; }
  void OnPointerReleased(PointerEvent&) override { log += "release "; }
  void OnPointerClicked(PointerEvent&) override { log += "click "; }
  void OnAntiClick(PointerEvent&) override { log += "anti "; }
};
struct Draggable : Component, IDragStartHandler, IDragMoveHandler, IDragStopHandler {
  std::string log;
  void OnDragStarted(PointerEvent&) override { log += "start "; }
  // Logs the sideways step of each move, rounded, so lost or doubled moves show up as well.
  void OnDragMoved(PointerEvent& event) override { log += std::to_string(std::lround(event.delta.x)) + " "; }
  void OnDragStopped(PointerEvent&) override { log += "stop "; }
};
// Logs like a Note, but lets a drag that begins on it reach the list around it.
struct Through : Note, IAllowsDragInput {};

TEST_F(TouchTargets, AreAtLeastAsWideAsAFinger) {
  ui.show(R"({"name": "Panel", "Rect": {"size": [600, 600]}, "NonDrawingGraphic": {}, "children": [
    {"name": "Pencil", "Rect": {"size": [40, 40]}, "NonDrawingGraphic": {}},
    {"name": "Cross", "Rect": {"place": [80, 0], "size": [40, 40]}, "NonDrawingGraphic": {}},
    {"name": "Cover", "Rect": {"place": [0, 90], "size": [200, 100]}, "NonDrawingGraphic": {}},
    {"name": "Bubble", "Rect": {"place": [95, 90], "size": [40, 40]}, "NonDrawingGraphic": {}}]})");
  for (const char* button : {"Pencil", "Cross", "Bubble"}) ui.find(button).add<Note>();
  ui.frame();
  deviceFacts().touchScreen = true;
  // The pencil ends at -20, so this touch misses it by 30 and still counts. At -70 it misses by
  // 50, which is too far.
  EXPECT_EQ(hitsAt({-50, 0}), "Pencil Panel");
  EXPECT_EQ(hitsAt({-70, 0}), "Panel") << "too far";
  // 10 from the pencil and 30 from the cross; at 50 it is the other way round.
  EXPECT_EQ(hitsAt({30, 0}), "Pencil Panel") << "the nearer one";
  EXPECT_EQ(hitsAt({50, 0}), "Cross Panel");
  EXPECT_EQ(hitsAt({0, 45}), "Cover Panel") << "something else is on top there";
  // From here on the panel and the cover take touches themselves, and a small button still wins
  // over the panel behind it.
  for (const char* button : {"Panel", "Cover"}) ui.find(button).add<Note>();
  EXPECT_EQ(hitsAt({-50, 0}), "Pencil Panel") << "although the card below takes touches, too";
  EXPECT_EQ(hitsAt({0, 45}), "Cover Panel") << "a neighbour keeps its own area";
  // The bubble starts at 75, only 15 away, but the point is really on the cover, and a direct hit
  // beats a near one.
  EXPECT_EQ(hitsAt({60, 90}), "Cover Panel") << "also what is left of it beside a bubble";
  deviceFacts().touchScreen = false;
  EXPECT_EQ(hitsAt({-50, 0}), "Panel") << "a mouse points exactly";
}

TEST_F(TouchTargets, WorkWithoutADispatcher) {
  ui.show(R"({"name": "List", "Rect": {"size": [400, 100]}, "NonDrawingGraphic": {}, "children": [
    {"name": "Closed", "Rect": {"place": [-100, 0], "size": [100, 100]}, "NonDrawingGraphic": {}},
    {"name": "Open", "Rect": {"place": [100, 0], "size": [100, 100]}, "NonDrawingGraphic": {}}]})");
  Draggable& list = ui.find("List").add<Draggable>();
  Note &closed = ui.find("Closed").add<Note>(), &open = ui.find("Open").add<Through>();
  ui.frame();

  ui.tap({-100, 0});
  // The click comes before the release.
  EXPECT_EQ(closed.log, "press click release ");
  EXPECT_EQ(list.log, "") << "the button keeps the touch";
  ui.touch(Kind::TouchDown, {100, 0});
  ui.touch(Kind::TouchMove, {110, 0});
  ui.touch(Kind::TouchMove, {130, 0});
  ui.touch(Kind::TouchUp, {130, 0});
  // The finger has moved too far for a click, so the button hears of an anti-click before the
  // release.
  EXPECT_EQ(open.log, "press anti release ");
  // One number for each of the four touches: 0, then 110 - 100 = 10, then 130 - 110 = 20, and 0
  // for lifting the finger where it was.
  EXPECT_EQ(list.log, "start 0 10 20 0 stop ");

  for (const auto& [down, cancel] :
       {std::pair(Kind::TouchDown, Kind::TouchCancel), {Kind::MouseDown, Kind::MouseCancel}}) {
    closed.log.clear();
    ui.touch(down, {-100, 0});
    ui.touch(cancel, {-100, 0});
    EXPECT_EQ(closed.log, "press anti release ");
  }

  int turns = 0;
  EventSystem::current().setInputModule([&] { ++turns; });
  ui.tap({-100, 0});
  // A tap is two events, down and up, and the module runs once for each.
  EXPECT_EQ(turns, 2);
  // The log was not cleared after the loop above, so the same text means that the button got no
  // further calls.
  EXPECT_EQ(closed.log, "press anti release ") << "now the game's own input module decides";
  // The module refers to a local variable, so it must not outlive the test.
  EventSystem::current().setInputModule({});
}

}  // namespace
}  // namespace engine
