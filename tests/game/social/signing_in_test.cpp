// A guest who wants to save his city is told what goes wrong on the way.
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "engine/device/preferences.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/shell/client_packages.h"
#include "game/shell/model_root.h"
#include "game/social/accounts/accounts.h"
#include "game/ui/context/ui_context.h"
#include "tests/kit/line/line.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

struct SigningIn : testing::Test {
  SigningIn() : root((engine::openPreferences(game.player.file("preferences.json")), game.play())) {
    game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  }
  ~SigningIn() override {
    game.end();
    engine::openPreferences({});
  }
  engine::SceneObject& await(const char* name) {  // in the dialog on top
    engine::SceneObject* found = nullptr;
    game.run([&] {
      const auto dialogs = root.UIContext->DialogRoot->children();
      found = dialogs.empty() ? nullptr : dialogs.back()->find(name);
      return found && found->active();
    });
    return *found;
  }
  backend::Backend backend{{.definitions = kit::shippedDefinitions()}, backend::allServices()};
  kit::Start game{backend.port()};
  const ModelRoot& root;
};

TEST_F(SigningIn, AnAddressThatTheServicesCannotCheckIsAnsweredInWords) {
  const auto connecting = Accounts::Current()->Connect(sdk::AuthenticationMethod::QorvaneEmailUnverified,
                                                       sdk::TrackAuthenticationPromptSource::SettingsPage);
  await("Address/View").get<engine::TextField>()->setText("ada@example.com");
  backend.fault("identity", "503", -1);
  engine::tell(await("SendCode").get<engine::Button>()->tapped);
  await("Trouble");
  EXPECT_FALSE(connecting.ended());  // he can try again
}

}  // namespace
}  // namespace game
