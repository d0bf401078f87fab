// One session of play: the player's save with its files, the city on show with its systems, and the regular exchange
// with the game server. It lives as long as its scene object:
//
//   Session session(definitions, packages, object, folder);
//   co_await session.PerformStartupBlobCheckAsync();   // then the board shows the player's city
//
// Other code finds its systems through the list in game/shell/model_root.h.
#pragma once

#include <memory>
#include <string>

#include "base/tasks/task.h"
#include "base/text/text.h"
#include "game/shell/model_root.h"

namespace engine {
class SceneObject;
}

namespace game {

class BuildInfo;
class ProtoDBLoader;

class Session {
 public:
  // `folder` holds the player's files. `host` runs the systems' routines and must outlive this. `loader` has loaded the
  // definitions and knows the server's name for them; without it the server uses its newest. A development `build` may
  // connect to another server. `report` times the steps.
  Session(ProtoDatabase& db, ClientPackages& packages, engine::SceneObject& host, const std::string& folder,
          ProtoDBLoader* loader = nullptr, const BuildInfo* build = nullptr, LoadingReport* report = nullptr);
  ~Session();

  ModelRoot Root;

  // `askToTryAgain` asks the player when the save is damaged and the server does not answer; false starts a new city.
  base::Task<> PerformStartupBlobCheckAsync(std::function<base::Task<bool>()> askToTryAgain = [] {
    return base::finished(false);
  });
  void Update(float seconds);  // call each frame
  // Call after everything has moved. `realSeconds` is the time really passed, which is long after a pause.
  void LateUpdate(float seconds, float realSeconds);
  // Does the work behind a loading screen, then rebuilds the city's houses, cars and people.
  void ReloadCityView(std::function<base::Task<>()> work);
  // Paused: the game leaves the foreground and may never return. Resumed: the city has earned money meanwhile.
  void OnPaused(bool paused);

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace game
