// Promised names for the player's actions, their results and stored blobs. The subclasses can do everything that the
// game's own classes can.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>

#include "base/data/hash.h"
#include "base/data/value.h"
#include "game/data/save/regular_blob.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/currency_change_event.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "game/transactions/processor/endpoints.h"
#include "game/transactions/processor/sync_results.h"
#include "game/transactions/processor/transaction.h"
#include "game/transactions/saving/backing_store.h"
#include "sdk/services/track/typed_events.h"

namespace game::forms {

class Transaction : public game::Transaction {
 public:
  // Wraps a result that is already known in a finished task, so that code without anything to wait
  // for can return the same type as code that waits.
  static base::Task<TransactionResultPtr> TaskifyResult(TransactionResultPtr result) {
    return base::finished(std::move(result));
  }
  // Builds the result and passes it to the overload above; the message is moved all the way.
  static base::Task<TransactionResultPtr> TaskifyResult(TransactionResultType type, base::OptText message = {}) {
    return TaskifyResult(std::make_shared<TransactionResult>(type, std::move(message)));
  }
};

struct ProgressLossInfo : game::ProgressLossInfo {
  // These have the type of the base because the derived struct is still incomplete at this point
  // and could not be created here.
  static inline const game::ProgressLossInfo None{ProgressLossSeverity::None}, DevCheat{ProgressLossSeverity::DevCheat};
  template <class Results>
  static game::ProgressLossInfo FromTransactionResults(const Results& results) {
    return LossOf(results);
  }
};

struct EndpointResultParser : game::EndpointResultParser {
  // Has no default of its own: for a missing key the caller gets what the value's operator[]
  // returns.
  static base::Value GetValueOrDefault(const base::Value& dictionary, std::string_view key) { return dictionary[key]; }
};

struct MD5Util {
  // MD5 gives 16 bytes, so the text has 32 hex digits whatever the length of the input.
  static std::string HashString(std::string_view text) { return base::hex(base::md5(text)); }
};

// Results with only an outcome.
struct BlobRecoveryResult {
  BlobRecoveryResultType ResultType;
};
struct SuspendResult {
  SuspendState ResultType;
};
struct ResumeResult {
  ResumeResultType ResultType;
};

enum class BackingStoreState : int32_t { Committed, Staged };
using BackingStoreBase = BackingStoreFile;
using IBackingStoreDataProvider = Storage;

// What to do with a blob before it is written again.
struct BlobRetryAction {
  // Shared, so the blob stays alive for as long as the retry is kept.
  std::shared_ptr<IRegularBlob> Blob;
  std::function<void()> Action;
};
struct BlobDataResultEventArgs {
  sdk::BlobDataResult BlobDataResult;
};
struct SaveFailedEventArgs {
  // Keeps the exception alive after its catch block has ended. std::rethrow_exception brings it
  // back, and needs a pointer that is not null.
  std::exception_ptr Exception;
};

// Stored data of this game needs no patches yet.
struct TavrinPatcherSetup {
  // Returns an empty composite and not null, so callers can use it like any other patcher. The
  // database is ignored.
  static std::shared_ptr<IPatcher> Create(const IProtoDatabase&) { return std::make_shared<CompositePatcher>(); }
};

struct CurrencyChangeEventUtils {
  // Copies the stored fields and lets the change compute the amount, the flow and the totals.
  // Designated initializers must follow the order of the fields in GameEconomyAction, so a new
  // field goes in at its declared place.
  static sdk::track::GameEconomyAction AsEvent(const CurrencyChangeEvent& change) {
    return {.Currency = change.Currency,
            .Amount = change.Delta(),
            .Action = change.Action,
            .SourceType = change.SourceType,
            .SourceId = change.SourceId,
            .CurrencyFlow = std::string(change.Flow()),
            .PaidStartingBalance = change.PaidBefore,
            .PaidEndingBalance = change.PaidAfter,
            .FreeStartingBalance = change.FreeBefore,
            .FreeEndingBalance = change.FreeAfter,
            .GameCurrencyCategory = change.CurrencyCategory,
            .PaidAmountIfMixedSpend = change.DeltaPaid(),
            .TotalStartingBalance = change.TotalBefore(),
            .TotalEndingBalance = change.TotalAfter()};
  }
  // Sends the changes one by one in their order, through their own Track and not through AsEvent.
  // A change to AsEvent alone does not alter what is sent here.
  static void Track(std::span<const CurrencyChangeEvent> events, OperationContext& operationContext) {
    for (const CurrencyChangeEvent& event : events) event.Track(operationContext);
  }
};

// Any tile may be replaced, as long as there is one.
struct ModifyCity {
  // Only the tile pointer decides; the city, the actions and the coordinates are ignored.
  static bool Validate(const CityData&, std::span<const ModifyCityAction>, const TileCoordinates&,
                       const TileData* tileData) {
    return tileData != nullptr;
  }
};

// For all actions on a single tile.
template <class Action>
void SetCoord(Action& action, const TileCoordinates& coord) {
  action.X = coord.x;
  // The second coordinate goes to Z, not to a Y: (3, 7) becomes X = 3 and Z = 7.
  action.Z = coord.y;
}

struct AcknowledgeContest {
  // The duration and the number of kept buckets follow the game's own constants. With two open
  // contests, for example, three buckets would be kept.
  static constexpr int32_t bucketDuration = game::AcknowledgeContest::ContestSeconds, bucketOffset = 39,
                           keepBuckets = 1 + game::AcknowledgeContest::OpenContests;
};
struct AcceptTermsOfService {
  static constexpr const char* kToSVersionSetting = "terms_of_service_version";
};

// The blobs that hold visitors' reactions to a city.
struct VisitCity {
  // 604800 seconds are 7 * 86400, one week. GetVisitWeek does not read these numbers but asks
  // VisitText::Week, so changing them here does not move the weeks.
  static constexpr int32_t kVisitVersion = 1, bucketOffset = 0, bucketDuration = 604800;
  static constexpr int64_t kTTL = VisitText::kLifetimeSeconds;
  static constexpr char kVisitDelimiter = '~', kVisitPayloadDelimiter = '|';
  static constexpr const char* kVisitBlobName = "visitTest2";
  static int32_t GetVisitWeek(const base::OffsetDate& time) { return VisitText::Week(time); }
  static std::string GetVisitBlobName(const std::string& cityId, int32_t week) {
    return VisitText::BlobName(cityId, week);
  }
  // The time matters only through its week, so visits to one city in the same week share a blob.
  static sdk::BlobId GetVisitBlobId(sdk::Pid playerId, const std::string& cityId, const base::OffsetDate& time) {
    return {playerId, GetVisitBlobName(cityId, GetVisitWeek(time))};
  }
  // Uses the time of the visit and not the current one. A visit that is handled late still goes to
  // the week in which it took place.
  static std::string AppendBlobName(const game::VisitCity& visit) {
    return GetVisitBlobName(visit.CityId, GetVisitWeek(visit.Timestamp));
  }
};
struct ConsumeCityVisits {
  static std::string AppendBlobNameCurrent(const game::ConsumeCityVisits& reading) {
    return VisitCity::GetVisitBlobName(reading.CityId, VisitCity::GetVisitWeek(reading.Timestamp));
  }
  // Reaches visits from before the last change of week: a reading in week 12 names the blobs of
  // weeks 12 and 11. Both names must be built like the one in VisitCity::AppendBlobName, or the
  // reader would miss what visitors have written.
  static std::string AppendBlobNamePrev(const game::ConsumeCityVisits& reading) {
    return VisitCity::GetVisitBlobName(reading.CityId, VisitCity::GetVisitWeek(reading.Timestamp) - 1);
  }
};

}  // namespace game::forms
