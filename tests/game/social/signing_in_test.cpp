// A guest who wants to save his city is told what goes wrong on the way.
#include <gtest/gtest.h>

#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/social/accounts/accounts.h"
#include "game/ui/context/ui_context.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

struct SigningIn : kit::ServedGame {
  engine::SceneObject& await(const char* name) {  // in the dialog on top
    engine::SceneObject* found = nullptr;
    game.run([&] {
      const auto dialogs = root.UIContext->DialogRoot->children();
      found = dialogs.empty() ? nullptr : dialogs.back()->find(name);
      return found && found->active();
    });
    return *found;
  }
  const ModelRoot& root = logIn();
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
