// Owns a run of the game. The scene "Tallmast" holds a `QDKInit`, which creates this component from its template. It
// then runs the start: logo, loading screen, services, content, login, the player's save, the city. After that it
// updates the session in each frame. It survives scene changes; a failed start replaces it with a new one.
//
// start_sequence.cpp has the steps from the first moment to the playable city.
#pragma once

#include "base/tasks/clock.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/observable/observable.h"
#include "game/debug/debug_menu.h"
#include "game/entry/content_startup.h"
#include "game/entry/game_locations.h"
#include "game/entry/loading_screen_controller.h"
#include "game/entry/session.h"
#include "game/reports/loading_report.h"
#include "game/shell/asset_manager.h"
#include "game/shell/build_info.h"
#include "game/shell/texts.h"
#include "sdk/device/kiln_preferences.h"

namespace game {

class GameController;

class GameComponent final : public engine::Component {
 public:
  static constexpr int kUpdateOrder = engine::UpdateOrder::Entry;  // first in each frame, and the last to end
  GameComponent();
  ~GameComponent() override;
  static GameComponent* Instance();  // null before the first start and between two starts

  // Set by the template.
  std::string GameboardSceneName, LogoPrefabName, LoadingPrefabName;
  float LogoDurationSeconds = 0;
  engine::Ref<game::BuildInfo> BuildInfo;

  Observable<bool> DLCStartupComplete{false};  // the city is playable
  Observable<bool> DLCStartupBlocked{false};   // a gate stops the player, and a dialog says why
  ProtoDatabase ProtoDB;
  LoadingReport LoadReport;
  ModelRoot* Root() { return session_ ? &session_->Root : nullptr; }
  std::string GetDLCManifestHash() const;
  DLCSystemCoordinator* Content() { return content_ ? &content_->Coordinator : nullptr; }
  DLCUICoordinator* ContentDialog() { return content_ ? &content_->Dialog : nullptr; }
  void SwitchToNewRelease();  // loads it into the running game

  void onCreated() override;
  void onStarted() override;
  void onUpdate() override;
  void onLateUpdate() override;
  void onPaused(bool paused) override;
  void onQuitting() override;
  void onDestroyed() override { end(); }

 private:
  // start_sequence.cpp
  base::Task<> showLogoAndStart();
  base::Task<> showLogo();
  void showLoadingScreen();
  base::Task<> start();
  base::Task<> awaitLogin();
  base::Task<> initialize();
  base::Task<bool> askToRetrySave();
  base::Task<> showCity();
  void enterCity();
  void followContent();
  base::Task<> loadNewRelease();
  void blockStart();
  void handleFailure(const std::exception_ptr& error);
  void restart();  // from the logo
  void noteEarlyExit();
  void showProgress(const char* state, float progress);

  static void followLoggingRules(const IProtoDatabase& db);
  float secondsInForeground() const;
  void end();

  sdk::KilnPreferences preferences_;
  bool hasFailed_ = false;          // this start
  bool hasOfferedRelease_ = false;  // the player has decided when it comes; newer ones come with it
  bool toleratedFaults_ = false;    // the previous `AssetFileReader::toleratesFaults`, restored at the end
  // If true, work for the main thread waits for the next frame. Shared, as pending requests read it even after this
  // object is gone.
  const std::shared_ptr<bool> queueEverything_ = std::make_shared<bool>(false);
  std::optional<JXAssetManager> assets_;
  std::optional<GameTexts> texts_;
  std::optional<ClientPackages> packages_;
  std::optional<ContentStartup> content_;
  std::optional<Session> session_;
  std::optional<DebugMenu> debugMenu_;  // only in development builds
  std::shared_ptr<GameController> firstLook_;
  engine::Ref<LoadingScreenController> loadingScreen_;
  base::TimeSpan foregroundDuration_{}, resumedAt_{};
  base::Date updatedAt_ = base::utcNow();  // so that a session's first step covers the whole start
  base::Subscriptions subscriptions_;
  base::Life life_;
};

// Component of the first scene.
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
