// A scene that shows looks without the game: what is where, and from where it is seen. Described in content/stages.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/data/value.h"
#include "content/looks_tool/look_cache.h"
#include "engine/draw/frame.h"

namespace content {

// A camera's position, given by what it looks at.
struct Aim {
  glm::vec3 focus{0};
  float yaw = 60, pitch = 30, distance = 12, view = 30;  // degrees; yaw 0 looks along z
  // Moves so that all points just fit into the picture, without turning.
  void see(const std::vector<glm::vec3>& points, float aspect);
};
engine::View viewOf(const Aim& aim, float aspect);

class Stage {
 public:
  explicit Stage(LookCache& looks);

  struct Thing {
    std::string look;
    glm::vec3 at{0};
    float turn = 0, size = 1, bare = 0;
    bool isGround = false;
    std::vector<glm::vec3> palette = {};  // replaces the dyed colours: walls, trim, roof, accents
    std::string keyword = {};             // another variant of the material: "_VARIANT_SHEEN"
  };
  void add(const Thing& thing);
  const std::vector<Thing>& things() const { return things_; }
  void setHaze(float from, float to, float strength);
  void setShadows(float distance) { shadowDistance_ = distance; }  // from the camera; shorter distances are sharper
  void showSky(bool isShown) { isSkyShown_ = isShown; }
  // All looks side by side, for comparison.
  void addSheet(const std::vector<std::string>& names, float aspect);

  engine::ValueBlock& globals() { return frame_.globals; }

  Aim aim;
  bool isBare = false;  // everything as white card
  // The frame to draw; valid while the stage exists.
  const engine::Frame& frame(float aspect, float seconds);

 private:
  LookCache& looks_;
  engine::Material model_{"Model"}, ground_{"Ground"}, sky_{"Sky"};
  std::map<std::string, std::unique_ptr<engine::Material>> keywordMaterials_;  // by keyword
  std::deque<engine::ValueBlock> thingValues_;
  engine::ValueBlock bareValues_;
  bool isSkyShown_ = false;
  float shadowDistance_ = 0;
  std::vector<Thing> things_;
  engine::Frame frame_;
};

}  // namespace content
