// Scores on named boards: written for a player, read for several, or as a page of ranks.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

// Keeps "no board" apart from a board with an empty name. An unset id still yields the text "not
// set", which would go into request paths and lookups like any name, so set it before a call.
class LeaderboardId {
 public:
  LeaderboardId() = default;
  // Explicit, so that a tier or another plain text cannot slip in as a board.
  explicit LeaderboardId(std::string lid) : lid_(std::move(lid)) {}
  const base::OptText& Value() const { return lid_; }
  std::string ToString() const { return lid_.value_or("not set"); }
  friend bool operator==(const LeaderboardId&, const LeaderboardId&) = default;

 private:
  base::OptText lid_;
};

}  // namespace sdk

template <>
struct std::hash<sdk::LeaderboardId> {
  // An unset id and an empty one share a hash although they are not equal. That is a mere
  // collision, which a hash table settles through operator==.
  size_t operator()(const sdk::LeaderboardId& id) const { return std::hash<std::string>()(id.Value().value_or("")); }
};

namespace sdk {

// The service's own codes, negated; names are the service's too.
// clang-format off
#define SDK_LEADERBOARD_ERRORS(X) \
  X(Unknown, -1) X(InternalError, -2) X(MissingAppIdInRequest, -100) X(InvalidAppId, -101) \
  X(MissingAppIdInHeader, -102) X(MismatchAppIdReqHeader, -103) X(AppAuthRequired, -104) \
  X(UnsupportedNetworkId, -105) X(SelfAuthNoQid, -106) X(SelfAuthNoDapiObject, -107) \
  X(SelfAuthUnauthorizedQid, -108) X(SelfAuthBadAuthType, -109) X(NoAppIdHeaderFromPbr, -110) \
  X(OldStyleDapiAuthFail, -111) X(ClientUpdateNotAllowed, -113) X(InvalidChecksum, -114) X(NoChecksumFound, -115) \
  X(NoChecksumSaltInSettings, -116) X(MissingAuthTypeHeader, -117) X(AccessMissingAppIdInRequest, -200) \
  X(AccessInvalidAppId, -201) X(NoLeaderboardInRequest, -202) X(LeaderboardNameTooLong, -203) \
  X(LeaderboardNameBadChars, -204) X(LeaderboardNameNoTemplate, -205) X(LeaderboardNameNoModifier, -206) \
  X(LeaderboardNameTooManyParts, -207) X(LeaderboardTemplateNotDefined, -208) X(LeaderboardTemplateDisabled, -209) \
  X(NoPlayerId, -210) X(InvalidPlayerId, -211) X(TemplateNameReserved, -212) X(UnknownTemplate, -300) \
  X(InvalidRequestJson, -301) X(MissingPeriodNumber, -302) X(NoScore, -303) X(ScoresForPeriodUnavailable, -304) \
  X(UnableToFindTier, -305) X(BucketDoesNotExist, -306) X(IncrMissing, -307) X(ScoreMissing, -308) \
  X(InvalidRequestJson2, -309) X(InvalidViewAsQueryParam, -310) X(UnknownView, -311) \
  X(BeforeAfterNotIntegers, -312) X(RankNotInteger, -313) X(HttpMethodMustBeGet, -314) X(IdsArrayNotFound, -315) \
  X(IdsNotArray, -316) X(MovementBetweenTierWithIncrNotAllowed, -317) X(InvalidReportPath, -319) \
  X(PlayerExtraDataTooBig, -320) X(InvalidSinceTime, -321) X(InvalidCurrentTime, -322) \
  X(InvalidPeriodOffset, -323) X(InvalidQuantity, -324) X(InvalidBucket, -325) X(InvalidExtraDataFormat, -326) \
  X(TierCannotBeAltered, -327) X(MissingRequiredField, -328) X(PeriodWindowInactive, -329) X(BadKey, -400) \
  X(BadValue, -401) X(BadKeyLength, -402) X(BadValueLength, -403) X(BadKeyCharacters, -404) \
  X(BadValueCharacters, -405) X(BadValueSize, -406) X(BadKeyFormat, -407) X(BadValueFormat, -408) \
  X(ValueNotMutable, -409) X(InvalidValue, -410) X(Exception, -500) X(PreflightValidationFail, -600)
// clang-format on

enum class LeaderboardError : int32_t {
// Turns each pair of the list into an enumerator, for example NoScore = -303. The names further
// down come from the same list, so a code is added in one place. The numbers have gaps; a code
// that falls into one is reported as Unknown.
#define X(Name, code) Name = code,
  SDK_LEADERBOARD_ERRORS(X)
#undef X
};

// A failure, or a success with entries.
struct LeaderboardResult : Result<LeaderboardError> {
  // The default is a success, and the constructor below makes a failure. The code that reads
  // responses creates its result in exactly these two ways, so a result type derived from this one
  // must offer both; the using declarations in the structs below take care of the second.
  LeaderboardResult() : Result<LeaderboardError>(Success()) {}
  explicit LeaderboardResult(Info error) : Result<LeaderboardError>(Error(std::move(error))) {}
};

// Entries is empty after a failure but may be empty after a success too, so it does not tell the
// two apart. Ask the result itself.
struct GetScoresFromListResult : LeaderboardResult {
  using LeaderboardResult::LeaderboardResult;
  // Filled by position from the .cpp. Extra and Tier have the same type, so exchanging them here
  // would compile and silently swap their contents.
  struct Entry {
    Pid PlayerId;
    LeaderboardId Leaderboard;
    int64_t Score = 0;
    base::OptText Extra, Tier;
    // Repeats the offset of the request and is empty if none was given; it is not read from the
    // answer.
    std::optional<int64_t> PeriodOffset;
  };
  std::vector<Entry> Entries;
};

struct GetPlayerDataResult : LeaderboardResult {
  using LeaderboardResult::LeaderboardResult;
  struct Entry {
    Pid PlayerId;
    LeaderboardId Leaderboard;
    // Unlike in the other entries, the offset comes from the answer and is required there, because
    // one request can cover several periods.
    int64_t Score = 0, PeriodOffset = 0;
    // Set only if the rank was requested; the answer must then contain it.
    std::optional<int64_t> Rank;
    // Tier and Bucket come with the details flag, Extra with its own. The order differs from that
    // of the other Entry types, so an initialiser cannot be copied from one to another.
    base::OptText Tier, Bucket, Extra;
  };
  std::vector<Entry> Entries;
};

struct GetLeaderboardDataResult : LeaderboardResult {
  using LeaderboardResult::LeaderboardResult;
  struct Entry {
    LeaderboardId Leaderboard;
    Pid PlayerId;
    // In an initialiser the rank comes first and the score second, although both are plain 64-bit
    // numbers.
    int64_t Rank = 0, Score = 0;
    base::OptText Extra, Tier;
    std::optional<int64_t> PeriodOffset;
    // Not applied when the page is read: Entries keeps the order of the answer, and a caller that
    // merges pages has to sort for itself.
    int32_t CompareTo(const Entry* other) const;  // the better one comes first
  };
  struct LeaderboardMetadata {
    // Both ends are set in a window that was read from an answer, since one with only a start or
    // only an end is dropped.
    struct ActiveWindow {
      base::Date Start, End;
    };
    // The one plain value among the single fields; the others stay empty if the service leaves
    // them out.
    bool IsActive = false;
    std::optional<base::Date> StartTime, EndTime;
    std::optional<base::TimeSpan> TimeLeft;
    std::optional<int64_t> PeriodNumber;
    std::vector<ActiveWindow> InWindows;
    base::OptText Tier;
  };
  std::vector<Entry> Entries;
  // Empty if the answer holds no metadata for the board. That is no error, and Entries can be
  // filled all the same.
  std::optional<LeaderboardMetadata> Metadata;
};

// What the game calls, without knowledge of JSON or paths. Failed requests and unreadable answers
// arrive as an error within the awaited result, so a caller has to check it and cannot rely on an
// exception.
class LeaderboardServiceBase {
 public:
  using Written = Task<Result<LeaderboardError>>;
  virtual ~LeaderboardServiceBase() = default;
  // An empty tier or extra is not meant to be sent. Without a targetId the score belongs to the
  // player of the current session.
  virtual Written SetScore(LeaderboardId leaderboard, int64_t value, std::string tier, std::string extra,
                           std::optional<Pid> targetId) = 0;
  virtual Written IncrementScore(LeaderboardId leaderboard, int64_t value, std::string defaultTier, std::string extra,
                                 std::optional<Pid> targetId) = 0;
  virtual Task<GetScoresFromListResult> GetScoresFromList(std::vector<Pid> playerIds, LeaderboardId leaderboard,
                                                          bool extra, bool includeTier,
                                                          std::optional<int32_t> periodOffset) = 0;
  virtual Task<GetPlayerDataResult> GetPlayerData(Pid playerId, bool extra, bool allPeriods, bool withRank,
                                                  bool details) = 0;
  // A negative before or after and an empty tier count as not given. The tier asked for is also
  // the one written into the entries.
  virtual Task<GetLeaderboardDataResult> GetLeaderboardData(LeaderboardId leaderboard, std::optional<int64_t> rank,
                                                            int32_t before, int32_t after, std::string tier,
                                                            bool cardinality, bool extra,
                                                            std::optional<int32_t> periodOffset, bool details) = 0;
  virtual Written DeleteScore(LeaderboardId leaderboard) = 0;
  // Takes no tier, unlike GetLeaderboardData; the entries get the one named in the metadata.
  virtual Task<GetLeaderboardDataResult> GetLeaderboardDataForPlayerId(LeaderboardId leaderboard, Pid playerId,
                                                                       std::optional<int64_t> rank, int32_t before,
                                                                       int32_t after, bool cardinality, bool extra,
                                                                       std::optional<int32_t> periodOffset,
                                                                       bool details) = 0;
};

class LeaderboardV2ServiceJson final : public LeaderboardServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.LeaderboardV2.LeaderboardV2ServiceJson";
  explicit LeaderboardV2ServiceJson(ServiceClientPtr serviceClient);
  Written SetScore(LeaderboardId leaderboard, int64_t value, std::string tier, std::string extra,
                   std::optional<Pid> targetId) override;
  Written IncrementScore(LeaderboardId leaderboard, int64_t value, std::string defaultTier, std::string extra,
                         std::optional<Pid> targetId) override;
  Task<GetScoresFromListResult> GetScoresFromList(std::vector<Pid> playerIds, LeaderboardId leaderboard, bool extra,
                                                  bool includeTier, std::optional<int32_t> periodOffset) override;
  Task<GetPlayerDataResult> GetPlayerData(Pid playerId, bool extra, bool allPeriods, bool withRank,
                                          bool details) override;
  Task<GetLeaderboardDataResult> GetLeaderboardData(LeaderboardId leaderboard, std::optional<int64_t> rank,
                                                    int32_t before, int32_t after, std::string tier, bool cardinality,
                                                    bool extra, std::optional<int32_t> periodOffset,
                                                    bool details) override;
  Written DeleteScore(LeaderboardId leaderboard) override;
  Task<GetLeaderboardDataResult> GetLeaderboardDataForPlayerId(LeaderboardId leaderboard, Pid playerId,
                                                               std::optional<int64_t> rank, int32_t before,
                                                               int32_t after, bool cardinality, bool extra,
                                                               std::optional<int32_t> periodOffset,
                                                               bool details) override;

 private:
  using Operation = ServiceOperation<LeaderboardError>;
  // The session is consulted at each call, so after a change of player the next write goes to the
  // new one.
  std::string targetOrOwnId(std::optional<Pid> target) const;
  // Static, so this coroutine holds no pointer to the service and does not touch it when the
  // answer arrives.
  static Written sendScore(const Operation& call, const LeaderboardId& leaderboard, const std::string& player);
  // Set once and may be null: targetOrOwnId tests it before asking for a session.
  const ServiceClientPtr client_;
};

using LeaderboardV2Package = ServicePackage<LeaderboardServiceBase, LeaderboardV2ServiceJson>;

}  // namespace sdk

template <>
struct base::Names<sdk::LeaderboardError> {
// The same list as for the enum, now expanded to pairs such as {"NoScore", NoScore}. X is
// undefined after each use so that it can get a new meaning here.
#define X(Name, code) {#Name, sdk::LeaderboardError::Name},
  static constexpr EnumName list[] = {SDK_LEADERBOARD_ERRORS(X)};
#undef X
};
// The service validates the arguments; the client refuses nothing.
template <>
struct sdk::ServiceErrors<sdk::LeaderboardError> {
  static constexpr sdk::LeaderboardError unknown = sdk::LeaderboardError::Unknown;
  static constexpr sdk::LeaderboardError internal = sdk::LeaderboardError::InternalError;
  // The list has no code of its own for this case, so it shares InternalError and cannot be told
  // from it by the code alone.
  static constexpr sdk::LeaderboardError refused = sdk::LeaderboardError::InternalError;
  // Empty, since the codes need no translation table: the .cpp negates the number in the
  // ERROR-CODE header and looks for it in the enum.
  static constexpr std::span<const sdk::ServiceError<sdk::LeaderboardError>> table{};
};
