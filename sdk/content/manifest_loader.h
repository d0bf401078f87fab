// Chooses the release to use among the copies of the manifest: the newest that is intact and fits this program; the
// last of several equally new ones. If there is none, the first good fallback. The chosen copy is kept on the device.
//
//   ManifestLoader_Zip loader(config, FileRef(cache, "manifest.zip"));
//   loader.PrimaryFileRefs.push_back(FileRef(packaged, "manifest.zip"));
//   config->Manifest = loader.Load(true);
//
// Any thread, one at a time.
#pragma once

#include "sdk/content/framework_config.h"

namespace sdk::content {

class ManifestLoader {
 public:
  // The persistent copy is the first candidate and the place where the chosen one is kept.
  ManifestLoader(DlcFrameworkConfigPtr config, FileRef persistentFileRef);
  virtual ~ManifestLoader() = default;

  std::vector<FileRef> PrimaryFileRefs, FallbackFileRefs;
  base::OptText RequireManifestAppVersion;
  std::set<std::string> ExcludedHashes;        // releases that must not be used
  std::vector<std::exception_ptr> Exceptions;  // why the last `Load` rejected candidates

  // Null if no candidate is usable. Throws only if the chosen one cannot be saved. `from` gets its location.
  ManifestPtr Load(bool copyToPersistentDataPath, std::optional<FileRef>* from = nullptr);

 protected:
  virtual ManifestPtr ReadManifestFile(const std::string& bytes) const = 0;

 private:
  struct Candidate {
    ManifestPtr manifest;
    std::optional<FileRef> file;
    std::string bytes;
  };
  bool isAlreadySaved(const Candidate& chosen) const;
  Candidate loadBest(const std::vector<FileRef>& files);
  Candidate loadFirst(const std::vector<FileRef>& files);
  Candidate readCandidate(const FileRef& file);
  bool checkUsable(const Manifest& manifest, const FileRef& file);
  void skipFile(const FileRef& file, const std::string& reason, const std::exception_ptr& error = nullptr);

  const DlcFrameworkConfigPtr config_;
  const FileRef persistent_;
};

class ManifestLoader_Zip final : public ManifestLoader {
 public:
  using ManifestLoader::ManifestLoader;

 protected:
  ManifestPtr ReadManifestFile(const std::string& bytes) const override;
};

class ManifestLoader_Json final : public ManifestLoader {
 public:
  using ManifestLoader::ManifestLoader;

 protected:
  ManifestPtr ReadManifestFile(const std::string& bytes) const override;
};

}  // namespace sdk::content
