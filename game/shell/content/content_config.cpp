/*
 * Builds the file systems and helpers that content loading shares, and lets a guard object shorten
 * the host's request timeout for a while.
 */
#include "game/shell/content/content_config.h"

#include "base/text/text.h"

namespace game {

using namespace sdk::content;

TavrinMatchDlcConfig::TavrinMatchDlcConfig(const Locations& locations) {
  Logger = std::make_shared<QLoggerAdapter>(sdk::LoggerFactory::Instance().ForName("DLCFramework"));
  PersistentDataFileSystem = std::make_shared<StandardFileSystem>(locations.cache, true);
  StreamingAssetsFileSystem = std::make_shared<sdk::content::StreamingAssetsFileSystem>(locations.packaged);
  SetCDNLocation(locations.host);
  PipelineFactory = std::make_shared<sdk::content::PipelineFactory>(Logger);
  ActiveFileTable = std::make_shared<sdk::content::ActiveFileTable>(Logger);
}

void TavrinMatchDlcConfig::SetCDNLocation(const std::string& location) {
  constexpr int32_t kRequestTimeoutMilliseconds = 100000, kReadTimeoutMilliseconds = 5000;
  if (base::equalIgnoringCase(std::string_view(location).substr(0, 4), "http")) {
    const auto host =
        std::make_shared<HttpFileSystem>(Logger, location, kRequestTimeoutMilliseconds, kReadTimeoutMilliseconds);
    if (!TrustedCertificateHashes.empty())
      host->CertificateValidator = std::make_shared<SslCertificateValidator>(Logger, TrustedCertificateHashes);
    CdnFileSystem = host;
  } else {
    CdnFileSystem = std::make_shared<StandardFileSystem>(location);
  }
}

// Keeps the host itself, so the old timeout returns to the same object even if the location
// changes meanwhile. With a folder, host_ is null and nothing happens. Guards that overlap must
// end in reverse order, or the last one restores the short timeout.
ShortTimeouts::ShortTimeouts(const TavrinMatchDlcConfig& config)
    : host_(std::dynamic_pointer_cast<HttpFileSystem>(config.CdnFileSystem)) {
  if (host_) oldTimeoutMilliseconds_ = host_->TimeoutForRequestsInMilliseconds.exchange(10000);
}
ShortTimeouts::~ShortTimeouts() {
  if (host_) host_->TimeoutForRequestsInMilliseconds = oldTimeoutMilliseconds_;
}

}  // namespace game
