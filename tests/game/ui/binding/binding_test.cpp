/*
 * Checks how binders follow the properties of a view model that they name as strings. Widgets are
 * built as templates, copied below a scene object that carries a Shop, and started by running
 * frames. Afterwards a change reaches them through NotifyPropertyChanged(), through SetProperty()
 * in Rename(), or through the observation begun by poll(). Faults are collected in the fixture,
 * where a test can look at them.
 */
#include <gmock/gmock-matchers.h>

#include "base/error/error.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/value_binders.h"
#include "tests/kit/scene/stage.h"

namespace game {

// Its public fields let a test change a value without a notification, in contrast to Rename().
class Shop final : public ViewModelBase {
 public:
  std::vector<int32_t> GetPrices() const { return {3, 10, 2'000'000'000}; }
  std::string GetName() const { return name; }
  std::string GetState() const { return state; }
  std::optional<float> GetShare() const { return share; }
  float GetBroken() const { throw base::BadOperation("no such number"); }
  int32_t reads() const { return ++read; }
  void Rename(std::string to) { SetProperty(name, std::move(to), "GetName"); }
  // From here on the view model itself watches the name frame by frame, so that a plain assignment
  // is noticed too.
  void poll() { observe("GetName", ObserveFrequency::Frame); }
  std::string name = "Bakery", state = "Open";
  std::optional<float> share;
  mutable int32_t read = 0;
};

}  // namespace game
// Binders look members up by these names. "GetNmae" is not among them, which one test relies on.
BINDABLE(Shop, ViewModelBase, GetPrices, GetName, GetState, GetShare, GetBroken, reads);

namespace {

using namespace game;
using engine::Label;
using engine::makeObject;
using engine::SceneObject;

struct Binding : testing::Test {
  kit::Stage stage;
  std::vector<std::string> faults;
  void SetUp() override {
    engine::sendFaultsTo({[this](const std::string& text, std::exception_ptr) { faults.push_back(text); }});
  }
  // The handler points into this fixture, so it has to go before the fixture does.
  void TearDown() override { engine::sendFaultsTo({}); }
  // As in templates, everything is set before the widget starts.
  template <class B, class F>
  SceneObject& widget(SceneObject& parent, F&& author) {
    SceneObject& original = engine::World::makeTemplate("Widget");
    original.add<engine::Rect>();
    original.add<Label>();
    author(original.add<B>());
    SceneObject& instance = engine::copy(original, &parent);
    engine::World::deleteTemplate(original);
    return instance;
  }
  SceneObject& addLabel(SceneObject& parent, std::string format, std::vector<BoundProperty> names) {
    return widget<UILabelBinder>(parent, [&](UILabelBinder& binder) {
      binder.stringFormat = std::move(format);
      binder.bindProperties = std::move(names);
    });
  }
  static std::string text(const SceneObject& widget) { return widget.get<Label>()->text(); }
};

TEST_F(Binding, LabelsShowWhatTheNearestViewModelSays) {
  SceneObject& street = makeObject("Street");
  auto& outer = street.add<Shop>();
  outer.name = "Street";
  // The house stands inside the street, so its labels have two shops above them and must take the
  // nearer one.
  SceneObject& house = makeObject("House", &street);
  auto& inner = house.add<Shop>();
  struct Case {
    const char* format;
    std::vector<BoundProperty> names;
    const char* shown;
  };
  const Case cases[] = {
      {"", {{"GetName"}}, "Bakery"},
      {"{0}/{1}", {{"GetPrices", 0}, {"GetPrices", 1}}, "3/10"},
      {"{0:N0}", {{"GetPrices", 2}}, "2,000,000,000"},
      {"{0}!", {{"GetPrices", 3}}, "!"},  // beyond the end of the list
      {"", {{"GetNmae"}}, ""},            // misspelt: the label keeps its text
  };
  std::vector<SceneObject*> labels;
  for (const Case& test : cases) labels.push_back(&addLabel(house, test.format, test.names));
  stage.frame();
  for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(text(*labels[i]), cases[i].shown) << i;

  outer.Rename("Avenue");
  EXPECT_EQ(text(*labels[0]), "Bakery");
  labels[0]->setActive(false);
  inner.Rename("Butcher");
  EXPECT_EQ(text(*labels[0]), "Butcher") << "hidden labels must stay up to date";
  inner.name = "Florist";
  inner.NotifyPropertyChanged("GetName", 0.5f);
  // Four frames of 0.1 seconds end at 0.4, before the delay of 0.5 is over; four more end at 0.8,
  // after it.
  for (const char* shown : {"Butcher", "Florist"}) {
    stage.frames(4, 0.1);
    EXPECT_EQ(text(*labels[0]), shown) << "half a second later";
  }
}

TEST_F(Binding, AFaultInOneWidgetDoesNotAffectOthers) {
  SceneObject& house = makeObject("House");
  auto& shop = house.add<Shop>();
  // GetBroken throws when this label is refreshed. The healthy label is added after it and could
  // miss the new name if the exception ended the notification.
  addLabel(house, "", {{"GetName"}, {"GetBroken"}});
  SceneObject& otherLabel = addLabel(house, "", {{"GetName"}});
  stage.frame();
  shop.Rename("Butcher");
  EXPECT_EQ(text(otherLabel), "Butcher");
  ASSERT_FALSE(faults.empty());
  EXPECT_THAT(faults[0], testing::HasSubstr("UILabelBinder"));
}

TEST_F(Binding, AWidgetWaitsUntilItsViewModelHasWhatItShows) {
  SceneObject& house = makeObject("House");
  auto& shop = house.add<Shop>();
  shop.share = 0.25f;
  SceneObject& bar = makeObject("Bar", &house);
  bar.add<engine::Picture>();
  SceneObject& original = engine::World::makeTemplate("Fill");
  auto& binder = original.add<UIFillBinder>();
  binder.bindProperty = {"GetShare"};
  // The target lies outside the template, so the copied binder still points to this one picture.
  binder._target = bar.get<engine::Picture>();
  engine::copy(original, &house);
  engine::World::deleteTemplate(original);
  stage.frame();
  // The share is 0.25 already, but the shop is not initialized; the picture keeps its full amount
  // until then.
  EXPECT_EQ(bar.get<engine::Picture>()->amount(), 1);
  shop.Initialize();
  shop.NotifyAllPropertiesChanged();
  EXPECT_EQ(bar.get<engine::Picture>()->amount(), 0.25f);
  shop.share.reset();  // nothing to show: it keeps its value
  shop.NotifyAllPropertiesChanged();
  EXPECT_EQ(bar.get<engine::Picture>()->amount(), 0.25f);
}

TEST_F(Binding, StatesShowTheirObjects) {
  SceneObject& house = makeObject("House");
  auto& shop = house.add<Shop>();
  shop.Initialize();
  SceneObject &x = makeObject("X", &house), &y = makeObject("Y", &house);
  widget<UIStateSwitchBinder>(house, [&](UIStateSwitchBinder& binder) {
    binder.stateProperty = {"GetState"};
    // "y" belongs to both states: going from Open to Closed must hide "x" alone.
    binder.array = {{"Open", {&x, &y}}, {"Closed", {&y}}};
    binder.defaultState = "Open";
  });
  stage.frame();
  const auto visibleNames = [&] { return std::string(x.activeSelf() ? "x" : "") + (y.activeSelf() ? "y" : ""); };
  EXPECT_EQ(visibleNames(), "xy");
  shop.state = "Closed";
  shop.NotifyPropertyChanged("GetState");
  EXPECT_EQ(visibleNames(), "y");
  // No state has this name, so the default, Open, applies.
  shop.state = "On fire";
  shop.NotifyPropertyChanged("GetState");
  EXPECT_EQ(visibleNames(), "xy");
}

TEST_F(Binding, WatchedMembersTellOfTheirChangesByThemselves) {
  SceneObject& house = makeObject("House");
  auto& shop = house.add<Shop>();
  int changes = 0;
  const auto subscription = shop.OnProperty("GetName", [&] { ++changes; });
  shop.poll();
  shop.Initialize();
  // A whole second without a change: the value is reported once at first and then no more.
  stage.frames(20, 0.05);
  EXPECT_EQ(changes, 1) << "only the first value";
  shop.name = "Butcher";
  stage.frames(5, 0.05);
  EXPECT_EQ(changes, 2);
  // Switching the view model off and on must renew the observation rather than add a second one,
  // which would count the next change twice.
  shop.setEnabled(false);
  shop.setEnabled(true);
  shop.name = "Florist";
  stage.frames(8, 0.05);
  EXPECT_EQ(changes, 3) << "only one subscription, not two";
}

}  // namespace
