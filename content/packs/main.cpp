// release BUILT PACKS OUT: turns the content in the folder BUILT into a release in OUT/packaged. Files that the game
// needs before it has a release go to OUT/program, those that the game server needs to OUT/data. packs.json says what
// belongs where. OUT/spare has a second copy of the program's templates, as the game can't start without them.
//
// To send a change to players who have installed the game already, let the services serve such a folder.
#include <iostream>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/packs/packs.h"

int main(int count, char** words) {
  if (count != 4) {
    std::cerr << "release BUILT PACKS OUT\n";
    return 2;
  }
  try {
    const std::string out = words[3], program = base::joinPath(out, "program"), spare = base::joinPath(out, "spare");
    const base::Value packs = base::parseAuthoredJson(base::readText(words[2]), words[2]);
    const content::Packed packed = content::pack(words[1], packs, base::joinPath(out, "packed"));
    for (const std::string& folder : {program, spare}) {
      base::removeFolder(folder);
      for (const auto& [path, bytes] : packed.program) {
        if (folder == spare && !path.ends_with(".json")) continue;
        const std::string file = base::joinPath(folder, path);
        base::makeFolder(std::string(base::folderOf(file)));
        base::writeFile(file, bytes);
      }
    }
    constexpr const char* kDefinitions = "data/game.protodb";
    if (out != words[1]) {
      base::makeFolder(base::joinPath(out, "data"));
      base::replaceFile(base::joinPath(out, kDefinitions), base::readFile(base::joinPath(words[1], kDefinitions)));
    }
    content::writeRelease(packed.release, base::joinPath(out, "packaged"));
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
