/*
 * Plays the network between a device and the game server, with one trouble drawn per call.
 * Requests and answers are serialized and parsed again, so the two sides share no objects. Batches
 * marked Late wait in a list until a later batch or deliverLate brings them to the server.
 */
#include "tests/kit/line/line.h"

#include <unistd.h>

#include "base/data/hash.h"
#include "base/io/files.h"
#include "game/data/wire/generated_serializer.h"

namespace kit {

using game::GeneratedSerializer;

std::string shippedDefinitions() {
  char program[4096];
  const ssize_t length = ::readlink("/proc/self/exe", program, sizeof program);
  // readlink adds no closing zero, so the length counts. On failure it is -1, which becomes an
  // empty path and ends in NotFound.
  std::string_view folder(program, static_cast<size_t>(std::max<ssize_t>(length, 0)));
  while (folder.size() > 1) {
    folder = base::folderOf(folder);
    std::string file = base::joinPath(folder, "content/data/game.protodb");
    if (base::fileExists(file)) return file;
  }
  throw base::NotFound("No definitions lie above the program: it must stand in the build folder.");
}

const base::Value& Line::reply(base::Value& last, std::string_view question, base::Value reply, Trouble trouble) {
  reply.asMap().set("question", question);
  // For OldAnswer the new reply is dropped and the stored one returned, still with its earlier
  // question. The first call has nothing stored and gets its own answer.
  if (trouble != Trouble::OldAnswer || last.isNull()) last = std::move(reply);
  return last;
}

base::Task<game::InitEndpointResponse> Line::CallInitEndpointAsync(base::OptText) {
  const Trouble trouble = next();
  // These three fail before the server is asked. Twice acts like None here.
  if (trouble == Trouble::Down || trouble == Trouble::AnswerLost || trouble == Trouble::Late)
    return base::faulted<game::InitEndpointResponse>(base::Error("no line"));
  const game::InitEndpointResponse response = server_.init(player);
  if (response.IsDamaged) return base::finished(response);
  // Keeps the first third, so 900 bytes become 300. The envelope around it stays whole.
  if (trouble == Trouble::AnswerDamaged && response.InitResult->Blob)
    response.InitResult->Blob->resize(response.InitResult->Blob->size() / 3);
  base::Value settled = base::Value::list();
  for (const std::string& guid : response.Settled) settled.asList().push_back(guid);
  const std::string results = base::base64(GeneratedSerializer::Serialize(*response.InitResult));
  const std::string question = base::Guid::random().text();
  base::Value answer = base::Value::map({{"results", results}, {"settled", settled}});
  try {
    auto parsed = game::EndpointResultParser::ParseInitResponse(
        200, reply(lastInit_, question, std::move(answer), trouble), question);
    if (serverTime) parsed.ServerTime = serverTime;
    return base::finished(std::move(parsed));
  } catch (const base::BadFormat& error) {
    return base::faulted<game::InitEndpointResponse>(error);
  }
}

game::BatchResult Line::deliver(const Sent& sent) {
  return server_.batch(sent.player, GeneratedSerializer::Deserialize<game::BatchEndpointArgs>(sent.batch));
}

void Line::deliverLate() {
  // The list is emptied first, then sent in its old order; the results go nowhere.
  for (const Sent& sent : std::exchange(late_, {})) deliver(sent);
}

base::Task<game::BatchEndpointResponse> Line::CallBatchEndpointAsync(game::BatchEndpointArgs args) {
  const auto failed = [](const std::string& why) {
    return base::finished(game::BatchEndpointResponse{
        {}, std::make_shared<game::BatchResult>(game::BatchResult{game::BatchResultType::Exception, why})});
  };
  const Trouble trouble = next();
  if (trouble == Trouble::Down) return failed("no line");
  if (args.Batch->Transactions.size() > mostActions) {
    const auto refused = std::make_shared<game::BatchResult>(game::BatchResult{game::BatchResultType::Exception});
    return base::finished(game::BatchEndpointResponse{413, refused});
  }
  // Keeps the player of this moment, so a late batch still arrives under the sender's login.
  const Sent sent{player, GeneratedSerializer::Serialize(args)};
  if (trouble == Trouble::Late) {
    late_.push_back(sent);
    return failed("timeout");
  }
  // The device sees only the answer to the second delivery.
  if (trouble == Trouble::Twice) deliver(sent);
  game::BatchResult result = deliver(sent);
  // The server has already handled the whole batch; only the answer is cut.
  if (mostResults && result.TransactionResults.size() > *mostResults) result.TransactionResults.resize(*mostResults);
  deliverLate();
  // Unlike Down, the server has the batch by now, though the device gets the same kind of failure.
  if (trouble == Trouble::AnswerLost) return failed("line lost");
  if (trouble == Trouble::AnswerDamaged) return base::faulted<game::BatchEndpointResponse>(base::BadFormat("damaged"));
  const std::string question = args.Batch->Guid.text();
  base::Value answer = base::Value::map({{"results", base::base64(GeneratedSerializer::Serialize(result))}});
  try {
    return base::finished(game::EndpointResultParser::ParseBatchResponse(
        200, reply(lastBatch_, question, std::move(answer), trouble), question));
  } catch (const base::BadFormat& error) {
    return base::faulted<game::BatchEndpointResponse>(error);
  }
}

base::Task<bool> Line::CallGiveBackEndpointAsync(game::SaveGivenBack save) {
  const Trouble trouble = next();
  if (trouble == Trouble::Down) return base::finished(false);
  server_.restoreSave(player, save);
  // False does not mean that nothing happened: except for Down, the save has been restored.
  return base::finished(trouble == Trouble::None);
}

}  // namespace kit
