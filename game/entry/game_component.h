// Owns the run of the game. The scene "Tallmast" holds a `QDKInit`, which makes one of these from its template; from
// there it goes by itself: logo, loading screen, the services, content, login, the player's save, his city. Then it
// drives the session, frame by frame. It survives the loads of scenes; a failed start ends with a fresh one.
//
// start_sequence.cpp reads from the first moment to the playable city.
#pragma once

#include "base/tasks/clock.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/observable/observable.h"
#include "game/debug/debug_menu.h"
#include "game/entry/content_startup.h"
#include "game/entry/loading_screen_controller.h"
#include "game/entry/session.h"
#include "game/reports/loading_report.h"
#include "game/shell/asset_manager.h"
#include "game/shell/build_info.h"
#include "game/shell/texts.h"
#include "sdk/device/kiln_preferences.h"

namespace game {

class GameController;

// What the program tells the game before the first scene.
struct Places {
  std::string player;    // the folder of the save, of fetched content and of all else that is the player's
  std::string program;   // what the game has before any content
  std::string packaged;  // the release that came with it
  int servicesPort = 0;  // of this machine; 0: there are none, the player stays offline
  static Places& Current();
};

class GameComponent final : public engine::Component {
 public:
  GameComponent();
  ~GameComponent() override;
  static GameComponent* Instance();  // none before the first and between two starts

  // Set by the template.
  std::string GameboardSceneName, LogoPrefabName, LoadingPrefabName;
  float LogoDurationSeconds = 0;
  engine::Ref<game::BuildInfo> BuildInfo;

  Observable<bool> DLCStartupComplete{false};  // the player has his city
  Observable<bool> DLCStartupBlocked{false};   // a gate keeps him out: a dialog says why
  ProtoDatabase ProtoDB;
  LoadingReport LoadReport;
  ModelRoot* Root() { return session_ ? &session_->Root : nullptr; }
  std::string GetDLCManifestHash() const;
  DLCSystemCoordinator* Content() { return content_ ? &content_->Coordinator : nullptr; }
  DLCUICoordinator* ContentDialog() { return content_ ? &content_->Dialog : nullptr; }
  void TakeNewRelease();  // into the running game

  void onCreated() override;
  void onStarted() override;
  void onUpdate() override;
  void onLateUpdate() override;
  void onPaused(bool paused) override;
  void onQuitting() override;
  void onDestroyed() override { end(); }

 private:
  // start_sequence.cpp
  base::Task<> begin();
  base::Task<> showLogo();
  base::Task<> start();
  base::Task<> awaitLogin();
  base::Task<> initialize();
  base::Task<bool> tryForSaveAgain();
  base::Task<> showCity();
  void finish();
  void followContent();
  base::Task<> takeNewRelease();
  void block();
  void handleFailure(const std::exception_ptr& error);
  void retry();
  void say(const char* state, float progress);

  static void followLoggingRules(const IProtoDatabase& db);
  float secondsInForeground() const;
  void end();

  sdk::KilnPreferences preferences_;
  bool wentOn_ = false;  // where content was damaged, before this began
  // Work for the main thread waits for the next frame. Requests under way ask for it when this session has ended.
  const std::shared_ptr<bool> queueEverything_ = std::make_shared<bool>(false);
  std::optional<JXAssetManager> assets_;
  std::optional<GameTexts> texts_;
  std::optional<ClientPackages> packages_;
  std::optional<ContentStartup> content_;
  std::optional<Session> session_;
  std::optional<DebugMenu> developers_;  // of their builds alone
  std::shared_ptr<GameController> firstLook_;
  engine::Ref<LoadingScreenController> loading_;
  base::TimeSpan foreground_{}, resumed_{};
  base::Date lastUpdateTime_ = base::utcNow();  // so the first step of a session brings the whole start
  base::Subscriptions watched_;
  base::Life life_;
};

// Stands in the first scene.
class QDKInit final : public engine::Component {
 public:
  std::string prefabName;
  void onCreated() override;
};

}  // namespace game

template <>
struct base::Fields<game::GameComponent> {
  using G = game::GameComponent;
  static constexpr Entry list[] = {
      field<&G::GameboardSceneName>("GameboardSceneName"), field<&G::LogoPrefabName>("LogoPrefabName"),
      field<&G::LoadingPrefabName>("LoadingPrefabName"), field<&G::LogoDurationSeconds>("LogoDurationSeconds"),
      field<&G::BuildInfo>("BuildInfo")};
};
template <>
struct base::Fields<game::QDKInit> {
  static constexpr Entry list[] = {field<&game::QDKInit::prefabName>("prefabName")};
};
