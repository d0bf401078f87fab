/*
 * Loads a stage file and writes its things out again as JSON. The look book is filled first,
 * because the shelf is built on it and readStage takes it as well. Each thing then becomes a node
 * with its place and asset paths, and groupOf picks the parent it goes under.
 */
#include "content/picture/stage_template.h"

#include <cmath>
#include <map>

#include "base/data/json.h"
#include "content/picture/stage_file.h"

namespace content {

using base::Value;

// The ground flag is tested first, so it wins over the name: ground with a look "car_x" still
// lands in "Ground".
static const char* groupOf(const Stage::Thing& thing) {
  const std::string_view look = thing.look;
  if (thing.ground) return "Ground";
  if (look.starts_with("car_")) return "Cars";
  if (look.starts_with("person")) return "People";
  for (const std::string_view building : {"house_", "shop_", "office_", "factory_"}) {
    if (look.starts_with(building)) return "Buildings";
  }
  return "Things";
}

// Keeps three decimals: 1.23456 becomes 1.235.
static double rounded(float number) { return std::round(static_cast<double>(number) * 1000) / 1000; }

std::string stageTemplate(const std::string& stageFile, const std::string& looksFolder) {
  LookBook book;
  book.readFolder(looksFolder);
  LookShelf looks(book);
  Stage stage(looks);
  readStage(stageFile, book, stage);

  // The map sorts the parents by name, and a group without things gets no parent at all.
  std::map<std::string_view, base::ValueList> groups;
  for (const Stage::Thing& thing : stage.things()) {
    const char* material = thing.ground ? "materials/ground" : thing.bare > 0 ? "materials/card" : "materials/model";
    Value node = Value::map({{"name", thing.look}});
    const auto set = [&node](std::string_view key, Value value) {
      node.asMap().set(base::CompactText(key), std::move(value));
    };
    set("position", Value::list({rounded(thing.at.x), rounded(thing.at.y), rounded(thing.at.z)}));
    // A turn of 0 and a size of 1 are left out, so a reader must take these as defaults.
    if (thing.turn != 0) set("rotation", Value::list({0, rounded(thing.turn), 0}));
    if (thing.size != 1) set("scale", Value::list({rounded(thing.size), rounded(thing.size), rounded(thing.size)}));
    set("MeshFilter", Value::map({{"mesh", Value::map({{"asset", "looks/" + thing.look}})}}));
    set("MeshRenderer", Value::map({{"materials", Value::list({Value::map({{"asset", material}})})}}));
    groups[groupOf(thing)].push_back(std::move(node));
  }
  base::ValueList children;
  for (auto& [name, things] : groups)
    children.push_back(Value::map({{"name", std::string(name)}, {"children", Value(std::move(things))}}));
  return base::writeJson(Value::map({{"children", Value(std::move(children))}}));
}

}  // namespace content
