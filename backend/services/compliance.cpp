// Requests of players about their data. The game fetches a pin for the player, which opens their page in a browser;
// there they can have their account deleted.
#include "backend/front/backend.h"
#include "backend/front/page.h"
#include "backend/front/report.h"
#include "backend/players/players.h"
#include "base/data/guid.h"

namespace backend {
namespace {

using base::Value;
constexpr int32_t kAccountDeletedCode = -12;
constexpr const char* kPortalTitle = "Your data";
constexpr const char* kExpiredPage = "<p>This page has expired. Please open it from the game.</p>";

class Compliance : public Service {
 public:
  explicit Compliance(Backend& backend) : Service("compliance"), players_(*backend.find<Players>()) {
    on("POST", "compliance/v1/apps/{app}/players/{player}/pin", [this](const Call& call) {
      const std::string& player = call.playerOrDeleted();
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
      const std::string pin(call.request.queryValue("pin"));
      if (!pins_.contains(pin)) return page(kPortalTitle, kExpiredPage);
      return page(kPortalTitle,
                  "<p>We store your city, the names you've signed in with, and how you've played.</p>"
                  "<form method=\"post\" action=\"portal/delete?pin=" +
                      pin +  // our own pin, so no escaping needed
                      "\"><button>Delete my account and my city</button></form>");
    });
    on("POST", "portal/delete", [this, &backend](const Call& call) {
      const auto pin = pins_.find(std::string(call.request.queryValue("pin")));
      if (pin == pins_.end()) return page(kPortalTitle, kExpiredPage);
      try {
        backend.forgetPlayer(pin->second);
      } catch (const base::IoError& error) {
        report(error.what());
        Response response = page(kPortalTitle, "<p>Your account could not be deleted. Please try again later.</p>");
        response.status = 503;
        return response;
      }
      pins_.erase(pin);
      return page(kPortalTitle,
                  "<p>Your account and your city have been deleted. Each of your devices will be cleared the next "
                  "time the game connects.</p>");
    });
  }

 private:
  const Players& players_;
  std::map<std::string, std::string> pins_;  // player by pin
};

}  // namespace

std::unique_ptr<Service> makeCompliance(Backend& backend) { return std::make_unique<Compliance>(backend); }

}  // namespace backend
