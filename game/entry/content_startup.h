// Sets up the game's content: where it comes from, which files are needed, and what loads them. Reports progress to the
// loading screen.
#pragma once

#include "game/entry/loading_screen_controller.h"
#include "game/shell/content/content_dialog.h"

namespace game {

class BuildInfo;
class ClientPackages;
class GameTexts;
struct GameLocations;

class ContentStartup {
 public:
  ContentStartup(const GameLocations& locations, const BuildInfo& build, ProtoDatabase& db, JXAssetManager& assets,
                 GameTexts& texts, ClientPackages& packages);
  ~ContentStartup();
  DLCSystemCoordinator Coordinator;
  DLCUICoordinator Dialog;

  // `from` and `to` are the step's part of the progress bar.
  base::Task<> Tier0DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to);
  base::Task<> Tier1DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to);

 private:
  base::Subscriptions showProgress(engine::Ref<LoadingScreenController> screen, const char* fetchingKey, float from,
                                   float to);
  base::Life life_;
};

}  // namespace game
