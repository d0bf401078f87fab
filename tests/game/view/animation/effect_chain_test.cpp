/*
 * Plays effects through an EffectChain frame by frame and checks their order, the lock on touches
 * and what happens when the chain is cut short. Callbacks append a letter or word to a shared log,
 * so its text shows which effects have run and in which order. The last test compares the two
 * clocks on which schedulers can run.
 */
#include "game/view/animation/effect_chain.h"

#include <gtest/gtest.h>

#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "game/input/locks.h"
#include "game/view/animation/kiln_schedulers.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

struct Effects : testing::Test {
  kit::Stage stage;
  engine::SceneObject& moment = engine::makeObject("Moment");
  EffectChain& chain = moment.add<EffectChain>();
  std::string callLog;
  std::function<void()> logAppender(const char* text) {
    return [this, text] { callLog += text; };
  }
  std::shared_ptr<AnimatedCallback> loggingCallback(const char* text) {
    return std::make_shared<AnimatedCallback>(logAppender(text));
  }
};

TEST_F(Effects, PlayOneAfterTheOther) {
  const auto callback = loggingCallback("b");
  // While NeedToWait is set, the chain stays at this callback even after it was called, so "c" has
  // to wait until the flag is cleared.
  callback->NeedToWait = true;
  callback->SetBlocking(true);
  chain.Add(std::make_shared<AnimatedDelay>(loggingCallback("a"), AnimationModifiers::CreateDelay(0.25f).Delay));
  chain.Add(callback);
  chain.Add(loggingCallback("c"));
  // Three frames make 0.3 seconds, a little more than the delay of 0.25, yet the log is still
  // empty. The fourth frame runs "a" and "b" together.
  stage.frames(3, 0.1);
  EXPECT_EQ(callLog, "") << "it starts in the frame after the delay";
  EXPECT_TRUE(InputDisablerSystem::IsDisabled());
  stage.frame(0.1);
  EXPECT_EQ(callLog, "ab");
  stage.frames(5, 0.1);
  EXPECT_EQ(callLog, "ab") << "the chain is paused";
  callback->NeedToWait = false;
  stage.frames(2, 0.1);
  EXPECT_EQ(callLog, "abc");
  EXPECT_FALSE(chain.Running());
  EXPECT_FALSE(InputDisablerSystem::IsDisabled());

  chain.Add(After(9, logAppender("d")));
  chain.Add(loggingCallback("e"));
  // Finish runs everything that is left at once and in order, without the 9 seconds and without a
  // frame. Switching the object off, as below, drops what is left instead: "f" never appears.
  chain.Finish();
  EXPECT_EQ(callLog, "abcde");
  chain.Add(After(9, logAppender("f")));
  stage.frame();
  moment.setActive(false);
  EXPECT_FALSE(InputDisablerSystem::IsDisabled()) << "an interrupted chain must enable touches again";
  EXPECT_EQ(callLog, "abcde");
}

TEST_F(Effects, ParticlesAreRemovedWhenTheyHaveEnded) {
  engine::SceneObject& sparks = engine::World::makeTemplate("Sparks");
  sparks.add<engine::ParticleSystem>().duration = 0.5f;
  // The 0.2 is the time until the next effect may start, not the life of the sparks, which fly for
  // 0.5 seconds. They are placed 25 higher and 100 nearer to the negative end of z than the given
  // point.
  chain.Add(std::make_shared<AnimatedParticles>(glm::vec3(10, 0, 0), 0.2f, moment, &sparks));
  chain.Add(loggingCallback("next"));
  stage.frame(0.1);
  ASSERT_EQ(moment.children().size(), 1u);
  EXPECT_EQ(moment.children()[0]->transform().localPosition(), glm::vec3(10, 25, -100));
  EXPECT_FALSE(InputDisablerSystem::IsDisabled());
  EXPECT_EQ(callLog, "");
  stage.frames(2, 0.1);
  EXPECT_EQ(callLog, "next") << "the next effect starts while they are still flying";
  EXPECT_EQ(moment.children().size(), 1u);
  stage.frames(4, 0.1);
  EXPECT_TRUE(moment.children().empty());

  chain.Add(std::make_shared<AnimatedParticles>(glm::vec3(0), 0, moment, &sparks));
  chain.Add(After(0.2f, logAppender("late")));
  stage.frame(0.1);
  // The waiting callback would have run within the next three frames. Dropping it leaves the
  // sparks alone, as they have already started.
  chain.DropWaiting();
  stage.frames(3, 0.1);
  EXPECT_EQ(moment.children().size(), 1u) << "they must not vanish in mid-air";
  EXPECT_EQ(callLog, "next");
  engine::World::deleteTemplate(sparks);
}

TEST(Schedulers, OneStopsWithTheGameAndOneContinues) {
  kit::Stage stage;
  const KilnSimulationTimeScheduler game;
  const KilnRealtimeScheduler real;
  const auto before = std::pair(game.Elapsed(), real.Elapsed());
  // A scale of 0 stops the game's time, while ten frames of 0.1 seconds still add 1000
  // milliseconds to the real one.
  stage.app->time().scale = 0;
  stage.frames(10, 0.1);
  EXPECT_EQ(game.Elapsed().ticks, before.first.ticks);
  EXPECT_EQ((real.Elapsed().ticks - before.second.ticks) / base::TimeSpan::kMillisecond, 1000);
}

}  // namespace
}  // namespace game
