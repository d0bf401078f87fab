/*
 * Finds a player's way along a progression path: the path's last level, the level that follows the
 * current one, and the region of that level. Each query reads the path from the manifest again,
 * and nothing is kept between calls. The level and region queries share one walk over the path, so
 * equal arguments give a level and a region that belong together.
 */
#include "game/forms/level_helper.h"

namespace game {

using base::Value;
using sdk::content::Manifest;

namespace {

// An absent key throws, so the returned reference is valid for as long as `map` is.
const Value& member(const Value& map, std::string_view key) {
  const Value* found = map.find(key);
  if (!found) throw base::NotFound("There is no \"" + std::string(key) + "\".");
  return *found;
}

base::OptText textOf(const Value& value) {
  return value.isText() ? base::OptText(std::string(value.asText())) : std::nullopt;
}

// Points into the path that was searched, so that path must outlive it. Both pointers are set, or
// both are null.
struct Place {
  const Value *region = nullptr, *level = nullptr;
};

// With levels 1 and 2 in one region and 3 in the next, current 2 gives 3 and its region, while
// current 3, being the last, gives 3 again. A current level that is not on the path gives an empty
// place.
Place placeAfter(const Value& path, const base::OptText& current, const base::OptText& last) {
  bool passed = !current;
  if (path.isNull()) return {};
  for (const Value& region : path.asList()) {
    for (const Value& level : member(region, "levels").asList()) {
      if (passed) return {&region, &level};
      passed = textOf(level) == current;
      if (passed && current == last) return {&region, &level};
    }
  }
  return {};
}

}  // namespace

Value DLCLevelHelper::GetProgressionPathFromManifest(const Manifest& manifest, std::string_view pathId) {
  const auto* group = manifest.GetGroupByName("ProtoDB");
  if (!group || !group->Meta.isMap()) return {};
  const Value& paths = member(group->Meta, "progressionPaths");
  if (!paths.isMap()) return {};
  const Value& path = member(paths, pathId);
  return path.isList() ? path : Value();
}

base::OptText DLCLevelHelper::GetLastLevelFromManifest(const Manifest& manifest, std::string_view pathId) {
  const Value path = GetProgressionPathFromManifest(manifest, pathId);
  // The test comes before the decrement, so the unsigned index stops after 0 without wrapping.
  // Trailing regions with empty level lists are passed over.
  for (size_t i = path.size(); i-- > 0;) {
    const Value& levels = member(path.asList()[i], "levels");
    if (levels.isList() && levels.size() > 0) return textOf(levels.asList().back());
  }
  return "";
}

base::OptText DLCLevelHelper::GetCurrentLevelFromManifest(const Manifest& manifest, std::string_view pathId,
                                                          const base::OptText& currentLevel, base::OptText lastLevel) {
  const Value path = GetProgressionPathFromManifest(manifest, pathId);
  if (!lastLevel) lastLevel = GetLastLevelFromManifest(manifest, pathId);
  const Place place = placeAfter(path, currentLevel, lastLevel);
  return place.level ? textOf(*place.level) : std::nullopt;
}

base::OptText DLCLevelHelper::GetCurrentLevelRegionFromManifest(const Manifest& manifest, std::string_view pathId,
                                                                const base::OptText& currentLevel,
                                                                base::OptText lastLevel) {
  const Value path = GetProgressionPathFromManifest(manifest, pathId);
  if (!lastLevel) lastLevel = GetLastLevelFromManifest(manifest, pathId);
  const Place place = placeAfter(path, currentLevel, lastLevel);
  return place.region ? textOf(member(*place.region, "id")) : std::nullopt;
}

}  // namespace game
