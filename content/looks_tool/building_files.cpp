/*
 * Turns the looks of a book into JSON files for the board, appended to `files` as pairs of path
 * and text. Each building becomes an asset whose variations point by path to object files, which
 * hold the model and its anchors. A reference and the file it leads to are built from the same
 * path, so both must change together. The construction sites that variations name come last, from
 * a fixed table.
 */
#include "content/looks_tool/building_files.h"

#include <cmath>
#include <set>

#include "base/data/json.h"
#include "base/error/error.h"

namespace content {

using base::Value;

namespace {

Value asset(const std::string& path) { return Value::map({{"asset", path}}); }

// What all of a kind have in common is in their template, `common`. Land takes the colours of its chess board, a
// building those of the player's palette.
Value object(const std::string& look, const std::string& common, const engine::Mesh& mesh, bool isLand = false) {
  // Flat looks count as 0.3 high, which keeps the two anchors apart and off the ground: coins at
  // 0.4, taps at 0.18.
  const double top = std::max(0.3f, mesh.bounds().high.y);
  const auto anchor = [](std::string_view name, double height) {
    return Value::map({{"at", name}, {"position", Value::list({0, std::round(height * 100) / 100, 0})}});
  };
  // Models are drawn from the front, and the board turns their far side to the road.
  Value model = Value::map({{"name", "Model"},
                            {"use", "models/" + look},
                            {"rotation", Value::list({0, 180, 0})},
                            {"GhostedHouse", Value::map({})}});
  const bool isDyed =
      std::ranges::any_of(mesh.vertices(), [](const engine::Vertex& corner) { return corner.uv.x > 0; });
  // Must come before `model` is moved into the children. A single vertex with a positive `uv.x` is
  // enough.
  if (isDyed && !isLand) model.asMap().set("MeshColorId", Value::map({}));
  Value prefabValue = Value::map(
      {{"name", look},
       {"use", common},
       {"children", Value::list({anchor("CoinAnchor", top + 0.1), anchor("TapAnchor", top * 0.6), std::move(model)})}});
  if (isLand) prefabValue.asMap().set("Ground", Value::map({{"GroundRenderer", Value::map({{"node", "Model"}})}}));
  return prefabValue;
}

}  // namespace

void addBuildingFiles(const LookBook& book, LookCache& looks, std::vector<std::pair<std::string, std::string>>& files) {
  std::set<std::string> addedLooks;
  const auto add = [&](const std::string& path, const Value& value) {
    files.emplace_back(path + ".json", base::writeJson(value, {2}) + "\n");
  };
  for (const auto& [building, names] : book.buildings()) {
    Value variations = Value::list();
    for (const std::string& look : names) {
      if (!book.has(look))
        throw base::NotFound(book.placeOfBuilding(building) + building + ": there is no look \"" + look + "\"");
      const engine::Mesh& mesh = *looks.get(look);
      const std::string prefab = "Prefabs/Buildings/" + look;
      const bool isWide = mesh.bounds().half().x > 0.7f, isDeep = mesh.bounds().half().z > 0.7f;
      // Width is asked first, so a look beyond 0.7 both ways gets the wide site. Size also goes
      // before the name: a large park does not get `SitePark`.
      const char* site = isWide                                 ? "Buildings/SiteWide"
                         : isDeep                               ? "Buildings/SiteLong"
                         : building.starts_with("BuildingPark") ? "Buildings/SitePark"
                                                                : "Buildings/Site";
      variations.asList().push_back(Value::map({{"Prefab", asset(prefab)}, {"ConstructionAssetPath", site}}));
      // Buildings may share a look: each lists it as a variation, but its object is written here
      // only once.
      if (addedLooks.insert(look).second) add(prefab, object(look, book.templateOf(look), mesh, book.isGround(look)));
    }
    add("Buildings/" + building, Value::map({{"type", "BuildingAsset"}, {"Variations", variations}}));
  }
  for (const auto& [site, names] : std::map<std::string, std::vector<std::string>>{{"Site", {"site_1", "site_2"}},
                                                                                   {"SiteLong", {"site_long"}},
                                                                                   {"SitePark", {"site_park"}},
                                                                                   {"SiteWide", {"site_wide"}}}) {
    Value variations = Value::list();
    for (const std::string& look : names) {
      // Unlike a building, a site passes over looks the book lacks. Its asset is written even with
      // no variations left, since buildings refer to it by path.
      if (!book.has(look)) continue;
      variations.asList().push_back(Value::map({{"Prefab", asset("Prefabs/Buildings/" + look)}}));
      // The template depends on the names in the table, found or not: `site_long` has its own,
      // `site_1` and `site_2` share one.
      add("Prefabs/Buildings/" + look,
          object(look, names.size() == 1 ? "board/" + names.front() : "board/site", *looks.get(look)));
    }
    add("Buildings/" + site, Value::map({{"type", "ConstructionAsset"}, {"Variations", variations}}));
  }
}

}  // namespace content
