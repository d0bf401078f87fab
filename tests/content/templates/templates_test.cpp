// Every built-in file can be read and finds what it names: a misspelt field would only show when a player opens that
// screen.
#include <gtest/gtest.h>

#include <filesystem>

#include "base/io/files.h"
#include "engine/draw/types.h"
#include "engine/scene/faults.h"
#include "engine/sound/types.h"
#include "engine/ui/theme.h"
#include "engine/ui/types.h"
#include "engine/ui/widgets/types.h"
#include "game/play/player_city.h"
#include "game/proof/panel.h"
#include "game/proof/street.h"
#include "sdk/device/register_types.h"
#include "tests/kit/scene/stage.h"

namespace {

TEST(Templates, CanAllBeRead) {
  const std::string build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  if (!base::folderExists(build + "/content/built-in")) GTEST_SKIP() << "the content is not built";
  kit::Stage stage;
  engine::sendFaultsTo({[](const std::string& text, std::exception_ptr) { ADD_FAILURE() << text; }});
  engine::registerDrawTypes();
  engine::registerSoundTypes();
  engine::registerInterfaceTypes();
  engine::registerWidgetTypes();
  game::proof::registerStreetTypes();
  game::proof::registerProofTypes();
  game::registerPlayTypes();
  sdk::registerDeviceTypes();
  stage.app->assets().addFolder(build + "/content/built-in");
  stage.app->assets().addFolder(build + "/content/clips");
  engine::Theme::use("ui/theme");
  int count = 0;
  for (const std::string& path : stage.app->assets().builtInPaths()) {
    try {
      EXPECT_TRUE(engine::load<engine::Asset>(path)) << path;
      ++count;
    } catch (const base::Error& error) {
      ADD_FAILURE() << error.message();
    }
  }
  EXPECT_GT(count, 0);
}

}  // namespace
