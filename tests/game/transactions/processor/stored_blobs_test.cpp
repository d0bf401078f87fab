/*
 * Exercises saving blobs guarded by a compare-and-swap token, against a fake storage where other
 * writers can get in first. An operation requests a counter blob, fetches it, changes it and
 * writes it back. When the token has gone stale, a registered retry action has to redo the change
 * on fresh contents. A last test asks for one blob id under two types.
 */
#include "game/transactions/processor/stored_blobs.h"

#include <gtest/gtest.h>

#include "base/data/json.h"
#include "game/transactions/processor/operation_context.h"
#include "tests/kit/device/device.h"

namespace game {
namespace {

// Stores one text; `others` writers are faster than the test.
struct BusyStorage final : kit::NoServices {
  int others = 0, saves = 0;
  int64_t count = 5, cas = 1;

  std::string text() const { return "{\"count\":" + std::to_string(count) + "}"; }
  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
    return base::finished(
        sdk::MultiBlobDataResult::Success({{ids.at(0), sdk::BlobDataResult::Success({text(), sdk::Cas{cas}})}}));
  }
  base::Task<sdk::CasResult> SaveBlob(sdk::BlobId, std::string blobData, std::optional<sdk::Cas> token, bool,
                                      std::optional<int64_t>, bool) override {
    // Refused attempts count too, which lets the test see how often the write was retried.
    ++saves;
    // Another writer slips in before the token is compared, making the caller's token stale. Each
    // such write uses up one of others and adds 1 to count.
    if (others-- > 0) ++count, ++cas;
    if (token != sdk::Cas{cas}) return base::finished(sdk::CasResult::Error(sdk::StorageError::CasMismatch));
    count = base::parseJson(blobData)["count"].asInt();
    return base::finished(sdk::CasResult::Success({++cas}));
  }
};

// An operation that asks for another blob, which counts something.
struct CountingOperation {
  // Declaration order matters here, since members are initialized in that order: context takes the
  // addresses of those above it, operation is built on log, context and own, and blob is requested
  // through operation.
  BusyStorage storage;
  const Observable<sdk::Pid> player{sdk::Pid(int64_t{42})};
  const Observable<int64_t> device{};
  const ProtoDatabase db;
  const TransactionContext context{
      {.PrimaryPid = &player, .DeviceId = &device, .ProtoDB = &db, .ServiceLocator = &storage}};
  PlayerBlob own;
  OperationLog log;
  OperationContext operation{log, context, own};
  const std::shared_ptr<RawRegularBlob> blob = operation.BlobContext().RequestRegularBlob<RawRegularBlob>(
      {player.Value(), "counter"}, [] { return std::make_shared<RawRegularBlob>(true); });
};

TEST(StoredBlobs, RepeatTheirChangeAfterAnotherWrite) {
  const struct {
    int others;
    bool repeats, written;
    int saves;
    int64_t count;
  } cases[] = {{0, true, true, 1, 6}, {3, true, true, 4, 9}, {1, false, false, 1, 6}, {99, true, false, 10, 15}};
  // With others = 3, three refused saves take count from 5 to 8, and the fourth stores 8 + 1 = 9.
  // With 99, all ten attempts fail, so 15 is purely the other writers' work.
  for (const auto& [others, repeats, written, saves, count] : cases) {
    SCOPED_TRACE(others);
    CountingOperation counting;
    BusyStorage& storage = counting.storage;
    OperationContext& operation = counting.operation;
    const auto& blob = counting.blob;
    operation.FetchRequestedData().value();
    // Adds to whatever the blob holds when called, so a rerun after a refetch keeps the other
    // writers' increments.
    const auto raise = [&] {
      blob->Contents = base::Value::map({{"count", blob->Contents["count"].asInt() + 1}});
      blob->SetChanged(true);
    };
    raise();
    storage.others = others;
    if (repeats) operation.BlobContext().AddBlobRetryAction(blob, raise);
    EXPECT_EQ(operation.BlobContext().WriteOtherBlobs(storage).value(), written);
    EXPECT_EQ(storage.saves, saves);
    EXPECT_EQ(storage.count, count);
    EXPECT_EQ(blob->Changed(), !written);
    if (written) {
      raise();
      EXPECT_TRUE(operation.BlobContext().WriteOtherBlobs(storage).value());
      EXPECT_EQ(storage.saves, saves + 1) << "nobody else has written since";
    }
  }
}

TEST(StoredBlobs, AreNotGivenOutAsAnotherKind) {
  CountingOperation counting;
  try {
    // The fixture has already requested this id as a RawRegularBlob.
    counting.operation.BlobContext().RequestRegularBlob<PlayerBlob>({counting.player.Value(), "counter"},
                                                                    [] { return std::make_shared<PlayerBlob>(); });
    FAIL() << "this blob is not a save";
  } catch (const base::BadOperation& error) {
    EXPECT_TRUE(error.message().ends_with("  Was: RawRegularBlob, Now: PlayerBlob")) << error.message();
  }
}

}  // namespace
}  // namespace game
