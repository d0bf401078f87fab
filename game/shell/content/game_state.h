// The game's state as far as the content systems need it to choose files.
#pragma once

#include <functional>
#include <string>

namespace game {

class PlayerBlob;

struct DlcGameState {
  std::string LocaleCode;
  bool BackgroundDownloadManifest = false;  // the question is about a release that is downloaded during play
};

class DlcGameStateFactory {
 public:
  DlcGameStateFactory(std::function<const PlayerBlob*()> getBlob, std::function<std::string()> getLocaleCode)
      : getBlob_(std::move(getBlob)), getLocaleCode_(std::move(getLocaleCode)) {}
  DlcGameState GetCurrentDlcGameState() const { return {getLocaleCode_ ? getLocaleCode_() : std::string()}; }

 private:
  std::function<const PlayerBlob*()> getBlob_;  // unused so far: no file depends on the save
  std::function<std::string()> getLocaleCode_;
};

}  // namespace game
