// When players can't play on, and what they are told.
#include <gtest/gtest.h>

#include "game/data/records/setting.h"
#include "game/entry/force_upgrade.h"
#include "game/entry/game_component.h"
#include "game/shell/translate.h"
#include "game/ui/screens/save_dialogs.h"
#include "tests/kit/editable.h"
#include "tests/kit/screens/screens.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

TEST(StartGates, ExplainWhyTheGameCannotContinue) {
  kit::Screens screens;
  const auto set = [&](const char* id, const char* value) {
    kit::editable<ProtoSetting>(screens.db, id)->stringValue = value;
  };
  const std::pair<std::function<void()>, std::string> cases[] = {
      {ForceUpgrade::Show, T("Startup", "Force_Upgrade_Title")},
      {[] { ShowLocalSaveFailure(); }, T("Dialogs", "LocalSaveFailure_Dialog_Title")},
      {[&] { ShowServerRollback(screens.db); }, T("Dialogs", "Server_Rollback_Dialog_Title")}};
  set("server_rollback_dialog_ON_OFF", "ON");
  for (const auto& [show, title] : cases) {
    show();
    screens.stage.frames(5);
    EXPECT_EQ(screens.text("Title"), title);
    screens.systems->BackButton.OnBackButton();
    screens.stage.frames(60);
    const bool stays = title == cases[0].second;
    EXPECT_EQ(screens.dialog() != nullptr, stays) << title;
    if (stays) ToDoList::Instance().Controller()->Exit();
    screens.stage.frames(60);
  }
  set("server_rollback_dialog_ON_OFF", "on");
  ShowServerRollback(screens.db);
  screens.stage.frames(5);
  EXPECT_FALSE(screens.dialog());
}

TEST(StartGates, OldGamesAreSentToTheStore) {
  kit::Screens screens;
  auto* least = kit::editable<ProtoSetting>(screens.db, "force_upgrade_android_version");
  ASSERT_TRUE(least);
  for (const auto& [text, number] : {std::pair{"16", 16}, {"many", 0}, {"", 0}}) {
    least->stringValue = text;
    EXPECT_EQ(ForceUpgrade::GetMinAbexVersionForPlatform(sdk::Platform::Android, screens.db), number) << text;
  }
  EXPECT_EQ(ForceUpgrade::GetMinAbexVersionForPlatform(sdk::Platform::Web, screens.db), 0);
  for (const int newer : {0, 1}) {
    least->stringValue = std::to_string(ApplicationInfo::Version() + newer);
    EXPECT_EQ(ForceUpgrade::IsForceUpgradeRequired(screens.db), newer > 0);
  }
}

// Whatever else a new city wants to show: nothing covers the way to the store.
TEST(StartGates, StopAnOldGameBeforeItsCity) {
  kit::Start start;
  start.begin();
  const auto game = [] { return GameComponent::Instance(); };
  start.run([&] {
    auto* least = game() ? kit::editable<ProtoSetting>(game()->ProtoDB, "force_upgrade_android_version") : nullptr;
    if (least) least->stringValue = "2000000000";
    return game() && (game()->DLCStartupBlocked.Value() || game()->DLCStartupComplete.Value());
  });
  EXPECT_FALSE(game()->DLCStartupComplete.Value());
  EXPECT_FALSE(base::fileExists(start.player.file("DLC/crashCount.bin"))) << "the game has not crashed";
  for (int minute = 0; minute < 3; ++minute) {
    start.stage.frames(600, 0.1);
    ModelRoot::Instance().BackButtonStack->OnBackButton();
    ASSERT_TRUE(ToDoList::Instance().Controller());
    EXPECT_EQ(ToDoList::Instance().Controller()->Name(), "GenericDialog");
    EXPECT_FALSE(ToDoList::OuterInstance().Controller());
  }
}

}  // namespace
}  // namespace game
