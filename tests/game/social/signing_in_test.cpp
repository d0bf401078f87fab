// A guest who wants to save his city is told what goes wrong on the way.
#include <gtest/gtest.h>

#include "engine/ui/label.h"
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

// The services want to know whether somebody is there before they make an account; the city does not wait for that.
using Newcomer = kit::ServedGame;
TEST_F(Newcomer, AnswersAQuestionFirst) {
  backend.fault("identity", "captcha");
  const ModelRoot& root = game.play();
  EXPECT_FALSE(root.ClientPackages->LoggedIn.Value());
  engine::SceneObject* dialog = nullptr;
  game.run([&] {
    const auto dialogs = root.UIContext->DialogRoot->children();
    dialog = dialogs.empty() ? nullptr : dialogs.back();
    return dialog && dialog->find("Answer/View");
  });
  const std::string question = dialog->find("Body")->get<engine::Label>()->text();
  static constexpr const char* words[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};
  int sum = 0;
  for (const std::string& word : base::split(question.substr(0, question.find('?')), " ")) {
    const auto found = std::ranges::find(words, word);
    if (found != std::end(words)) sum += static_cast<int>(found - words) + 1;
  }
  dialog->find("Answer/View")->get<engine::TextField>()->setText(std::to_string(sum));
  engine::tell(dialog->find("Choices/Done")->get<engine::Button>()->tapped);
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
}

}  // namespace
}  // namespace game
