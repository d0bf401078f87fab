// The shell's promised names: one table for each group of calls.
#include <gtest/gtest.h>

#include "engine/draw/mesh_renderer.h"
#include "engine/motion/animator.h"
#include "engine/motion/particles.h"
#include "game/forms/game_helper.h"
#include "game/forms/other_games.h"
#include "game/forms/shell_tools.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(ShellForms, LooselyTypedValuesAreConverted) {
  const base::Value map =
      base::Value::map({{"half", 2.5}, {"large", (int64_t{1} << 32) + 1}, {"none", base::Value()}, {"word", "city"}});
  EXPECT_EQ(BlobHelpers::GetOrDefault<int32_t>(map, "half", 9), 2);
  // The value is 2^32 + 1, and narrowing keeps its low 32 bits, which leaves 1. It is neither
  // refused nor replaced by the default.
  EXPECT_EQ(BlobHelpers::GetOrDefault<uint32_t>(map, "large", 9), 1u);
  // A key that holds null gives zero. The default of 9 is for a key that is missing, as on the
  // next line.
  EXPECT_EQ(BlobHelpers::GetOrDefault<int64_t>(map, "none", 9), 0);
  EXPECT_EQ(BlobHelpers::GetOrDefault<int64_t>(map, "missing", 9), 9);
  EXPECT_EQ(BlobHelpers::GetOrDefault<std::string>(map, "word", ""), "city");
  // A word that isn't a number throws, so the default doesn't hide a value of the wrong kind.
  EXPECT_THROW(BlobHelpers::GetOrDefault<int32_t>(map, "word", 9), base::Error);

  // A colon separates parameters just like an ampersand, so "c" becomes a key with an empty value.
  // Each part is split at its first equals sign, which keeps "e=f" whole.
  const auto query = UriExtensions::DecodeQueryParameters("https://city.example/go?a=1&b=x%20y:c&d=e=f");
  EXPECT_EQ(query, (base::OrderedMap<std::string, std::string>{{"a", "1"}, {"b", "x y"}, {"c", ""}, {"d", "e=f"}}));
  // A repeated key is refused instead of letting one of the values win.
  EXPECT_THROW(UriExtensions::DecodeQueryParameters("go?a=1&a=2"), base::BadArgument);

  double number = 5;
  EXPECT_TRUE(QorvaneConvert::TryParseFlexible("1,234.5", number));
  EXPECT_EQ(number, 1234.5);
  EXPECT_FALSE(QorvaneConvert::TryParseFlexible("many", number));
  // A failed parse overwrites the earlier 1234.5 with zero, so callers can't keep a default in the
  // variable.
  EXPECT_EQ(number, 0);
}

TEST(ShellForms, AMessageIsInsertedOnceInTheOrderOfTime) {
  const auto message = [](int64_t time, const char* text) {
    ChatMessage made{.Text = text, .CreationTime = {time}};
    made.Metadata = base::Value::map({{"kind", "text"}});  // alike, but each has its own
    return std::make_shared<const ChatMessage>(std::move(made));
  };
  ObservableList<ChatMessagePtr> list;
  // An empty list stays empty: there is no message to place the new one against.
  MessageExtensions::TryInjectMessage(list, message(1, "alone"));
  EXPECT_EQ(list.Count(), 0);
  for (const int64_t time : {10, 20}) list.Add(message(time, time == 10 ? "first" : "second"));
  // The message of time 15 goes between 10 and 20. The one of time 16 has the same content and is
  // dropped, although its time and its metadata object are its own. The last one goes to the end.
  for (const int64_t time : {15, 16, 30})
    MessageExtensions::TryInjectMessage(list, message(time, time < 20 ? "new" : "last"));
  std::string all;
  for (const ChatMessagePtr& one : list) all += one->Text + " ";
  EXPECT_EQ(all, "first new second last ");
}

TEST(ShellForms, ObjectsAreFoundByPartsOfTheirNames) {
  kit::Stage stage;
  RegisterOtherGames();
  EXPECT_FALSE(MapRegionManager::Instance());
  engine::SceneObject& canvas = engine::makeObject("Canvas(Clone)");
  engine::SceneObject& panel = engine::makeObject("Panel", &canvas);
  engine::SceneObject& button = engine::makeObject("Button(Clone)", &panel);
  // The suffix "(Clone)" is left out of the comparison, so a path fits instances as well as the
  // originals.
  EXPECT_TRUE(GameHelper::IsValidPath(button, "Canvas/Panel/Button"));
  // A path that names more levels than the object has above it doesn't match.
  EXPECT_FALSE(GameHelper::IsValidPath(button, "Scene/Canvas/Panel/Button"));
  EXPECT_EQ(GameHelper::FindObjectsByName("Butt", true).size(), 1u);
  GameHelper::SetLayer(canvas, 8);
  // The button is two levels below the canvas, so the layer has to be passed on through the whole
  // tree.
  EXPECT_EQ(button.layer(), 8);
  canvas.transform().setLocalScale({2, 2, 2});
  panel.transform().setPosition({1, 2, 3});
  engine::SceneObject& other = engine::makeObject("Other");
  GameHelper::MatchWorld(other.transform(), panel.transform());
  EXPECT_EQ(other.transform().position(), panel.transform().position());
  // The panel gets its size of 2 from the canvas. The other object has no parent, so matching the
  // panel in the world has to put the 2 into its own local scale.
  EXPECT_EQ(other.transform().localScale(), glm::vec3(2));
}

TEST(ShellForms, EffectsChangeTheirColourAndGraphicsAreHidden) {
  kit::Stage stage;
  engine::SceneObject& fair = engine::makeObject("Fair");
  engine::SceneObject& closed = engine::makeObject("Closed", &fair);
  auto& animator = fair.add<engine::Animator>();
  auto& wall = closed.add<engine::MeshRenderer>();
  auto& sparks = fair.add<engine::ParticleSystem>();
  // The child with the renderer is switched off first, to check that inactive objects are reached
  // as well.
  closed.setActive(false);
  GameHelper::SetEffectColor(&fair, {1, 0, 0, 1});
  EXPECT_EQ(sparks.startColor, engine::Color(1, 0, 0, 1));
  GameHelper::DisableGraphics(&fair);
  EXPECT_FALSE(animator.enabled() || wall.enabled());
  GameHelper::DisableGraphics(nullptr);

  auto& far = engine::makeObject("Far").add<engine::Camera>();
  auto& near = engine::makeObject("Near").add<engine::Camera>();
  far.mask = 1u << 3, near.mask = 1u << 3 | 1u << 8;
  engine::Camera* const cameras[] = {&far, &near};
  // Both cameras draw layer 3, and the expected one is the first in the array.
  EXPECT_EQ(GameHelper::FindCameraForLayer(3, cameras), &far);
  EXPECT_EQ(GameHelper::FindCameraForLayer(8, cameras), &near);
  EXPECT_FALSE(GameHelper::FindCameraForLayer(5, cameras));
}

}  // namespace
}  // namespace game
