// sounds FOLDER OUT [NAME...]: makes every sound that the files in FOLDER describe, or only the named ones.
#include <cstdio>
#include <set>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/sounds/sound_maker.h"

// Returns 2 for wrong usage and 1 for any fault. An error in one sound is printed and counted
// while the others are still made; one outside of them, such as a file that cannot be parsed, ends
// the run.
int main(int count, char** arguments) {
  if (count < 3) {
    std::fprintf(stderr, "usage: sounds FOLDER OUT [NAME...]\n");
    return 2;
  }
  // With just the two folders the range is empty, and an empty set means all sounds.
  const std::set<std::string> wanted(arguments + 3, arguments + count);
  int faults = 0;
  try {
    base::makeFolder(arguments[2]);
    for (const std::string& file : base::listFiles(arguments[1])) {
      if (base::extension(file) != ".json") continue;
      const base::Value sounds =
          base::parseJson(base::readText(base::joinPath(arguments[1], file)), {.comments = true});
      for (const auto& [name, description] : sounds.asMap()) {
        if (!wanted.empty() && !wanted.contains(name.str())) continue;
        try {
          const content::Recording made = content::makeSound(description);
          const std::string path = base::joinPath(arguments[2], name.str());
          // The sound is made and encoded before the file is replaced, so one that fails leaves
          // the earlier result in place.
          base::replaceFile(path + ".ogg", content::asVorbis(made), base::Flush::Never);
          base::removeFile(path + ".wav");  // from an earlier build
        } catch (const base::Error& error) {
          std::fprintf(stderr, "%s: %s: %s\n", file.c_str(), name.str().c_str(), error.what());
          ++faults;
        }
      }
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
  return faults > 0;
}
