/*
 * Turns leaderboard calls into web requests and their JSON answers into typed results. A public
 * method builds an operation with its path and its query or body and hands it to read, which sends
 * it and then either converts a failure through errorOf or lets a callback fill the result from
 * the "data" object. What the callback throws becomes a result with the error Unknown, so the
 * helpers for required fields simply throw. Writes pass through sendScore, which checks that the
 * answer is about the right board and player. The service keeps no state besides its client.
 */
#include "sdk/services/leaderboard/leaderboard_service.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;
using Metadata = GetLeaderboardDataResult::LeaderboardMetadata;
using BoardLog = Log<LeaderboardV2ServiceJson>;

namespace {

// For objects an answer cannot do without. The reference points into data and must not outlive it.
const Value& objectIn(const Value& data, const std::string& key) {
  const Value& found = data[key];
  if (!found.isMap()) throw base::BadFormat("There is no object \"" + key + "\".");
  return found;
}
// Throws instead of assuming 0, which would look like a real score or rank. One entry without its
// number fails the whole answer, because read discards what was filled before.
int64_t numberIn(const Value& object, std::string_view key) {
  const auto number = Util::GetNullableLong(object, key);
  if (!number) throw base::BadFormat("There is no number \"" + std::string(key) + "\".");
  return *number;
}
// A text is required exactly when it was asked for: if requested and missing, it throws; if not
// requested, the key is not even looked up.
base::OptText textIf(bool isRequested, const Value& object, std::string_view key) {
  return isRequested ? base::OptText(Util::GetStringOrThrow(object, key)) : std::nullopt;
}

// Tells three failures apart: no response at all, a response without an ERROR-CODE header, and an
// error the service describes itself. The first two become InternalError and pass on the error of
// the request.
LeaderboardResult::Info errorOf(const JsonResult& response) {
  using Made = Result<LeaderboardError>;
  using enum LeaderboardError;
  if (!response.Response)
    return Made::Error(InternalError, "Service returned empty response", response.ErrorInfo()).ErrorInfo();
  // Reads through response.Response, so it may be called only after the null check above. A
  // missing header counts as an empty text.
  const auto header = [&](const char* name) { return response.Response->GetHeader(name).value_or(""); };
  if (!response.Response->GetHeader("ERROR-CODE"))
    return Made::Error(InternalError, "Service reported an error.", response.ErrorInfo()).ErrorInfo();
  int32_t code = 0;
  LeaderboardError error = Unknown;
  // The header holds a positive code and the enum its negative: "303" is parsed to 303 and becomes
  // -303, NoScore. For "112" there is no enumerator, so the error stays Unknown, as it does for a
  // text that is no number.
  if (base::parse(header("ERROR-CODE"), code) == base::Parse::Ok && base::isDeclared(LeaderboardError(-code)))
    error = LeaderboardError(-code);
  // Category and message are kept even if the code was not recognised, so an Unknown error still
  // says what the service reported.
  return Made::Error(error, header("ERROR-CATEGORY") + " - " + header("ERROR-MESSAGE")).ErrorInfo();
}

// Calls `fill(data, result)` for a successful response.
template <class R, class F>
Task<R> read(const ServiceOperation<LeaderboardError>& call, F fill) {
  // The operation comes in by reference and belongs to a caller that returns the task at once and
  // so destroys it. It must not be used after the first co_await; fill is a copy and may be.
  const auto sendTask = call.SendJson();
  const JsonResult response = co_await sendTask.inlined();
  if (!response.IsSuccessful()) co_return R(errorOf(response));
  try {
    // Starts as a success with no entries; fill only adds to it.
    R result;
    const Value& data = objectIn(response.ResponseValue, "data");
    // Logged before fill runs, so an answer that fill rejects can still be found in the trace.
    BoardLog::Trace("Leaderboard response data: {0}", response.ResponseValue);
    fill(data, result);
    co_return result;
  } catch (...) {
    // Takes in every exception from the block above, such as BadFormat from a missing field or
    // NotFound from sendScore. The half-filled result is dropped, and the exception travels along
    // as the cause.
    co_return R(Result<LeaderboardError>::Error(LeaderboardError::Unknown, "Unexpected JSON response.", nullptr,
                                                std::current_exception())
                    .ErrorInfo());
  }
}

// A missing time stays empty and does not turn into the date of timestamp 0.
std::optional<base::Date> timeIn(const Value& object, std::string_view key) {
  const auto seconds = Util::GetNullableLong(object, key);
  return seconds ? std::optional(TimeUtil::TimestampToDateTime(static_cast<double>(*seconds))) : std::nullopt;
}

// Metadata is optional throughout: a missing object gives an empty result and no exception, so the
// entries of the same answer are still delivered.
std::optional<Metadata> metadataIn(const Value& data, const LeaderboardId& leaderboard) {
  const Value& metadata = data["metadata"][leaderboard.ToString()];
  if (!metadata.isMap()) return std::nullopt;
  Metadata result;
  result.IsActive = Util::GetBool(metadata, "is_active");
  result.StartTime = timeIn(metadata, "start_time");
  result.EndTime = timeIn(metadata, "end_time");
  const Value& left = metadata["time_left"];
  // Null is sorted out before the conversion. The value is read as a double, so a remainder such
  // as 90.5 seconds keeps its fraction.
  const auto seconds = left.isNull() ? std::nullopt : Util::ConvertValue<double>(left);
  if (seconds) result.TimeLeft = base::TimeSpan::exactSeconds(*seconds);
  result.PeriodNumber = Util::GetNullableLong(metadata, "period_number");
  result.Tier = Util::GetNullableString(metadata, "tier");
  if (!metadata["in_windows"].isList()) return result;
  for (const Value& window : metadata["in_windows"].asList()) {
    // An element that is no object is passed over silently; an object that lacks a start or an end
    // is skipped with a warning. In both cases the other windows are kept.
    if (!window.isMap()) continue;
    const auto start = timeIn(window, "start"), end = timeIn(window, "end");
    if (start && end)
      result.InWindows.push_back({*start, *end});
    else
      BoardLog::Warn("Could not parse start/end times for leaderboard active window.  Skipping.  {0}",
                     JsonText(window));
  }
  return result;
}

// Holds what the entries of one page have in common. Board, tier and period offset are not read
// from the single entries but copied into each of them.
struct Page {
  LeaderboardId leaderboard;
  bool hasExtra;
  base::OptText tier;
  std::optional<int64_t> periodOffset;

  void fill(const Value& list, std::vector<GetLeaderboardDataResult::Entry>& entries) const {
    for (const Value& entry : list.asList()) {
      // Filled by position, in the order of the fields of Entry. Rank and score have the same
      // type, so swapping them would compile and go unnoticed.
      entries.push_back({leaderboard, Pid(Util::GetStringOrThrow(entry, "id")), numberIn(entry, "rank"),
                         numberIn(entry, "score"), textIf(hasExtra, entry, "extra"), tier, periodOffset});
    }
  }
};

struct Flag {
  const char* name;
  bool isSet;
};
void addFlags(ServiceOperation<LeaderboardError>& call, std::initializer_list<Flag> flags) {
  for (const Flag& flag : flags) {
    // A flag that is not set is left out of the query instead of being sent as false.
    if (flag.isSet) call.Query(flag.name, std::string("True"));
  }
}
// A negative count means "not given", while 0 is a real value: before = -1 and after = 0 sends
// only "after".
void addRange(ServiceOperation<LeaderboardError>& call, std::optional<int64_t> rank, int32_t before, int32_t after) {
  call.Query("rank", rank);
  if (before >= 0) call.Query("before", before);
  if (after >= 0) call.Query("after", after);
}

}  // namespace

// Sorts by falling score and then by rising player id, which gives ties a fixed order: 500 comes
// before 300, so the result is -1. Rank and board are not looked at. Any entry comes after null.
int32_t GetLeaderboardDataResult::Entry::CompareTo(const Entry* other) const {
  if (!other) return 1;
  // Compared and not subtracted, since the difference of two 64-bit scores can overflow and would
  // not fit the 32-bit result.
  if (Score != other->Score) return Score > other->Score ? -1 : 1;
  return PlayerId == other->PlayerId ? 0 : PlayerId < other->PlayerId ? -1 : 1;
}

LeaderboardV2ServiceJson::LeaderboardV2ServiceJson(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.LeaderboardV2", "0.2.1");
}

std::string LeaderboardV2ServiceJson::targetOrOwnId(std::optional<Pid> target) const {
  // The session is fetched once, so the null check and the use concern the same one. Without a
  // client or a session the text of a default Pid is used.
  const auto session = client_ ? client_->Session() : nullptr;
  return (target ? *target : session ? session->PlayerId() : Pid()).ToString();
}

// The response is keyed by the player whose score was written.
auto LeaderboardV2ServiceJson::sendScore(const Operation& call, const LeaderboardId& leaderboard,
                                         const std::string& player) -> Written {
  // The two names are captured as copies: the references belong to the calling method, which has
  // returned by the time the answer is examined.
  const auto writeTask = read<LeaderboardResult>(call, [leaderboard, player](const Value& data, LeaderboardResult&) {
    if (!objectIn(data, leaderboard.ToString()).find(player)) throw base::NotFound("The response is another player's.");
  });
  const LeaderboardResult result = co_await writeTask.inlined();
  // The conversion to the plain Result loses nothing, as LeaderboardResult adds no fields.
  co_return result;
}

auto LeaderboardV2ServiceJson::SetScore(LeaderboardId leaderboard, int64_t value, std::string tier, std::string extra,
                                        std::optional<Pid> targetId) -> Written {
  // Determined once for both the path and the check of the answer. If the session changes in
  // between, the two still speak of the same player.
  const std::string player = targetOrOwnId(targetId);
  Operation call(client_, WebMethod::Put, "leaderboards/v2/app/{app}/leaderboard/{}/id/{}", leaderboard.ToString(),
                 player);
  return sendScore(call.With("score", value).WithNonEmpty("extra", extra).WithNonEmpty("tier", tier), leaderboard,
                   player);
}
auto LeaderboardV2ServiceJson::IncrementScore(LeaderboardId leaderboard, int64_t value, std::string defaultTier,
                                              std::string extra, std::optional<Pid> targetId) -> Written {
  const std::string player = targetOrOwnId(targetId);
  Operation call(client_, WebMethod::Post, "leaderboards/v2/app/{app}/leaderboard/{}/id/{}", leaderboard.ToString(),
                 player);
  // The keys differ from those of SetScore: "incr" and "default_tier" in place of "score" and
  // "tier".
  call.With("incr", value).WithNonEmpty("extra", extra).WithNonEmpty("default_tier", defaultTier);
  return sendScore(call, leaderboard, player);
}
auto LeaderboardV2ServiceJson::DeleteScore(LeaderboardId leaderboard) -> Written {
  // No target can be given: this deletes the score of the session's own player.
  const std::string player = targetOrOwnId(std::nullopt);
  Operation call(client_, WebMethod::Delete, "leaderboards/v2/app/{app}/leaderboard/{}/id/{}", leaderboard.ToString(),
                 player);
  return sendScore(call.Body(Value::map()), leaderboard, player);
}

Task<GetScoresFromListResult> LeaderboardV2ServiceJson::GetScoresFromList(std::vector<Pid> playerIds,
                                                                          LeaderboardId leaderboard, bool extra,
                                                                          bool includeTier,
                                                                          std::optional<int32_t> periodOffset) {
  // A read, yet sent as a POST, because the ids travel in the body.
  Operation call(client_, WebMethod::Post, "leaderboards/v2/app/{app}/leaderboard/{}/ids/get", leaderboard.ToString());
  call.With("ids", playerIds);
  if (extra) call.With("extra", true);
  if (includeTier) call.With("include_tier", true);
  // Sent as text, so -1 goes out as "-1" and not as a number.
  if (periodOffset) call.With("period_offset", std::to_string(*periodOffset));
  return read<GetScoresFromListResult>(call, [=](const Value& data, GetScoresFromListResult& result) {
    // The answer is keyed by player, so entries follow the order of that map and not of playerIds,
    // and a player it does not name has no entry. Match them by PlayerId, not by index.
    for (const auto& [player, entry] : objectIn(data, leaderboard.ToString()).asMap()) {
      result.Entries.push_back({Pid(std::string_view(player)), leaderboard, numberIn(entry, "score"),
                                textIf(extra, entry, "extra"), textIf(includeTier, entry, "tier"), periodOffset});
    }
  });
}

Task<GetPlayerDataResult> LeaderboardV2ServiceJson::GetPlayerData(Pid playerId, bool extra, bool allPeriods,
                                                                  bool withRank, bool details) {
  Operation call(client_, WebMethod::Get, "leaderboards/v2/app/{app}/id/{}", playerId.ToString());
  addFlags(call, {{"extra", extra}, {"all_periods", allPeriods}, {"with_rank", withRank}, {"details", details}});
  return read<GetPlayerDataResult>(call, [=](const Value& data, GetPlayerDataResult& result) {
    // Two levels are flattened: boards by name, and under each a list of periods. Two boards with
    // three periods each give six entries.
    for (const auto& [name, periods] : objectIn(data, playerId.ToString()).asMap()) {
      for (const Value& period : periods.asList()) {
        result.Entries.push_back(
            {playerId, LeaderboardId(std::string(std::string_view(name))), numberIn(period, "score"),
             numberIn(period, "period_offset"), withRank ? std::optional(numberIn(period, "rank")) : std::nullopt,
             textIf(details, period, "tier"), textIf(details, period, "bucket"), textIf(extra, period, "extra")});
      }
    }
  });
}

Task<GetLeaderboardDataResult> LeaderboardV2ServiceJson::GetLeaderboardData(
    LeaderboardId leaderboard, std::optional<int64_t> rank, int32_t before, int32_t after, std::string tier,
    bool cardinality, bool extra, std::optional<int32_t> periodOffset, bool details) {
  Operation call(client_, WebMethod::Get, "leaderboards/v2/app/{app}/leaderboard/{}", leaderboard.ToString());
  addRange(call, rank, before, after);
  if (!tier.empty()) call.Query("tier", tier);
  addFlags(call, {{"card", cardinality}, {"extra", extra}});
  call.Query("period_offset", periodOffset);
  addFlags(call, {{"details", details}});
  // The tier is the one asked for. If none was, the entries carry an empty text and not an absent
  // one.
  const Page page{leaderboard, extra, tier, periodOffset};
  return read<GetLeaderboardDataResult>(call, [page](const Value& data, GetLeaderboardDataResult& result) {
    page.fill(data[page.leaderboard.ToString()], result.Entries);
    result.Metadata = metadataIn(data, page.leaderboard);
  });
}

Task<GetLeaderboardDataResult> LeaderboardV2ServiceJson::GetLeaderboardDataForPlayerId(
    LeaderboardId leaderboard, Pid playerId, std::optional<int64_t> rank, int32_t before, int32_t after,
    bool cardinality, bool extra, std::optional<int32_t> periodOffset, bool details) {
  Operation call(client_, WebMethod::Get, "leaderboards/v2/app/{app}/leaderboard/{}/id/{}", leaderboard.ToString(),
                 playerId.ToString());
  addRange(call, rank, before, after);
  addFlags(call, {{"card", cardinality}, {"extra", extra}});
  call.Query("period_offset", periodOffset);
  addFlags(call, {{"details", details}});
  return read<GetLeaderboardDataResult>(call, [=](const Value& data, GetLeaderboardDataResult& result) {
    // Must come before the page is built: no tier is passed to this method, so the entries take
    // theirs from the metadata, or none if there is no metadata.
    result.Metadata = metadataIn(data, leaderboard);
    const Page page{leaderboard, extra, result.Metadata ? result.Metadata->Tier : std::nullopt, periodOffset};
    // The list lies one level deeper than in GetLeaderboardData: under the board and then under
    // the player.
    page.fill(objectIn(data, leaderboard.ToString())[playerId.ToString()], result.Entries);
  });
}

}  // namespace sdk
