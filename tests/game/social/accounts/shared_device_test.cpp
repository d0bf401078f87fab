// Several people play on one device, and the game may be closed at any question. A login leads to the city that was
// played with it, and no new city begins unasked.
#include <gtest/gtest.h>

#include <map>

#include "backend/players/accounts.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "engine/ui/widgets/text_field.h"
#include "game/entry/game_component.h"
#include "game/shell/local_player_info.h"
#include "game/social/accounts/account_screens.h"
#include "game/social/accounts/accounts.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/tasks/task.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

struct SharedDevice : kit::ServedGame {
  enum class Manner : uint8_t {
    Agrees,     // to every question
    Declines,   // reads the first question, and leaves the dialogs
    SkipsCode,  // agrees, and leaves the new address unverified
    LosesCall   // agrees, but the services fail as they look for the login
  };
  struct Way {
    const char* buttons;                // on the account's page or, for a guest, on the page that offers a login
    const char* login;                  // an address, or a user of the social network
    std::vector<std::string> messages;  // titles of what the player is asked or told, and for whom this city will wait
    const char* city;                   // the one where the way leads
    Manner manner = Manner::Agrees;
  };
  enum class End : uint8_t { AtMessage, AtCity };

  static engine::SceneObject* find(std::string_view path) {
    const auto dialogs = ModelRoot::Instance().UIContext->DialogRoot->children();
    engine::SceneObject* found = dialogs.empty() ? nullptr : dialogs.back()->find(path);
    return found && found->active() ? found : nullptr;
  }
  static bool isPlayable() {
    const GameComponent* component = GameComponent::Instance();
    return component && component->DLCStartupComplete.Value() && ClientPackages::Current()->LoggedIn.Value();
  }
  static int32_t city() { return ModelRoot::Instance().LocalPlayerInfo->Blob.Cities["0"]->Salt; }

  void deleteAccount() {
    const ModelRoot& root = ModelRoot::Instance();
    backend.loop().call([&] { backend.forgetPlayer(root.ClientPackages->Pid.Value().ToString()); });
    wait(root.TransactionProcessor->PullAsync());
    game.run([] { return ToDoList::Instance().IsOnTop("GDPRDialog"); });
    wait(root.TransactionProcessor->GetSuspendStateAsync());
    logIn();
  }
  void begin(const Way& way) {
    if (way.buttons == std::string("Delete")) return deleteAccount();
    if (Accounts::Current()->GetState() == Accounts::State::QorvaneUserAccount) {
      ShowProfileCenter();
    } else {
      sdk::LogExceptions(Accounts::Current()->SignIn(sdk::TrackAuthenticationPromptSource::SettingsPage));
    }
    for (const std::string& button : base::split(way.buttons, " ")) {
      game.press(button);
      if (button == "Switch") game.run([] { return ToDoList::Instance().IsOnTop("logout"); });
    }
  }

  // Answers the dialog on top. False if it is not ready, or not about the login.
  bool answer(const std::string& dialog, const Way& way) {
    const auto fill = [](const char* field, const std::string& text) {
      find(field)->need<engine::TextField>().setText(text);
    };
    const bool skipsCode = way.manner == Manner::SkipsCode;
    const char* button = dialog == "email_login"     ? "SendCode"
                         : dialog == "email_verify"  ? (skipsCode ? "Close" : "Choices/Done")
                         : dialog == "network_login" ? "SignIn"
                         : dialog == "GenericDialog" ? "Buttons/Only"
                                                     : (way.manner == Manner::Declines ? "Buttons/No" : "Buttons/Yes");
    if (!find(button)) return false;
    if (dialog == "email_login") fill("Address/View", way.login);
    if (dialog == "email_verify" && !skipsCode) {
      backend.loop().call([&] {
        const Accounts& current = *Accounts::Current();  // an unverified address is asked for first
        const bool isUnverified = current.GetEmailState() == Accounts::EmailState::Unverified;
        auto* accounts = backend.find<backend::Accounts>();
        fill("Code/View",
             accounts->newCode(accounts->storedAddress(isUnverified ? current.GetEmailAddress() : way.login)));
      });
    }
    if (dialog == "network_login") {
      fill("Name/View", way.login);
      fill("Secret/View", "long password");
      if (way.manner == Manner::LosesCall) backend.fault("identity", "503", 1);
    }
    engine::PointerEvent tap;
    find(button)->need<engine::Button>().OnPointerClicked(tap);
    return true;
  }

  // Returns the messages on the way.
  std::vector<std::string> follow(const Way& way, End end) {
    constexpr int kSettledFrames = 50;  // in which another question may come
    std::vector<std::string> messages;
    std::string answered;
    bool hasLogin = !*way.login, hasSkippedCode = false;
    int settled = 0;
    game.expectRestart();
    game.run([&] {
      if (!isPlayable()) return false;
      GameController* screen = ToDoList::Instance().Controller();
      const std::string top = screen ? screen->Name() : "";
      if (top != answered) answered.clear();
      const bool isMessage = top == "AuthConfirm" || top == "GenericDialog";
      if (isMessage && answered.empty() && find("Title")) {
        const std::string body = find("Body")->need<engine::Label>().text(), waits = "This city will wait for ";
        const size_t owner = body.find(waits);
        messages.push_back(find("Title")->need<engine::Label>().text());
        if (owner != std::string::npos)
          messages.back() += " [" + body.substr(owner + waits.size(), body.size() - owner - waits.size() - 1) + "]";
        if (end == End::AtMessage) return true;
      }
      const bool isLogin = top == "email_login" || top == "network_login";
      if (isLogin && way.manner == Manner::Declines && !messages.empty()) screen->OnBackButton();
      if (answered.empty() && !(isLogin && hasLogin) && (isMessage || isLogin || top == "email_verify")) {
        if (answer(top, way)) answered = top;
        hasLogin = hasLogin || (isLogin && !answered.empty());
        hasSkippedCode = way.manner == Manner::SkipsCode && answered == "email_verify";
      }
      const Accounts& accounts = *Accounts::Current();
      const bool isSettled = hasLogin && answered.empty() && !accounts.IsWorking() &&
                             messages.size() >= way.messages.size() &&
                             (hasSkippedCode || accounts.GetEmailState() != Accounts::EmailState::Unverified);
      settled = isSettled ? settled + 1 : 0;
      return settled == kSettledFrames;
    });
    return messages;
  }
};

TEST_F(SharedDevice, LeadsEverybodyToTheirOwnCity) {
  const Way ways[] = {{"Create", "lean@b", {"Is this right?"}, "Lena's", Manner::Declines},
                      {"Network", "ben", {"That didn't work"}, "Lena's", Manner::LosesCall},
                      {"Create", "lena@b", {"Is this right?"}, "Lena's"},
                      {"Switch Guest", "", {"A new city? [lena@b]"}, "Ben's"},
                      {"Login", "Lena@B", {"You have another city [a guest on this device]"}, "Lena's"},
                      {"Switch Email", "anna@b", {"A new city? [lena@b]"}, "Anna's"},
                      {"Switch Guest", "", {}, "Ben's"},
                      {"Network", "ben", {"Is this right?"}, "Ben's"},
                      {"Email/AddAddress", "anna@b", {"You have another city [Ben at the social network]"}, "Anna's"},
                      {"Switch Email", "lena@b", {}, "Lena's"},
                      {"Switch Network", "tom", {"A new city? [lena@b]"}, "Tom's"},
                      {"Switch Network", "Ben", {}, "Ben's"},
                      {"Switch Network", "adi", {"A new city? [Ben at the social network]"}, "Ben's", Manner::Declines},
                      {"Email/AddAddress", "bne@b", {}, "Ben's", Manner::SkipsCode},
                      {"Switch Network", "ida", {"A new city? [Ben at the social network]"}, "Ida's"},
                      {"Switch Guest", "", {"A new city? [Ida at the social network]"}, "a guest's"},
                      {"Login", "ANNA@b", {"You have another city [a guest on this device]"}, "Anna's"},
                      {"Switch Email", "eva@b", {"A new city? [anna@b]"}, "Eva's", Manner::SkipsCode},
                      {"Network", "tom", {"You have another city [eva@b]"}, "Tom's"},
                      {"Switch Email", "eva@b", {}, "Eva's"},
                      {"Switch Email", "mia@b", {"A new city? [eva@b]"}, "Mia's", Manner::SkipsCode},
                      {"Email/ConfirmAddress", "", {}, "Mia's"},
                      {"Network", "tom", {"You have another city [mia@b]"}, "Tom's"},
                      {"Switch Guest", "", {}, "a guest's"},
                      {"Login", "Mia@b", {"You have another city [a guest on this device]"}, "Mia's"},
                      {"Switch Guest", "", {}, "a guest's"},
                      {"Create", "ada@b", {"Is this right?"}, "a guest's"},
                      {"Delete", "", {}, "a newcomer's"},
                      {"Login", "ada@b", {"Is this right?"}, "a newcomer's"},
                      {"Switch Guest", "", {"A new city? [ada@b]"}, "the next guest's"},
                      {"Login", "ada@b", {"You have another city [a guest on this device]"}, "a newcomer's"},
                      {"Delete", "", {"A city was waiting here"}, "the next guest's"},
                      {"Login", "lena@b", {"You have another city [a guest on this device]"}, "Lena's"},
                      {"Email/ChangeAddress", "nena@b", {"Is this right?"}, "Lena's", Manner::Declines},
                      {"Email/ChangeAddress", "lena@new", {"Is this right?"}, "Lena's"},
                      {"Switch Guest", "", {}, "the next guest's"},
                      {"Login", "lena@b", {"Is this right?"}, "the next guest's", Manner::Declines},
                      {"Login", "lena@new", {"You have another city [a guest on this device]"}, "Lena's"}};
  logIn();
  std::map<std::string, int32_t> cities = {{"Lena's", city()}};
  for (const Way& way : ways) {
    SCOPED_TRACE(std::string(way.buttons) + " " + way.login);
    if (!way.messages.empty() && way.buttons != std::string("Delete")) {
      const int32_t before = city();
      begin(way);
      follow(way, End::AtMessage);
      logIn();
      EXPECT_EQ(city(), before) << "the game was closed at the message";
    }
    begin(way);
    EXPECT_EQ(follow(way, End::AtCity), way.messages);
    EXPECT_EQ(city(), cities.emplace(way.city, city()).first->second);
    const auto& flow = *Accounts::Current()->Flow();
    const sdk::UserAccount user = flow.Account()->UserAccount.value_or(sdk::UserAccount());
    EXPECT_EQ(flow.LoginChannels().front()->LoginKeptFor() == ClientPackages::Current()->Pid.Value(),
              user.Facebook.has_value())
        << "signed in at the social network";
    const auto salt = [](const auto& entry) { return entry.second; };
    EXPECT_EQ(std::ranges::count(cities, city(), salt), 1) << "another one has the same city";
  }
}

}  // namespace
}  // namespace game
