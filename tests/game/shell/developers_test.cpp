// Tools for developers: the log on the screen and in a file, and managers by name.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "engine/scene/world.h"
#include "game/shell/bindable.h"
#include "game/shell/developer_log.h"
#include "game/shell/engine_notices.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {
struct Bakery : engine::Component {};
struct Butcher : engine::Component {};
}  // namespace
}  // namespace game

AUTHORED(Bakery);
AUTHORED(Butcher);

namespace game {
namespace {

TEST(DeveloperLog, KeepsLinesByTheirKind) {
  InGameConsoleDebugLog::Clear();
  InGameConsoleAppender screen;
  screen.WriteMessage(sdk::LogLevel::Info, "Town", "a bus", nullptr);
  screen.WriteMessage(sdk::LogLevel::Error, "Town", "a flood", std::make_exception_ptr(base::Error("rain")));
  InGameConsoleDebugLog::AddLog("by hand");
  const auto lines = InGameConsoleDebugLog::Lines();
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_TRUE(lines[0].ends_with("[Town] INFO: a bus")) << lines[0];
  EXPECT_TRUE(lines[1].ends_with("[Town] ERROR: a flood - with exception:")) << lines[1];
  EXPECT_EQ(InGameConsoleDebugLog::Lines(sdk::LogLevel::Error).size(), 1u);
  InGameConsoleDebugLog::Clear();
  EXPECT_TRUE(InGameConsoleDebugLog::Lines().empty());

  const base::TempFolder folder;
  FileAppender file(folder.file("game.log"));
  for (const char* line : {"one", "two"}) file.WriteMessage(sdk::LogLevel::Info, "Town", line, nullptr);
  EXPECT_EQ(base::readText(folder.file("game.log")), "one\ntwo\n");
}

TEST(Globals, KnowTheirManagersAsLongAsTheyLive) {
  engine::registerComponents<Bakery, Butcher>();
  kit::Stage stage;
  JXGlobals::Reset();
  engine::SceneObject& street = engine::makeObject("Street");
  street.add<Bakery>(), street.add<Bakery>(), street.add<Butcher>();
  JXGlobals::Register(street);
  JXGlobals::Register(street);
  EXPECT_EQ(JXGlobals::GetManagers<Bakery>().size(), 2u);
  EXPECT_TRUE(JXGlobals::GetManager<Butcher>("Butcher"));
  EXPECT_FALSE(JXGlobals::GetManager<Bakery>("Butcher"));
  EXPECT_TRUE(JXGlobals::GetManager<Bakery>());
  engine::destroy(street);
  stage.frame();
  EXPECT_FALSE(JXGlobals::GetManager<Bakery>());
  JXGlobals::Reset();
}

}  // namespace
}  // namespace game
