// Players' public profiles. All players can read them, but write only their own.
#include "backend/front/backend.h"
#include "backend/players/storage.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"

namespace backend {
namespace {

using base::Value;

// The byte limit applies to the profile as written in JSON, with the ids and times added by the
// server.
constexpr size_t kMaxProfilesFound = 50, kMaxProfileBytes = 20000;

class Profiles : public Service {
 public:
  explicit Profiles(Backend& backend) : Service("profiles"), players_(*backend.find<Players>()), storage_(players_) {
    const std::string app = "playerprofile/v1/app/{app}/";
    // There is no check of the owner, unlike in the two routes below that change a profile.
    on("GET", app + "player/{player}", [this](const Call& call) {
      const Value profile = readProfile(sdk::Pid(call["player"]));
      return profile.isNull() ? envelopeError(404, 1, "profile.not_found", "There is no profile.")
                              : envelopeResponse(profile);
    });
    on("PUT", app + "player/{player}",
       [this](const Call& call) { return envelopeResponse(writeProfile(requireOwnPlayer(call), call.json())); });
    on("DELETE", app + "player/{player}", [this](const Call& call) {
      // The result of the deletion is ignored, so the answer is the same whether there was a
      // profile or not.
      sdk::ResultHelper::DropErrors(storage_.erase(blobOf(requireOwnPlayer(call)), sdk::BlobType::Private, {}));
      return envelopeResponse(Value());
    });
    on("POST", app + "players/batchget", [this](const Call& call) {
      Value found = Value::list();
      // Ids without a profile are left out, so the list can be shorter than the request, and
      // callers must match by "id", not by position.
      for (const Value& id : limitedList(call.json()["ids"])) {
        if (const Value profile = readProfile(sdk::Pid(id.asText())); !profile.isNull())
          found.asList().push_back(profile);
      }
      return envelopeResponse(found);
    });
    on("POST", app + "players/search", [this](const Call& call) { return search(call.json()["params"]); });
  }

 private:
  static sdk::BlobId blobOf(sdk::Pid player) { return {player, kProfile}; }
  // Throws instead of returning an error, so no write or deletion can follow for another player.
  // Handlers need no check of their own.
  static sdk::Pid requireOwnPlayer(const Call& call) {
    if (call["player"] != call.player())
      throw Refusal(envelopeError(403, 1, "profile.compliance.error", "This is another player's profile."));
    return sdk::Pid(call.player());
  }

  // A failed read and a missing blob both give null, which callers take as "no profile".
  Value readProfile(sdk::Pid player) const {
    const sdk::BlobDataResult read = storage_.read(blobOf(player), sdk::BlobType::Private);
    return read.IsSuccessful() ? base::parseJson(read.SuccessValue().Blob.value_or("null")) : Value();
  }
  // Replaces the whole profile: a field missing from the parameters is not taken from the stored
  // one. Only "created_at" survives, which is why the old profile is read first.
  Value writeProfile(sdk::Pid player, const Value& parameters) {
    const Value stored = readProfile(player);
    const std::string now = base::toText(base::utcNow(), "o");
    const Value profile = Value::map({{"id", player.ToString()},
                                      {"profile_name", parameters["profile_name"]},
                                      {"attributes", parameters["attributes"]},
                                      {"metadata", parameters["metadata"]},
                                      {"created_at", stored.isNull() ? Value(now) : stored["created_at"]},
                                      {"updated_at", now}});
    const std::string text = base::writeJson(profile);
    // Checked before writing, so a profile that is too long leaves the stored one as it was.
    if (text.size() > kMaxProfileBytes) throw base::BadArgument("The profile is too long.");
    const auto written = storage_.write(blobOf(player), sdk::BlobType::Private, text, {}, 0, Storage::Missing::Create);
    if (!written.IsSuccessful()) throw base::Error("The profile could not be saved.");
    return profile;
  }
  // Reads the profiles of the players one by one until the page is full, so a rare name costs a
  // read for every player. Names must match exactly.
  Response search(const Value& parameters) const {
    Value found = Value::list();
    const Value& name = parameters["profile_name"];
    // Clamped before the cast, as a negative limit would otherwise become a huge one. It gives 0
    // instead, and the loop ends at once with an empty list.
    const auto limit = static_cast<size_t>(std::clamp<int64_t>(parameters["limit"].asInt(), 0, kMaxProfilesFound));
    int64_t skip = parameters["offset"].asInt();
    for (const sdk::Pid player : players_.all()) {
      if (found.size() == limit) break;
      const Value profile = readProfile(player);
      // skip-- runs only for matches, so other profiles do not count towards the offset. With
      // offset 2 the first two matches see 2 and 1 and are passed over, the third sees 0 and is
      // taken, and so are those after it.
      if (!profile.isNull() && profile["profile_name"] == name && skip-- <= 0) found.asList().push_back(profile);
    }
    return envelopeResponse(found);
  }

  // Must stay declared before storage_, which is constructed from it.
  Players& players_;
  Storage storage_;
};

}  // namespace

std::unique_ptr<Service> makeProfiles(Backend& backend) { return std::make_unique<Profiles>(backend); }

}  // namespace backend
