#include "sdk/forms/guilds.h"

#include "sdk/tasks/logging/log.h"

namespace sdk::forms {

template <class E, size_t N>
static base::OptText textOf(E value, const char* const (&texts)[N], const char* unknown) {
  const auto at = static_cast<size_t>(value);
  if (at < N) return texts[at];
  Log<GuildsService>::Error(unknown, static_cast<int32_t>(value));
  return std::nullopt;
}

base::OptText GuildsUtil::ToGuildService(GuildFieldSort order) {
  static constexpr const char* texts[] = {"ASC", "DESC"};
  return textOf(order, texts, "Unknown GuildFieldSort value '{0}'");
}
base::OptText GuildsUtil::ToFinderService(GuildFieldSort order) {
  static constexpr const char* texts[] = {"asc", "desc"};
  return textOf(order, texts, "Unknown GuildFieldSort value '{0}'");
}
base::OptText GuildsUtil::ToGuildService(GuildResultFormat format) {
  static constexpr const char* texts[] = {"GUILD", "MEMBERS", "FULL"};
  return textOf(format, texts, "Unknown GuildResultFormat value '{0}'");
}

}  // namespace sdk::forms
