// release BUILT PACKS OUT: turns the content in the folder BUILT into a release in OUT/packaged, and writes its
// definitions for the game server to OUT/rules.protodb. packs.json says what belongs where. A release that would harm
// players is refused.
//
// If OUT is BUILT, this is the content of the game itself: files that it needs before it has a release go to
// OUT/program, and OUT/spare has a second copy of their templates, as the game can't start without them. Any other OUT
// is the next release for installed games: it is compared with the one that OUT had before, or else with the one in
// BUILT.
#include <iostream>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/packs/packs.h"
#include "game/data/records/register_records.h"
#include "game/release_check/release_check.h"
#include "sdk/tasks/logging/config.h"

namespace {

constexpr const char* kRules = "rules.protodb";  // the definitions of the release beside it

void writeProgram(const content::Packed& packed, const std::string& out) {
  const std::string program = base::joinPath(out, "program"), spare = base::joinPath(out, "spare");
  for (const std::string& folder : {program, spare}) {
    base::removeFolder(folder);
    for (const auto& [path, bytes] : packed.program) {
      if (folder == spare && !path.ends_with(".json")) continue;
      const std::string file = base::joinPath(folder, path);
      base::makeFolder(std::string(base::folderOf(file)));
      base::writeFile(file, bytes);
    }
  }
}

void refuseFaults(const content::Packed& packed, const std::string& definitionsInUse) {
  sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Warn|.*|console"}).Loaded);
  game::RegisterRecords();
  const base::OptText fault = game::FindReleaseFault({.files = packed.files, .definitionsInUse = definitionsInUse}, {});
  if (fault) throw base::BadArgument("This release would harm players, so it was not written. " + *fault);
}

}  // namespace

int main(int count, char** words) {
  if (count != 4) {
    std::cerr << "release BUILT PACKS OUT\n";
    return 2;
  }
  try {
    const std::string built = words[1], out = words[3], packaged = base::joinPath(out, "packaged");
    const base::Value packs = base::parseAuthoredJson(base::readText(words[2]), words[2]);
    const content::Packed packed = content::pack(built, packs, base::joinPath(out, "packed"));
    if (out == built) {
      refuseFaults(packed, "");
      writeProgram(packed, out);
    } else {
      const bool hasOlder = base::fileExists(base::joinPath(out, kRules));
      const std::string before = hasOlder ? out : built;
      if (!base::fileExists(base::joinPath(before, kRules)))
        throw base::BadArgument("Build the game first: installed games have its content.");
      const std::vector<std::string> changes =
          content::changesSince(base::joinPath(before, "packaged"), packed.release);
      // The first one may repeat the last build of the game: players may have an earlier build.
      if (changes.empty() && hasOlder)
        throw base::BadArgument("Nothing has changed since the release in " + before +
                                ", so there is nothing to publish.");
      refuseFaults(packed, base::readFile(base::joinPath(before, kRules)));
      std::cout << "Changed since the release in " << before << ": "
                << (changes.empty() ? "nothing" : base::join(changes, ", ")) << "\n";
    }
    base::replaceFile(base::joinPath(out, kRules), base::readFile(base::joinPath(built, "data/game.protodb")));
    content::writeRelease(packed.release, packaged);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
