// What the city needs from its session.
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
  const PlayerBlob& LocalBlob;            // the local player's, even during visits
  engine::SceneObject& Host;              // runs the routines of the systems
  ClientTransactionProcessor* Processor;  // changes the save
  // Where other players store likes and reactions; null: no visitors.
  sdk::IStorageService* Storage = nullptr;
  std::function<sdk::Pid()> LocalPlayer = {};

  engine::RoutineRef StartRoutine(engine::Routine routine) const;
};

}  // namespace game
