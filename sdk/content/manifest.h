// The list of everything a release consists of: each file with hash and size, sorted into groups that may need others.
// It travels as "manifest.json" inside "manifest.zip" and carries the hash of its own text (manifest_json.h). Once read
// it never changes, so any thread may look at it.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/data/ordered.h"
#include "base/data/value.h"
#include "sdk/content/file_system.h"

namespace sdk::content {

enum class PublishLocation {
  Client,    // comes with the game
  Download,  // lies on the content host
  Obsolete   // is published no more; nobody fetches it
};

struct ManifestFile {
  std::string Path;  // with "/" between folders
  base::Value Meta;  // free facts, kept as they are
  bool Compress = false;
  content::PublishLocation PublishLocation = PublishLocation::Client;
  bool LoadableFromStreamingAssets = false;  // may be used in place where it came with the game
  base::OptText Hash;
  int64_t Size = 0;
  base::OptText CompressedHash;  // only of files that travel packed
  int64_t CompressedSize = 0;

  bool IsEqualTo(const ManifestFile& other) const {
    return Path == other.Path && PublishLocation == other.PublishLocation && Compress == other.Compress;
  }
  bool IsObsolete() const { return PublishLocation == PublishLocation::Obsolete; }
  bool IsProtoDB() const { return Path.ends_with(".protodb"); }
  bool IsLoc() const { return Path.ends_with(".bytes"); }

  // Files are stored under names that hold their hash: "data/game.protodb" as "data/game_4F…A0.protodb". A new version
  // never overwrites the one that is in use.
  static std::string MakeHashedPath(const std::string& path, const base::OptText& hash);
  std::string HashedPath() const { return MakeHashedPath(Path, Compress ? CompressedHash : Hash); }
  std::optional<FileRef> MakeUncompressedFileRef(const FileSystemPtr& fileSystem) const;
  std::optional<FileRef> MakeCompressedFileRef(const FileSystemPtr& fileSystem) const;
  // As the content host and the packaged content have it: one copy, packed where the file travels packed.
  std::optional<FileRef> MakeCompressedOrUncompressedFileRef(const FileSystemPtr& fileSystem) const;
};

struct ManifestGroup {
  std::string Name;
  base::Value Meta;
  std::vector<ManifestFile> Files;
  std::vector<ManifestGroup*> Groups;            // that this one needs; of the same manifest, and they may form circles
  bool ListsFiles = false, ListsGroups = false;  // also written where they are empty

  const ManifestFile* GetFileByPath(std::string_view path) const;  // either case
  // Adds every group that can be reached, each once, the nearest first.
  void GetRecursiveDependencies(base::OrderedSet<const ManifestGroup*>& dependencies) const;
  bool IsDebugOnly() const;
};

class Manifest {
 public:
  static constexpr const char* kHashPlaceholder = "##HASH_PLACEHOLDER##";
  static constexpr const char* kDefaultInputFilename = "manifest.json";  // inside the archive
  static constexpr const char* kDefaultOutputFilename = "manifest.zip";

  int64_t BuildTime = 0;  // the larger one is the newer release
  base::OptText AppVersion;
  base::OptText Hash;  // of the text that this was read from
  base::Value Meta;
  std::vector<ManifestGroup*> Groups;
  bool ListsGroups = false;  // also written where there are none

  // The group of this exact name, made when there is none; it belongs to `Groups` only when it is put there.
  ManifestGroup& GetOrCreateGroup(const std::string& name);
  const ManifestGroup* GetGroupByName(std::string_view groupName) const;  // either case

  using FileFilter = bool (*)(const ManifestFile&);
  struct FileFilters {
    static bool DownloadableOnly(const ManifestFile& file) { return file.PublishLocation == PublishLocation::Download; }
    static bool ClientOnly(const ManifestFile& file) { return file.PublishLocation == PublishLocation::Client; }
    static bool DownloadableAndClient(const ManifestFile& file) { return !file.IsObsolete(); }
  };
  // Group by group; a file that two groups list comes twice.
  std::vector<const ManifestFile*> AllFiles(FileFilter filter = nullptr) const;

  void AssertNoDuplicateGroupNames() const;
  // What keeps a device from fetching these files safely: a path that leads out of the content folder, a missing hash.
  base::OptText FindFault() const;

 private:
  std::vector<std::unique_ptr<ManifestGroup>> owned_;  // also those that are only named
};
using ManifestPtr = std::shared_ptr<const Manifest>;

}  // namespace sdk::content

template <>
struct base::Names<sdk::content::PublishLocation> {
  static constexpr EnumName list[] = {{"Client", sdk::content::PublishLocation::Client},
                                      {"Download", sdk::content::PublishLocation::Download},
                                      {"Obsolete", sdk::content::PublishLocation::Obsolete}};
};
