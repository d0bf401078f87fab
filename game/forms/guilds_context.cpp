/*
 * Asks the guild service about each player in the map, one at a time, and stores the id or the
 * error, so a failed request does not stop the rest.
 */
#include "game/forms/guilds_context.h"

namespace game {

base::Task<> GuildsContext::FetchRequestedData() {
  for (const sdk::Pid player : PlayerToGuildInfoMap.keys()) {
    const auto asking = service_.PlayerGuildId(player);
    const auto answer = co_await base::within(life_, asking);
    // Looked up only after the wait, so no reference into the map is held while other code may
    // change it.
    GuildInfo& info = PlayerToGuildInfoMap[player];
    if (answer.IsSuccessful()) {
      info.GuildId = answer.SuccessValue();
    } else {
      log_.AppendLine(sdk::LogLevel::Error, "Failed to fetch guild info");
      info.GuildError = answer.ErrorValue();
    }
  }
}

}  // namespace game
