// What the content systems need to know of the game to choose files.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "sdk/content/framework_config.h"

namespace game {

class PlayerBlob;

struct DlcGameState {
  std::string LocaleCode;
  bool BackgroundDownloadManifest = false;  // asked on behalf of a release that is fetched while the player plays
};

class DlcGameStateFactory {
 public:
  DlcGameStateFactory(std::function<const PlayerBlob*()> getBlob, std::function<std::string()> getLocaleCode)
      : getBlob_(std::move(getBlob)), getLocaleCode_(std::move(getLocaleCode)) {}
  DlcGameState GetCurrentDlcGameState() const { return {getLocaleCode_ ? getLocaleCode_() : std::string()}; }

 private:
  std::function<const PlayerBlob*()> getBlob_;  // so far no file depends on the save
  std::function<std::string()> getLocaleCode_;
};

}  // namespace game
