// Requests of players about their data. The game fetches a pin for the player, which opens their page in a browser;
// there they can have their account deleted.
#include "backend/front/backend.h"
#include "backend/front/page.h"
#include "backend/front/report.h"
#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "backend/services/realtime.h"
#include "base/data/guid.h"
#include "base/data/json.h"

namespace backend {
namespace {

using base::Value;
constexpr int32_t kAccountDeletedCode = -12;
constexpr const char* kPortalTitle = "Your data";
constexpr const char* kExpiredPage = "<p>This page has expired. Please open it from the game.</p>";

// Ties an open browser page to a player by a pin. The game's POST makes the pin, and the portal's
// calls then find out through playerOn whose data to show or delete.
class Compliance : public Service {
 public:
  explicit Compliance(Backend& backend)
      : Service("compliance"),
        players_(*backend.find<Players>()),
        accounts_(*backend.find<Accounts>()),
        realtime_(*backend.find<Realtime>()) {
    on("POST", "compliance/v1/apps/{app}/players/{player}/pin", [this](const Call& call) {
      // Forgotten players must get past this line, since the check below answers them with their
      // own status instead of a pin.
      const std::string& player = call.playerOrDeleted();
      // The address names a player too. Without this check, a player could get a pin for the page
      // that deletes somebody else.
      if (call["player"] != player)
        throw Refusal(envelopeError(403, 1, "compliance.notYou", "Players can only ask about themselves."));
      if (players_.isForgotten(sdk::Pid(player)))
        return plainResponse(
            Value::map({{"success", false}, {"http_code", 410}, {"status_code", kAccountDeletedCode}}));
      std::erase_if(pins_, [&](const auto& entry) { return entry.second == player; });  // replaces earlier ones
      const std::string pin = base::Guid::random().text();
      pins_[pin] = player;
      return envelopeResponse(
          Value::map({{"app_id", std::string(call["app"])}, {"player_id", std::stoll(player)}, {"pin", pin}}));
    });
    on("GET", "portal", [this](const Call& call) {
      const std::string player = playerOn(call);
      return page(kPortalTitle, player.empty() ? kExpiredPage : dataOf(sdk::Pid(player)));
    });
    on("POST", "portal", [this, &backend](const Call& call) {
      const std::string player = playerOn(call);
      if (player.empty()) return page(kPortalTitle, kExpiredPage);
      // Must be read before the deletion, which takes away the name and the logins that the last
      // page still mentions.
      const std::string city = cityOf(sdk::Pid(player));
      try {
        // If this throws, the pins are kept, so the player can send the form again from the same
        // page.
        backend.forgetPlayer(player);
      } catch (const base::IoError& error) {
        report(error.what());
        Response response = page(kPortalTitle, "<p>We couldn't delete " + city + ". Please try again later.</p>");
        response.status = 503;
        return response;
      }
      // Once the pin is gone, sending the form a second time shows the expired page.
      std::erase_if(pins_, [&](const auto& entry) { return entry.second == player; });
      return page(kPortalTitle, "<p>We've deleted " + city +
                                    " and the account. Each of your devices will be cleared the next time the game "
                                    "connects.</p>");
    });
  }

 private:
  // Whose page it is. Empty if it has expired: it ends when another player plays, who may find it still open.
  std::string playerOn(const Call& call) const {
    // While latestPlayer is empty, the pin alone decides. If the pin belongs to player 1001 and
    // the latest player is 1002, the result is empty, just as for an unknown pin.
    const auto pin = pins_.find(std::string(call.request.queryValue("pin")));
    const std::string& latest = realtime_.latestPlayer();
    return pin == pins_.end() || (!latest.empty() && latest != pin->second) ? "" : pin->second;
  }

  // "the city of Ana (ana@example.com)", as HTML.
  std::string cityOf(sdk::Pid player) const {
    std::string logins;
    for (const auto& login : accounts_.loginsOf(player)) {
      if (!logins.empty()) logins += ", ";
      // An unverified login without a name, for example, becomes "a login of the social network,
      // not confirmed yet".
      logins += login->Type == "EMAIL" ? login->Id
                : login->Name.empty()  ? "a login of the social network"
                                       : login->Name + " at the social network";
      if (!login->Verified) logins += ", not confirmed yet";
    }
    std::string name;
    try {
      // After a read error, savedGame returns a sentence, which is no JSON. Parsing it throws, and
      // the city is shown without a name.
      name = base::parseJson(savedGame(player))["PlayerName"].asText();
    } catch (const base::Error&) {  // no name yet, or the save is damaged
    }
    // The player chose the name, so the text is escaped here, once and as a whole. Callers put the
    // result into their HTML as it is and must not escape it again.
    return escapeHtml("the city" + (name.empty() ? "" : " of " + name) + " (" +
                      (logins.empty() ? "a guest, without a login" : logins) + ")");
  }

  // Returns a sentence to show if the save cannot be read, so that a damaged save does not keep
  // players from the page where they can delete it.
  std::string savedGame(sdk::Pid player) const {
    try {
      return players_.readSave(player).BlobText.value_or("");
    } catch (const base::IoError& error) {
      report(error.what());
      return "This can't be read now.";
    }
  }

  std::string dataOf(sdk::Pid player) const {
    // Takes the raw text and escapes it, so the blobs below are joined without escaping. The title
    // goes in unescaped and must be fixed HTML.
    const auto details = [](const char* title, const std::string& text) {
      return std::string("<details><summary>") + title + "</summary><pre>" + escapeHtml(text) + "</pre></details>";
    };
    const std::string city = cityOf(player);
    std::string others;
    for (const auto type : {sdk::BlobType::Regular, sdk::BlobType::Append, sdk::BlobType::Private}) {
      for (const StoredBlob& blob : players_.readBlobs(player, type)) others += blob.Name + "\n" + blob.Text + "\n\n";
    }
    // The form has no action, so the browser posts it to the page's own address, which still has
    // the pin in its query.
    return "<p>This page is about <b>" + city + "</b>.</p><h2>What is saved</h2>" +
           details("The city, and what you've done in the game", savedGame(player)) +
           details("Visits, your messages to us, and other notes", others) +
           "<p>Also your logins, your messages in the chat, your points in contests, and your friends and letters in "
           "the social network.</p><h2>Delete everything</h2><p>All this is deleted here and on each of your devices. "
           "Nobody can bring it back.</p><form method=\"post\"><p><label><input type=\"checkbox\" required> Yes, "
           "delete " +
           city + " for ever.</label></p><button>Delete my account and my city</button></form>";
  }

  // These three are const, as this class just reads from them; the deletion goes through
  // backend.forgetPlayer.
  const Players& players_;
  const Accounts& accounts_;
  const Realtime& realtime_;
  // Held in memory, so a restart ends all open pages. A player has at most one pin, since a new
  // one replaces the old.
  std::map<std::string, std::string> pins_;  // player by pin
};

}  // namespace

std::unique_ptr<Service> makeCompliance(Backend& backend) { return std::make_unique<Compliance>(backend); }

}  // namespace backend
