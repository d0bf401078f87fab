/*
 * Stores a release as files under hashed names with a zipped manifest that lists them, and
 * compares a release with the one in a folder. writeRelease builds and checks the whole manifest
 * in memory before it writes the first file. New files come next, then the manifest, and last the
 * sweep of files that neither this release nor the previous one lists. changesSince reduces both
 * releases to maps from names to texts; writeRelease also uses it to leave the manifest alone when
 * nothing has changed.
 */
#include "content/release/release.h"

#include <set>

#include "base/data/compress.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "sdk/content/bulk_file_deleter.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/manifest_json.h"

namespace content {

using namespace sdk::content;

namespace {

// Hash and Size describe the unpacked content even if the download is compressed. `packed` is read
// for compressed files only, and callers pass an empty text otherwise.
ManifestFile describe(const ReleaseFile& file, const std::string& packed) {
  ManifestFile entry;
  entry.Path = file.path;
  entry.Meta = file.meta;
  entry.PublishLocation = PublishLocation::Download;
  entry.Hash = HashUtil::ComputeSHA1HashString(file.bytes);
  entry.Size = static_cast<int64_t>(file.bytes.size());
  entry.LoadableFromStreamingAssets = file.isReadInPlace;
  if (file.isCompressed) {
    entry.Compress = true;
    entry.CompressedHash = HashUtil::ComputeSHA1HashString(packed);
    entry.CompressedSize = static_cast<int64_t>(packed.size());
  }
  return entry;
}

void check(const Manifest& manifest) {
  std::set<std::string> paths;
  for (const ManifestFile* file : manifest.AllFiles()) {
    if (file->Size == 0) throw base::BadArgument("The file \"" + file->Path + "\" is empty.");
    // Paths that differ only in case count as the same, as some file systems cannot hold both.
    if (!paths.insert(base::lowerInvariant(file->Path)).second) {
      throw base::BadArgument("The file \"" + file->Path + "\" is listed twice.");
    }
  }
  for (const ManifestGroup* group : manifest.Groups) {
    // writeRelease makes a group object for any name in `needs`, so a misspelt one gets as far as
    // this check.
    for (const ManifestGroup* needed : group->Groups) {
      if (manifest.GetGroupByName(needed->Name)) continue;
      throw base::BadArgument("The group \"" + group->Name + "\" needs \"" + needed->Name +
                              "\", which does not exist.");
    }
  }
  if (const auto fault = manifest.FindFault()) throw base::BadArgument(*fault);
}

// The release in the folder, if any.
std::shared_ptr<Manifest> previousRelease(const std::string& file) {
  try {
    // A manifest that cannot be read counts as no release, so the folder can still be written
    // anew.
    return base::fileExists(file) ? ManifestUtil::LoadFromDiskZipped(file) : nullptr;
  } catch (const base::Error&) {
    return nullptr;
  }
}

}  // namespace

std::vector<std::string> changesSince(const std::string& folder, const Release& release) {
  const auto old = previousRelease(base::joinPath(folder, Manifest::kDefaultOutputFilename));
  // Two entries are equal only if everything in their texts is: a file's text is its group and its
  // hash, so moving it to another group is a change even with the same bytes. Without an old
  // release, all names of the new one are reported.
  std::map<std::string, std::string> before, after{{"appVersion", release.appVersion}};
  if (old) {
    before["appVersion"] = old->AppVersion.value_or("");
    for (const ManifestGroup* group : old->Groups) {
      // The reference lets the names of the needed groups be added to the stored text, so a new
      // dependency shows up as changed settings.
      std::string& settings = before["the settings of " + group->Name] = base::writeJson(group->Meta);
      for (const ManifestGroup* needed : group->Groups) settings += " " + needed->Name;
      for (const ManifestFile& file : group->Files) before[file.Path] = group->Name + file.Hash.value_or("");
    }
  }
  for (const ReleaseGroup& group : release.groups) {
    std::string& settings = after["the settings of " + group.name] = base::writeJson(group.meta);
    for (const std::string& needed : group.needs) settings += " " + needed;
    for (const ReleaseFile& file : group.files)
      after[file.path] = group.name + HashUtil::ComputeSHA1HashString(file.bytes);
  }
  std::set<std::string> changes;
  // Both directions are needed: the first finds what was removed, the second what was added. A
  // changed entry turns up twice, but the set holds it once.
  for (const auto* from : {&before, &after}) {
    for (const auto& [name, value] : *from) {
      const auto& other = from == &before ? after : before;
      if (const auto found = other.find(name); found == other.end() || found->second != value) changes.insert(name);
    }
  }
  return {changes.begin(), changes.end()};
}

void writeRelease(const Release& release, const std::string& folder) {
  const auto files = std::make_shared<StandardFileSystem>(folder, true);
  const std::string manifestFile = base::joinPath(folder, Manifest::kDefaultOutputFilename);
  // Loaded before the manifest is replaced, as the build time and the sweep need the old one
  // later.
  const std::shared_ptr<Manifest> old = previousRelease(manifestFile);

  Manifest manifest;
  manifest.AppVersion = release.appVersion;
  // Held back until check() has passed, so a faulty release writes none of its files.
  std::vector<std::pair<std::string, std::string>> bytes;  // hashed name and content
  for (const ReleaseGroup& from : release.groups) {
    ManifestGroup& group = manifest.GetOrCreateGroup(from.name);
    group.Meta = from.meta;
    // A needed group may come later in the release; it is then filled in through the same object,
    // which is looked up by name.
    for (const std::string& needed : from.needs) group.Groups.push_back(&manifest.GetOrCreateGroup(needed));
    for (const ReleaseFile& file : from.files) {
      const std::string packed = file.isCompressed ? base::pack(file.bytes, base::Packing::Zlib, 9) : std::string();
      group.Files.push_back(describe(file, packed));
      // The name comes from the entry just made, so file and manifest agree on it.
      bytes.emplace_back(group.Files.back().HashedPath(), file.isCompressed ? packed : file.bytes);
    }
    manifest.Groups.push_back(&group);
  }
  check(manifest);
  for (const auto& [name, content] : bytes) {
    // The name contains the hash, so a file that is already there has this content.
    if (!files->FileExists(name)) files->ReplaceFile(name, content);
  }
  // Leaves the old manifest with its build time, so devices see no new release. A build time given
  // by the caller is always written.
  if (release.buildTime == 0 && old && changesSince(folder, release).empty()) return;
  manifest.BuildTime = release.buildTime != 0 ? release.buildTime : static_cast<int64_t>(base::utcNow().unixSeconds());
  // The new release must count as newer even within the same second or with a clock that is
  // behind: after 1000, a clock at 990 leads to 1001.
  if (release.buildTime == 0 && old && !old->IsOlderThan(manifest)) manifest.BuildTime = old->BuildTime + 1;
  base::MemoryStream archive;
  ManifestUtil::SaveToZip(manifest, archive);
  files->ReplaceFile(Manifest::kDefaultOutputFilename, archive.bytes());  // last, so that the listed files exist

  BulkFileDeleter sweep(nullptr, files);
  sweep.Keep(FileRef(files, Manifest::kDefaultOutputFilename));
  // Without an old release the new manifest is given twice, so the list holds no null pointer.
  sweep.KeepAllFilesInManifests({&manifest, old ? old.get() : &manifest});
  sweep.DeleteAllFilesNotInFilesToKeep();
}

}  // namespace content
