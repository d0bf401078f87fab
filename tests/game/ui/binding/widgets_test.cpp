// Templates in which each kind of binder shows something of one view model.
#include "engine/motion/particles.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/widgets/button.h"
#include "game/entry/entry_types.h"
#include "game/shell/statistics.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/tween_binders.h"
#include "game/view/colors/color_palette.h"
#include "tests/kit/interface/interface.h"

namespace game {

// The view model above the widgets. Its fields are public, so a test can set one silently and then
// decide whether to notify.
class Gauge final : public ViewModelBase {
 public:
  float GetAngle() const { return angle; }
  float GetShare() const { return share; }
  std::vector<float> GetShares() const { return {0.1f, 0.5f}; }
  int32_t GetLevel() const { return level; }
  bool IsOn() const { return isOn; }
  std::string GetState() const { return state; }
  base::OptText GetMaterial() const { return material; }
  std::string GetIcon() const { return icon; }
  engine::Ref<BuildingColorPalette> GetPalette() const { return palette; }
  engine::Color GetTint() const { return {1, 0, 0}; }
  // Templates call this by its name, as a bound function and as the action of a button; the new
  // level tells that it ran, and how often.
  void Begin() { SetProperty(level, level + 1, "GetLevel"); }

  float angle = 90, share = 0.5f;
  int32_t level = 0;
  bool isOn = true;
  std::string state = "Open", icon = "probe_icon";
  base::OptText material = "screen";
  engine::Ref<BuildingColorPalette> palette;
};

// Collects the text of the models it is given, by which a case checks what ViewModelBinder hands
// over.
class Dial final : public ViewModelBase {
 public:
  void Initialize(ViewModelBase* parent = nullptr, std::span<const base::Any> models = {}) override {
    for (const base::Any& model : models) receivedModels += model.text() + " ";
    ViewModelBase::Initialize(parent, models);
  }
  std::string receivedModels;
};

}  // namespace game
BINDABLE(Gauge, ViewModelBase, GetAngle, GetShare, GetShares, GetLevel, IsOn, GetState, GetMaterial, GetIcon,
         GetPalette, GetTint, Begin);
BINDABLE(Dial, ViewModelBase);

namespace {

using namespace game;
using engine::SceneObject;

struct Widgets : testing::Test {
  kit::Interface shown;
  Gauge* gauge = nullptr;
  std::vector<std::string> faults;

  Widgets() {
    // Set first, so that faults during the registration are caught as well.
    engine::sendFaultsTo({[this](const std::string& text, std::exception_ptr) { faults.push_back(text); }});
    RegisterGameTypes();
    // Templates name these two as strings, so they must be registered before show() reads one.
    engine::registerComponents<Gauge, Dial>();
    engine::makeObject("Driver").add<QTween>();
    // This icon is a template whose picture lies one level down; UISpriteBinder has to find the
    // sprite there.
    shown.write("probe_icon.json",
                R"({"Rect": {}, "children": [{"Rect": {}, "Picture": {"sprite": "stickers/close"}}]})");
  }
  ~Widgets() override {
    // The handler captures this fixture and must not outlast it.
    engine::sendFaultsTo({});
    // Applies to each test of this fixture: even names that do not exist, such as "Nobody" and
    // "GetNobody", must pass without a fault.
    EXPECT_EQ(faults, std::vector<std::string>());
  }
  // One widget below the view model.
  SceneObject& show(const std::string& components) {
    // `components` is a run of JSON members that continues the widget's object after "Rect", so it
    // has no braces around it and no comma at its end.
    SceneObject& root = shown.show(
        R"({"Rect": {"anchors": "fill"}, "Gauge": {}, "children": [{"name": "Widget", "Rect": {"size": [200, 60]}, )" +
        components + "}]}");
    gauge = root.get<Gauge>();
    gauge->palette = engine::load<BuildingColorPalette>("Palettes/roof_blue");
    gauge->Initialize();
    // Three seconds, long enough for the short slides in the templates to end before a test looks
    // at the widget.
    shown.frames(60, 0.05);
    return root.child<engine::Rect>("Widget").object();
  }
};

TEST_F(Widgets, ShowWhatTheirViewModelSays) {
  // Ends with a comma so that a binder can follow it in the same template.
  constexpr const char* kAnimator =
      R"("Animator": {"controller": {"type": "AnimatorController", "parameters": [{"name": "level", "kind": "Float"}, {"name": "on", "kind": "Bool"}], "states": [{"name": "Rests"}]}}, )";
  // Whole hundredths avoid comparing floating-point text: 0.5 becomes "50", an angle of 90 "9000".
  const auto number = [](float value) { return std::to_string(std::lround(value * 100)); };
  struct Case {
    std::string components;
    std::function<std::string(SceneObject&)> seen;
    const char* expected;
  };
  // Some results in numbers: GetShares[5] falls back on the last share, and 0.5 * 90 gives 45
  // degrees. The share 0.5 of a clip of 2 seconds is the time 1, where the scale is midway between
  // 1 and 3, so 2. The angle of 90 with the multiplier 2 gives 180.
  const Case cases[] = {
      {R"("UIRotationBinder": {"bindZRotation": "GetAngle", "duration": 0.2})",
       [&](SceneObject& o) { return number(o.transform().localEuler().z); }, "9000"},
      // Beyond the end of the list, its last number is used.
      {R"("UITransformBinder": {"binds": [{"bindProperty": "GetShares[5]", "type": "Rotation", "component": "Z", "multiplier": 90}]})",
       [&](SceneObject& o) { return number(o.transform().localEuler().z); }, "4500"},
      {R"("UITransformBinder": {"binds": [{"bindProperty": "GetAngle", "type": "Rotation", "component": "Z", "multiplier": 2}]})",
       [&](SceneObject& o) { return number(o.transform().localEuler().z); }, "18000"},
      {R"("ClipPlayer": {"playAutomatically": false, "clips": [{"type": "Clip", "tracks": [{"value": "scale.x", "keys": [[0, 1], [2, 3]]}]}]}, "UIAnimationBinder": {"bindProperty": "GetShare", "normalizedTime": true})",
       [&](SceneObject& o) { return number(o.transform().localScale().x); }, "200"},
      {R"("Picture": {}, "UIMaterialBinder": {"bindProperty": "GetMaterial"})",
       [](SceneObject& o) { return std::string(o.get<engine::Graphic>()->material ? "its own" : "the common one"); },
       "its own"},
      {R"("Picture": {}, "UIColorBinder": {"bindProperty": "GetTint"})",
       [](SceneObject& o) {
         return std::string(o.get<engine::Graphic>()->color() == engine::Color(1, 0, 0) ? "red" : "");
       },
       "red"},
      {R"("Picture": {}, "UIColorPaletteBinder": {"bindProperty": "GetPalette", "colorIndexInPalette": 99})",
       [](SceneObject& o) {
         // The palette has no color for index 99, so the picture keeps the default one.
         return std::string(o.get<engine::Graphic>()->color() == engine::Color() ? "left alone" : "");
       },
       "left alone"},
      // The sprite is in a template of that name.
      {R"("Picture": {}, "UISpriteBinder": {"bindProperty": "GetIcon"})",
       [](SceneObject& o) { return std::string(o.get<engine::Picture>()->sprite); }, "stickers/close"},
      {R"("Picture": {}, "UISpriteBinder": {"bindProperty": "GetNobody", "fallbackToDefault": true, "_defaultSprite": "stickers/quest"})",
       [](SceneObject& o) { return std::string(o.get<engine::Picture>()->sprite); }, "stickers/quest"},
      {R"("ParticleSystem": {"shape": "Sphere", "radius": 10}, "UIParticleSizer": {"MatchTransformWidth": true, "MatchTransformHeight": true, "MapEmissionRate": true, "MinMaxTransformWidth": [100, 300], "MinMaxEmissionRate": [10, 30]})",
       [&](SceneObject& o) {
         // The widget measures 200 by 60. Radius times box gives half of each, 100 and 30; the
         // width 200 is midway from 100 to 300, so the rate is midway from 10 to 30, which is 20.
         const auto& system = *o.get<engine::ParticleSystem>();
         return number(system.radius * system.box.x) + " " + number(system.radius * system.box.y) + " " +
                number(system.rate);
       },
       "10000 3000 2000"},
      {R"("ParticleSystem": {"shape": "Edge"}, "UIParticleSizer": {"MatchTransformWidth": true})",
       [&](SceneObject& o) {
         auto& system = *o.get<engine::ParticleSystem>();
         // A fixed seed makes the random places repeatable. The box alone would not show that
         // particles really spread along the edge, so at least one must be more than 20 units off
         // the centre.
         system.setSeed(7);
         system.simulate(3);
         const auto isOffCentre = [](const engine::Particle& particle) { return std::abs(particle.position.x) > 20; };
         return number(system.box.x) + (std::ranges::any_of(system.particles(), isOffCentre) ? " spread" : "");
       },
       "20000 spread"},
      {std::string(kAnimator) + R"("UIAnimatorBinder": {"Id": "level", "BindProperty": "GetShare"})",
       [&](SceneObject& o) { return number(o.get<engine::Animator>()->getFloat("level")); }, "50"},
      {std::string(kAnimator) +
           R"("UIAnimatorStateSwitchBinder": {"stateProperty": "GetState", "defaultStateInt": 0, "array": [{"state": "Closed", "data": [{"Animator": {"node": "Widget"}, "Type": "Bool", "TriggerValue": 1, "ParameterName": "on"}]}]})",
       [](SceneObject& o) { return std::string(o.get<engine::Animator>()->getBool("on") ? "on" : "off"); }, "on"},
      {R"("UIFunctionBinder": {"bindEvents": "Start", "bindFunctions": ["Begin", "Nobody"]})",
       [this](SceneObject&) { return std::to_string(gauge->level); }, "1"},
      {R"("Dial": {}, "ViewModelBinder": {"bindEvents": "Start", "bindProperties": [7, "GetState"]})",
       [](SceneObject& o) { return o.get<Dial>()->receivedModels; }, "7 Open "},
      // A group affects everything below it; without a fade the picture follows, too.
      {R"("Picture": {}, "OpacityGroup": {}, "UIAlphaBinder": {"_targetGraphic": {"node": "Widget"}, "_targetCanvas": {"node": "Widget"}, "bindProperty": "GetShare"})",
       [&](SceneObject& o) {
         return number(o.get<engine::Graphic>()->alpha()) + " " + number(o.get<engine::OpacityGroup>()->alpha);
       },
       "50 50"},
      {R"("OpacityGroup": {}, "UIAlphaBinder": {"bindProperty": "GetShare"})",
       [&](SceneObject& o) { return number(o.get<engine::OpacityGroup>()->alpha); }, "50"},
      {R"("children": [{"name": "A", "Rect": {}}, {"name": "B", "Rect": {}}], "UIStateSwitchBinder": {"stateProperty": "GetState", "defaultStateInt": 1, "array": [{"state": "X", "gameObjects": [{"node": "Widget/A"}]}, {"state": "Y", "gameObjects": [{"node": "Widget/B"}]}]})",
       [](SceneObject& o) {
         // The state "Open" is in neither entry, so defaultStateInt 1 picks the second, which
         // shows B and hides A.
         return std::string(o.find("A")->activeSelf() ? "A" : "") + (o.find("B")->activeSelf() ? "B" : "");
       },
       "B"},
  };
  // A new template for each case brings a new Gauge with its initial values, so no case depends on
  // the level or state left by another.
  for (const Case& test : cases) EXPECT_EQ(test.seen(show(test.components)), test.expected) << test.components;
}

TEST_F(Widgets, GetTheirOwnPictureBackWithoutAName) {
  const SceneObject& picture = show(
      R"("Picture": {"sprite": "stickers/quest"}, "UISpriteBinder": {"bindProperty": "GetIcon", "fallbackToDefault": true})");
  // The binder has already replaced the sprite once in show(), so it must have kept the one from
  // the template. The third pass checks that a name still works after the fallback.
  for (const std::string icon : {"probe_icon", "", "probe_icon"}) {
    gauge->icon = icon;
    gauge->NotifyPropertyChanged("GetIcon");
    EXPECT_EQ(std::string(picture.get<engine::Picture>()->sprite), icon.empty() ? "stickers/quest" : "stickers/close");
  }
}

TEST_F(Widgets, CountToANewNumberButShowTheFirstAtOnce) {
  const SceneObject& counter = show(R"("Label": {}, "UICountBinder": {"bindProperty": "GetAngle", "duration": 10})");
  const auto text = [&] { return counter.get<engine::Label>()->text(); };
  // Three of the ten seconds have passed in show(); a count up to the first value would still be
  // under way.
  EXPECT_EQ(text(), "90");
  gauge->angle = 2090;
  gauge->NotifyPropertyChanged("GetAngle");
  // After five of ten seconds the count from 90 to 2,090 must be between 1,000 and 1,999. Six more
  // seconds take it past its end.
  shown.frames(50, 0.1);
  EXPECT_EQ(text().substr(0, 2), "1,") << text();
  shown.frames(60, 0.1);
  EXPECT_EQ(text(), "2,090");
}

TEST_F(Widgets, MoveAlthoughEachFrameBringsANewValue) {
  const SceneObject& widget = show(
      R"("Label": {}, "UICountBinder": {"bindProperty": "GetAngle"}, "Slider": {}, "UISliderBinder": {"bindProperty": "GetShare", "ease": true, "ignoreEaseOnFirstBind": true})");
  // The values end at 290 and 0.7 after two seconds of steady change. A binder that went back to
  // its old start with each new value would hardly move.
  for (int i = 0; i < 20; ++i) {
    gauge->angle += 10;
    gauge->share += 0.01f;
    gauge->NotifyPropertyChanged("GetAngle");
    gauge->NotifyPropertyChanged("GetShare");
    shown.frame(0.1);
  }
  EXPECT_GT(std::stoi(widget.get<engine::Label>()->text()), 200);
  EXPECT_GT(widget.get<engine::Slider>()->value(), 0.6f);
}

TEST_F(Widgets, SlideOnFromTheValueThatIsShown) {
  const SceneObject& widget = show(
      R"("Slider": {}, "UISliderBinder": {"bindProperty": "GetShare", "ease": true, "ignoreEaseOnFirstBind": true})");
  for (const float share : {1.0f, 0.0f}) {  // the second one comes shortly before the first slide ends
    gauge->share = share;
    gauge->NotifyPropertyChanged("GetShare");
    shown.frames(share > 0 ? 9 : 1, 0.1);
  }
  // 0.9 seconds have brought the slider close to 1, and one frame towards 0 may take it down a
  // little. A slide that set out from the old 0.5 would be well below 0.7.
  EXPECT_GT(widget.get<engine::Slider>()->value(), 0.7f);
}

TEST_F(Widgets, GetTheirOwnMaterialBackWithoutAName) {
  const SceneObject& picture = show(R"("Picture": {}, "UIMaterialBinder": {"bindProperty": "GetMaterial"})");
  for (const base::OptText& without : {base::OptText(), base::OptText("")}) {
    // Setting "screen" first makes sure that there is something to take back for both ways of
    // having no name.
    for (const base::OptText& name : {base::OptText("screen"), without}) {
      gauge->material = name;
      gauge->NotifyPropertyChanged("GetMaterial");
      EXPECT_EQ(picture.get<engine::Graphic>()->material != nullptr, name == "screen");
    }
  }
}

TEST_F(Widgets, UpdateAndCountAfterTheTapHasHadItsEffect) {
  std::string kingdoms;
  const auto counts = CountTracked().on([&](const CountStat& stat) { kingdoms += stat.kingdom.value_or("") + " "; });
  SceneObject& button = show(
      R"("Button": {"tapped": [{"node": "", "call": "Begin"}]}, "Label": {"text": "?"}, "UILabelBinder": {"bindProperties": "GetState", "bindEvents": "Gesture"},
         "UITouchTrackingBinder": {"counterToken": {"stringValue": "tap"}, "kingdomToken": {"propertyValue": "GetLevel"}})");
  gauge->state = "Closed";  // without a notification
  engine::PointerEvent finger;
  button.get<engine::Button>()->OnPointerClicked(finger);
  // Begin() has raised the level from 0 to 1 by the time the tap is counted; counting first would
  // give 0. No frame has passed since the tap.
  EXPECT_EQ(kingdoms, "1 ");
  EXPECT_EQ(button.get<engine::Label>()->text(), "Closed");
}

TEST_F(Widgets, FindAViewModelThatIsAddedLater) {
  SceneObject& room = shown.show(
      R"({"Rect": {}, "children": [{"name": "Words", "Rect": {}, "Label": {}, "UILabelBinder": {"bindProperties": "GetState"}}]})");
  // The label was built without a view model above it; the gauge must be found within a frame, and
  // without a call of Initialize().
  room.add<Gauge>();
  shown.frame();
  EXPECT_EQ(room.child<engine::Label>("Words").text(), "Open");
}

TEST_F(Widgets, ReportWhenTheyHaveReachedTheirValue) {
  std::string reports;
  const auto subscription = UISliderBinder::OnSlideComplete().on([&](UISliderBinder&, const auto& event) {
    reports += event.bindProperty + " " + std::to_string(std::lround(event._targetValue * 100)) + " ";
  });
  show(R"("Picture": {}, "UISliderBinder": {"bindProperty": "GetShare", "ease": true, "easeDirection": "Positive"})");
  EXPECT_EQ(reports, "GetShare 50 ");
  gauge->share = 0.25f;  // backwards it is not animated
  gauge->NotifyPropertyChanged("GetShare");
  // No frame has passed: against the direction "Positive" the value is set at once, and that is
  // reported as well.
  EXPECT_EQ(reports, "GetShare 50 GetShare 25 ");
}

}  // namespace
