// Pushes, emails and notices. Nothing leaves this machine: they are shown on the console.
#include "backend/front/backend.h"
#include "backend/front/report.h"
#include "backend/game/neighbours.h"
#include "backend/players/json_file.h"
#include "backend/players/players.h"
#include "base/text/text.h"

namespace backend {
namespace {

using base::Value;

// kMaxRecordBytes is measured on a record's JSON text, so names and punctuation count too.
constexpr size_t kMaxRecipients = 500, kMaxRecordBytes = 4000, kMaxAddresses = 20;
// Contacts are accepted only for these channels, and forgetPlayer goes through the same list. A
// channel accepted elsewhere but missing here would leave its contact files behind.
constexpr const char* kChannels[] = {"pn", "email", "a2u"};

// Keeps contacts, opt-outs and consent records as files that are read afresh for each request,
// with no copy in memory. Messages are only recorded and, for most recipients, shown.
class Messaging : public Service {
 public:
  explicit Messaging(Backend& backend)
      : Service("messaging"), backend_(backend), folder_(backend.find<Players>()->folder()) {
    on("PUT", path("id/{player}"), [this](const Call& call) { return keepContact(call); });
    on("POST", path("id/{player}/send"), [this](const Call& call) {
      call.player();
      send(call, std::string(call["player"]), call.json());
      return statusResponse();
    });
    on("POST", path("batchsend"), [this](const Call& call) { return sendAll(call); });
    on("POST", path("consent"), [this](const Call& call) {
      call.player();
      const std::string address(call.json()["email"].asText());
      // An address counts as asked if it is in the player's own record or has a file from the
      // older layout. Only when both are missing does "ask_consent" become true.
      const bool wasAsked =
          !consents(call).read()[address].isNull() || !JsonFile(folder_, "consent", address).read().isNull();
      return statusResponse(Value::map({{"ask_consent", !wasAsked}}));
    });
    on("POST", path("address/{address}/backoff"), [this](const Call& call) {
      call.player();
      Value addresses = consents(call).read();
      if (!addresses.isMap()) addresses = Value::map();
      // Makes room before adding, so the record never grows past kMaxAddresses. The entry that
      // goes is the first in the map.
      if (addresses.size() >= kMaxAddresses) addresses.asMap().remove(addresses.asMap().begin()->first);
      addresses.asMap().set(call["address"], true);
      write(consents(call), addresses);
      return statusResponse();
    });
    on("POST", path("id/{player}/optouts"), [this](const Call& call) {
      requireOwnPlayer(call);
      JsonFile file = optOuts(call);
      Value choices = file.read();
      if (choices.isNull()) choices = Value::map({{"global", Value::map({{"opt_out", 0}})}});
      // Each part in the body replaces the stored part as a whole, and a missing part stays. A
      // body with only "apps" therefore keeps the earlier "global" choice.
      for (const char* part : {"global", "apps"}) {
        if (const Value& choice = call.json()[part]; !choice.isNull()) choices.asMap().set(part, choice);
      }
      write(std::move(file), choices);
      return statusResponse();
    });
    on("GET", path("id/{player}/optouts"), [this](const Call& call) {
      requireOwnPlayer(call);
      const Value choices = optOuts(call).read();
      const Value app = Value::map({{"app_id", call["app"]}, {"opt_out", 0}});
      // Without stored choices the player counts as not opted out, both globally and for the app
      // in the path. This default is not written to a file.
      return statusResponse(choices.isNull()
                                ? Value::map({{"global", Value::map({{"opt_out", 0}})}, {"apps", Value::list({app})}})
                                : choices);
    });
  }

  void forgetPlayer(const std::string& player) override {
    for (const char* kind : {"optouts", "consents"}) JsonFile(folder_, kind, player).remove();
    for (const char* channel : kChannels) contact(channel, player).remove();
  }

 private:
  static std::string path(const std::string& rest) { return "messaging/v1/app/{app}/channel/{channel}/" + rest; }
  static void requireOwnPlayer(const Call& call) {
    if (call["player"] != call.player()) throw Refusal(statusError(403, "This is another player."));
  }
  JsonFile contact(std::string_view channel, const std::string& player) const {
    // One file for each pair of channel and player, such as "email 123" for player 123.
    return {folder_, "contacts", std::string(channel) + " " + player};
  }
  JsonFile optOuts(const Call& call) const { return {folder_, "optouts", call.player()}; }
  // The addresses at which the player was asked for consent. Older versions kept a file for each address.
  JsonFile consents(const Call& call) const { return {folder_, "consents", call.player()}; }
  // The size is checked before the file is touched, so a record that is too long leaves the
  // earlier one in place.
  static void write(JsonFile file, const Value& record) {
    if (base::writeJson(record).size() > kMaxRecordBytes) throw Refusal(statusError(400, "This is too long."));
    file.write(record);
  }

  Response keepContact(const Call& call) {
    requireOwnPlayer(call);
    // Must come before contact(), which makes the channel from the path part of a file name.
    if (std::ranges::find(kChannels, call["channel"]) == std::end(kChannels))
      throw Refusal(statusError(400, "There is no such channel."));
    backend_.recordReceived("contacts", call.json());
    write(contact(call["channel"], call.player()), call.json());
    return statusResponse();
  }

  void send(const Call& call, const std::string& recipient, const Value& message) {
    const Value template_ = message["template_id"], parameters = message["params"];
    if (recipient.size() > kMaxPlayerIdCharacters) throw base::BadArgument("There is no such player.");
    // Neighbours get no notice on the console, but their messages are still recorded below. Text
    // from the request is shown as JSON, so it appears in quotes.
    if (!isNeighbour(recipient))
      notice("A message (" + base::writeJson(call["channel"]) + ") for player " + base::writeJson(recipient) +
             ": template " + std::to_string(template_.asInt()) + ", " + base::writeJson(parameters));
    backend_.recordReceived(name(),
                            Value::map({{"channel", call["channel"]}, {"player", recipient}, {"message", message}}));
  }

  Response sendAll(const Call& call) {
    call.player();
    Value results = Value::list();
    const auto& messages = call.json().asList();
    // Checked before the first message, so a batch that is too large sends nothing at all.
    if (messages.size() > kMaxRecipients) return statusError(4047, "There are too many recipients.");
    for (const Value& message : messages) {
      // Each message names its own recipient in "qid". If one throws, the batch ends there, and
      // the messages before it have already been shown and recorded.
      send(call, std::string(message["qid"].asText()), message);
      results.asList().push_back(Value::map({{"status_code", 0}}));
    }
    return statusResponse(results);
  }

  Backend& backend_;
  const std::string folder_;
};

}  // namespace

std::unique_ptr<Service> makeMessaging(Backend& backend) { return std::make_unique<Messaging>(backend); }

}  // namespace backend
