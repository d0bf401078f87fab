// Texts kept by player and name: saves of others, visits, developers' copies.
#include "backend/players/storage.h"

#include "backend/front/backend.h"
#include "backend/front/report.h"
#include "base/data/json.h"
#include "base/data/saturating_add.h"
#include "base/text/text.h"

namespace backend {
namespace {

using base::Value;
using sdk::BlobType;
using sdk::StorageError;

constexpr size_t kMaxVisitBytes = 4000;

Value successEntry(const Value& data) { return Value::map({{"status_code", "1.0"}, {"data", data}}); }
// The key is chosen by the exact wording of the message, so rewording "Incorrect CAS" where it is
// produced would change what the client receives.
Value errorEntry(const sdk::ErrorInfo<sdk::StorageError>& error) {
  const std::string reason = error.Message;
  const char* key = reason == "Incorrect CAS" ? "deleteWithCas" : "reason";
  return Value::map({{"status_code", "0.0"}, {"error_data", Value::map({{key, reason}})}});
}

// Text that is not a number gives no cas, and the callers then go on without one.
std::optional<sdk::Cas> casIn(std::string_view text) {
  const auto number = numberIn(text);
  return number ? std::optional(sdk::Cas{*number}) : std::nullopt;
}

// Answers the calls for stored texts and counters. The five kinds share the same handlers, which
// receive the kind as an argument; the route names the text and its owner, and the token says who
// is calling. Handlers check the caller against the owner, use `storage_`, and turn its result
// into an entry with a status code. Calls for one player wrap a single entry, while those for many
// collect one for each player, so that one failure does not spoil the rest.
class StorageService : public Service {
 public:
  // The players' service must already be registered, since the result of `find` is used at once.
  explicit StorageService(Backend& backend)
      : Service("storage"), players_(*backend.find<Players>()), storage_(players_) {
    static constexpr std::pair<const char*, BlobType> kinds[] = {{"blob", BlobType::Regular},
                                                                 {"appendBlob", BlobType::Append},
                                                                 {"privateBlob", BlobType::Private},
                                                                 {"incBlob", BlobType::Increment},
                                                                 {"privateIncBlob", BlobType::PrivateIncrement}};
    for (const auto& [word, type] : kinds) {
      const std::string route = path(word) + "/{name}/user/{player}";
      // The handlers outlive this loop, so each holds its own copy of the kind.
      on("GET", route, [this, type = type](const Call& call) {
        return singleResponse(call, read(idIn(call), type, readerIn(call)));
      });
      on("POST", route, [this, type = type](const Call& call) { return singleResponse(call, create(call, type)); });
      on("PUT", route, [this, type = type](const Call& call) {
        return singleResponse(call, write(call, idIn(call), type, call.json()["payload"]["value"]));
      });
      on("DELETE", route, [this, type = type](const Call& call) { return singleResponse(call, remove(call, type)); });
      // Here the route has one name for all players; in the plural route below, such as
      // "blobs/users/get", the names come with the payload.
      on("POST", path(word) + "/{name}/users/get",
         [this, type = type](const Call& call) { return readMany(call, type); });
      on("POST", path(word) + "s/users/get", [this, type = type](const Call& call) { return readMany(call, type); });
      // Only kinds that add to what is there can be written for many players at once; replacing
      // texts goes through the single route.
      if (type == BlobType::Append || isCounter(type))
        on("POST", path(word) + "/{name}/users/put", [this, type = type](const Call& call) { return add(call, type); });
    }
  }

  void forgetPlayer(const std::string& player) override {  // deletes what the player left in others' cities
    for (const sdk::Pid host : players_.all()) storage_.forgetVisitor(host, player);
  }

 private:
  static bool isCounter(BlobType type) { return type == BlobType::Increment || type == BlobType::PrivateIncrement; }
  static std::string path(const char* word) { return std::string("storage/v1/app/{app}/") + word; }
  // The player here is the owner named in the route, not the caller. Compare it with
  // `call.player()` before relying on it.
  static sdk::BlobId idIn(const Call& call) { return {sdk::Pid(call["player"]), std::string(call["name"])}; }

  // Nests the entry by name, then by player. A storage error also travels in such an ordinary
  // response, inside the entry, whereas a `Refusal` from the checks replaces the whole response.
  static Response singleResponse(const Call& call, const Value& entry) {
    return plainResponse(Value::map({{"data", Value::map({{call["name"], Value::map({{call["player"], entry}})}})}}));
  }

  // Private texts can only be accessed by their owner; other players may only append visits.
  static void checkOwner(const std::string& player, const sdk::BlobId& id) {
    if (player != id.UserId.ToString())
      throw Refusal(plainError(403, "storage.denied", "This belongs to another player."));
  }
  // The chat settings and the profile are private texts that their owner can read through these
  // calls but not write.
  static void checkWriter(const std::string& player, const sdk::BlobId& id, BlobType type) {
    checkOwner(player, id);
    if (type == BlobType::Private && (id.BlobName == kChatSettings || id.BlobName == kProfile))
      throw Refusal(plainError(403, "storage.denied", "This belongs to the services."));
  }

  struct Reader {
    std::string player;
    std::string knownCas;  // the version that the reader has already
    bool wantsCasOnly = false;
  };
  static Reader readerIn(const Call& call) {
    const std::string_view casOnly = call.request.queryValue("cas-only");
    // The parameter counts as set with whatever value it has, except "false".
    return {call.player(), std::string(call.request.queryValue("if-cas-differ")),
            !casOnly.empty() && casOnly != "false"};
  }
  Value read(const sdk::BlobId& id, BlobType type, const Reader& reader) {
    // Checked before the storage is touched. The other kinds can be read by every player.
    if (type == BlobType::Private || type == BlobType::PrivateIncrement) checkOwner(reader.player, id);
    const sdk::BlobDataResult result = storage_.read(id, type);
    if (!result.IsSuccessful()) return errorEntry(*result.ErrorInfo());
    const sdk::BlobData& data = result.SuccessValue();
    const int64_t cas = data.Cas->Value;
    // The reader has this version already, so the text is left out. This comes before the cas-only
    // case, and its status "1.1" also keeps `readMany` from deleting the text.
    if (reader.knownCas == std::to_string(cas))
      return Value::map({{"status_code", "1.1"}, {"data", Value::map({{"cas", cas}})}});
    if (reader.wantsCasOnly) return successEntry(Value::map({{"cas", cas}}));
    Value text = *data.Blob;
    // Counters are stored as text but sent as numbers; content that is not a number is sent as 0.
    if (isCounter(type)) text = numberIn(*data.Blob).value_or(0);
    return successEntry(Value::map({{"cas", cas}, {"blob", text}}));
  }

  // If one player's data cannot be read or written, the others' still are. Their responses must arrive: a call that
  // failed as a whole is sent again, and would add everything twice.
  template <class F>
  static Value oneOfMany(F&& work) {
    const auto error = [](const char* message) {
      return errorEntry(sdk::ErrorInfo<StorageError>(StorageError::InternalError, message));
    };
    try {
      // Only refusals and disk errors become entries. Other exceptions still end the whole call.
      return work();
    } catch (const Refusal&) {
      return error("Not allowed.");
    } catch (const base::IoError& fault) {
      // The details go to our own report; the client gets a general message.
      report(fault.what());
      return error("The data is not available at the moment.");
    }
  }

  // Clients may send a number as the value; 5 is stored as "5".
  static std::string textOf(const Value& value) {
    return value.isText() ? std::string(value.asText()) : std::to_string(value.asInt());
  }
  static int64_t ttlOf(const Value& payload) { return payload["ttl"].isNull() ? 0 : payload["ttl"].asInt(); }
  // Returns the new cas, which the client can send with its next write to detect a change in
  // between.
  static Value written(const sdk::CasResult& result) {
    return result.IsSuccessful() ? successEntry(Value::map({{"cas", result.SuccessValue().Value}}))
                                 : errorEntry(*result.ErrorInfo());
  }

  Value create(const Call& call, BlobType type) {
    const sdk::BlobId id = idIn(call);
    checkWriter(call.player(), id, type);
    const Value& payload = call.json()["payload"];
    // With this cas, a text that exists already fails the comparison, so creating does not
    // overwrite it; only a missing one is written.
    const std::optional<sdk::Cas> impossibleCas = sdk::Cas{-1};  // differs from every one there is
    return written(
        storage_.write(id, type, textOf(payload["value"]), impossibleCas, ttlOf(payload), Storage::Missing::Create));
  }

  // The value is separate from the payload because `add` picks one for each player, while the ttl
  // and the other options in the payload hold for all of them.
  Value write(const Call& call, const sdk::BlobId& id, BlobType type, const Value& value) {
    const Value& payload = call.json()["payload"];
    std::string text = textOf(value);
    if (type == BlobType::Append) {
      // This comes before `checkWriter`, because visitors are not the owners. Text that owners
      // append to their own is taken as it is, without the checks for visits.
      if (call.player() != id.UserId.ToString()) text = signedVisit(call, id, text);
      const sdk::AppendResult result = storage_.append(id, text, ttlOf(payload));
      if (!result.IsSuccessful()) return errorEntry(*result.ErrorInfo());
      Value entry = successEntry(Value::map());
      // An append reports the resulting size beside "data", where other writes report a cas inside
      // it.
      entry.asMap().set("appendBlobSize", result.SuccessValue());
      return entry;
    }
    checkWriter(call.player(), id, type);
    // Creating is the default; only the text "false" turns it off.
    const bool mayCreate = payload["create-on-null"].isNull() || payload["create-on-null"].asText() != "false";
    const auto missing = mayCreate ? Storage::Missing::Create : Storage::Missing::Refuse;
    // Counters leave here, so a cas in the payload has no effect on them.
    if (isCounter(type)) return increment(id, type, value.asInt(), payload, missing);
    std::optional<sdk::Cas> cas;
    if (payload["cas"].isText()) cas = casIn(payload["cas"].asText());
    return written(storage_.write(id, type, text, cas, ttlOf(payload), missing));
  }

  // Sets the visitor's id, the fourth part of "~1|7|3|42|4,-2,like", to the player of the token.
  static std::string signedVisit(const Call& call, const sdk::BlobId& id, const std::string& text) {
    // Visitors can append only to names that begin with "visit"; for others they must be the
    // owner.
    if (!id.BlobName.starts_with("visit")) checkOwner(call.player(), id);
    // For player 55, the example splits into "~1", "7", "3", "42" and "4,-2,like", and is joined
    // again as "~1|7|3|55|4,-2,like". Whatever id the client put there is lost, so nobody can
    // visit in another's name.
    auto parts = base::split(text, "|");
    // Checked before the fourth part is set, which needs at least four parts to exist. The size is
    // that of the text as received.
    if (text.size() > kMaxVisitBytes || !text.starts_with('~') || text.find('~', 1) != std::string::npos ||
        parts.size() < 4)
      throw Refusal(plainError(400, "storage.invalid", "This is not a visit."));
    parts[3] = call.player();
    return base::join(parts, "|");
  }

  Value increment(const sdk::BlobId& id, BlobType type, int64_t amount, const Value& payload,
                  Storage::Missing missing) {
    const sdk::BlobDataResult old = storage_.read(id, type);
    // A counter that is missing or not a number starts from 0. Whether a missing one may be
    // created is still decided by the write below, through `missing`.
    const int64_t before = old.IsSuccessful() ? numberIn(*old.SuccessValue().Blob).value_or(0) : 0;
    // Stays at the limit instead of overflowing. The amount may be negative: 7 and -3 give 4,
    // stored as "4".
    const int64_t count = base::saturatingAdd(before, amount);
    const sdk::CasResult result =
        storage_.write(id, type, std::to_string(count), std::nullopt, ttlOf(payload), missing);
    if (!result.IsSuccessful()) return errorEntry(*result.ErrorInfo());
    Value data = Value::map({{"cas", result.SuccessValue().Value}});
    if (payload["return-blob"].isText() && payload["return-blob"].asText() == "true") data.asMap().set("blob", count);
    return successEntry(data);
  }

  // Only owners can delete, even texts to which visitors may append.
  Value remove(const Call& call, BlobType type) {
    const sdk::BlobId id = idIn(call);
    checkOwner(call.player(), id);
    const std::optional<sdk::Cas> cas = casIn(call.request.queryValue("cas"));
    const auto result = storage_.erase(id, type, cas);
    return result.IsSuccessful() ? successEntry(Value::map()) : errorEntry(*result.ErrorInfo());
  }

  // One name for many players, or pairs of both. Every pair gets an entry: without one the whole read fails.
  Response readMany(const Call& call, BlobType type) {
    const Value& payload = call.json()["payload"];
    const Value& names = payload["blob-names"];
    const auto& players = limitedList(payload["ids"]);
    // Too few names would make the loop read past the end of the list. Extra names are ignored.
    if (names.isList() && names.size() < players.size()) throw base::BadFormat("Each player needs a name.");
    const Reader reader = readerIn(call);
    const bool deletesWhenRead = call.request.queryValue("delete-on-get") == "true";
    Value data = Value::map();
    for (size_t i = 0; i < players.size(); ++i) {
      const sdk::BlobId id{sdk::Pid(players[i].asText()),
                           std::string(names.isList() ? names.asList()[i].asText() : call["name"])};
      // Players who share a name are grouped under it: the ids 5 and 6, both with the name "a",
      // give one map "a" with two entries.
      Value& entries = data.asMap()[id.BlobName];
      if (entries.isNull()) entries = Value::map();
      const Value entry = oneOfMany([&] { return read(id, type, reader); });
      entries.asMap().set(id.UserId.ToString(), entry);
      // Deletes only what was read successfully, so that the client can try again.
      if (deletesWhenRead && entry["status_code"].asText() == "1.0" && reader.player == id.UserId.ToString())
        sdk::ResultHelper::DropErrors(storage_.erase(id, type, std::nullopt));
    }
    return plainResponse(Value::map({{"data", data}}));
  }

  // Adds to one text or counter of several players. The last value also holds for the players that follow.
  Response add(const Call& call, BlobType type) {
    const Value& payload = call.json()["payload"];
    const auto &players = limitedList(payload["ids"]), &values = limitedList(payload["values"]);
    // An empty list has no last value to repeat, and the size minus one below would wrap around.
    if (values.empty()) throw base::BadFormat("The request contains no values.");
    Value entries = Value::map();
    for (size_t i = 0; i < players.size(); ++i) {
      const sdk::BlobId id{sdk::Pid(players[i].asText()), std::string(call["name"])};
      // With the values 5 and 2 for three players, the first gets 5, the second and the third get
      // 2.
      const Value& value = values[std::min(i, values.size() - 1)];
      entries.asMap().set(id.UserId.ToString(), oneOfMany([&] { return write(call, id, type, value); }));
    }
    return plainResponse(Value::map({{"data", Value::map({{call["name"], entries}})}}));
  }

  // Must stay before `storage_`, which is constructed from it: members are initialized in the
  // order of their declaration.
  Players& players_;
  Storage storage_;
};

}  // namespace

std::unique_ptr<Service> makeStorage(Backend& backend) { return std::make_unique<StorageService>(backend); }

}  // namespace backend
