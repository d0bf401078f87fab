/*
 * Fills a Stage from an authored JSON file. readStage takes the sections in a fixed order: camera
 * and light first, then the land, then the city, groves and single things, which are all added to
 * the same list. The land is kept until the end, because groves and things ask it for their
 * height. Each section may be absent, and then the stage keeps what it had or gets the default
 * given here.
 */
#include "content/picture/stage_file.h"

#include <cmath>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/picture/city_plan.h"

namespace content {

using base::Value;

namespace {

float number(const Value& map, std::string_view key, float missing) {
  const Value* found = map.find(key);
  return found ? static_cast<float>(found->asDouble()) : missing;
}

// [x, z] on the ground, or [x, y, z].
glm::vec3 positionIn(const Value& value) {
  const auto& list = value.asList();
  const auto coordinate = [&list](size_t i) { return static_cast<float>(list.at(i).asDouble()); };
  return list.size() == 2 ? glm::vec3(coordinate(0), 0, coordinate(1))
                          : glm::vec3(coordinate(0), coordinate(1), coordinate(2));
}

// Trees in groves: dense in the middle, thin at the rim, never evenly spread.
void addGroves(const Value& groves, const Land* land, Stage& stage) {
  // A dice of its own, so that changes to the city plan do not move the trees.
  auto random = [dice = Dice(11)]() mutable { return static_cast<float>(dice()); };
  // Repeated names set the mix: three places of six for tree_far, two for cypress_far, one for
  // fir_far.
  const char* const kinds[] = {"tree_far", "tree_far", "cypress_far", "tree_far", "cypress_far", "fir_far"};
  for (const Value& grove : groves.asList()) {
    const auto& g = grove.asList();
    const glm::vec2 middle(static_cast<float>(g.at(0).asDouble()), static_cast<float>(g.at(1).asDouble()));
    const auto radius = static_cast<float>(g.at(2).asDouble());
    for (int i = static_cast<int>(g.at(3).asInt()); i > 0; --i) {
      // The radius is rolled directly and not by area: the inner half of the radius gets about
      // half of the trees on a quarter of the ground.
      const float angle = random() * 6.2832f, r = radius * random();
      const glm::vec2 position = middle + glm::vec2(std::cos(angle), std::sin(angle) * 0.8f) * r;
      const float height = land ? land->height(position) : 0;
      // No tree stands where the land lies below 0, so a grove may get fewer trees than its count.
      if (height < 0) continue;
      const float size = 1.2f + random() * 0.9f;
      // The last 1 is the thing's bare value.
      stage.add({kinds[static_cast<int>(random() * 6)], {position.x, height, position.y}, random() * 360, size, 1});
    }
  }
}

Stage::Thing readThing(const Value& source, const LookBook& book, const Land* land) {
  Stage::Thing thing{std::string(source["look"].asText()),
                     positionIn(source["at"]),
                     number(source, "turn", 0),
                     number(source, "size", 1),
                     number(source, "bare", 0),
                     number(source, "ground", 0) != 0};
  if (const Value* palette = source.find("palette")) {
    for (const Value& colour : palette->asList()) thing.palette.push_back(book.color(colour.asText()));
  }
  if (const Value* keyword = source.find("as")) thing.keyword = keyword->asText();
  // Only a position of two numbers follows the land, and never below 0: a land height of -0.4
  // gives 0. With three numbers the given height stays.
  if (land && source["at"].size() == 2) thing.at.y = std::max(0.0f, land->height({thing.at.x, thing.at.z}));
  return thing;
}

}  // namespace

void readStage(const std::string& path, const LookBook& book, Stage& stage) {
  const Value description = base::parseAuthoredJson(base::readText(path), path);
  if (const Value* aim = description.find("aim")) {
    stage.aim.focus = positionIn((*aim)["focus"]);
    // A missing number keeps what the caller has set, such as the yaw from the command line.
    stage.aim.yaw = number(*aim, "yaw", stage.aim.yaw);
    stage.aim.pitch = number(*aim, "pitch", stage.aim.pitch);
    stage.aim.distance = number(*aim, "distance", stage.aim.distance);
    stage.aim.view = number(*aim, "view", stage.aim.view);
  }
  if (const Value* haze = description.find("haze")) {
    const auto& h = haze->asList();
    stage.setHaze(static_cast<float>(h.at(0).asDouble()), static_cast<float>(h.at(1).asDouble()),
                  static_cast<float>(h.at(2).asDouble()));
  }
  // With 0, Stage::frame uses twice the distance of the camera.
  stage.setShadows(number(description, "shadows", 0));
  if (const Value* sky = description.find("sky")) stage.showSky(sky->asBool());
  if (const Value* globals = description.find("globals")) {
    for (const auto& [name, value] : globals->asMap()) {
      const engine::PropertyId id = engine::propertyId(name);
      // A global is either one number or a list of four.
      if (value.isNumber()) {
        stage.globals().set(id, static_cast<float>(value.asDouble()));
        continue;
      }
      const auto& four = value.asList();
      glm::vec4 vector;
      for (int i = 0; i < 4; ++i) vector[i] = static_cast<float>(four.at(i).asDouble());
      stage.globals().set(id, vector);
    }
  }
  std::unique_ptr<Land> land;
  if (const Value* name = description.find("land")) {
    land = std::make_unique<Land>(book.land(std::string(name->asText())));
    stage.add({std::string(name->asText()), {0, 0, 0}, 0, 1, 0, true});
  }
  // The city gets no land: its tiles lie at height 0.
  if (const Value* plan = description.find("city")) CityPlan(*plan).build(stage);
  if (const Value* groves = description.find("groves")) addGroves(*groves, land.get(), stage);
  if (const Value* things = description.find("things")) {
    for (const Value& thing : things->asList()) stage.add(readThing(thing, book, land.get()));
  }
}

}  // namespace content
