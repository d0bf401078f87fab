// The list of everything a release consists of: each file with hash and size, sorted into groups that may need others.
// It travels as "manifest.json" inside "manifest.zip" and carries the hash of its own text (manifest_json.h). Once read
// it never changes, so any thread may look at it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/data/ordered.h"
#include "base/data/value.h"
#include "sdk/content/file_system.h"

namespace sdk::content {

enum class PublishLocation {
  Client,    // comes with the game
  Download,  // is on the content host
  Obsolete   // no longer published, and never fetched
};

struct ManifestFile {
  std::string Path;  // with "/" between folders
  base::Value Meta;  // custom data, kept as it is
  bool Compress = false;
  content::PublishLocation PublishLocation = PublishLocation::Client;
  bool LoadableFromStreamingAssets = false;  // may be used in place where it came with the game
  base::OptText Hash;
  int64_t Size = 0;
  base::OptText CompressedHash;  // only for files that travel compressed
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
  // The one copy that the content host and the packaged content have: compressed if the file travels compressed.
  std::optional<FileRef> MakeCompressedOrUncompressedFileRef(const FileSystemPtr& fileSystem) const;
};

struct ManifestGroup {
  std::string Name;
  base::Value Meta;
  std::vector<ManifestFile> Files;
  std::vector<ManifestGroup*> Groups;            // dependencies, in the same manifest; cycles are allowed
  bool ListsFiles = false, ListsGroups = false;  // write the list even if it is empty

  const ManifestFile* GetFileByPath(std::string_view path) const;  // ignores case
  // Adds all direct and indirect dependencies, each once, the nearest first.
  void GetRecursiveDependencies(base::OrderedSet<const ManifestGroup*>& dependencies) const;
  bool IsDebugOnly() const;
};

class Manifest {
 public:
  static constexpr const char* kHashPlaceholder = "##HASH_PLACEHOLDER##";
  static constexpr const char* kDefaultInputFilename = "manifest.json";  // inside the archive
  static constexpr const char* kDefaultOutputFilename = "manifest.zip";

  int64_t BuildTime = 0;  // seconds since 1970; the larger one is the newer release
  base::OptText AppVersion;
  base::OptText Hash;  // of the text that this was read from
  base::Value Meta;
  std::vector<ManifestGroup*> Groups;
  bool ListsGroups = false;  // write the list even if it is empty

  // The group with this exact name, created if missing. A new group is not added to `Groups`.
  ManifestGroup& GetOrCreateGroup(const std::string& name);
  const ManifestGroup* GetGroupByName(std::string_view groupName) const;  // ignores case

  using FileFilter = bool (*)(const ManifestFile&);
  struct FileFilters {
    static bool DownloadableOnly(const ManifestFile& file) { return file.PublishLocation == PublishLocation::Download; }
    static bool ClientOnly(const ManifestFile& file) { return file.PublishLocation == PublishLocation::Client; }
    static bool DownloadableAndClient(const ManifestFile& file) { return !file.IsObsolete(); }
  };
  // Group by group; a file that two groups list comes twice.
  std::vector<const ManifestFile*> AllFiles(FileFilter filter = nullptr) const;

  void AssertNoDuplicateGroupNames() const;
  // By `BuildTime`. A release that is dated more than a year ahead is older than all others, as it would keep them out.
  // `now`: seconds since 1970; without it, the clock's time.
  bool IsOlderThan(const Manifest& other, std::optional<int64_t> now = std::nullopt) const;
  // What keeps a device from fetching these files safely: a path that leads out of the content folder, a missing hash,
  // a size that would fill the memory or the disk.
  base::OptText FindFault() const;

 private:
  std::vector<std::unique_ptr<ManifestGroup>> allGroups_;  // includes groups that are only named as dependencies
};
using ManifestPtr = std::shared_ptr<const Manifest>;

}  // namespace sdk::content

template <>
struct base::Names<sdk::content::PublishLocation> {
  static constexpr EnumName list[] = {{"Client", sdk::content::PublishLocation::Client},
                                      {"Download", sdk::content::PublishLocation::Download},
                                      {"Obsolete", sdk::content::PublishLocation::Obsolete}};
};
