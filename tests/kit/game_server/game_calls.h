// What happens to a player's save and to the calls of the game while the services run, from the outside.
#pragma once

#include "backend/front/backend.h"
#include "backend/front/responses.h"
#include "backend/game/game_server.h"
#include "backend/players/players.h"
#include "base/data/hash.h"
#include "base/data/json.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/processor/endpoints.h"

namespace kit {

// Edits the stored save without an action of the player, as support does.
inline void editSave(backend::Backend& services, sdk::Pid player,
                     const std::function<void(game::PlayerBlob& blob)>& change) {
  services.loop().call([&] {
    auto& players = *services.find<backend::Players>();
    backend::DefinitionsArchive definitions(players.folder(), services.options().definitions);
    backend::GameServer(players, definitions, {}).edit(player, change);
  });
}

enum class GameCall { Init, Batch };

inline void interceptNext(backend::Backend& services, GameCall call, backend::Backend::Answer answer) {
  services.interceptNext(
      [path = call == GameCall::Init ? "/init" : "/batch"](const backend::Request& request) {
        return request.path.starts_with("tallmast") && request.path.ends_with(path);
      },
      std::move(answer));
}

// The server judges the next batch, but the device gets no answer.
inline void loseNextVerdict(backend::Backend& services) {
  interceptNext(services, GameCall::Batch,
                [](const backend::Request& request, const backend::Backend::Respond& respond) {
                  respond(request);
                  return backend::Response{503, "", "text/plain"};
                });
}

// `T` is the InitResult or the BatchResult of the call.
template <class T>
void changeNextResult(backend::Backend& services, GameCall call, std::function<void(T& result)> change) {
  interceptNext(
      services, call,
      [change = std::move(change)](const backend::Request& request, const backend::Backend::Respond& respond) {
        backend::Response response = respond(request);
        base::Value body = base::parseJson(response.body);
        T result = game::GeneratedSerializer::Deserialize<T>(base::fromBase64(body["results"].asText()));
        change(result);
        body.asMap().set("results", base::base64(game::GeneratedSerializer::Serialize(result)));
        response.body = base::writeJson(body);
        return response;
      });
}

// Answers the next batch as if no action in it were allowed.
inline void refuseNextBatch(backend::Backend& services) {
  interceptNext(services, GameCall::Batch, [](const backend::Request& request, const backend::Backend::Respond&) {
    const std::string payload = base::fromBase64(base::parseJson(request.body)["payload"].asText());
    const auto args = game::GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(payload);
    game::BatchResult result{.ResultType = game::BatchResultType::TransactionFailure};
    result.TransactionResults.assign(
        args.Batch->Transactions.size(),
        std::make_shared<game::TransactionResult>(game::TransactionResultType::UnrecoverableError));
    return backend::plainResponse(
        base::Value::map({{"question", args.Batch->Guid.text()},
                          {"results", base::base64(game::GeneratedSerializer::Serialize(result))},
                          {"statusCode", 200},
                          {"time", backend::secondsNow()}}));
  });
}

}  // namespace kit
