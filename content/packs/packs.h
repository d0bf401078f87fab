// Sorts the built content into the bundles and groups of a release, as packs.json says.
#pragma once

#include <map>

#include "content/release/release.h"

namespace content {

struct Packed {
  Release release;
  std::map<std::string, std::string> program;  // files that the game has before any delivery: path to bytes
  std::vector<std::string> files;              // the release's bundles, definitions and texts on this machine
};

// `built` is the folder with the output of the tools. Unchanged bundles are taken from `cacheFolder`. Throws
// BadArgument for a bundle or a file that does not exist, and for a bundle without a group.
Packed pack(const std::string& built, const base::Value& packs, const std::string& cacheFolder);

}  // namespace content
