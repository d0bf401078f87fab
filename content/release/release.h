// Writes a release into a folder, as the installed game and the content host have it: every file once, under a name
// that holds its hash, and "manifest.zip" that lists them.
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
  std::string path;  // as the game knows it; the ending decides who loads it
  std::string bytes;
  base::Value meta;
  bool compress = false;  // it travels packed
  bool inPlace = false;   // the game may read it where it was installed
};

struct ReleaseGroup {
  std::string name;
  base::Value meta;
  std::vector<ReleaseFile> files;
  std::vector<std::string> needs;  // names of other groups
};

struct Release {
  std::string appVersion;  // of the program that can play it
  int64_t buildTime = 0;   // the larger one is the newer; 0: now, or as it stands when nothing has changed
  std::vector<ReleaseGroup> groups;
};

// What the release before this one needs stays in the folder, since somebody may be fetching it. Throws BadArgument for
// what no game could fetch.
void writeRelease(const Release& release, const std::string& folder);

}  // namespace content
