// The interface's promised API: one table for each group of calls.
#include "game/forms/interface_forms.h"

#include <gtest/gtest.h>

#include "engine/device/screen.h"
#include "game/forms/interface_parts.h"
#include "game/shell/translate.h"
#include "game/ui/binding/state_binders.h"
#include "tests/kit/interface/interface.h"
#include "tests/kit/screens/screens.h"

namespace game::forms {
namespace {

TEST(InterfaceForms, MissingValuesAndThoseOfAnotherTypeAreRefused) {
  SODictionary<float> numbers;
  numbers.Set("half", 0.5f);
  // It starts at 1 to show that a failed lookup overwrites it with 0.
  float found = 1;
  EXPECT_EQ(numbers.Get("half"), 0.5f);
  EXPECT_FALSE(numbers.TryGetValue("third", found));
  EXPECT_EQ(found, 0);
  EXPECT_THROW(numbers.Add("half", 1.0f), base::BadArgument);
  EXPECT_THROW(numbers.Get("third"), base::NotFound);
  // Set accepts a value of another type. The mistake shows when it is read, and then even
  // TryGetValue throws instead of returning false.
  numbers.Set("word", "city");
  EXPECT_THROW(numbers.TryGetValue("word", found), base::WrongType);

  // The two largest units are shown and the rest is cut off: 98,400 seconds are 1 day, 3 hours and
  // 20 minutes, shown as 1d3h. Below an hour the minutes stay even when they are 0.
  constexpr std::pair<int64_t, const char*> kTimes[] = {
      {3599, "59m59s"}, {3600, "1h0m"}, {45, "0m45s"}, {25 * 3600, "1d1h"}, {98'400, "1d3h"}};
  for (const auto& [seconds, shown] : kTimes) {
    std::string text;
    ShortTimeFormatter::AppendFormat({seconds * base::TimeSpan::kSecond}, text);
    EXPECT_EQ(text, shown);
  }
  EXPECT_EQ(PrefabDropdownAttribute("Dialogs").path, "DownloadableContent/Dialogs");
  // 9/16 is 0.5625, so 0.56 matches within a tolerance, while 3/4 is far away.
  EXPECT_TRUE(ScreenUtil::IsAspectRatio_9_16(0.56f) && !ScreenUtil::IsAspectRatio_3_4(0.56f));
}

TEST(InterfaceForms, AHandleThatIsDisposedOfTwiceReleasesOnce) {
  int released = 0;
  DisposableRefCounter handle([&] { ++released; });
  handle.Dispose();
  handle.Dispose();
  EXPECT_EQ(released, 1);
  EXPECT_THROW(DisposableRefCounter(nullptr), base::BadArgument);
}

TEST(InterfaceForms, APoolReturnsTheFirstSpareObjectWithTheWantedComponent) {
  kit::Stage stage;
  RegisterInterfaceParts();
  Pool pool;
  engine::SceneObject* spare[3];
  // The loop variable is a reference to the pointer, so the assignment fills the array while the
  // same object goes into the pool.
  for (auto*& one : spare) pool.Add("row", *(one = &engine::makeObject("Spare")));
  spare[1]->add<ListOfInts>();
  EXPECT_EQ(pool.GetKnownTransforms().size(), 3u);
  EXPECT_EQ(pool.TryGet<ListOfInts>("column"), nullptr);
  EXPECT_EQ(pool.TryGet<ListOfInts>("row"), spare[1]->get<ListOfInts>())
      << "the first object has no list and is removed";
  // Two of the three have left the pool: the first because it lacked the component, the second
  // because it was handed out.
  EXPECT_EQ(pool.GetKnownTransforms().size(), 1u);
}

TEST(InterfaceForms, OldViewModelsUpdateWhatTheyShow) {
  kit::Stage stage;
  RegisterInterfaceParts();
  auto& lights = engine::makeObject("Lights").add<DensityViewModel>();
  // One light more than the density is lit, up to the three there are: density 5 still gives 3.
  for (const auto& [density, lit] : {std::pair{0, 1}, {1, 2}, {2, 3}, {5, 3}}) {
    lights.SetStopDensity(density);
    EXPECT_EQ(lights.Level1() + lights.Level2() + lights.Level3(), lit) << density;
  }
  auto& test = engine::makeObject("Test").add<TestViewModel>();
  int told = 0;
  const auto hears = test.OnProperty("getTestClicks", [&] { ++told; });
  test.TestClick();
  EXPECT_TRUE(told == 1 && test.getTestClicks() == 1);

  const auto& projects = engine::makeObject("Projects").add<EnhancementHudViewModel>();
  stage.frame();
  EXPECT_TRUE(projects.IsInitialized());

  auto& layer = engine::makeObject("Layer").add<FlyOffTextLayer>();
  engine::SceneObject& original = engine::makeObject("Words");
  original.add<FlyOffText>();
  // The text is held in a Ref because its object is gone by the end of the test, and the Ref then
  // tests as false.
  const engine::Ref<FlyOffText> words(layer.SpawnFlyOffText(original, {1, 2, 0}, "+5", {}, true, 1));
  bool complete = false;
  const auto ends = words->AnimationComplete.on([&](FlyOffText&) { complete = true; });
  EXPECT_EQ(words->object().parent(), &layer.object());
  // After 15 frames of 0.01 the text has grown to full size but is still moving. The next 130
  // bring the total to 1.45, by which time it has announced its end and disappeared.
  stage.frames(15, 0.01);
  EXPECT_EQ(words->transform().localScale(), glm::vec3(1));
  EXPECT_FALSE(complete);
  stage.frames(130, 0.01);
  EXPECT_TRUE(complete && !words);
}

TEST(InterfaceForms, RectanglesAreMeasuredInUnitsAndPixels) {
  kit::Interface shown;
  const auto rect = [&](const char* size, const char* place) -> engine::Rect& {
    return shown.show(std::string(R"({"Rect": {"size": )") + size + R"(, "place": )" + place + "}}")
        .need<engine::Rect>();
  };
  engine::Rect &box = rect("[200, 100]", "[50, 20]"), &other = rect("[10, 10]", "[0, 0]");
  auto& canvas = shown.canvas->object().need<engine::Rect>();
  shown.frame();
  const glm::vec4 units = UIHelper::RectTransformToCanvasSpace(box, canvas);
  const glm::vec4 pixels = UIHelper::RectTransformToScreenSpace(box, *shown.canvas->camera());
  // The box is centred on its place, so its corner lies at 50 - 100 = -50 and 20 - 50 = -30,
  // measured from the middle of the canvas.
  EXPECT_EQ(glm::round(units), glm::vec4(-50, -30, 200, 100));
  // UIScale turns pixels back into units. Screen positions start at a corner and not in the
  // middle, which adds half the canvas, 400 and about 711: -50 becomes 350 and -30 becomes 681.
  EXPECT_EQ(glm::round(pixels * ResolutionToRect::UIScale()), glm::vec4(350, 681, 200, 100));
  UIHelper::MatchRectTransform(other, canvas, box);
  shown.frame();
  EXPECT_EQ(glm::round(UIHelper::RectTransformToCanvasSpace(other, canvas)), glm::round(units));
  // This is the middle of a screen of 1080 by 1920. Measured from the middle of the box, the
  // result would be about (-50, -20) and its length far above 1.
  const auto middle = UIHelper::ScreenPointToLocalPoint(box, {540, 960});
  ASSERT_TRUE(middle);
  EXPECT_LT(glm::length(*middle), 1) << "the point is relative to the parent";

  UIHelper::SetNativeResolution({1080, 1920});
  UIHelper::OverrideScreenRatio = 0.5f;
  EXPECT_EQ(UIHelper::SetOptimalResolutionForLocale("ja-JP"), 0.5f);
  EXPECT_EQ(engine::screen().size(), glm::ivec2(540, 960));
  // The override and the screen size are shared by the whole process, so they are put back for the
  // tests that follow.
  UIHelper::OverrideScreenRatio.reset();
  engine::screen().request({0, 0});
  const float scale = ResolutionToRect::UIScale();
  engine::screen().setNative({0, 0});
  EXPECT_EQ(ResolutionToRect::UIScale(), scale) << "a minimised window keeps its scale";
  engine::screen().setNative({1080, 1920});
}

// A bright card of a panel 400 wide: how wide the dark pieces beside it are.
TEST(InterfaceForms, APanelDarkensAroundOneOfItsPieces) {
  kit::Interface shown;
  RegisterInterfaceParts();
  // Near covers 40 to 100 of the panel. Far covers 330 to 430 and so sticks out by 30 on the
  // right.
  engine::SceneObject& panel = shown.show(R"({"Rect": {"size": [400, 100]}, "children": [
    {"name": "Near", "Rect": {"anchors": "left", "place": [40, 0], "size": [60, 100]}},
    {"name": "Far", "Rect": {"anchors": "right", "place": [30, 0], "size": [100, 80]}},
    {"name": "Left", "Rect": {"anchors": "left", "size": [1, 1]}},
    {"name": "Right", "Rect": {"anchors": "right", "size": [1, 1]}},
    {"name": "Scrim", "Rect": {"pivot": [0, 0], "size": [1, 1]}, "ProjectPanelScrim": {
      "_left": {"node": "Left"}, "_right": {"node": "Right"}, "_targets": [{"node": "Near"}, {"node": "Far"}]}}]})");
  shown.frame();
  const auto sizes = [&] {
    std::string all;
    for (const char* piece : {"Left", "Right", "Scrim"}) {
      const glm::vec2 size = panel.find(piece)->need<engine::Rect>().size();
      all += std::to_string(std::lround(size.x)) + "x" + std::to_string(std::lround(size.y)) + " ";
    }
    return all;
  };
  const engine::Ref<engine::SceneObject> scrim(panel.find("Scrim"));
  // The widths are those of the left piece, the right piece and the scrim: 40 + 60 + 300 = 400 for
  // Near. For Far the right piece would be -30 wide and is held at 0. The targets 2 and -1 do not
  // exist, and Near stays bright.
  const std::pair<int32_t, const char*> rows[] = {{0, "40x100 300x100 60x100 "},
                                                  {2, "40x100 300x100 60x100 "},
                                                  {-1, "40x100 300x100 60x100 "},
                                                  {1, "330x100 0x100 100x80 "}};
  for (const auto& [target, expected] : rows) {
    // SetTarget is reached by its name here, with the number wrapped in an Any; the direct call
    // below passes a pointer instead.
    EXPECT_EQ(engine::callByName(scrim, "SetTarget", base::Any(target)), 1);
    EXPECT_EQ(sizes(), expected) << target;
    const auto bright = panel.find(target == 1 ? "Far" : "Near")->need<engine::Rect>().corners();
    EXPECT_EQ(scrim->need<engine::Rect>().corners()[0], bright[0]) << target;
  }
  scrim->need<ProjectPanelScrim>().SetTarget(nullptr);
  // Without a target there is no bright gap, and the two dark pieces meet in the middle.
  EXPECT_EQ(sizes(), "200x100 200x100 0x0 ");
}

TEST(InterfaceForms, CallsWithoutARunningGameDoNothing) {
  // No stage or screens are built in this test, so each call has to cope without a game.
  EXPECT_EQ(OfflineDialogController::GetOnlineStat(), "offline");
  EXPECT_EQ(UICamera::mainCamera(), nullptr);
  UIRootViewModel::SelectBuildZone(ZoneType::HOME);
}

TEST(InterfaceForms, OldCallsOpenTheScreensOfToday) {
  kit::Screens shown;
  RegisterInterfaceParts();
  EXPECT_EQ(UICamera::currentCamera(), shown.root.UIContext->UICamera.get());
  const std::pair<std::function<void()>, const char*> screens[] = {
      {[] { OutOfCurrencyDialogController::Show(5, {}); }, "OutOfCurrencyDialog"},
      {[] { DiagramDialogController::Show("merging"); }, "DiagramDialog"},
      {[] { GenericForcedDialogController::Show({}, "Okay", "Okay", "Okay", ""); }, "GenericForcedDialog"},
  };
  for (const auto& [show, name] : screens) {
    show();
    const auto* top = dynamic_cast<game::ModalController*>(ToDoList::Instance().Controller());
    ASSERT_TRUE(top) << name;
    EXPECT_EQ(top->Name(), name);
    // The dialog must be closed before the next round, since the check looks at the controller on
    // top.
    ToDoList::Instance().Controller()->OnBackButton();
    shown.stage.frames(60);  // a sheet sinks first
  }
  shown.faults.clear();  // these tests lack the houses that the sheet about merging shows

  auto& model = engine::makeObject("Model", shown.canvas).add<TestViewModel>();
  // The value is set before Initialize, and the sign is a child of the model, whose getTestString
  // its binder names below.
  model.testString = "Broken";
  model.Initialize();
  engine::SceneObject& sign = engine::makeObject("Sign", &model.object());
  sign.add<engine::Rect>();
  sign.add<engine::Label>();
  auto& words = sign.add<LocalizedText>();
  words.LocKey = "Okay";
  shown.stage.frame();
  EXPECT_EQ(sign.get<engine::Label>()->text(), T("Dialogs", "Okay"));
  auto& chooses = sign.add<UILocKeySwitchBinder>();
  chooses.stateProperty = {"getTestString"};
  // The binder picks the key that belongs to the state "Broken" and so replaces the key "Okay"
  // that the label showed until now. The text changes with the next frame.
  chooses.locKeys = {{"Broken", "Browser_Error_Title"}};
  shown.stage.frame();
  EXPECT_EQ(sign.get<engine::Label>()->text(), T("Dialogs", "Browser_Error_Title"));
  EXPECT_EQ(shown.faults, std::vector<std::string>());
}

}  // namespace
}  // namespace game::forms
