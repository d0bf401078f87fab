// One session of play: the player's save with its files, the city on show with the systems that follow it, and the
// regular talk with the game server. It stands in the scene for as long as it lives:
//
//   Session session(definitions, packages, object, folder);
//   co_await session.PerformStartupBlobCheckAsync();   // then the board shows the player's city
//
// Everybody else finds its systems through the list of names in game/shell/model_root.h.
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

class Session {
 public:
  // The folder holds the player's files. `host` runs the routines of the systems and outlives this. `serverVersion` is
  // the server's name for these definitions; without one it judges by its newest. A build for developers may talk to
  // another server. `report` hears how long its steps take.
  Session(ProtoDatabase& protoDB, ClientPackages& packages, engine::SceneObject& host, const std::string& folder,
          const base::OptText& serverVersion = {}, const BuildInfo* build = nullptr, LoadingReport* report = nullptr);
  ~Session();

  ModelRoot Root;

  // `tryAgain` asks the player when his save is damaged and the server does not answer; otherwise a new city begins.
  base::Task<> PerformStartupBlobCheckAsync(std::function<base::Task<bool>()> tryAgain = [] {
    return base::finished(false);
  });
  void Update(float seconds);  // each frame
  // After everything that moves; `realSeconds` have passed on the wall, which are many after a pause.
  void LateUpdate(float seconds, float realSeconds);
  // Does the work behind a cover, and shows the city anew: houses, cars and people as they are then.
  void ShowAnew(std::function<base::Task<>()> work);
  // The game leaves the front, and may never come back; or it does, and the city has earned meanwhile.
  void OnPaused(bool paused);

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace game
