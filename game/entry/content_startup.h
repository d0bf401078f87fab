// Puts the game's content together: where it comes from, which files it needs, who loads them; and tells the loading
// screen how far it is.
#pragma once

#include "game/entry/loading_screen_controller.h"
#include "game/shell/content/content_dialog.h"

namespace game {

class BuildInfo;
class ClientPackages;
class GameTexts;
struct Places;

class ContentStartup {
 public:
  ContentStartup(const Places& places, const BuildInfo& build, ProtoDatabase& protoDB, JXAssetManager& assets,
                 GameTexts& texts, ClientPackages& packages);
  ~ContentStartup();
  DLCSystemCoordinator Coordinator;
  DLCUICoordinator Dialog;

  // The parts of the bar that belong to them.
  base::Task<> Tier0DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to);
  base::Task<> Tier1DLCStartup(engine::Ref<LoadingScreenController> screen, float from, float to);

 private:
  base::Subscriptions showProgress(engine::Ref<LoadingScreenController> screen, const char* fetchingKey, float from,
                                   float to);
  base::Life life_;
};

}  // namespace game
