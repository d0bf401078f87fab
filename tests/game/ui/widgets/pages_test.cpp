/*
 * Builds small paged views from scene objects and drives CustomScrollRect by calling its pointer
 * and wheel methods directly. Each test gives the view its content and pages, sets the widget's
 * fields and only then runs frames, so that layout and widget have settled before anything is
 * read. The first test drags, interrupts, jumps and scrolls in one session, so every step starts
 * from the page on which the step before it ended.
 */
#include "game/ui/widgets/pages.h"

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/layout_groups.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

// A quick swipe against the reading direction turns one page, wherever it starts.
TEST(Pages, AreTurnedInTheDirectionInWhichPeopleRead) {
  // Both reading directions go through the same steps. Only the sign of the finger's movement
  // changes; page numbers stay in reading order.
  for (const bool isMirrored : {false, true}) {
    kit::Screens screens;
    engine::mirrorInterface(isMirrored);
    engine::SceneObject& view = engine::makeObject("View", screens.canvas);
    view.add<engine::Rect>().setSizeDelta({800, 1000});
    engine::SceneObject& content = engine::makeObject("Pages", &view);
    auto& rect = content.add<engine::Rect>();
    rect.setSizeDelta({2400, 1000});
    content.add<engine::GridLayout>().cellSize = glm::vec2(800, 1000);
    const engine::Rect* pages[3];
    for (const engine::Rect*& page : pages) {
      engine::SceneObject& object = engine::makeObject("Page", &content);
      object.add<engine::OpacityGroup>();
      page = &object.add<engine::Rect>();
    }
    auto& scroll = view.add<CustomScrollRect>();
    scroll.m_Content = rect;
    scroll.m_Vertical = false;
    scroll.visibleNeighbours = 0;
    scroll.SnapWhenReady = 0;
    screens.stage.frames(3);
    // The mean of two opposite corners is the centre of the page, so 0 means that the page stands
    // in the middle of the view.
    const auto middle = [&](int page) { return (pages[page]->corners()[0].x + pages[page]->corners()[2].x) / 2; };
    EXPECT_NEAR(middle(0), 0, 1);

    engine::PointerEvent finger;
    finger.position = engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(glm::vec3(0));
    scroll.OnDragStarted(finger);
    // No frame runs between start, move and stop, so the swipe takes no time at all and only its
    // distance and direction can turn the page.
    finger.position.x += isMirrored ? 120 : -120;
    scroll.OnDragMoved(finger);
    scroll.OnDragStopped(finger);
    screens.stage.frames(120);
    EXPECT_EQ(scroll.CurrentFocus, 1) << isMirrored;
    EXPECT_NEAR(middle(1), 0, 1) << isMirrored;
    for (const int neighbour : {0, 2}) {  // a wide screen has room for them, but half a page must not show
      const auto& group = *pages[neighbour]->object().get<engine::OpacityGroup>();
      EXPECT_LT(group.alpha, 0.01f) << neighbour;
      EXPECT_FALSE(group.takesTouches) << neighbour;
    }

    // Another screen opens in the middle of the next drag.
    finger.position = engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(glm::vec3(100, 0, 0));
    CustomScrollRect::FocusDirection last{};
    const base::Subscription subscription = scroll.OnFocusTargetVisible.on([&](int, auto from) { last = from; });
    scroll.OnDragStarted(finger);
    // The finger moves to the very place where it went down, 100 units off the middle. A page
    // placed at the finger, instead of moved by the finger's distance, would show up here.
    scroll.OnDragMoved(finger);
    EXPECT_NEAR(middle(1), 0, 1) << "the page must not jump to the finger";
    finger.position.x += isMirrored ? 60 : -60;
    scroll.OnDragMoved(finger);
    // The view goes off with the finger still down, so the end of the drag reaches an inactive
    // widget. Once it is back, it must settle on page 1 by itself.
    view.setActive(false);
    scroll.OnDragStopped(finger);
    view.setActive(true);
    screens.stage.frames(120);
    EXPECT_EQ(scroll.CurrentFocus, 1) << isMirrored;
    EXPECT_NEAR(middle(1), 0, 1) << "the page was left half turned";
    EXPECT_NE(last, CustomScrollRect::FocusDirection::Exit) << "the page must know that it is back";

    for (const int page : {2, 3}) scroll.FocusOnPoint(page);  // there are only three
    EXPECT_EQ(last, CustomScrollRect::FocusDirection::Exit);
    screens.stage.frames(120);
    EXPECT_EQ(scroll.CurrentFocus, 2);
    EXPECT_NEAR(middle(2), 0, 1);

    // The wheel starts on page 2, and positive amounts turn back: 100 leads to page 1. The first
    // -60 changes nothing and the second leads to page 2, so small amounts add up across frames.
    // On the last page -100 has no effect, and 300 goes back two pages at once.
    for (const auto& [wheel, page] : {std::pair{100.0f, 1}, {-60, 1}, {-60, 2}, {-100, 2}, {300, 0}}) {
      scroll.OnScroll({}, wheel);
      screens.stage.frames(120);
      EXPECT_EQ(scroll.CurrentFocus, page) << wheel;
    }
    // Mirroring holds for the whole interface, so it is taken back before other tests run.
    engine::mirrorInterface(false);
  }
}

// Five pages open on the middle one, index 2, and visibleNeighbours counts the pages shown on each
// side of it: 1 shows pages 1 to 3, 2 shows all five. The comparison is exact, so no page may
// still be fading after three frames.
TEST(Pages, AreVisibleOnBothSidesOfTheMiddle) {
  for (const auto& [neighbours, shares] :
       {std::pair{0, std::vector<float>{0, 0, 1, 0, 0}}, {1, {0, 1, 1, 1, 0}}, {2, {1, 1, 1, 1, 1}}}) {
    kit::Screens screens;
    engine::SceneObject& view = engine::makeObject("View", screens.canvas);
    view.add<engine::Rect>().setSizeDelta({800, 1000});
    engine::SceneObject& content = engine::makeObject("Pages", &view);
    content.add<engine::Rect>().setSizeDelta({4000, 1000});
    content.add<engine::GridLayout>().cellSize = glm::vec2(800, 1000);
    for (size_t i = 0; i < shares.size(); ++i) {
      engine::SceneObject& page = engine::makeObject("Page", &content);
      page.add<engine::Rect>();
      page.add<engine::OpacityGroup>();
    }
    auto& scroll = view.add<CustomScrollRect>();
    scroll.m_Content = content.need<engine::Rect>();
    scroll.visibleNeighbours = neighbours;
    scroll.SnapWhenReady = 2;
    screens.stage.frames(3);
    std::vector<float> alphas;
    for (const engine::SceneObject* page : content.children())
      alphas.push_back(page->get<engine::OpacityGroup>()->alpha);
    EXPECT_EQ(alphas, shares) << neighbours;
  }
}

// The content has no GridLayout here, so there is no cell size to tell one page from the next.
// Both pages must then stay opaque and take touches, although only the first is the one to snap
// to.
TEST(Pages, WithoutAGridAreAllVisible) {
  kit::Screens screens;
  engine::SceneObject& view = engine::makeObject("View", screens.canvas);
  view.add<engine::Rect>().setSizeDelta({800, 1000});
  engine::SceneObject& content = engine::makeObject("Pages", &view);
  content.add<engine::Rect>().setSizeDelta({800, 1000});
  auto& scroll = view.add<CustomScrollRect>();
  scroll.m_Content = content.need<engine::Rect>();
  scroll.SnapWhenReady = 0;
  const engine::OpacityGroup* groups[2];
  for (const engine::OpacityGroup*& group : groups) {
    engine::SceneObject& page = engine::makeObject("Page", &content);
    page.add<engine::Rect>();
    group = &page.add<engine::OpacityGroup>();
  }
  screens.stage.frames(3);
  for (const engine::OpacityGroup* group : groups) {
    EXPECT_EQ(group->alpha, 1);
    EXPECT_TRUE(group->takesTouches);
  }
}

}  // namespace
}  // namespace game
