// Paths through levels, as a release may list them in its manifest: regions in order of play, each with its levels.
#pragma once

#include "sdk/content/manifest.h"

namespace game {

struct DLCLevelHelper {
  // {"progressionPaths": {"<path>": [{"id": "meadow", "levels": ["1", "2"]}, …]}}; null if there is no such path.
  static base::Value GetProgressionPathFromManifest(const sdk::content::Manifest& manifest, std::string_view pathId);
  static base::OptText GetLastLevelFromManifest(const sdk::content::Manifest& manifest, std::string_view pathId);
  // The level after `currentLevel`. The first level if there is no current one; at the end, the last one again.
  static base::OptText GetCurrentLevelFromManifest(const sdk::content::Manifest& manifest, std::string_view pathId,
                                                   const base::OptText& currentLevel, base::OptText lastLevel = {});
  static base::OptText GetCurrentLevelRegionFromManifest(const sdk::content::Manifest& manifest,
                                                         std::string_view pathId, const base::OptText& currentLevel,
                                                         base::OptText lastLevel = {});
};

}  // namespace game
