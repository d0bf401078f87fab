// Converts between accounts, network users and player ids.
#include "sdk/net/player_ids.h"
#include "backend/front/backend.h"
#include "backend/players/accounts.h"
#include "backend/players/players.h"

namespace backend {
namespace {

using base::Value;

class PlayerIds : public Service {
 public:
  // Dereferences the result of find for Accounts, so that service must exist first.
  explicit PlayerIds(Backend& backend) : Service("playerIds"), accounts_(*backend.find<Accounts>()) {
    on("POST", "playerId/get", [](const Call& call) {
      call.player();
      Value list = Value::list();
      for (const Value& app : limitedList(call.json()["appIds"], 10)) {
        Value players = Value::map();
        // The network id itself serves as the player id, with no lookup, so unknown ids are
        // answered too. The limits of 10 apps and 100 ids keep the nested loops to 1000 entries.
        for (const Value& qid : limitedList(call.json()["networkIds"], 100)) {
          if (qid.asText().size() > kMaxPlayerIdCharacters) throw base::BadArgument("The id is too long.");
          players.asMap().set(qid.asText(), Value::map({{"snId", static_cast<int32_t>(sdk::Snid::QisGameAccount)},
                                                        {"playerId", qid.asText()}}));
        }
        // One list entry per app, each a map with the app as its only key: apps "a" and "b" with
        // id "7" give two entries, both containing "7".
        list.asList().push_back(Value::map({{"playerIds", Value::map({{app.asText(), players}})}}));
      }
      return plainResponse(Value::map({{"list", list}}));
    });
    // Only for network users who play here; the others have no player id.
    on("POST", "qids/map", [this](const Call& call) {
      call.player();
      Value found = Value::map();
      for (const Value& uid : limitedList(call.json()["uids"])) {
        // Only "FB" logins are searched. A user without one is left out of the answer, so it can
        // hold fewer entries than were asked for.
        const auto login = accounts_.findLogin("FB", std::string(uid.asText()));
        if (login)
          found.asMap().set(uid.asText(), Value::map({{"18", std::to_string(login->Player)}, {"created", false}}));
      }
      return plainResponse(found);
    });
  }

 private:
  // Owned by the backend's Accounts service, which must outlive this one.
  Accounts& accounts_;
};

}  // namespace

std::unique_ptr<Service> makePlayerIds(Backend& backend) { return std::make_unique<PlayerIds>(backend); }

}  // namespace backend
