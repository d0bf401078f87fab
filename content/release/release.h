// Writes a release into a folder, as the installed game and the content host have it: every file once, under a name
// that contains its hash, and "manifest.zip" with the list.
//
//   Release release{.appVersion = "1"};
//   release.groups.push_back({.name = "ProtoDB", .files = {{.path = "data/game.protodb", .bytes = …}}});
//   writeRelease(release, folder);
#pragma once

#include <string>
#include <vector>

#include "base/data/value.h"

namespace content {

struct ReleaseFile {
  std::string path;  // the name in the game; its ending decides what loads it
  std::string bytes;
  base::Value meta;
  bool isCompressed = false;   // for the download
  bool isReadInPlace = false;  // the game may read it where it was installed
};

struct ReleaseGroup {
  std::string name;
  base::Value meta;
  std::vector<ReleaseFile> files;
  std::vector<std::string> needs;  // names of other groups
};

struct Release {
  std::string appVersion;  // of the program that can play it
  int64_t buildTime = 0;   // the larger one is newer; 0: now, or the old value if nothing has changed
  std::vector<ReleaseGroup> groups;
};

// Names the files and settings that differ from the release in a folder.
std::vector<std::string> changesSince(const std::string& folder, const Release& release);

// Files that the previous release needs stay in the folder, as devices may still be downloading them. Throws
// BadArgument for files that no game could download.
void writeRelease(const Release& release, const std::string& folder);

}  // namespace content
