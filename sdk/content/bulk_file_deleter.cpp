/*
 * Deletes the listed files whose full paths were not kept; all keeping must come first, since an
 * empty set means that everything goes.
 */
#include "sdk/content/bulk_file_deleter.h"

namespace sdk::content {

void BulkFileDeleter::KeepAllFilesInManifests(std::initializer_list<const Manifest*> manifests) {
  for (const Manifest* manifest : manifests) {
    for (const ManifestFile* file : manifest->AllFiles()) {
      if (const auto plain = file->MakeUncompressedFileRef(files_)) Keep(*plain);
      if (const auto packed = file->MakeCompressedFileRef(files_)) Keep(*packed);
    }
  }
}

void BulkFileDeleter::DeleteAllFilesNotInFilesToKeep() {
  for (const FileRef& file : files_->ListAllFiles()) {
    if (keptPaths_.count(file.FullPath()) > 0) {
      Trace(logger_, "DeleteAllFilesNotInFilesToKeep: FilesToKeep contains {0}; skipping it.", file);
      continue;
    }
    // With IgnoreDeleteExceptions set, a file that cannot be deleted does not save the rest;
    // without it, the first failure leaves the later files in place.
    try {
      file.Delete();
    } catch (const base::Error&) {
      if (!IgnoreDeleteExceptions) throw;
    }
  }
}

}  // namespace sdk::content
