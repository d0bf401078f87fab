#include "backend/game/definitions_archive.h"

#include <chrono>
#include <filesystem>
#include <set>

#include "backend/front/report.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "game/data/definitions/proto_database_file.h"
#include "sdk/core/json.h"

namespace backend {

static constexpr const char* kExtension = ".protodb";

DefinitionsArchive::DefinitionsArchive(const std::string& folder, const std::string& newestFile)
    : folder_(base::joinPath(folder, "definitions")), newestContent_(std::make_shared<Content>()) {
  if (!newestContent_->db.LoadFile(newestFile))
    throw base::Error("The definitions in " + newestFile + " cannot be used.");
  const std::string bytes = base::readFile(newestFile);
  newestLabel_ = game::DefinitionsLabel(bytes);
  storeNewest(bytes);
}

// A full disk must not stop the services: the stored file is only needed for devices that return with old work.
void DefinitionsArchive::storeNewest(const std::string& bytes) {
  base::SealedFile file = fileOf(newestLabel_);
  try {
    if (readIfIntact(file) != bytes) {
      base::makeFolder(folder_);
      file.write(bytes, base::Flush::Later);
    }
    removeOldest();
  } catch (const base::IoError& error) {
    report(std::string("The definitions could not be kept for later: ") + error.what());
  }
}

// The time of a file is that of the last start at which its content was the newest. The one before the newest always
// stays, as devices may have used it until now.
void DefinitionsArchive::removeOldest() const {
  using Time = std::filesystem::file_time_type;
  constexpr std::chrono::days kKeptFor{180};
  const Time now = Time::clock::now();
  std::error_code error;
  std::filesystem::last_write_time(pathOf(newestLabel_), now, error);
  std::set<std::pair<Time, std::string>> files;
  for (const std::string& name : base::listFiles(folder_)) {
    const std::string path = base::joinPath(folder_, name);
    const Time servedAt = std::filesystem::last_write_time(path, error);
    if (!error && name.ends_with(kExtension)) files.emplace(servedAt, path);
  }
  for (auto file = files.begin(); files.size() > 2 && file->first < now - kKeptFor; file = files.erase(file)) {
    base::SealedFile(file->second, {}).remove();
  }
}

// Labels come from outside and must not choose a place on the disk.
std::string DefinitionsArchive::pathOf(const std::string& label) const {
  return base::joinPath(folder_, base::hex(base::sha1(label)) + kExtension);
}

base::SealedFile DefinitionsArchive::fileOf(const std::string& label) const {
  return {pathOf(label), "definitions " + base::hex(base::sha1(label))};
}

std::optional<std::string> DefinitionsArchive::readIfIntact(base::SealedFile& file) {
  try {
    return readAndRepair(file);
  } catch (const base::IoError& error) {
    report(error.what());
    return std::nullopt;
  }
}

std::shared_ptr<DefinitionsArchive::Content> DefinitionsArchive::open(const std::string& label) {
  if (label == newestLabel_) return newestContent_;
  if (const auto found = olderContents_.find(label); found != olderContents_.end()) {
    if (const auto content = found->second.lock()) return lastOlderContent_ = content;
  }
  base::SealedFile file = fileOf(label);
  const auto bytes = readIfIntact(file);
  const auto content = std::make_shared<Content>();
  if (!bytes || !content->db.LoadStream(*bytes)) return newestContent_;
  olderContents_[label] = content;
  return lastOlderContent_ = content;
}

std::shared_ptr<const game::ProtoDatabase> DefinitionsArchive::get(const base::OptText& label,
                                                                   const base::OptText& variants) {
  const std::shared_ptr<Content> content = open(label.value_or(newestLabel_));
  if (content->variants != variants) {
    content->variants.reset();  // unknown if one of the next lines throws
    content->db.RestoreOriginalOverrideValues();
    if (variants) content->db.ApplyOverrides(sdk::Json::Deserialize(*variants));
    content->variants = variants;
  }
  return {content, &content->db};
}

}  // namespace backend
