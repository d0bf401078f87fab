#include "engine/draw/shader.h"

#include <iostream>
#include <mutex>
#include <set>

namespace engine {

namespace {
constexpr Shader kShaders[] = {
    {.name = "Missing"},
    // Painted models in the light of the board. Blended, since the soft shade around their feet is part of them.
    {.name = "Model", .blend = Blend::Alpha, .pass = Pass::Solid, .shadows = true, .solidFirst = true},
    // Like Model, for the balloon's envelope, whose pattern is set by numbers.
    {.name = "Balloon",
     .blend = Blend::Alpha,
     .pass = Pass::Solid,
     .shadows = true,
     .solidFirst = true,
     .single = true},
    // Like Model, with one of a sheet's sixteen pictures where the model has palette colour 8: `_Index` selects it,
    // `_Picture` is its place on the model (left, bottom, width, height), `_SheetRows` the sheet's row count if not
    // four.
    {.name = "Sheet", .blend = Blend::Alpha, .pass = Pass::Solid, .shadows = true, .solidFirst = true},
    // Like Model, for land, water and roads: drawn before the things on them, and casts no shadow.
    {.name = "Ground", .blend = Blend::Alpha, .pass = Pass::Background, .solidFirst = true},
    {.name = "Sky", .pass = Pass::Transparent, .depthWrite = false, .bothSides = true},
    // Another camera's picture behind everything.
    {.name = "Backdrop", .pass = Pass::Transparent, .depthWrite = false, .bothSides = true},
    // Pictures and light in the scene.
    {.name = "Sprite", .blend = Blend::Alpha, .pass = Pass::Transparent, .depthWrite = false, .bothSides = true},
    {.name = "Glow", .blend = Blend::Added, .pass = Pass::Transparent, .depthWrite = false, .bothSides = true},
    // Panels, pictures and letters.
    {.name = "Interface",
     .blend = Blend::Alpha,
     .pass = Pass::Overlay,
     .depthTest = false,
     .depthWrite = false,
     .bothSides = true},
};

struct MissingReports {
  std::mutex lock;
  std::set<std::string> reported;
  std::function<void(const std::string&)> listener;
};
MissingReports& missingReports() {
  static MissingReports reports;
  return reports;
}
}  // namespace

const Shader* findShader(std::string_view name) {
  for (const Shader& shader : kShaders) {
    if (shader.name == name && &shader != &missingShader()) return &shader;
  }
  return nullptr;
}

const Shader& missingShader() { return kShaders[0]; }

void reportMissing(std::string_view kind, std::string_view name) {
  MissingReports& reports = missingReports();
  std::unique_lock lock(reports.lock);
  std::string text = std::string(kind) + " \"" + std::string(name) + "\" is missing; a stand-in is shown";
  if (!reports.reported.insert(text).second) return;
  const auto listener = reports.listener;
  lock.unlock();
  if (listener)
    listener(text);
  else
    std::cerr << text << "\n";
}

void onMissing(std::function<void(const std::string& text)> listener) {
  MissingReports& reports = missingReports();
  std::lock_guard lock(reports.lock);
  reports.listener = std::move(listener);
  reports.reported.clear();
}

}  // namespace engine
