#include "sdk/services/guilds/guild_operations.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {

using namespace guilds;

GuildsService::GuildsService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.Guilds", "2.1.1");
  PackageInfo::Register("Qorvane.Qdk.Services.Guilds.Tessel", "1.0.9");
}

auto GuildsService::Search(guilds::SearchParameters parameters) -> ResultTask<GuildSearch> {
  auto call = newRequest(Get, "guild/search");
  const auto text = [&](const char* name, const std::string& value) { call.Query(name, value); };
  text("search", parameters.Search.empty() ? "*" : parameters.Search);
  call.Query("limit", parameters.Limit).Query("offset", parameters.Offset);
  if (parameters.CustomFields) text("customFields", JsonText(ToJson(*parameters.CustomFields)));
  if (parameters.CustomRanges) text("customRanges", JsonText(ToJson(*parameters.CustomRanges)));
  if (!parameters.SortFields.empty()) {
    Value fields = Value::list();
    for (const auto& [field, order] : parameters.SortFields)
      fields.asList().push_back(Value::map({{field, Value(TextOf(order))}}));
    text("sortFields", JsonText(fields));
  }
  if (parameters.ResultFormat) text("resultFormat", TextOf(*parameters.ResultFormat).value_or(""));
  if (parameters.Flags) text("flags", JsonText(ToJson(*parameters.Flags)));
  WithPresence(call, parameters.AddPresence);
  if (parameters.Escape) call.Query("escape", true);
  return ReadRecord<GuildSearch>(call);
}

auto GuildsService::RecommendedGuilds(std::optional<int32_t> limit, std::optional<int32_t> offset, Values contextValues,
                                      std::optional<Pid> appAuthPid) -> ResultTask<std::vector<GuildBlob>> {
  const auto session = client_ ? client_->Session() : nullptr;
  auto call = newRequest(Post, "player/{}/recommendation",
                         appAuthPid ? *appAuthPid
                         : session  ? session->PlayerId()
                                    : Pid());
  call.Checks.HasUserOrInternalAuth(client_.get(), appAuthPid);
  call.Query("limit", limit).Query("offset", offset);
  return ReadList<GuildBlob>(call.With("context", contextValues.isMap() ? contextValues : Value::map()));
}

}  // namespace sdk
