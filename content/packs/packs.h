// Sorts the built content into the bundles and groups of a release, as packs.json says.
#pragma once

#include <map>

#include "content/release/release.h"

namespace content {

struct Packed {
  Release release;
  std::map<std::string, std::string> program;  // what the game has before any delivery: path to bytes
};

// `built` is the folder with what the tools have made. Bundles that nothing has changed in are taken from `kept`.
// Throws BadArgument for a bundle or a file that does not exist, and for a bundle that belongs nowhere.
Packed pack(const std::string& built, const base::Value& packs, const std::string& kept);

}  // namespace content
