// release BUILT PACKS OUT: writes the content that was built into the folder BUILT as a release into OUT/packaged, and
// what the game needs before it has one into OUT/program. packs.json says what belongs where.
//
// To publish a change to players whose game is installed already, write a release into the folder that the content
// host serves.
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
    const std::string out = words[3], program = base::joinPath(out, "program");
    const base::Value packs = base::parseJson(base::readText(words[2]), {.comments = true, .uniqueNames = true});
    const content::Packed packed = content::pack(words[1], packs, base::joinPath(out, "packed"));
    base::removeFolder(program);
    for (const auto& [path, bytes] : packed.program) {
      const std::string file = base::joinPath(program, path);
      base::makeFolder(std::string(base::folderOf(file)));
      base::writeFile(file, bytes);
    }
    content::writeRelease(packed.release, base::joinPath(out, "packaged"));
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
