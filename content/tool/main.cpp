// definitions OUT.protodb NEEDED.json TEXTS.json TEMPLATES STICKERS SOURCE.json...
//     compiles the game's records, in the order of the files
// definitions --print FILE.protodb
//     shows what a definitions file holds, in the form of the sources
#include <cstdio>
#include <cstring>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/tool/check_records.h"
#include "content/tool/pieces.h"
#include "content/tool/records.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"

namespace {

// Used for each JSON file that this tool parses itself, so sources, texts and stickers follow the
// same rules.
constexpr base::JsonLimits kAuthored{.comments = true, .uniqueNames = true};

base::Value readSource(const char* path) {
  try {
    return base::parseJson(base::readText(path), kAuthored);
  } catch (const base::Error& error) {
    // The parser sees only the text, so the path is added here; otherwise nobody could tell which
    // of many sources is broken.
    throw base::BadFormat(std::string(path) + ": " + error.message());
  }
}

int print(const char* path) {
  const auto file = game::GeneratedSerializer::Deserialize<game::ProtoDatabaseFile>(base::readFile(path));
  base::ValueMap records;
  for (const auto& [id, record] : file.Data) records.set(id, content::writeRecord(*record));
  std::puts(base::writeJson(records, {.indent = 2}).c_str());
  return 0;
}

// No fault: records of screens that are still to come may stand there already.
void nameMissingTemplates(const game::ProtoDatabase& db, const std::string& folder) {
  // The list goes to the standard output and not into `faults`, so missing templates never change
  // the exit code.
  std::string missing;
  int count = 0;
  for (const std::string& path : content::resourcePaths(db)) {
    if (base::fileExists(base::joinPath(folder, path + ".json"))) continue;
    missing += (count++ ? ", " : "") + path;
  }
  if (count) std::printf("%d templates that records name do not exist: %s\n", count, missing.c_str());
}

std::set<std::string> stickersIn(const std::string& folder) {
  std::set<std::string> names;
  for (const std::string& file : base::listFiles(folder)) {
    const base::Value described = readSource(base::joinPath(folder, file).c_str());
    // Only the names at the top level count. The set merges a name that stands in several files.
    for (const auto& [name, sticker] : described.asMap()) names.insert(name.str());
  }
  return names;
}

int compile(const char* out, const char* needed, const char* texts, const char* templates, const char* stickers,
            char** sources) {
  content::Faults faults;
  game::ProtoDatabaseFile file;
  // `sources` points into the arguments of `main`, which end with a null pointer; that ends the
  // loop.
  for (; *sources; ++sources) {
    faults.reads(base::fileName(*sources), base::readText(*sources));
    content::readRecords(base::fileName(*sources), readSource(*sources), file.Data, faults);
  }
  // The checks run only on records that were read without fault, so one unreadable record does not
  // cause a trail of further faults. Faults of reading are still collected over all files first.
  if (faults.empty()) {
    game::ProtoDatabase db;
    // The database gets its own copy of the map, as `file` is still needed for writing below. The
    // comma expression assigns and then returns true.
    db.LoadCustom([&](game::ProtoDatabase::DataMap& data) { return data = file.Data, true; });
    const base::Value asked = readSource(needed);
    std::set<std::string> flags;
    for (const base::Value& flag : asked["flags"].asList()) flags.insert(std::string(flag.asText()));
    content::checkRecords(db, asked, faults);
    content::checkFlags(db, flags, faults);
    content::checkPlaces(db, content::piecesIn(templates), faults);
    content::checkTexts(db, readSource(texts), faults);
    content::checkPictures(db, stickersIn(stickers), faults);
    nameMissingTemplates(db, templates);
  }
  for (const std::string& line : faults.lines()) std::fprintf(stderr, "%s\n", line.c_str());
  // Returns before anything is written, so a run with faults leaves an existing output file as it
  // was.
  if (!faults.empty()) return 1;
  base::makeFolder(std::string(base::folderOf(out)));
  base::replaceFile(out, game::GeneratedSerializer::Serialize(file), base::Flush::Never);
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  // Must come before both modes, as reading and writing records relies on the registered types.
  game::registerRecords();
  try {
    if (count == 3 && std::strcmp(arguments[1], "--print") == 0) return print(arguments[2]);
    // The program's name and five fixed arguments make six, so more than six means at least one
    // source. Exit codes: 0 for success, 1 for faults or an exception, 2 for wrong usage.
    if (count > 6) return compile(arguments[1], arguments[2], arguments[3], arguments[4], arguments[5], arguments + 6);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
  std::fprintf(stderr,
               "usage: definitions OUT.protodb NEEDED.json TEXTS.json TEMPLATES STICKERS SOURCE.json...\n       "
               "definitions --print "
               "FILE.protodb\n");
  return 2;
}
