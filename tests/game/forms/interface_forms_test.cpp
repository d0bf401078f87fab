// What older screens ask of the interface: one table for each group.
#include "game/forms/interface_forms.h"

#include <gtest/gtest.h>

#include "game/forms/interface_parts.h"
#include "tests/kit/scene/stage.h"

namespace game::forms {
namespace {

TEST(InterfaceForms, KeepValuesByTheirNames) {
  SODictionary<float> numbers;
  numbers.Set("half", 0.5f);
  float found = 1;
  EXPECT_EQ(numbers.Get("half"), 0.5f);
  EXPECT_FALSE(numbers.TryGetValue("third", found));
  EXPECT_EQ(found, 0);
  EXPECT_THROW(numbers.Add("half", 1.0f), base::BadArgument);
  EXPECT_THROW(numbers.Get("third"), base::NotFound);
  numbers.Set("word", "city");
  EXPECT_THROW(numbers.TryGetValue("word", found), base::WrongType);

  constexpr std::pair<int64_t, const char*> kTimes[] = {
      {3599, "59m59s"}, {3600, "1h0m"}, {45, "0m45s"}, {25 * 3600, "1d1h"}, {98'400, "1d3h"}};
  for (const auto& [seconds, shown] : kTimes) {
    std::string text;
    ShortTimeFormatter::AppendFormat({seconds * base::TimeSpan::kSecond}, text);
    EXPECT_EQ(text, shown);
  }
  EXPECT_EQ(PrefabDropdownAttribute("Dialogs").path, "DownloadableContent/Dialogs");
  EXPECT_TRUE(ScreenUtil::IsAspectRatio_9_16(0.56f) && !ScreenUtil::IsAspectRatio_3_4(0.56f));
}

TEST(InterfaceForms, ReleaseOnce) {
  int released = 0;
  DisposableRefCounter handle([&] { ++released; });
  handle.Dispose();
  handle.Dispose();
  EXPECT_EQ(released, 1);
  EXPECT_THROW(DisposableRefCounter(nullptr), base::BadArgument);
}

TEST(InterfaceForms, GiveBackSpareObjectsInTheirOrder) {
  kit::Stage stage;
  registerInterfaceParts();
  Pool pool;
  engine::SceneObject* spare[3];
  for (auto*& one : spare) pool.Add("row", *(one = &engine::makeObject("Spare")));
  spare[1]->add<ListOfInts>();
  EXPECT_EQ(pool.GetKnownTransforms().size(), 3u);
  EXPECT_EQ(pool.TryGet<ListOfInts>("column"), nullptr);
  EXPECT_EQ(pool.TryGet<ListOfInts>("row"), spare[1]->get<ListOfInts>()) << "the first has no list, and goes";
  EXPECT_EQ(pool.GetKnownTransforms().size(), 1u);
}

TEST(InterfaceForms, ShowLightsValuesAndWords) {
  kit::Stage stage;
  registerInterfaceParts();
  auto& lights = engine::makeObject("Lights").add<DensityViewModel>();
  for (const auto& [density, lit] : {std::pair{0, 1}, {1, 2}, {2, 3}, {5, 3}}) {
    lights.SetStopDensity(density);
    EXPECT_EQ(lights.Level1() + lights.Level2() + lights.Level3(), lit) << density;
  }
  auto& test = engine::makeObject("Test").add<TestViewModel>();
  int told = 0;
  const auto hears = test.follow("getTestClicks", [&] { ++told; });
  test.TestClick();
  EXPECT_TRUE(told == 1 && test.getTestClicks() == 1);

  const auto& projects = engine::makeObject("Projects").add<EnhancementHudViewModel>();
  stage.frame();
  EXPECT_TRUE(projects.IsInitialized());

  auto& layer = engine::makeObject("Layer").add<FlyOffTextLayer>();
  engine::SceneObject& original = engine::makeObject("Words");
  original.add<FlyOffText>();
  const engine::Ref<FlyOffText> words(layer.SpawnFlyOffText(original, {1, 2, 0}, "+5", {}, true, 1));
  bool complete = false;
  const auto ends = words->AnimationComplete.on([&](FlyOffText&) { complete = true; });
  EXPECT_EQ(words->object().parent(), &layer.object());
  stage.frames(15, 0.01);
  EXPECT_EQ(words->transform().localScale(), glm::vec3(1));
  EXPECT_FALSE(complete);
  stage.frames(130, 0.01);
  EXPECT_TRUE(complete && !words);
}

}  // namespace
}  // namespace game::forms
