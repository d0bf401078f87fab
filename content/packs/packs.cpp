/*
 * Sorts a build's files into the groups of a release: files that a group names singly, bundles of
 * assets, and files read straight from the build folder. pack() first gathers the assets in one
 * map, then takes them out or moves their bytes on, so the order of its steps decides where a file
 * ends up. The groups are filled last. A bundle that is empty, or that no group contains, ends the
 * work with an error.
 */
#include "content/packs/packs.h"

#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "engine/scene/assets.h"
#include "game/data/definitions/proto_database_file.h"

namespace content {

using base::Value;

namespace {

using Files = std::map<std::string, std::string>;

// The subfolder is empty or ends with a slash, as it is put straight before each name. Keys are
// thus paths relative to the folder.
void gather(const std::string& folder, const std::string& subfolder, Files& files) {
  const std::string path = base::joinPath(folder, subfolder);
  for (const std::string& name : base::listFiles(path)) {
    files.emplace(subfolder + name, base::readFile(base::joinPath(path, name)));  // the first file of a name counts
  }
  for (const std::string& name : base::listFolders(path)) gather(folder, subfolder + name + "/", files);
}

// "text/" stands for all files in that folder.
std::vector<std::string> pathsIn(const Value& group, const std::string& built) {
  std::vector<std::string> paths;
  for (const Value& entry : group["files"].asList()) {
    const std::string path(entry.asText());
    // A single path is not looked up here, since it may name a bundle that has yet to be written.
    Files files;
    if (path.ends_with('/'))
      gather(built, path, files);
    else
      files[path];
    for (const auto& [name, bytes] : files) paths.push_back(name);
  }
  return paths;
}

// ".wav" matches the end of a name, all others the beginning.
bool fits(const std::string& file, const Value& patterns) {
  for (const Value& pattern : patterns.asList()) {
    const std::string_view text = pattern.asText();
    if (text.starts_with('.') ? file.ends_with(text) : file.starts_with(text)) return true;
  }
  return false;
}

// The path of the written bundle.
std::string writeBundle(const std::string& name, const Files& files, const std::string& cacheFolder) {
  base::RunningHash sum(base::RunningHash::Kind::Sha1);
  for (const auto& [path, bytes] : files) {
    // The size and the zero bytes mark where each file ends, so bytes that move from one file to
    // the next change the sum. The map's sorted order makes it independent of the order of
    // reading.
    sum.add(path + '\0' + std::to_string(bytes.size()) + '\0');
    sum.add(bytes);
  }
  const std::string path = base::joinPath(cacheFolder, base::hex(sum.finish()) + "." + name);
  // Equal contents lead to the same name, so an existing bundle is used again. Otherwise the older
  // ones of this name go first.
  if (!base::fileExists(path)) {
    for (const std::string& old : base::listFiles(cacheFolder)) {
      if (old.ends_with("." + name)) base::removeFile(base::joinPath(cacheFolder, old));
    }
    engine::writeBundle(path, {files.begin(), files.end()});
  }
  return path;
}

Value factsOf(const std::string& path, const std::string& bytes) {
  if (!path.ends_with(".protodb")) return {};
  return Value::map({{"serverVersionInfo", game::DefinitionsLabel(bytes)}});
}

}  // namespace

Packed pack(const std::string& built, const Value& packs, const std::string& cacheFolder) {
  Files assets;
  for (const Value& folder : packs["assets"].asList()) {
    gather(base::joinPath(built, folder.asText()), "", assets);
  }
  if (packs["drawn"].isList())
    std::erase_if(assets, [&](const auto& asset) { return fits(asset.first, packs["drawn"]); });
  base::makeFolder(cacheFolder);
  Packed packed;
  // Has to come before the assets are handed out below; at() throws if the file is missing.
  packed.release.appVersion = base::parseJson(assets.at("entry/build_info.json"))["DlcAppVersion"].asText();
  Files single;
  // Taking these files out first keeps them from also matching the program or a bundle.
  for (const auto& [name, group] : packs["groups"].asMap()) {
    for (const Value& file : group["files"].asList()) {
      if (auto asset = assets.extract(std::string(file.asText()))) single.insert(std::move(asset));
    }
  }
  std::map<std::string, Files> bundles;
  for (auto& [path, bytes] : assets) {
    if (fits(path, packs["program"])) {
      packed.program.emplace(path, bytes);
      // A program file that also fits "start" goes no further; the others can be in a bundle too,
      // so the program got a copy before the bytes are moved.
      if (fits(path, packs["start"])) continue;
    }
    // The first bundle that fits takes the file, so it is never in two.
    for (const auto& [name, patterns] : packs["bundles"].asMap()) {
      if (!fits(path, patterns)) continue;
      bundles[name.str()].emplace(path, std::move(bytes));
      break;
    }
  }
  for (const auto& [name, from] : packs["groups"].asMap()) {
    ReleaseGroup group{.name = name.str(), .meta = from["meta"]};
    if (from["needs"].isList()) {
      for (const Value& needed : from["needs"].asList()) group.needs.emplace_back(needed.asText());
    }
    for (const std::string& path : pathsIn(from, built)) {
      if (path.ends_with(".bundle")) {
        const auto bundle = bundles.find(path);
        if (bundle == bundles.end()) throw base::BadArgument("The bundle \"" + path + "\" is empty.");
        packed.files.push_back(writeBundle(path, bundle->second, cacheFolder));
        group.files.push_back({.path = path, .bytes = base::readFile(packed.files.back()), .isReadInPlace = true});
        // What remains after all groups is a bundle that none of them took, which the last check
        // reports.
        bundles.erase(bundle);
      } else if (const auto found = single.find(path); found != single.end()) {
        group.files.push_back({.path = path, .bytes = std::move(found->second), .isReadInPlace = true});
      } else {
        packed.files.push_back(base::joinPath(built, path));
        std::string bytes = base::readFile(packed.files.back());
        // The facts have to be read before the next statement moves the bytes away.
        const Value facts = factsOf(path, bytes);
        group.files.push_back({.path = path, .bytes = std::move(bytes), .meta = facts, .isCompressed = true});
      }
    }
    packed.release.groups.push_back(std::move(group));
  }
  if (!bundles.empty()) throw base::BadArgument("No group contains the bundle \"" + bundles.begin()->first + "\".");
  return packed;
}

}  // namespace content
