// A help page for players, where they can also write to support. The game requests it for the player, and gets an
// address that opens only that player's page.
#include "backend/front/backend.h"
#include "backend/front/page.h"
#include "backend/players/players.h"
#include "base/data/guid.h"
#include "base/data/json.h"

namespace backend {
namespace {

using base::Value;
constexpr size_t kMaxMetadataBytes = 20000;

class Support : public Service {
 public:
  explicit Support(Backend& backend) : Service("support"), players_(*backend.find<Players>()) {
    const bool isAtHome = backend.options().restored;  // a game's own services store the city only on its machine
    const std::string whereCityIsSaved =
        isAtHome ? " It is saved only on this computer: to move it to another one, copy the folder of the "
                   "game, as its README explains."
                 : "";
    const std::string answers =
        "<h2>My city is gone!</h2><p>No, it isn't. Sign in as you did before, and it will come back. If you played "
        "as a guest, open your account in the settings, tap \"Let somebody else play\", and choose \"A guest\"." +
        whereCityIsSaved + "</p><h2>Do I have to pay?</h2><p>No. Everything can be built in time.</p>";
    const std::string privacyNote =
        isAtHome ? "<p>Nobody can answer you here: what you write stays on this computer, with your data.</p>" : "";
    on("POST", "support/v1/apps/{app}/conversations", [this](const Call& call) {
      std::string metadata = base::writeJson(call.json()["metadata"]);
      if (metadata.size() > kMaxMetadataBytes)
        return envelopeError(400, 1, "support.invalid", "The metadata is too long.");
      forgetPlayer(call.player());
      const std::string key = base::Guid::random().text();
      pages_[key] = {call.player(), std::move(metadata)};
      return envelopeResponse(Value::map({{"page", "help?key=" + key}}));
    });
    // The terms that players accept before playing on their own machine.
    on("GET", "terms-of-service/", [](const Call&) {
      return page("Terms",
                  "<p>The game is free, and so is your city. Be kind in the chat: hurtful words are starred out, and "
                  "players who are reported may be silenced there. Play by hand, not with a program.</p>"
                  "<p>We can't promise that the game is free of faults.</p>");
    });
    on("GET", "privacy-policy/", [](const Call&) {
      return page(
          "Privacy policy",
          "<p>These services run on your own computer, together with the game. Your city, your name and what you "
          "do in the game are saved there, in the folder of the game, and go nowhere else.</p>"
          "<p>In the settings, \"Your data\" shows what is saved and lets you delete it.</p>");
    });
    on("GET", "help", [this, answers, privacyNote](const Call& call) {
      const std::string key(call.request.queryValue("key"));
      if (key.empty()) return page("Help", answers);  // the game can't ask for a page while it is blocked
      if (!pages_.contains(key)) return page("Help", kExpired);
      return page("Help", answers + "<h2>Something else?</h2>" + privacyNote +
                              "<form method=\"post\"><label>Your message<br><textarea name=\"words\" rows=\"6\" "
                              "maxlength=\"2000\" required></textarea></label><p><button>Send</button></p></form>");
    });
    on("POST", "help", [this, &backend](const Call& call) {
      const auto found = pages_.find(std::string(call.request.queryValue("key")));
      if (found == pages_.end()) return page("Help", kExpired);
      const std::string words = decodeForm(call.request.body.substr(call.request.body.find('=') + 1));
      players_.writeBlob(sdk::Pid(found->second.player), sdk::BlobType::Private,
                         {.Name = "Message to us, " + base::toText(base::utcNow(), "u"), .Text = words});
      backend.recordReceived(name(), Value::map({{"player", found->second.player},
                                                 {"metadata", base::parseJson(found->second.metadata)},
                                                 {"words", words}}));
      pages_.erase(found);
      return page("Help", "<p>Your message is saved.</p>");
    });
  }

  void forgetPlayer(const std::string& player) override {
    std::erase_if(pages_, [&](const auto& entry) { return entry.second.player == player; });
  }

 private:
  static constexpr const char* kExpired = "<p>This page has expired. Please open it from the game.</p>";
  struct HelpPage {
    std::string player;
    std::string metadata;  // kept as JSON text, since parsed values use many times as much memory
  };
  Players& players_;
  std::map<std::string, HelpPage> pages_;  // by key
};

}  // namespace

std::unique_ptr<Service> makeSupport(Backend& backend) { return std::make_unique<Support>(backend); }

}  // namespace backend
