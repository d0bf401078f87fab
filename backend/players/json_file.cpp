/*
 * Stores JSON values in one folder for each kind, under file names made from a hash of the key.
 * Reading tells three cases apart: no file gives null, damage throws DamagedFile, and other
 * trouble throws another IoError. `all` relies on this to skip damaged files but retry the others.
 */
#include "backend/players/json_file.h"

#include <set>

#include "backend/front/report.h"
#include "base/data/hash.h"
#include "base/tasks/clock.h"

namespace backend {

static std::string folderOf(const std::string& folder, const std::string& kind) { return base::joinPath(folder, kind); }

JsonFile JsonFile::named(const std::string& folder, const std::string& kind, const std::string& name) {
  return JsonFile(base::SealedFile(base::joinPath(folderOf(folder, kind), name), kind + " " + name));
}

JsonFile::JsonFile(const std::string& folder, const std::string& kind, const std::string& key)
    : JsonFile(named(folder, kind, base::hex(base::sha1(key)) + ".json")) {
  base::makeFolder(folderOf(folder, kind));
}

base::Value JsonFile::read() {
  const auto text = readAndRepair(file_);
  if (!text) return {};
  try {
    return base::parseJson(*text);
  } catch (const base::BadFormat& error) {
    throw base::DamagedFile("Cannot read a stored " + file_.owner() + ": " + error.message());
  }
}

base::Value JsonFile::readPatiently() {
  for (int triesLeft = 20;; --triesLeft) {
    try {
      return read();
    } catch (const base::DamagedFile&) {
      // Waiting does not mend damage. This handler must stand before the one for IoError, which
      // would catch it too.
      throw;
    } catch (const base::IoError&) {
      // Counting down from 20 to 0 gives 21 reads with 20 pauses, so about two seconds before
      // giving up.
      if (triesLeft == 0) throw;
      base::sleepFor(0.1);
    }
  }
}

std::vector<base::Value> JsonFile::all(const std::string& folder, const std::string& kind) {
  std::set<std::string> names;
  for (std::string name : base::listFiles(folderOf(folder, kind))) {
    // A file and its twin become one name in the set, and a file of which only the twin is left is
    // still found: "ab.json.twin" becomes "ab.json".
    if (name.ends_with(".twin")) name.resize(name.size() - 5);
    if (name.ends_with(".json")) names.insert(std::move(name));
  }
  std::vector<base::Value> values;
  for (const std::string& name : names) {
    try {
      values.push_back(named(folder, kind, name).readPatiently());
    } catch (const base::DamagedFile& error) {
      report(error.what());
    }
  }
  return values;
}

}  // namespace backend
