// definitions OUT.protodb CONTENT
//     compiles the records of a content folder, and checks them against its other files
// definitions --print FILE.protodb
//     shows what a definitions file holds, in the form of the sources
#include <cstdio>
#include <cstring>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/records_tool/check_records.h"
#include "content/records_tool/complete_buildings.h"
#include "content/records_tool/records.h"
#include "content/records_tool/template_objects.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"

namespace {

base::Value readSource(const std::string& path) { return base::parseAuthoredJson(base::readText(path), path); }

int print(const char* path) {
  const auto file = game::GeneratedSerializer::Deserialize<game::ProtoDatabaseFile>(base::readFile(path));
  base::ValueMap records;
  for (const auto& [id, record] : file.Data) records.set(id, content::writeRecord(*record));
  std::puts(base::writeJson(records, {.indent = 2}).c_str());
  return 0;
}

// Not a fault: records of planned screens may exist already.
void nameMissingTemplates(const game::ProtoDatabase& db, const std::string& folder) {
  std::string missing;
  int count = 0;
  for (const std::string& path : content::resourcePaths(db)) {
    if (base::fileExists(base::joinPath(folder, path + ".json"))) continue;
    // `count` serves twice: it puts a comma before every path but the first, and is the total in
    // the message.
    missing += (count++ ? ", " : "") + path;
  }
  if (count) std::printf("%d templates that records name do not exist: %s\n", count, missing.c_str());
}

std::vector<std::string> sourcesIn(const std::string& folder) {
  std::vector<std::string> paths;
  for (const std::string& file : base::listFiles(folder))
    if (base::extension(file) == ".json") paths.push_back(base::joinPath(folder, file));
  return paths;
}

// The names that the sources in a folder define: at the top level, or below `key`.
std::set<std::string> namesIn(const std::string& folder, std::string_view key = {}) {
  std::set<std::string> names;
  for (const std::string& path : sourcesIn(folder)) {
    const base::Value source = readSource(path);
    const base::Value* described = key.empty() ? &source : source.find(key);
    // A source without `key` is passed over, so a folder may mix sources that have that section
    // with others that do not.
    if (!described) continue;
    // Names from all the files go into one set, so a check cannot tell which file a name came
    // from.
    for (const auto& [name, value] : described->asMap()) names.insert(name.str());
  }
  return names;
}

// Reads all the records, completes and checks them, and writes the output only when there is no
// fault at all. With faults it prints every one, returns 1 and leaves the file at `out` as it was.
int compile(const std::string& out, const std::string& content) {
  const auto pathTo = [&](const char* name) { return base::joinPath(content, name); };
  content::Faults faults;
  game::ProtoDatabaseFile file;
  for (const std::string& path : sourcesIn(pathTo("records"))) {
    // The text is stored before the records are read, under the same file name that `readRecords`
    // gets, so that faults found while reading can name their line.
    faults.setText(base::fileName(path), base::readText(path));
    content::readRecords(base::fileName(path), readSource(path), file.Data, faults);
  }
  // Faults from reading end the work early, since the checks below would run on incomplete records
  // and could report things that only seem to be missing.
  if (faults.empty()) {
    // This has to come before the database is loaded and checked: `checkTexts`, for one, takes a
    // building without a look path for bare land.
    content::completeBuildings(file.Data, namesIn(pathTo("looks"), "buildings"), faults);
    game::ProtoDatabase db;
    db.LoadCustom([&](game::ProtoDatabase::DataMap& data) {
      data = file.Data;
      return true;
    });
    const base::Value neededRecords = readSource(pathTo("needed_records.json"));
    std::set<std::string> flags;
    // The same source serves two checks: `checkRecords` gets all of it, and `checkFlags` gets only
    // this list.
    for (const base::Value& flag : neededRecords["flags"].asList()) flags.insert(std::string(flag.asText()));
    content::checkRecords(db, neededRecords, faults);
    content::checkFlags(db, flags, faults);
    content::checkObjectPaths(db, content::objectPathsIn(pathTo("templates")), faults);
    content::checkTexts(db, readSource(pathTo("text/en_US.json")), faults);
    content::checkPictures(db, namesIn(pathTo("stickers")), faults);
    content::checkSounds(db, namesIn(pathTo("looks/sounds")), faults);
    // This prints a note and adds no fault, so missing templates do not stop the output from being
    // written.
    nameMissingTemplates(db, pathTo("templates"));
  }
  for (const std::string& line : faults.lines()) std::fprintf(stderr, "%s\n", line.c_str());
  if (!faults.empty()) return 1;
  base::makeFolder(std::string(base::folderOf(out)));
  base::replaceFile(out, game::GeneratedSerializer::Serialize(file), base::Flush::Never);
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  game::RegisterRecords();
  try {
    // Both commands have two arguments, so this test has to come first; otherwise "--print" would
    // be taken as the name of the output file.
    if (count == 3 && std::strcmp(arguments[1], "--print") == 0) return print(arguments[2]);
    if (count == 3) return compile(arguments[1], arguments[2]);
  } catch (const std::exception& error) {
    // An exception ends the run at the first problem, unlike faults, which are collected. Both
    // give the exit code 1, while wrong usage gives 2.
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
  std::fputs("usage: definitions OUT.protodb CONTENT\n       definitions --print FILE.protodb\n", stderr);
  return 2;
}
