#include "sdk/forms/game_object_util.h"
#include "sdk/forms/kiln_heart_beat.h"
#include "sdk/forms/kiln_task_util.h"
#include "tests/kit/scene/stage.h"

using namespace sdk;

namespace {

class OldScene : public testing::Test {
 protected:
  kit::Stage stage_;
};

class Script : public engine::Component {};

}  // namespace

template <>
struct base::Fields<Script> {
  static constexpr std::array<Entry, 0> list{};
};

TEST_F(OldScene, ShowsSpritesAmongItsModels) {
  engine::Sprite flag;
  flag.name = "Flag";
  flag.texture = std::make_shared<engine::Texture>(4, 2);
  flag.size = {4, 2};
  SpriteRenderer& renderer = SpriteUtil::CreateSpriteRendererObject(flag);
  const engine::Ref<engine::SceneObject> object(&renderer.object());
  SpriteUtil::SetColor(object, {1, 0, 0});
  const engine::Mesh& mesh = *object->get<engine::MeshFilter>()->mesh();
  EXPECT_EQ(mesh.bounds().high, glm::vec3(2, 1, 0));  // around its middle
  EXPECT_EQ(mesh.vertices()[0].color, (engine::Color32{255, 0, 0, 255}));

  SpriteUtil::FitSpriteToRect(*object, {{10, 20}, {16, 22}}, 5);
  EXPECT_EQ(object->transform().localPosition(), glm::vec3(10, 20, 5));
  EXPECT_EQ(object->transform().localScale(), glm::vec3(3, 2, 1));
  renderer.order = 4;
  engine::SceneObject& twin = engine::makeObject("twin");
  EXPECT_EQ(GameObjectUtil::CloneSprite(*object, twin)->order, 4);
  EXPECT_EQ(twin.transform().localScale(), glm::vec3(3, 2, 1));
  SpriteUtil::SetSortingOrder(object, 3);
  EXPECT_EQ(renderer.order, 0);
}

TEST_F(OldScene, SendsAHeartbeatEachFrame) {
  auto& script = engine::makeObject("script").add<Script>();
  KilnHeartBeat heart(script);
  int beats = 0;
  const auto counted = heart.HeartBeat.on([&] { ++beats; });
  stage_.frames(3);
  EXPECT_EQ(beats, 3);
  engine::destroy(engine::Ref<engine::SceneObject>(&script.object()));
  stage_.frames(3);
  EXPECT_EQ(beats, 3);
}

TEST_F(OldScene, RunsRoutinesByName) {
  const base::TaskSource<> unknown;
  EXPECT_FALSE(forms::TaskUtil::ToKilnCoroutine(unknown.task()));  // the engine is not registered yet
  forms::registerKilnTaskUtil();
  int steps = 0;
  const auto count = [](int* steps) -> engine::Routine {
    for (; *steps < 4; ++*steps) co_yield engine::Seconds{100};
  };
  const auto ended = forms::TaskUtil::RunKilnCoroutine(std::make_shared<engine::Routine>(count(&steps)));
  for (int i = 0; i < 5; ++i) forms::TaskUtil::PumpKilnCoroutines();  // no waiting for the time
  EXPECT_EQ(steps, 4);
  EXPECT_TRUE(ended.succeeded());

  std::vector<engine::Routine> waiting;
  for (int i = 0; i < KilnTaskUtil::MaxKilnCoroutines; ++i)
    waiting.push_back(KilnTaskUtil::ToKilnCoroutineInternal(unknown.task()));
  EXPECT_THROW(KilnTaskUtil::ToKilnCoroutine(unknown.task()), base::BadOperation);
  waiting.clear();
  EXPECT_TRUE(KilnTaskUtil::ToKilnCoroutine(unknown.task()));
}
