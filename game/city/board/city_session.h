// What the city needs of the session that shows it.
#pragma once

#include <functional>

#include "engine/scene/routine.h"
#include "sdk/net/player_ids.h"

namespace engine {
class SceneObject;
}
namespace sdk {
class IStorageService;
}

namespace game {

class ClientTransactionProcessor;
class IProtoDatabase;
class PlayerBlob;

struct CitySession {
  const IProtoDatabase& ProtoDB;
  PlayerBlob& LocalBlob;                  // of whoever plays here, also while he visits others
  engine::SceneObject& Host;              // runs the routines of the systems
  ClientTransactionProcessor* Processor;  // changes the save
  // Where other players leave their marks; none: nobody visits.
  sdk::IStorageService* Storage = nullptr;
  std::function<sdk::Pid()> LocalPlayer = {};

  engine::RoutineRef StartRoutine(engine::Routine routine) const;
};

}  // namespace game
