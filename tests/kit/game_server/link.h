// Connects a device to the game server without a network: everything still passes as bytes.
#pragma once

#include "backend/game/game_server.h"
#include "game/transactions/processor/endpoints.h"

namespace kit {

std::string shippedDefinitions();  // the file that the build makes from content/records

class Link final : public game::IEndpointCaller {
 public:
  // Late: the device gets no response, and the batch arrives after the next one. Twice: the sender repeats it after a
  // timeout. OldResponse: the response to an earlier call comes again in place of this one's.
  enum class Fault { None, Offline, ResponseLost, ResponseDamaged, Late, Twice, OldResponse };
  static constexpr int kFaults = 7;

  Link(backend::GameServer& server, sdk::Pid player) : player(player), server_(server) {}
  sdk::Pid player;  // who is logged in
  std::function<Fault()> nextFault = [] { return Fault::None; };
  std::optional<base::Date> serverTime;  // reported with the next responses, as the services do
  std::optional<size_t> maxResults;      // a server that leaves out the results of later actions of a batch
  size_t maxActions = SIZE_MAX;          // larger batches are refused

  void deliverLate();  // what is still on its way
  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText initLabel) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs args) override;
  base::Task<bool> CallGiveBackEndpointAsync(game::SaveGivenBack save) override;

 private:
  struct SentBatch {
    sdk::Pid player;
    std::string batch;
  };
  game::BatchResult deliver(const SentBatch& sent);

  backend::GameServer& server_;
  // What the device receives, as the services write it.
  const base::Value& respond(base::Value& last, std::string_view requestId, base::Value body, Fault fault);

  std::vector<SentBatch> lateBatches_;
  base::Value lastInit_, lastBatch_;
};

}  // namespace kit
