// looks CONTENT BUILT_IN DELIVERED KEPT: writes every look and sticker of a content folder as the files that the game
// loads. The assets of buildings and moving pictures come with the delivered content, the rest is built in. What was
// baked before is taken from the folder KEPT.
#include <iostream>
#include <set>

#include "base/io/files.h"
#include "content/looks_tool/pack.h"

int main(int count, char** words) {
  if (count != 5) {
    std::cerr << "looks CONTENT BUILT_IN DELIVERED KEPT\n";
    return 2;
  }
  try {
    const std::string out = words[2], delivered = words[3];
    std::set<std::string> names;
    for (const auto& [name, bytes] : content::packLooks(words[1], words[4])) {
      const bool isDelivered = name.starts_with("Buildings/") || name.starts_with("videos/");
      const std::string file = base::joinPath(isDelivered ? delivered : out, name);
      base::makeFolder(std::string(base::folderOf(file)));
      base::replaceFile(file, bytes, base::Flush::Never);
      names.insert(name);
    }
    // What is no longer described goes.
    for (const std::string folder : {"looks", "models", "stickers", "textures"}) {
      for (const std::string& old : base::listFiles(base::joinPath(out, folder))) {
        if (!names.count(folder + "/" + old)) base::removeFile(base::joinPath(out, folder + "/" + old));
      }
    }
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
