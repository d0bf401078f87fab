// What every part of the content framework is given. Copies share everything but the manifest: so a new release is
// judged and fetched beside the one that is in use.
#pragma once

#include <set>

#include "sdk/content/active_file_table.h"
#include "sdk/content/loggers.h"
#include "sdk/content/manifest.h"

namespace sdk::content {

class PipelineFactory;

struct DlcFrameworkConfig {
  FileSystemPtr PersistentDataFileSystem;          // the files of this device
  FileSystemPtr StreamingAssetsFileSystem;         // what came with the game
  FileSystemPtr CdnFileSystem;                     // the content host, or a folder that stands for it
  std::set<std::string> TrustedCertificateHashes;  // of content hosts that no authority vouches for
  ManifestPtr Manifest;                            // the release in force
  std::shared_ptr<content::ActiveFileTable> ActiveFileTable;
  LoggerPtr Logger;
  std::shared_ptr<content::PipelineFactory> PipelineFactory;
};
using DlcFrameworkConfigPtr = std::shared_ptr<const DlcFrameworkConfig>;

}  // namespace sdk::content
