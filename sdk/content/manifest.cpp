/*
 * Finds, filters, compares and checks what a release lists. GetOrCreateGroup keeps its groups in
 * allGroups_, while lookups and AllFiles walk only `Groups`, so a group that is merely named as a
 * dependency does not show up there. File references and the path check in FindFault both build
 * names with MakeHashedPath, so the names that are checked are the names that are used.
 */
#include "sdk/content/manifest.h"

#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace sdk::content {

// Far above any real release.
constexpr int64_t kMaxReleaseBytes = 1 << 30;
constexpr int64_t kMaxReadBytes = 16 << 20;  // of definitions and texts, which are read as a whole
constexpr size_t kMaxFiles = 5000;

std::string ManifestFile::MakeHashedPath(const std::string& path, const base::OptText& hash) {
  if (!hash) throw base::BadArgument("hash");
  const size_t name = path.find_last_of("/\\") + 1;  // 0 without a folder
  const size_t dot = path.rfind('.');
  // A dot counts only inside the file name. In "v1.2/readme" the dot is at 2 and the name starts
  // at 5, so the hash goes to the end: "v1.2/readme_4F".
  const size_t index = dot == std::string::npos || dot < name ? path.size() : dot;
  return path.substr(0, index) + "_" + *hash + path.substr(index);
}

static std::optional<FileRef> refTo(const ManifestFile& file, const FileSystemPtr& fileSystem,
                                    const base::OptText& hash) {
  // Without a hash there is no name to build, so a file that has no CompressedHash simply has no
  // compressed reference.
  if (!fileSystem || !hash) return std::nullopt;
  return FileRef(fileSystem, ManifestFile::MakeHashedPath(file.Path, hash));
}

std::optional<FileRef> ManifestFile::MakeUncompressedFileRef(const FileSystemPtr& fileSystem) const {
  return refTo(*this, fileSystem, Hash);
}
std::optional<FileRef> ManifestFile::MakeCompressedFileRef(const FileSystemPtr& fileSystem) const {
  return refTo(*this, fileSystem, CompressedHash);
}
std::optional<FileRef> ManifestFile::MakeCompressedOrUncompressedFileRef(const FileSystemPtr& fileSystem) const {
  return refTo(*this, fileSystem, CompressedHash ? CompressedHash : Hash);
}

const ManifestFile* ManifestGroup::GetFileByPath(std::string_view path) const {
  for (const ManifestFile& file : Files) {
    if (base::equalIgnoringCase(file.Path, path)) return &file;
  }
  return nullptr;
}

void ManifestGroup::GetRecursiveDependencies(base::OrderedSet<const ManifestGroup*>& dependencies) const {
  for (const ManifestGroup* group : Groups) {
    // Descending only into newly added groups ends cycles. If A needs B and B needs A, a call on A
    // adds B, then A itself, and stops there.
    if (dependencies.add(group)) group->GetRecursiveDependencies(dependencies);
  }
}

bool ManifestGroup::IsDebugOnly() const {
  const base::Value* value = Meta.find<base::Kind::Text>("debugOnly");
  return value && base::equalIgnoringCase(base::trim(value->asText()), "true");
}

ManifestGroup& Manifest::GetOrCreateGroup(const std::string& name) {
  for (const auto& group : allGroups_) {
    if (group->Name == name) return *group;
  }
  // Each group has its own allocation, so the raw pointers in `Groups` stay valid when this vector
  // grows.
  allGroups_.push_back(std::make_unique<ManifestGroup>());
  allGroups_.back()->Name = name;
  return *allGroups_.back();
}

const ManifestGroup* Manifest::GetGroupByName(std::string_view groupName) const {
  for (const ManifestGroup* group : Groups) {
    if (base::equalIgnoringCase(group->Name, groupName)) return group;
  }
  return nullptr;
}

std::vector<const ManifestFile*> Manifest::AllFiles(FileFilter filter) const {
  std::vector<const ManifestFile*> files;
  for (const ManifestGroup* group : Groups) {
    for (const ManifestFile& file : group->Files) {
      if (!filter || filter(file)) files.push_back(&file);
    }
  }
  return files;
}

void Manifest::AssertNoDuplicateGroupNames() const {
  base::OrderedMap<std::string, int> names;
  for (const ManifestGroup* group : Groups) ++names[group->Name];
  // Repeated names are gathered first, so that one exception lists them all.
  std::string duplicates;
  for (const auto& [name, times] : names) {
    if (times > 1) duplicates += " \"" + name + "\"";
  }
  if (!duplicates.empty()) throw base::BadOperation("Manifest contains groups with the same name:" + duplicates);
}

bool Manifest::IsOlderThan(const Manifest& other, std::optional<int64_t> knownTime) const {
  constexpr int64_t kDaySeconds = 24 * 3600, kYearSeconds = 366 * kDaySeconds;
  const int64_t now = knownTime ? *knownTime : static_cast<int64_t>(base::utcNow().unixSeconds());
  const auto [older, newer] = std::minmax(BuildTime, other.BuildTime);
  // If both seem to come from the future, the device's clock is wrong.
  const bool isNewerMisdated = newer > now + kYearSeconds && older <= now + kDaySeconds;
  // Say today is day 20000. A release of day 20400 is past the limit of 20366, so it counts as
  // older than one of day 19990. Against one of day 20010, which is itself more than a day ahead,
  // the plain order applies. Equal times make neither release older.
  return isNewerMisdated ? BuildTime > other.BuildTime : BuildTime < other.BuildTime;
}

base::OptText Manifest::FindFault() const {
  // Obsolete files are never fetched, so their entries are not checked. The first fault found is
  // returned.
  const std::vector<const ManifestFile*> files = AllFiles(&FileFilters::DownloadableAndClient);
  if (files.size() > kMaxFiles) return "The release has more than 5000 files.";
  int64_t size = 0, read = 0;
  for (const ManifestFile* file : files) {
    for (const int64_t bytes : {file->Size, file->CompressedSize}) {
      if (bytes < 0) return "The file \"" + file->Path + "\" has a negative size.";
      // Capping each size at one byte over the limit still trips the check below, but keeps the
      // sum from overflowing on huge numbers. Plain and compressed sizes both count, and a file
      // listed by two groups counts twice.
      size += std::min(bytes, kMaxReleaseBytes + 1);
    }
    if (file->IsProtoDB() || file->IsLoc()) read += std::min(file->Size, kMaxReadBytes + 1);
    if (size > kMaxReleaseBytes) return "The release has more than 1 GB.";
    if (read > kMaxReadBytes) return "The definitions and texts have more than 16 MB.";
    if (!file->Hash) return "The file \"" + file->Path + "\" has no hash.";
    // To make such a folder, the device would delete its own "manifest.zip".
    if (file->Path.find('.') < file->Path.find_last_of("/\\") + 1)
      return "The file \"" + file->Path + "\" is in a folder with a dot in its name.";
    // The hash becomes part of the stored name and is also text from the manifest, so a "/../"
    // inside it could lead out as well. That is why the finished names are tested and not just the
    // path. A missing CompressedHash is skipped, since MakeHashedPath would throw.
    for (const base::OptText& hash : {file->Hash, file->CompressedHash}) {
      if (!hash || PathUtil::StaysInside(ManifestFile::MakeHashedPath(file->Path, hash))) continue;
      return "The file \"" + file->Path + "\" leads out of the content folder.";
    }
  }
  return std::nullopt;
}

}  // namespace sdk::content
