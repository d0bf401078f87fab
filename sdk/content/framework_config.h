// The settings that every part of the content framework gets. Copies share everything but the manifest, so that a new
// release can be checked and fetched beside the one in use.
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
  FileSystemPtr CdnFileSystem;                     // the content host, or a folder in its place
  std::set<std::string> TrustedCertificateHashes;  // of content hosts without a certificate authority
  ManifestPtr Manifest;                            // the release in force
  std::shared_ptr<content::ActiveFileTable> ActiveFileTable;
  LoggerPtr Logger;
  std::shared_ptr<content::PipelineFactory> PipelineFactory;
};
using DlcFrameworkConfigPtr = std::shared_ptr<const DlcFrameworkConfig>;

}  // namespace sdk::content
