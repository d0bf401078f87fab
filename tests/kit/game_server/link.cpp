/*
 * Carries the device's calls to a game server in the same process and disturbs them on the way.
 * Batches and results pass through their serialized form, so the parser takes part as well. Each
 * call first takes one fault; for a batch it decides whether the server judges it now, twice,
 * after a newer batch or not at all, and what the device hears of it.
 */
#include "tests/kit/game_server/link.h"

#include <unistd.h>

#include "base/data/hash.h"
#include "base/io/files.h"
#include "game/data/wire/generated_serializer.h"

namespace kit {

using game::GeneratedSerializer;

std::string shippedDefinitions() {
  char program[4096];
  const ssize_t length = ::readlink("/proc/self/exe", program, sizeof program);
  // readlink adds no final zero and returns -1 on failure, so the length is needed. A failure
  // gives an empty path, which skips the loop and ends in NotFound.
  std::string_view folder(program, static_cast<size_t>(std::max<ssize_t>(length, 0)));
  while (folder.size() > 1) {
    folder = base::folderOf(folder);
    std::string file = base::joinPath(folder, "content/data/game.protodb");
    if (base::fileExists(file)) return file;
  }
  throw base::NotFound("No definitions lie above the program: it must stand in the build folder.");
}

const base::Value& Link::respond(base::Value& last, std::string_view requestId, base::Value body, Fault fault) {
  body.asMap().set("question", requestId);
  // An old response is the previous body, which still has the question of its own request and not
  // `requestId`. If there is none yet, the new body is used as usual.
  if (fault != Fault::OldResponse || last.isNull()) last = std::move(body);
  return last;
}

base::Task<game::InitEndpointResponse> Link::CallInitEndpointAsync(base::OptText) {
  const Fault fault = nextFault();
  // Unlike a lost or late batch, such an init never reaches the server.
  if (fault == Fault::Offline || fault == Fault::ResponseLost || fault == Fault::Late)
    return base::faulted<game::InitEndpointResponse>(base::Error("no line"));
  const game::InitEndpointResponse response = server_.init(player);
  if (response.IsDamaged) return base::finished(response);
  // Cut before it is serialized, so the response itself stays readable and only the save in it is
  // broken: 900 bytes become 300.
  if (fault == Fault::ResponseDamaged && response.InitResult->Blob)
    response.InitResult->Blob->resize(response.InitResult->Blob->size() / 3);
  base::Value settled = base::Value::list();
  for (const std::string& guid : response.Settled) settled.asList().push_back(guid);
  const std::string results = base::base64(GeneratedSerializer::Serialize(*response.InitResult));
  const std::string requestId = base::Guid::random().text();
  base::Value body = base::Value::map({{"results", results}, {"settled", settled}});
  try {
    auto parsed = game::EndpointResultParser::ParseInitResponse(
        200, respond(lastInit_, requestId, std::move(body), fault), requestId);
    if (serverTime) parsed.ServerTime = serverTime;
    return base::finished(std::move(parsed));
  } catch (const base::BadFormat& error) {
    return base::faulted<game::InitEndpointResponse>(error);
  }
}

game::BatchResult Link::deliver(const SentBatch& sent) {
  return server_.batch(sent.player, GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(sent.batch));
}

void Link::deliverLate() {
  // The list is emptied first, so no batch is delivered from it again. The verdicts are dropped,
  // as the device was already told of a timeout.
  for (const SentBatch& sent : std::exchange(lateBatches_, {})) deliver(sent);
}

base::Task<game::BatchEndpointResponse> Link::CallBatchEndpointAsync(game::BatchEndpointArgs args) {
  const auto failed = [](const std::string& reason) {
    return base::finished(game::BatchEndpointResponse{
        {}, std::make_shared<game::BatchResult>(game::BatchResult{game::BatchResultType::Exception, reason})});
  };
  const Fault fault = nextFault();
  if (fault == Fault::Offline) return failed("no line");
  if (args.Batch->Transactions.size() > maxActions) {
    const auto result = std::make_shared<game::BatchResult>(game::BatchResult{game::BatchResultType::Exception});
    return base::finished(game::BatchEndpointResponse{413, result});
  }
  const SentBatch sent{player, GeneratedSerializer::Serialize(args)};
  if (fault == Fault::Late) {
    lateBatches_.push_back(sent);
    return failed("timeout");
  }
  // The server judges the same batch two times, and the device gets the second verdict.
  if (fault == Fault::Twice) deliver(sent);
  game::BatchResult result = deliver(sent);
  if (maxResults && result.TransactionResults.size() > *maxResults) result.TransactionResults.resize(*maxResults);
  // Held batches arrive after this newer one, even when its own response is then lost.
  deliverLate();
  if (fault == Fault::ResponseLost) return failed("line lost");
  if (fault == Fault::ResponseDamaged) return base::faulted<game::BatchEndpointResponse>(base::BadFormat("damaged"));
  const std::string requestId = args.Batch->Guid.text();
  base::Value body = base::Value::map({{"results", base::base64(GeneratedSerializer::Serialize(result))}});
  try {
    return base::finished(game::EndpointResultParser::ParseBatchResponse(
        200, respond(lastBatch_, requestId, std::move(body), fault), requestId));
  } catch (const base::BadFormat& error) {
    return base::faulted<game::BatchEndpointResponse>(error);
  }
}

base::Task<bool> Link::CallGiveBackEndpointAsync(game::SaveGivenBack save) {
  const Fault fault = nextFault();
  if (fault == Fault::Offline) return base::finished(false);
  server_.restoreSave(player, save);
  // Any fault but Offline lets the server restore the save and still reports false, so the device
  // may send the same save again.
  return base::finished(fault == Fault::None);
}

}  // namespace kit
