// Where the game's content is, and what the coordinator asks the game. Copies share everything but the manifest.
#pragma once

#include "game/shell/content/game_state.h"
#include "sdk/content/http_file_system.h"
#include "sdk/content/pipeline_factory.h"

namespace game {

struct TavrinMatchDlcConfig : sdk::content::DlcFrameworkConfig {
  struct Locations {
    std::string cache;     // folder for downloaded files
    std::string packaged;  // files installed with the game
    std::string host;      // "http…", or a folder that replaces the content host
  };
  explicit TavrinMatchDlcConfig(const Locations& locations);
  void SetCDNLocation(const std::string& location);  // call it again when the trusted certificates change

  std::string AppVersion;  // accepted releases; empty: any
  std::function<bool()> IsOnline = [] { return true; };
  std::function<bool()> ShouldBackgroundDownload = [] { return false; };
  std::function<int64_t()> GetNewManifestCheckInterval = [] { return int64_t{3600}; };  // seconds
  float BackgroundDownloadCheckInterval = 10;                                           // seconds
  std::shared_ptr<DlcGameStateFactory> Factory = std::make_shared<DlcGameStateFactory>(nullptr, nullptr);
};
using TavrinMatchDlcConfigPtr = std::shared_ptr<TavrinMatchDlcConfig>;

// Shortens the timeouts while it lives, so that a silent content host cannot hold up the start for long.
class ShortTimeouts {
 public:
  explicit ShortTimeouts(const TavrinMatchDlcConfig& config);
  ~ShortTimeouts();

 private:
  const std::shared_ptr<sdk::content::HttpFileSystem> host_;
  int32_t oldTimeoutMilliseconds_ = 0;
};

}  // namespace game
