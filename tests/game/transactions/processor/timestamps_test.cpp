/*
 * Runs a time-based transaction on a server context and checks which timestamps are accepted and
 * which are then remembered for the device. Each case seeds the player's blob with the device's
 * last timestamp and a checking mode, processes the action, and compares both the result type and
 * the stored timestamp. Time comes from a manual clock, so limits can be tested to a single tick.
 */
#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/transactions/processor/operation_context.h"
#include "game/transactions/processor/transaction.h"
#include "game/transactions/processor/transaction_result.h"
#include "tests/kit/device/device.h"

namespace game {
namespace {

using enum TransactionResultType;
using enum TimestampCheckingMode;
using base::OffsetDate;
using base::TimeSpan;

// Its own step succeeds unconditionally, so any other result comes from the timestamp checks that
// the base class makes around it.
struct TimedTestAction final : TimeBasedTransaction {
  using TimeBasedTransaction::TimeBasedTransaction;
  base::Task<TransactionResultPtr> ProcessWithTimestampAsync(OperationContext&) override {
    return base::finished(TransactionResultPtr(std::make_shared<TransactionResult>()));
  }
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override { return {}; }
};

// Answers successfully but with no blobs, so each case starts from a player blob without saved
// timestamps.
struct NothingStored final : kit::NoServices {
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId>, bool, bool) override {
    return base::finished(sdk::MultiBlobDataResult::Success({}));
  }
};

// The timestamps of a device never go back, and none is far ahead of the server's clock.
TEST(Timestamps, AreJudgedByTheServer) {
  // The clock has to stay in use until the test ends: the limits below are computed from it once,
  // and the checks must see the same moment.
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  const OffsetDate first = OffsetDate::utc(base::Date::of(2018, 6, 1)), now = OffsetDate::utc(base::utcNow());
  // The grace window reaches two hours past the server's time, end included; noon is merely an
  // hour ago, well inside the limits.
  const OffsetDate latest = now.plus({2 * TimeSpan::kHour}), noon = now.plus({-TimeSpan::kHour});
  constexpr TimeSpan kTick{1}, kBefore{-1};
  // Limits are inclusive: first, latest and a repeat of the last timestamp all pass, while one
  // tick beyond each is refused. Rows that give no device use 7, and a device of 0 is refused even
  // with a valid time.
  const struct {
    OffsetDate time, last;
    TransactionResultType ends;
    int64_t device = 7;
    bool cheats = false;
    TimestampCheckingMode mode = DisableAll;  // counts only where cheats are allowed
    bool remembered = true;
  } cases[] = {
      {first, {}, Success},
      {first.plus(kBefore), {}, InvalidTimestampBeforeEarliestPossibleTime},
      {noon, noon, Success},
      {noon.plus(kBefore), noon, InvalidTimestampNotAfterMostRecentTimestamp},
      {latest, noon, Success},
      {latest.plus(kTick), noon, InvalidTimestampAfterGraceWindow},
      {noon, {}, InvalidTimestampDeviceIdIsZero, 0},
      {first.plus(kBefore), noon, Success, 7, true, DisableAll, false},
      {latest.plus(kTick), noon, Success, 7, true, DisableAll, false},
      {latest.plus(kTick), noon, Success, 7, true, DisableAfterGraceWindowCheck},
      {latest.plus(kTick), noon, InvalidTimestampAfterGraceWindow, 7, true, EnableAll},
      {noon.plus(kBefore), noon, Success, 7, true, DisableNotAfterMostRecentTimestampCheck, false},
  };
  for (const auto& [time, last, resultType, deviceId, cheats, mode, remembered] : cases) {
    SCOPED_TRACE(base::toText(time, "o") + " " + base::nameOf(resultType));
    NothingStored services;
    const Observable<sdk::Pid> player{sdk::Pid(int64_t{42})};
    const Observable<int64_t> device{deviceId};
    const ProtoDatabase db;
    const TransactionContext context({.ClientServer = ClientServerType::Server,
                                      .PrimaryPid = &player,
                                      .DeviceId = &device,
                                      .ProtoDB = &db,
                                      .ServiceLocator = &services,
                                      .AllowCheats = cheats});
    OperationLog log;
    OperationContext operation(log, context);
    TimedTestAction action(time);
    // The blob can be reached only after the action has requested its data and the operation has
    // fetched it, and it must be seeded before processing.
    action.RequestData(operation).value();
    operation.FetchRequestedData().value();
    PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
    // Without a last timestamp the device gets no entry at all, which is how a first transaction
    // looks.
    if (!last.isNone()) blob.MostRecentTransactionMap.Set(deviceId, last);
    blob.TimestampCheckingMode.SetValue(mode);
    EXPECT_EQ(action.ProcessAsync(operation).value()->ResultType, resultType);
    // A refused transaction leaves the old timestamp in place, and so does an accepted one in the
    // rows where remembered is false. For example, latest plus a tick passes under DisableAll, yet
    // noon stays stored.
    const OffsetDate expected = resultType == Success && remembered ? time : last;
    EXPECT_EQ(blob.MostRecentTransactionMap.Items().valueOr(deviceId, OffsetDate()), expected);
  }
}

}  // namespace
}  // namespace game
