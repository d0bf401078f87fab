// The line between a device and the game server, without a network: everything still goes through its bytes.
#pragma once

#include "backend/game/game_server.h"
#include "game/transactions/processor/endpoints.h"

namespace kit {

std::string shippedDefinitions();  // the file that the build has made of content/records

class Line final : public game::IEndpointCaller {
 public:
  enum class Trouble { None, Down, AnswerLost, AnswerDamaged };

  Line(backend::GameServer& server, sdk::Pid player) : server_(server), player_(player) {}
  std::function<Trouble()> Next = [] { return Trouble::None; };

  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText initLabel) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs args) override;

 private:
  backend::GameServer& server_;
  const sdk::Pid player_;
};

}  // namespace kit
