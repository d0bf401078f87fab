// The order of the hooks, and that everything of an object ends with it.
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

// Points to the log of the running Hooks fixture. It must be set before a hook runs, because
// noteHook and takeLog dereference it unchecked.
std::string* hookLog;
// Empties the log as it returns it, so an expectation sees just the hooks since the last call.
std::string takeLog() { return std::exchange(*hookLog, {}); }

class Teller : public Component {
 public:
  // Compared with the hook's name plus ":end", ":hide", ":quit" or ":throw". An empty string
  // matches none of them.
  std::string act;  // what to do inside a hook: "created:end"
  Ref<SceneObject> other;
  void onCreated() override { noteHook("created"); }
  void onEnabled() override { noteHook("enabled"); }
  void onStarted() override { noteHook("started"); }
  void onUpdate() override { noteHook("update"); }
  void onLateUpdate() override { noteHook("late"); }
  void onDisabled() override { noteHook("disabled"); }
  void onDestroyed() override { noteHook("destroyed"); }
  void onPaused(bool paused) override { noteHook(paused ? "paused" : "resumed"); }
  void onQuitting() override { noteHook("quitting"); }

 private:
  // Writes the entry before acting on it, so a hook that throws or ends its object is still in the
  // log. The first letter of the name is enough: "A(Clone)" logs "A.created".
  void noteHook(const std::string& hook) {
    if (!hookLog->empty()) *hookLog += ' ';
    *hookLog += std::string(object().name().substr(0, 1)) + "." + hook;
    if (act == hook + ":end") destroy(object());
    if (act == hook + ":hide") object().setActive(false);
    if (act == hook + ":quit") App::current().quit();
    if (act == hook + ":throw") throw base::Error("broken");
  }
};

}  // namespace
}  // namespace engine

// The tests set act and other on the template and expect them in the copy, so both are listed
// here.
template <>
struct base::Fields<engine::Teller> {
  static constexpr Entry list[] = {field<&engine::Teller::act>("act"), field<&engine::Teller::other>("other")};
};

namespace engine {
namespace {

class Hooks : public testing::Test {
 protected:
  // Runs after the member initializers, so the Tellers below are added while hookLog is not yet
  // set. That works because building a template calls no hooks.
  Hooks() { hookLog = &log; }
  // Ends the stage first, while the template still exists. Hooks that run during this can still
  // write, since log is destroyed after this body.
  ~Hooks() override {
    stage.reset();
    World::deleteTemplate(*original);
  }

  // Returns the Teller of the template, not of a copy, so a change here affects the copies made
  // later. The root needs its own case because find searches below it.
  Teller& part(std::string_view name) { return *(name == "A" ? original : original->find(name))->get<Teller>(); }

  std::string log;
  // Optional so that the destructor can end the stage before it deletes the template.
  std::optional<kit::Stage> stage{std::in_place};
  // A contains B and the inactive D; B contains C.
  SceneObject* original = [] {
    SceneObject& a = World::makeTemplate("A");
    a.add<Teller>();
    SceneObject& b = World::makeTemplate("B", &a);
    b.add<Teller>().other = a;
    World::makeTemplate("C", &b).add<Teller>().other = b;
    SceneObject& d = World::makeTemplate("D", &a);
    d.add<Teller>();
    d.setActive(false);
    return &a;
  }();
};

TEST_F(Hooks, RunInAFixedOrder) {
  SceneObject& copied = copy(*original);
  // The hooks go in passes, parents first: the last created comes before the first enabled. D is
  // inactive and gets neither.
  EXPECT_EQ(takeLog(), "A.created B.created C.created A.enabled B.enabled C.enabled");
  EXPECT_EQ(copied.name(), "A(Clone)");
  EXPECT_EQ(copied.find("C")->get<Teller>()->other, copied.find("B"))
      << "references inside the template point into the copy";

  stage->frame();
  EXPECT_EQ(takeLog(), "A.started B.started C.started A.update B.update C.update A.late B.late C.late");

  copied.setActive(false);
  EXPECT_EQ(takeLog(), "A.disabled B.disabled C.disabled");
  // D is now active itself but its parent A is not, so nothing runs until A is active again. Only
  // then does D get its created.
  copied.find("D")->setActive(true);
  stage->frame();
  EXPECT_EQ(takeLog(), "");
  copied.setActive(true);
  EXPECT_EQ(takeLog(), "D.created A.enabled B.enabled C.enabled D.enabled");

  SceneObject& shelf = makeObject("shelf");
  shelf.setActive(false);
  // Moving below an inactive parent disables B and C at once, without a frame.
  copied.find("B")->setParent(&shelf);
  EXPECT_EQ(takeLog(), "B.disabled C.disabled");
  stage->frame();
  // D starts here because this is its first frame while enabled. A does not start a second time.
  EXPECT_EQ(takeLog(), "D.started A.update D.update A.late D.late");

  stage->app->setPaused(true);
  stage->frame();
  stage->app->setPaused(false);
  // Pausing reaches the disabled B and C too. They come last because they now hang below shelf,
  // and the paused frame adds no update.
  EXPECT_EQ(takeLog(), "A.paused D.paused B.paused C.paused A.resumed D.resumed B.resumed C.resumed");

  destroy(copied);
  // Destroying the same object twice must not double its hooks.
  destroy(copied);
  destroy(shelf);
  EXPECT_EQ(takeLog(), "") << "the last hooks run at the end of the frame";
  stage->frame();
  // B and C were disabled when they moved, so they only get destroyed.
  EXPECT_EQ(takeLog(), "A.disabled D.disabled A.destroyed D.destroyed B.destroyed C.destroyed");
}

TEST_F(Hooks, ACopyBelowAnInactiveParentIsCreatedButNotEnabled) {
  SceneObject& shelf = makeObject("shelf");
  shelf.setActive(false);
  copy(*original, &shelf);
  stage->frame();
  EXPECT_EQ(takeLog(), "A.created B.created C.created");
  destroy(shelf);
  stage->frame();
  EXPECT_EQ(takeLog(), "A.destroyed B.destroyed C.destroyed D.destroyed")
      << "once each, even if the component was never active";
}

TEST_F(Hooks, ACopyIsOnlyCalledForTheUpdatesOfItsOriginal) {
  part("A").setUpdates(Component::Updates::Update);
  part("B").setUpdates(Component::Updates::LateUpdate);
  part("C").setUpdates(Component::Updates::None);
  copy(*original);
  stage->frame();
  // Drops created, enabled and started, leaving the second frame with nothing but the updates.
  takeLog();
  stage->frame();
  EXPECT_EQ(takeLog(), "A.update B.late");
}

TEST_F(Hooks, MayEndOrHideTheirOwnObject) {
  // When B ends itself in created, C is never created and neither is enabled, so no disabled
  // follows. When A hides in enabled, B and C are not enabled at all. A throw leaves the log as in
  // an undisturbed run.
  struct {
    const char *part, *act, *expected;
  } cases[] = {
      {"A", "created:end", "A.created A.destroyed B.destroyed C.destroyed D.destroyed"},
      {"B", "created:end", "A.created B.created A.enabled A.started A.update A.late B.destroyed C.destroyed"},
      {"A", "enabled:hide", "A.created B.created C.created A.enabled A.disabled"},
      {"A", "started:end",
       "A.created B.created C.created A.enabled B.enabled C.enabled A.started A.disabled B.disabled C.disabled "
       "A.destroyed B.destroyed C.destroyed D.destroyed"},
      {"B", "enabled:throw",
       "A.created B.created C.created A.enabled B.enabled C.enabled A.started B.started C.started A.update B.update "
       "C.update "
       "A.late B.late C.late"},
      {"A", "update:throw",
       "A.created B.created C.created A.enabled B.enabled C.enabled A.started B.started C.started A.update B.update "
       "C.update "
       "A.late B.late C.late"},
  };
  // The handlers set in the loop refer to its local variable reported, so an empty one must
  // replace them when the test ends.
  const base::Hold quiet([] { sendFaultsTo({}); });
  for (const auto& test : cases) {
    SCOPED_TRACE(std::string(test.part) + " " + test.act);
    part(test.part).act = test.act;
    bool reported = false;
    sendFaultsTo({[&](const std::string&, std::exception_ptr) { reported = true; }});
    const Ref<SceneObject> copied = copy(*original);
    stage->frame();
    EXPECT_EQ(takeLog(), test.expected);
    EXPECT_EQ(reported, std::string_view(test.act).ends_with("throw"));
    // Without this the next case would copy the old act as well. The copy is destroyed before the
    // log is cleared, so its last hooks do not leak into the next case.
    part(test.part).act.clear();
    destroyNow(copied);
    log.clear();
  }
}

TEST_F(Hooks, AChildMovedOutOfADyingObjectLivesOn) {
  const Ref<SceneObject> copied = copy(*original);
  stage->frame();
  const Ref<SceneObject> child = copied->find("B");
  log.clear();
  destroy(copied);
  EXPECT_FALSE(child) << "destroyed immediately, with the whole tree";
  EXPECT_EQ(child->name(), "B") << "but accessible until the end of the frame";
  // Takes B out together with its child C. Both keep updating and get no disabled, while A and D
  // end with the frame.
  child->setParent(nullptr);
  EXPECT_TRUE(child);
  stage->frame();
  EXPECT_EQ(takeLog(), "B.update C.update B.late C.late A.disabled A.destroyed D.destroyed");
  EXPECT_THROW((void)copied->name(), base::NoObject);
}

TEST_F(Hooks, AChildThatIsSavedInTimeStillStarts) {
  const Ref<SceneObject> copied = copy(*original);
  const Ref<SceneObject> child = copied->find("C");
  destroy(copied);
  log.clear();
  // The copy dies before its first frame, and C is saved only during Update. That is too late for
  // C.update, but C still gets started and late. The Ref itself tests false by then, hence
  // getUntilRemoved.
  const auto saving = stage->app->at(Phase::Update).on([&] {
    if (SceneObject* dying = child.getUntilRemoved()) dying->setParent(nullptr);
  });
  stage->frame();
  EXPECT_EQ(takeLog(), "C.started C.late A.disabled B.disabled A.destroyed B.destroyed D.destroyed");
}

class Breeder : public Component {
 public:
  // The new object starts in the same frame and creates the next, so the frame would never end
  // without a limit.
  void onStarted() override { makeObject("Young").add<Breeder>(); }
};

TEST_F(Hooks, ThatCreateObjectsWithoutEndAreStoppedWithAWarning) {
  std::string warning;
  sendFaultsTo({[&](const std::string& text, std::exception_ptr) { warning = text; }});
  // Declared after warning, so it is destroyed first and the handler is gone before the string it
  // writes to.
  const base::Hold quiet([] { sendFaultsTo({}); });
  makeObject("First").add<Breeder>();
  stage->frame();
  EXPECT_THAT(warning, testing::HasSubstr("keep creating"));
}

TEST_F(Hooks, MayEndTheGame) {
  part("A").act = "update:quit";
  copy(*original);
  // Quitting inside A.update lets the other updates and the late updates run. The quitting hooks
  // and the emptying of the world also happen within this one frame.
  stage->frame();
  EXPECT_TRUE(stage->app->quitting());
  EXPECT_THAT(log, testing::HasSubstr("A.update B.update C.update A.late")) << "the frame must finish";
  EXPECT_THAT(log, testing::HasSubstr("A.quitting"));
  EXPECT_EQ(stage->app->world().count(), 0u);
}

}  // namespace
}  // namespace engine
