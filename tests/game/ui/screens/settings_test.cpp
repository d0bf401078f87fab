/*
 * Opens the settings dialog on the full set of screen systems and works its controls as a player
 * would. A tap on a switch must change the stored preference, a legal button must open its own web
 * address, and the player's id must appear as soon as it is known. Each pass opens the dialog anew
 * and closes it with the back key before the next.
 */
#include "game/ui/screens/settings.h"

#include <gmock/gmock-matchers.h>

#include "engine/ui/widgets/button.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/web_pages.h"
#include "game/ui/screens/game_sounds.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/browser.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

struct Settings : testing::Test {
  // The dialog reaches the sounds through the root, so the pointer is set before any test opens
  // it. All members exist by the time this body runs.
  Settings() { shown.root.GameSounds = &sounds; }
  kit::Screens shown;
  SoundSystem speaker{engine::makeObject("Speaker"), shown.db};
  GameSounds sounds{speaker, shown.systems->BackButton, shown.systems->LoadingScreen};
  template <class T>
  T& openSetting(const char* path) {
    ShowSettings();
    shown.stage.frames(30);
    return shown.dialog()->find(path)->need<T>();
  }
};

TEST_F(Settings, SwitchMusicAndSoundsOffAndOn) {
  for (const auto& [name, isMuted] :
       {std::pair("Music/Switch", &PlayerPrefsManager::MuteMusic), {"Sounds/Switch", &PlayerPrefsManager::MuteSFX}}) {
    auto& toggle = openSetting<engine::Toggle>(name);
    // The switches start on, so the first tap turns them off and the second on again.
    for (const bool isOn : {false, true}) {
      engine::PointerEvent finger;
      std::string soundIds;
      const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { soundIds += sound.id; });
      toggle.OnPointerClicked(finger);
      // The ids are joined without a space, so this also proves that a tap makes a single sound.
      EXPECT_EQ(soundIds, "ButtonClick");
      EXPECT_EQ(toggle.on(), isOn) << name;
      // The preference stores the mute, the opposite of what the switch shows.
      EXPECT_EQ(isMuted->Value(), !isOn) << name;
    }
    ToDoList::Instance().Controller()->OnBackButton();
    shown.stage.frames(30);
  }
}

TEST_F(Settings, EachLegalButtonOpensItsOwnPage) {
  WebPages::UseServices("http://localhost/");
  for (const auto& [button, page] :
       {std::pair("Legal/Terms", "terms-of-service"), {"Legal/Privacy", "privacy-policy"}}) {
    // A new browser for each pass, so the address from the pass before cannot satisfy this one.
    const kit::Browser browser;
    engine::callAll(openSetting<engine::Button>(button).tapped);
    EXPECT_EQ(browser.waitForAddresses(), std::string("http://localhost/") + page + "/\n");
    ToDoList::Instance().Controller()->OnBackButton();
    shown.stage.frames(30);
  }
}

TEST_F(Settings, ShowThePlayersIdAsSoonAsTheLoginSucceeds) {
  // Holds no id yet, which the dialog shows as a dash.
  Observable<sdk::Pid> pid;
  const Observable<int64_t> device{1};
  const Observable<bool> loggedIn{false};
  LocalPlayerInfo player(shown.db, nullptr, pid, device, loggedIn);
  shown.root.LocalPlayerInfo = &player;
  ShowSettings();
  shown.stage.frames(30);
  EXPECT_THAT(shown.text("Info"), testing::HasSubstr("–"));
  pid.SetValue(sdk::Pid(20000000001));
  // No frame passes after the id is set, so the open dialog must follow the value by itself. The
  // login flag stays false throughout, so the id alone decides.
  EXPECT_THAT(shown.text("Info"), testing::HasSubstr("20000000001"));
  // The player ends with this test body while the root lives on in the fixture, so the pointer
  // must not stay behind.
  shown.root.LocalPlayerInfo = nullptr;
}

}  // namespace
}  // namespace game
