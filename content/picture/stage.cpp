/*
 * Keeps a list of things and turns it into a Frame for the renderer. Things are added by hand or
 * by addSheet, which also aims the camera; frame then rebuilds views and items from the list on
 * each call. The items hold plain pointers to meshes, materials and values that the stage or its
 * cache owns, so a frame must be drawn before the next call of frame replaces it. Aim::see and
 * viewOf share the same angles: yaw around y, and a positive pitch that looks down.
 */
#include "content/picture/stage.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace content {

using engine::propertyId;

engine::View viewOf(const Aim& aim, float aspect) {
  const float yaw = glm::radians(aim.yaw), pitch = glm::radians(aim.pitch);
  const glm::vec3 forward(std::sin(yaw) * std::cos(pitch), -std::sin(pitch), std::cos(yaw) * std::cos(pitch));
  engine::View view;
  view.eye = aim.focus - forward * aim.distance;
  view.view = engine::lookMatrix(view.eye, forward);
  // The depth range grows with the distance: 12 gives 0.48 to 204.
  view.projection = engine::perspective(aim.view, aspect, aim.distance * 0.04f, aim.distance * 12 + 60);
  return view;
}

Stage::Stage(LookCache& looks) : looks_(looks) {
  bareValues_.set(propertyId("_Bare"), 1.0f);
  engine::setEveningLight(frame_.globals);
  const auto set = [this](std::string_view name, const glm::vec4& value) { sky_.values.set(propertyId(name), value); };
  set("_SkyLow", {1, 0.922f, 0.769f, 1});
  set("_SkyMiddle", {1, 0.788f, 0.714f, 1});
  set("_SkyHigh", {0.561f, 0.678f, 0.922f, 1});
  set("_SkyHeights", {-0.01f, 0.045f, 0.12f, 0});
}

void Stage::add(const Thing& thing) { things_.push_back(thing); }

void Stage::setHaze(float from, float to, float strength) {
  frame_.globals.set(propertyId("_HazeRange"), glm::vec4(from, to, strength, 0));
}

void Aim::see(const std::vector<glm::vec3>& points, float aspect) {
  const float y = glm::radians(yaw), p = glm::radians(pitch), tall = std::tan(glm::radians(view / 2)),
              wide = tall * aspect;
  const glm::vec3 forward(std::sin(y) * std::cos(p), -std::sin(p), std::cos(y) * std::cos(p)),
      right(std::cos(y), 0, -std::sin(y));
  const glm::mat3 axes(right, glm::cross(forward, right), forward);
  glm::vec3 low(1e9f), high(-1e9f);
  for (const glm::vec3& point : points) {
    // A vector on the left of the matrix is multiplied with its transpose, which gives the point's
    // coordinates along right, up and forward. The product in the other order, at the end, leads
    // back to the world.
    const glm::vec3 projected = point * axes;
    low = glm::min(low, projected);
    high = glm::max(high, projected);
  }
  const glm::vec3 middle = (low + high) * 0.5f;
  distance = 0.1f;
  for (const glm::vec3& point : points) {
    const glm::vec3 off = point * axes - middle;
    // A point at depth distance + off.z fits if its offset is at most that depth times the
    // tangent. With a tangent of 1, an offset of 2 and off.z of -1, the distance must be 3.
    distance = std::max(distance, std::max(std::abs(off.x) / wide, std::abs(off.y) / tall) - off.z);
  }
  // Leaves a margin of 6 percent at the rim.
  distance *= 1.06f;
  focus = axes * middle;
}

void Stage::addSheet(const std::vector<std::string>& names, float aspect) {
  looks_.prepare(names);
  float cell = 0.3f, highest = 0;
  for (const std::string& name : names) {
    const engine::Bounds& b = looks_.get(name)->bounds();
    cell = std::max({cell, b.high.x - b.low.x, b.high.z - b.low.z});
    highest = std::max(highest, b.high.y);
  }
  // Rows follow the screen, not the board, and are far enough apart that none hides the one behind it.
  const float yaw = glm::radians(aim.yaw), pitch = glm::radians(std::max(10.0f, aim.pitch));
  const glm::vec3 right(std::cos(yaw), 0, -std::sin(yaw)), away(std::sin(yaw), 0, std::cos(yaw));
  // A look of height h covers h / tan(pitch) of the ground behind it: 2 units at 30 degrees cover
  // about 3.5. The lower limit of 10 degrees above keeps this finite.
  const float across = cell * 1.35f, along = cell * 1.1f + highest / std::tan(pitch);
  // On the screen a row is only along * sin(pitch) high. Columns are chosen so that the sheet
  // comes close to the picture's aspect.
  const double shape = aspect * along * std::sin(pitch) / across;
  const auto columns = std::max(1, static_cast<int>(std::lround(std::sqrt(static_cast<double>(names.size()) * shape))));
  std::vector<glm::vec3> corners;
  for (size_t i = 0; i < names.size(); ++i) {
    const auto column = static_cast<float>(static_cast<int>(i) % columns),
               row = static_cast<float>(static_cast<int>(i) / columns);
    const glm::vec3 position = right * (column * across) - away * (row * along);
    add({names[i], position});
    const engine::Bounds& b = looks_.get(names[i])->bounds();
    for (int k = 0; k < 8; ++k)
      corners.push_back(position +
                        glm::vec3(k & 1 ? b.low.x : b.high.x, k & 2 ? b.low.y : b.high.y, k & 4 ? b.low.z : b.high.z));
  }
  aim.view = 20;
  aim.see(corners, aspect);
}

const engine::Frame& Stage::frame(float aspect, float seconds) {
  std::vector<std::string> names;
  for (const Thing& thing : things_) names.push_back(thing.look);
  looks_.prepare(names);
  // The old items point into thingValues_, so both are emptied together.
  frame_.clear();
  thingValues_.clear();
  frame_.time = seconds;
  engine::View view = viewOf(aim, aspect);
  view.shadowDistance = shadowDistance_ > 0 ? shadowDistance_ : aim.distance * 2;
  view.background = {0.74f, 0.73f, 0.91f, 1};
  if (isSkyShown_) view.sky = &sky_;
  frame_.views.push_back(view);
  for (const Thing& thing : things_) {
    // Applied to a mesh from last to first: size, then turn, then position.
    glm::mat4 world = glm::translate(glm::mat4(1), thing.at);
    world = glm::rotate(world, glm::radians(thing.turn), glm::vec3(0, 1, 0));
    world = glm::scale(world, glm::vec3(thing.size));
    const engine::ValueBlock* values = isBare || thing.bare >= 1 ? &bareValues_ : nullptr;
    if (!isBare && thing.bare > 0 && thing.bare < 1) {
      // A deque keeps earlier blocks in place when it grows, so the pointers already in the items
      // stay valid.
      thingValues_.emplace_back().set(propertyId("_Bare"), thing.bare);
      values = &thingValues_.back();
    }
    if (!isBare && !thing.palette.empty()) {
      glm::mat4 colours(0);
      for (size_t row = 0; row < std::min<size_t>(4, thing.palette.size()); ++row) {
        // glm indexes by column first, so each colour fills a row. Its fourth number is 1, while
        // rows without a colour stay 0 throughout.
        for (int c = 0; c < 4; ++c) colours[c][static_cast<int>(row)] = c < 3 ? thing.palette[row][c] : 1;
      }
      thingValues_.emplace_back().set(propertyId("_ColorSetA"), colours);
      values = &thingValues_.back();
    }
    const engine::Material* material = thing.isGround ? &ground_ : &model_;
    if (!thing.keyword.empty()) {
      // Made at the first use of a keyword and kept for later frames.
      std::unique_ptr<engine::Material>& other = keywordMaterials_[thing.keyword];
      if (!other) {
        other = std::make_unique<engine::Material>(*material);
        other->enable(thing.keyword);
      }
      material = other.get();
    }
    frame_.items.push_back({looks_.get(thing.look).get(), material, world, values});
  }
  return frame_;
}

}  // namespace content
