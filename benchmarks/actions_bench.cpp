// What a player has done offline: a batch of a thousand actions, written and read in comparison with protobuf's own
// classes.
#include "benchmarks/bench.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/processor/transaction_batch.h"
#include "transactions.pb.h"

namespace {

using namespace game;
using bench::keep;

// Builds one batch of a thousand mixed actions and times how long our serializer takes to write
// and read it, beside protobuf's generated classes on the same bytes. The sample is built once, on
// first use, and the stored bytes are written from it, so both sides work on equal content. Our
// side starts from the sample, and protobuf's side starts from an object parsed from our bytes.
const TransactionBatch& batch() {
  static const TransactionBatch sample = [] {
    RegisterActions();
    TransactionBatch batch;
    batch.VariantHash = "5f2b";
    for (int32_t i = 0; i < 1000; ++i) {
      TransactionPtr action;
      // The three kinds take turns by remainder: i = 0 gives a merge, 1 a collection, 2 a change
      // of the city. A thousand actions thus hold 334 merges and 333 of each other kind.
      if (i % 3 == 0) {
        action = std::make_shared<MergeTiles>("0", "BuildingHomeBasic_0", std::vector<int32_t>{32896, 32897, 32898});
      } else if (i % 3 == 1) {
        const auto collect = std::make_shared<CollectCityCurrency>();
        collect->CityId = "0";
        collect->Payload = {{"Coin", i}, {"EPYellow", 2}};
        collect->Timestamp = base::OffsetDate::utc(638'000'000'000'000'000 + i);
        collect->DeviceId = 77;
        action = collect;
      } else {
        const auto tile = std::make_shared<TileData>("BuildingShop_0", i);
        // Both entries point to the same tile object, so one tile is written twice.
        action = std::make_shared<ModifyCity>("0", std::vector<ModifyCityAction>{{i % 20, 4, tile}, {i % 20, 5, tile}});
      }
      // Made-up checksums that differ from action to action; the largest, 999 * 104729 =
      // 104,624,271, still fits in 32 bits.
      action->ChecksumAtBeginning = i * 7919;
      action->ChecksumAtEnd = i * 104729;
      batch.Transactions.push_back(std::move(action));
    }
    return batch;
  }();
  return sample;
}
const std::string& bytes() {
  static const std::string written = GeneratedSerializer::Serialize(batch());
  return written;
}

// In the form in which devices store them and the server receives them.
const bench::Comparison batches(
    "actions: write and read a batch of 1,000", "protobuf", 1.0,
    [] {
      keep(GeneratedSerializer::Serialize(batch()).size());
      keep(GeneratedSerializer::Deserialize<TransactionBatch>(bytes()).Transactions.size());
    },
    [] {
      // Parsed once and never deleted, so later runs time only the writing and nothing is
      // destroyed at exit.
      static const auto* written = [] {
        auto* parsed = new peer::TransactionBatch();
        parsed->ParseFromString(bytes());
        return parsed;
      }();
      keep(written->SerializeAsString().size());
      peer::TransactionBatch read;
      read.ParseFromString(bytes());
      keep(read.transactions_size());
    });

}  // namespace
