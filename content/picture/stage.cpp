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
  view.projection = engine::perspective(aim.view, aspect, aim.distance * 0.04f, aim.distance * 12 + 60);
  return view;
}

Stage::Stage(LookShelf& looks) : looks_(looks) {
  bare_.set(propertyId("_Bare"), 1.0f);
  engine::setEveningLight(frame_.globals);
  const auto set = [this](std::string_view name, const glm::vec4& value) { sky_.values.set(propertyId(name), value); };
  set("_SkyLow", {1, 0.922f, 0.769f, 1});
  set("_SkyMiddle", {1, 0.788f, 0.714f, 1});
  set("_SkyHigh", {0.561f, 0.678f, 0.922f, 1});
  set("_SkyHeights", {-0.01f, 0.045f, 0.12f, 0});
}

void Stage::add(const Thing& thing) { things_.push_back(thing); }

void Stage::setHaze(float from, float to, float most) {
  frame_.globals.set(propertyId("_HazeRange"), glm::vec4(from, to, most, 0));
}

void Stage::addSheet(const std::vector<std::string>& names) {
  looks_.prepare(names);
  const auto columns = static_cast<int>(std::ceil(std::sqrt(static_cast<double>(names.size()) * 0.8)));
  // Rows follow the screen, not the board: seen from the usual side, every look stands free.
  const float yaw = glm::radians(aim.yaw);
  const glm::vec3 right(std::cos(yaw), 0, -std::sin(yaw)), away(std::sin(yaw), 0, std::cos(yaw));
  float cell = 0.4f;
  for (const std::string& name : names) {
    const engine::Bounds& b = looks_.get(name)->bounds();
    cell = std::max({cell, b.high.x - b.low.x, b.high.z - b.low.z});
  }
  cell *= names.size() > 1 ? 1.3f : 1;
  float highest = 0;
  for (size_t i = 0; i < names.size(); ++i) {
    const auto column = static_cast<float>(static_cast<int>(i) % columns),
               row = static_cast<float>(static_cast<int>(i) / columns);
    highest = std::max(highest, looks_.get(names[i])->bounds().high.y);
    add({names[i], right * (column * cell) - away * (row * cell * 1.45f)});
  }
  const float rows = std::ceil(static_cast<float>(names.size()) / static_cast<float>(columns));
  aim.focus = right * (static_cast<float>(columns - 1) * cell / 2) - away * ((rows - 1) * cell * 1.45f / 2) +
              glm::vec3(0, highest * 0.4f, 0);
  aim.view = 20;
  const float wide = std::max(static_cast<float>(columns) * cell,
                              (rows * cell * 1.45f * std::sin(glm::radians(aim.pitch)) + highest) * 0.8f);
  aim.distance = wide * 1.25f / (2 * std::tan(glm::radians(aim.view / 2)));
}

const engine::Frame& Stage::frame(float aspect, float seconds) {
  std::vector<std::string> names;
  for (const Thing& thing : things_) names.push_back(thing.look);
  looks_.prepare(names);
  frame_.clear();
  dyed_.clear();
  frame_.time = seconds;
  engine::View view = viewOf(aim, aspect);
  view.shadowDistance = shadows_ > 0 ? shadows_ : aim.distance * 2;
  view.background = {0.74f, 0.73f, 0.91f, 1};
  if (skyShown_) view.sky = &sky_;
  frame_.views.push_back(view);
  for (const Thing& thing : things_) {
    glm::mat4 world = glm::translate(glm::mat4(1), thing.at);
    world = glm::rotate(world, glm::radians(thing.turn), glm::vec3(0, 1, 0));
    world = glm::scale(world, glm::vec3(thing.size));
    const engine::ValueBlock* values = thing.bare >= 1 ? &bare_ : nullptr;
    if (thing.bare > 0 && thing.bare < 1) {
      dyed_.emplace_back().set(propertyId("_Bare"), thing.bare);
      values = &dyed_.back();
    }
    if (!thing.palette.empty()) {
      glm::mat4 colours(0);
      for (size_t row = 0; row < std::min<size_t>(4, thing.palette.size()); ++row) {
        for (int c = 0; c < 4; ++c) colours[c][static_cast<int>(row)] = c < 3 ? thing.palette[row][c] : 1;
      }
      dyed_.emplace_back().set(propertyId("_ColorSetA"), colours);
      values = &dyed_.back();
    }
    const engine::Material* material = thing.ground ? &ground_ : &model_;
    if (!thing.keyword.empty()) {
      std::unique_ptr<engine::Material>& other = others_[thing.keyword];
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
