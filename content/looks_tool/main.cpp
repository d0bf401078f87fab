// looks CONTENT BUILT_IN DELIVERED KEPT: writes every look and sticker of a content folder as the files that the game
// loads. The assets of buildings and animated pictures go to the delivered content, the rest is built in. Files that
// were baked before are taken from the folder KEPT.
#include <iostream>

#include "content/looks_tool/pack.h"

int main(int count, char** words) {
  if (count != 5) {
    std::cerr << "looks CONTENT BUILT_IN DELIVERED KEPT\n";
    return 2;
  }
  try {
    content::writeLooks(words[1], words[2], words[3], words[4]);
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
