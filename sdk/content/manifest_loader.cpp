/*
 * Picks one manifest from several stored copies and, if asked, keeps its bytes at the persistent
 * location. Load compares the primary candidates by age and turns to the fallbacks, where the
 * first usable one wins, only if no primary is usable. Both paths go through readCandidate, which
 * reads, decodes through the subclass and checks; a std::exception there becomes an entry in
 * Exceptions and the search goes on. A Candidate carries manifest, location and raw bytes
 * together, so that what is saved is exactly what was checked.
 */
#include "sdk/content/manifest_loader.h"

#include <chrono>
#include <filesystem>

#include "base/tasks/clock.h"
#include "sdk/content/manifest_json.h"

namespace sdk::content {

// The clock may have been set back since these files were written. With its time, an installed release could seem to be
// misdated, and an older one would open.
static int64_t latestKnownTime(const std::vector<FileRef>& files) {
  // The result is never earlier than the clock: with the clock at 1000 and files written at 900
  // and 1500 it is 1500.
  auto latest = static_cast<int64_t>(base::utcNow().unixSeconds());
  for (const FileRef& file : files) {
    // Paths the operating system cannot look up are left out; the error code keeps last_write_time
    // from throwing.
    std::error_code isElsewhere;
    const auto written = std::filesystem::last_write_time(file.FullPath(), isElsewhere);
    if (isElsewhere) continue;
    const auto since1970 = std::chrono::file_clock::to_sys(written).time_since_epoch();
    latest = std::max<int64_t>(latest, std::chrono::duration_cast<std::chrono::seconds>(since1970).count());
  }
  return latest;
}

constexpr size_t kMaxManifestBytes = 64u << 20;  // the manifest is untrusted and is read into memory

// Members are initialised in the order of their declaration, so the list gets its copy of
// persistentFileRef before persistent_ moves it away.
ManifestLoader::ManifestLoader(DlcFrameworkConfigPtr config, FileRef persistentFileRef)
    : PrimaryFileRefs{persistentFileRef},
      config_(config ? std::move(config) : throw base::NoObject("config")),
      persistent_(std::move(persistentFileRef)) {}

ManifestPtr ManifestLoader::Load(bool copyToPersistentDataPath, std::optional<FileRef>* from) {
  Exceptions.clear();
  Candidate chosen = loadBest(PrimaryFileRefs);
  if (!chosen.manifest) {
    Warn(config_->Logger, "No primary manifests could be loaded.  Trying fallbacks.");
    chosen = loadFirst(FallbackFileRefs);
  }
  if (!chosen.manifest) {
    Error(config_->Logger, "No manifests could be loaded!");
  } else if (copyToPersistentDataPath && !isAlreadySaved(chosen)) {
    Trace(config_->Logger, "Copying manifest {0} to persistent location: {1}", *chosen.file, persistent_);
    // The original bytes are stored, not a new serialization, so isAlreadySaved can compare them
    // next time. Even a fallback saved here becomes a primary candidate for a later loader with
    // the same persistent file.
    persistent_.FileSystem()->ReplaceFile(persistent_.Path(), chosen.bytes);
  }
  if (from) {
    from->reset();
    if (chosen.file) from->emplace(*chosen.file);
  }
  return chosen.manifest;
}

// True if the persistent copy is already the chosen one, as at most starts: then nothing is written.
bool ManifestLoader::isAlreadySaved(const Candidate& chosen) const {
  return *chosen.file == persistent_ || (persistent_.Exists() && persistent_.ReadAll() == chosen.bytes);
}

ManifestLoader::Candidate ManifestLoader::loadBest(const std::vector<FileRef>& files) {
  Candidate best;
  const int64_t now = latestKnownTime(files);
  for (const FileRef& file : files) {
    Candidate next = readCandidate(file);
    // A candidate that is not older replaces the best so far, so with neither older a copy listed
    // later beats the persistent one at the head of the list. The comparisons share one `now`.
    if (next.manifest && (!best.manifest || !next.manifest->IsOlderThan(*best.manifest, now))) std::swap(best, next);
  }
  if (best.manifest) Trace(config_->Logger, "Best manifest: {0}", *best.file);
  return best;
}

ManifestLoader::Candidate ManifestLoader::loadFirst(const std::vector<FileRef>& files) {
  for (const FileRef& file : files) {
    Candidate next = readCandidate(file);
    if (!next.manifest) continue;
    Trace(config_->Logger, "Manifest {0} successfully loaded.", file);
    return next;
  }
  return {};
}

ManifestLoader::Candidate ManifestLoader::readCandidate(const FileRef& file) {
  Candidate candidate;
  candidate.file.emplace(file);
  try {
    // A missing file is only traced; it leaves no entry in Exceptions.
    if (!file.Exists()) {
      Trace(config_->Logger, "Manifest does not exist: {0}", file);
      return candidate;
    }
    Trace(config_->Logger, "Attempting to load {0}", file);
    candidate.bytes = file.ReadAll(kMaxManifestBytes);
    const ManifestPtr manifest = ReadManifestFile(candidate.bytes);
    if (checkUsable(*manifest, file)) candidate.manifest = manifest;
  } catch (const std::exception& error) {
    skipFile(file, error.what(), std::current_exception());
  }
  return candidate;
}

bool ManifestLoader::checkUsable(const Manifest& manifest, const FileRef& file) {
  const bool fits = !RequireManifestAppVersion || RequireManifestAppVersion->empty() ||
                    manifest.AppVersion == RequireManifestAppVersion;
  // A manifest for another program version or with an excluded hash is passed over with a trace,
  // while a fault goes through skipFile into Exceptions. An unset or empty requirement accepts
  // every version.
  if (!fits || ExcludedHashes.contains(manifest.Hash.value_or(""))) {
    Trace(config_->Logger, "CanUseManifest({0}) is false; skipping this manifest.", file);
    return false;
  }
  const base::OptText fault = manifest.FindFault();
  if (fault) skipFile(file, *fault);
  return !fault;
}

void ManifestLoader::skipFile(const FileRef& file, const std::string& reason, const std::exception_ptr& error) {
  const std::string text = "Failed to load manifest: " + file.FullPath() + "\n" + reason;
  Warn(config_->Logger, text);
  Exceptions.push_back(
      std::make_exception_ptr(base::Error(text, error ? std::vector{error} : std::vector<std::exception_ptr>())));
}

ManifestPtr ManifestLoader_Zip::ReadManifestFile(const std::string& bytes) const {
  return ManifestUtil::LoadFromZip(std::make_shared<base::MemoryStream>(bytes), true);
}

ManifestPtr ManifestLoader_Json::ReadManifestFile(const std::string& bytes) const {
  const std::string_view text = bytes;
  return ManifestDeserializer::Deserialize(text, true);
}

}  // namespace sdk::content
