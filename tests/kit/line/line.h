// Connects a device to the game server without a network: everything still passes as bytes.
#pragma once

#include "backend/game/game_server.h"
#include "game/transactions/processor/endpoints.h"

namespace kit {

std::string shippedDefinitions();  // the file that the build makes from content/records

class Line final : public game::IEndpointCaller {
 public:
  // Late: the device gets no answer, and the batch arrives after the next one. Twice: the sender repeats it after a
  // timeout. OldAnswer: the answer to an earlier call comes again in place of this one's.
  enum class Trouble { None, Down, AnswerLost, AnswerDamaged, Late, Twice, OldAnswer };
  static constexpr int kTroubles = 7;

  Line(backend::GameServer& server, sdk::Pid player) : player(player), server_(server) {}
  sdk::Pid player;  // who is logged in
  std::function<Trouble()> next = [] { return Trouble::None; };
  std::optional<base::Date> serverTime;  // told with the next answers, as the services do
  std::optional<size_t> mostResults;     // a server that leaves later actions of a batch unanswered
  size_t mostActions = SIZE_MAX;         // larger batches are refused

  void deliverLate();  // what is still on its way
  base::Task<game::InitEndpointResponse> CallInitEndpointAsync(base::OptText initLabel) override;
  base::Task<game::BatchEndpointResponse> CallBatchEndpointAsync(game::BatchEndpointArgs args) override;
  base::Task<bool> CallGiveBackEndpointAsync(game::SaveGivenBack save) override;

 private:
  struct Sent {
    sdk::Pid player;
    std::string batch;
  };
  game::BatchResult deliver(const Sent& sent);

  backend::GameServer& server_;
  // What the device receives, as the services write it.
  const base::Value& reply(base::Value& last, std::string_view question, base::Value reply, Trouble trouble);

  std::vector<Sent> late_;
  base::Value lastInit_, lastBatch_;
};

}  // namespace kit
