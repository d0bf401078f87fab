#include "sdk/forms/services.h"

#include "sdk/tasks/logging/log.h"

namespace sdk::forms {

using GuildsLog = Log<GuildsService>;

template <class E, size_t N>
static base::OptText textOf(E value, const char* const (&texts)[N], const char* unknown) {
  const auto at = static_cast<size_t>(value);
  if (at < N) return texts[at];
  GuildsLog::Error(unknown, static_cast<int32_t>(value));
  return std::nullopt;
}

std::string GuildsUtil::ToGuildService(GuildRole roles) {
  std::string names;
  for (const std::string& name : guilds::namesOf(roles)) names += (names.empty() ? "" : ", ") + name;
  return names.empty() ? "NONE" : names;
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
