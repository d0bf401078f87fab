#include "backend/services/table.h"

namespace backend {

// Each is defined in the file of its name.
std::unique_ptr<Service> makeAccounts(Backend& backend);
std::unique_ptr<Service> makeCaptchas(Backend& backend);
std::unique_ptr<Service> makeCompliance(Backend& backend);
std::unique_ptr<Service> makeContent(Backend& backend);
std::unique_ptr<Service> makeConversation(Backend& backend);
std::unique_ptr<Service> makeExperiments(Backend& backend);
std::unique_ptr<Service> makeGameService(Backend& backend);
std::unique_ptr<Service> makeGuilds(Backend& backend);
std::unique_ptr<Service> makeIdentity(Backend& backend);
std::unique_ptr<Service> makeLeaderboards(Backend& backend);
std::unique_ptr<Service> makeLogs(Backend& backend);
std::unique_ptr<Service> makeMessaging(Backend& backend);
std::unique_ptr<Service> makeNetwork(Backend& backend);
std::unique_ptr<Service> makePayments(Backend& backend);
std::unique_ptr<Service> makePlayerIds(Backend& backend);
std::unique_ptr<Service> makePlayers(Backend& backend);
std::unique_ptr<Service> makeProfanity(Backend& backend);
std::unique_ptr<Service> makeProfiles(Backend& backend);
std::unique_ptr<Service> makeRealtime(Backend& backend);
std::unique_ptr<Service> makeReports(Backend& backend);
std::unique_ptr<Service> makeStorage(Backend& backend);
std::unique_ptr<Service> makeSupport(Backend& backend);
std::unique_ptr<Service> makeTown(Backend& backend);
std::unique_ptr<Service> makeTracking(Backend& backend);

const std::vector<Backend::MakeService>& allServices() {
  // Each uses only earlier ones. A player's data is deleted from the last to the first: until the game server has
  // marked the save, the player can ask again.
  static const std::vector<Backend::MakeService> list = {
      makePlayers,  makePayments,     makeExperiments, makeGameService, makeAccounts,     makeRealtime,
      makeCaptchas, makeNetwork,      makeCompliance,  makeContent,     makeConversation, makeGuilds,
      makeIdentity, makeLeaderboards, makeLogs,        makeMessaging,   makePlayerIds,    makeProfanity,
      makeProfiles, makeReports,      makeStorage,     makeSupport,     makeTown,         makeTracking,
  };
  return list;
}

}  // namespace backend
