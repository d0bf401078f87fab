// release BUILT PACKS OUT: writes the content that was built into the folder BUILT as a release into OUT/packaged, what
// the game needs before it has one into OUT/program, and what the game server judges by into OUT/data. packs.json says
// what belongs where. OUT/spare has the templates of the program a second time: without them no game starts.
//
// To publish a change to players whose game is installed already, let the services serve such a folder.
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
    const base::Value packs = base::parseJson(base::readText(words[2]), {.comments = true, .uniqueNames = true});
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
