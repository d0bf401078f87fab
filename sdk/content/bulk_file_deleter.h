// Deletes what no release needs any more.
#pragma once

#include <set>

#include "sdk/content/loggers.h"
#include "sdk/content/manifest.h"

namespace sdk::content {

// Full paths are compared as text, so a kept file must come from a file system that spells its
// path as files_ does.
class BulkFileDeleter {
 public:
  BulkFileDeleter(LoggerPtr logger, FileSystemPtr fileSystem)
      : logger_(std::move(logger)), files_(std::move(fileSystem)) {}
  bool IgnoreDeleteExceptions = true;

  // Keeping a file twice changes nothing, and the file need not exist.
  void Keep(const FileRef& file) { keptPaths_.insert(file.FullPath()); }
  void KeepAllFilesInManifests(std::initializer_list<const Manifest*> manifests);
  void DeleteAllFilesNotInFilesToKeep();

 private:
  const LoggerPtr logger_;
  const FileSystemPtr files_;
  std::set<std::string> keptPaths_;
};

}  // namespace sdk::content
