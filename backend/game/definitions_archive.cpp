#include "backend/game/definitions_archive.h"

#include "backend/front/report.h"
#include "backend/players/stored_file.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/zip.h"
#include "sdk/core/json.h"

namespace backend {

DefinitionsArchive::DefinitionsArchive(std::string folder, const std::string& newestFile, std::string label)
    : folder_(base::joinPath(folder, "definitions")),
      newestLabel_(std::move(label)),
      newestContent_(std::make_shared<Content>()) {
  if (!newestContent_->db.LoadFile(newestFile))
    throw base::Error("The definitions in " + newestFile + " cannot be used.");
  storeNewest(base::readFile(newestFile));
}

// A full disk must not stop the services: the stored file is only needed for devices that return with old work.
void DefinitionsArchive::storeNewest(const std::string& bytes) {
  base::SealedFile file = fileOf(newestLabel_);
  try {
    if (readIfIntact(file) == bytes) return;
    base::makeFolder(folder_);
    file.write(bytes, base::Flush::Later);
  } catch (const base::IoError& error) {
    report(std::string("The definitions could not be kept for later: ") + error.what());
  }
}

std::string DefinitionsArchive::labelIn(const std::string& contentFolder) {
  const std::string package = base::joinPath(contentFolder, "manifest.zip");
  if (contentFolder.empty() || !base::fileExists(package)) return {};
  const base::ZipReader zip(std::make_shared<base::MemoryStream>(base::readFile(package)));
  const base::Value manifest = base::parseJson(zip.read("manifest.json"));
  for (const base::Value& group : manifest["groups"].asList()) {
    if (!group["files"].isList()) continue;
    for (const base::Value& file : group["files"].asList()) {
      const base::Value& label = file["meta"]["serverVersionInfo"];
      if (label.isText() && file["path"].asText().ends_with(".protodb")) return std::string(label.asText());
    }
  }
  return {};
}

// Labels come from outside and must not choose a place on the disk.
base::SealedFile DefinitionsArchive::fileOf(const std::string& label) const {
  const std::string key = base::hex(base::sha1(label));
  return {base::joinPath(folder_, key + ".protodb"), "definitions " + key};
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
