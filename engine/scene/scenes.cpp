/*
 * Queues scene loads and unloads and carries them out in two steps of the frame. A load waits in
 * pendingLoads_ until createLoaded copies its template into the world; one that replaces
 * everything must first go through removeOld, which clears the world and marks the queue. An
 * unload destroys its objects when it is asked for, but its operation ends in removeOld. Scenes
 * are told apart by number, since several may share a name.
 */
#include "engine/scene/scenes.h"

#include <algorithm>

#include "base/error/error.h"
#include "engine/scene/app.h"

namespace engine {

bool Scene::isLoaded() const {
  const std::vector<Scene>& loaded = App::current().scenes().loaded();
  // A default Scene has the number -1 and real numbers start at 1, so a scene that was not found
  // or is still queued does not count as loaded.
  return std::any_of(loaded.begin(), loaded.end(), [&](const Scene& scene) { return scene.number_ == number_; });
}

std::vector<SceneObject*> Scene::roots() const { return World::current().rootsOf(number_); }

std::shared_ptr<SceneLoad> Scenes::load(std::string_view name, SceneMode mode) {
  auto load = std::make_shared<SceneLoad>();
  load->scene_.name_ = name;
  load->mode_ = mode;
  load->content_ = Assets::current().load<SceneObject>("scenes/" + load->scene_.name_);
  if (!load->content_) throw base::NotFound("There is no scene \"" + load->scene_.name_ + "\".");
  pendingLoads_.push_back(load);
  return load;
}

std::shared_ptr<SceneLoad> Scenes::unload(std::string_view name) {
  auto load = std::make_shared<SceneLoad>();
  load->scene_ = find(name);
  for (SceneObject* root : load->scene_.roots()) {
    if (!root->persistent()) destroy(*root);
  }
  // For an unknown name the number is -1: nothing is erased here, and the operation still ends
  // like any other.
  std::erase_if(loaded_, [&](const Scene& scene) { return scene.number_ == load->scene_.number_; });
  pendingUnloads_.push_back(load);
  return load;
}

Scene Scenes::find(std::string_view name) const {
  const auto found =
      std::find_if(loaded_.begin(), loaded_.end(), [&](const Scene& scene) { return scene.name_ == name; });
  return found == loaded_.end() ? Scene() : *found;
}

void Scenes::createLoaded() {
  // Loads queued after one that replaces all scenes wait with it: otherwise they would be cleared with the old scene.
  const auto end = std::find_if(pendingLoads_.begin(), pendingLoads_.end(), [](const auto& load) {
    return load->mode_ == SceneMode::Single && !load->hasClearedWorld_;
  });
  // With additive A, replacing B and additive C queued, and B still to clear the world, only A is
  // ready; B and C stay in the queue.
  std::vector<std::shared_ptr<SceneLoad>> ready(pendingLoads_.begin(), end);
  pendingLoads_.erase(pendingLoads_.begin(), end);
  // Of several loads that replace all scenes, only the last is carried out.
  const auto last =
      std::find_if(ready.rbegin(), ready.rend(), [](const auto& load) { return load->mode_ == SceneMode::Single; });
  // `last.base()` is one past the element found, hence the -1. For ready loads A, B, C with A and
  // B replacing, this is B: A ends without getting objects or a number.
  const auto begin = last == ready.rend() ? ready.begin() : last.base() - 1;
  for (auto skipped = ready.begin(); skipped != begin; ++skipped) (*skipped)->finished_.tryDone();
  ready.erase(ready.begin(), begin);
  for (const auto& load : ready) {
    load->scene_.number_ = ++lastNumber_;
    loaded_.push_back(load->scene_);
    App::current().time().sceneStart = frameTime().now;
    load->finished_.tryDone();
    if (load->content_) World::current().copyChildren(*load->content_, lastNumber_);
  }
}

void Scenes::removeOld() {
  const auto replacesAll = [](const auto& load) { return load->mode_ == SceneMode::Single && !load->hasClearedWorld_; };
  if (std::any_of(pendingLoads_.begin(), pendingLoads_.end(), replacesAll)) {
    World::current().destroyAllButPersistent();
    loaded_.clear();
    // One clearing serves the whole queue. Without the mark, createLoaded would go on holding the
    // replacing loads back.
    for (const auto& load : pendingLoads_) load->hasClearedWorld_ = true;
  }
  // The queue is emptied before the first operation ends, so an unload asked for meanwhile goes
  // into a fresh list and not into the one being walked.
  for (const auto& load : std::exchange(pendingUnloads_, {})) load->finished_.tryDone();
}

}  // namespace engine
