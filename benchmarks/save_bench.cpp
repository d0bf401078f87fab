// What an action of the player costs on a grown city.
#include "base/data/hash.h"
#include "benchmarks/bench.h"
#include "tests/kit/device/device.h"

namespace game {

// Repaints one house: the smallest change that touches the board.
struct BenchPaint final : Transaction {
  int32_t Tile = 32896;
  base::OptText Palette;

  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override {
    PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
    VerifyAboveModifyBelowCheckpoint(operation);
    const auto tile = blob.Cities["0"]->TileDict[Tile]->Clone();
    tile->PaletteId = Palette;
    blob.Cities["0"]->TileDict.Set(Tile, tile);
    blob.AddInventoryAmount("Coin", 1, false);
    return base::finished(TransactionResultPtr(std::make_shared<TransactionResult>()));
  }
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override { return ProgressLossInfo(); }
};

}  // namespace game

template <>
struct base::Fields<game::BenchPaint> {
  using Base = game::Transaction;
  static constexpr int tag = 9002;
  static constexpr Entry list[] = {field<&game::BenchPaint::Tile>("Tile").wire(1),
                                   field<&game::BenchPaint::Palette>("Palette").wire(2)};
};

namespace {

using namespace game;

struct Nobody final : IEndpointCaller {
  base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText) override {
    return base::faulted<InitEndpointResponse>(base::Error(""));
  }
  base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs) override {
    return base::finished(BatchEndpointResponse());
  }
};

void build(PlayerBlob& blob) {
  const auto city = std::make_shared<CityData>(base::Value(), nullptr);
  int32_t index = 0;
  for (const int32_t at : city->TileDict.Keys()) {
    const auto tile = std::make_shared<TileData>("BuildingHomeBasic_" + std::to_string(index % 5), at);
    tile->Population = ++index % 40;
    tile->ConstructionTime = base::OffsetDate::utc(base::Date::of(2024, 1, 2));
    city->TileDict.Set(at, tile);
  }
  blob.Cities.Set("0", city);
}

struct Player {
  explicit Player(size_t pending) {
    wire::registerSubtypes<BenchPaint>();
    device.Start();
    build(device.Blob());
    device.Processor().InitializeLastProcessedChecksum();
    for (size_t i = 0; i < pending; ++i) act();
  }
  void act() {
    const auto action = std::make_shared<BenchPaint>();
    action->Palette = ++count % 2 ? "red" : "blue";
    device.Processor().CommitAsync(action).value();
  }
  Nobody server;
  ProtoDatabase definitions;
  kit::Device device{server, definitions, sdk::Pid(20000000001)};
  int count = 0;
};
Player& fresh() {
  static Player player(0);
  return player;
}
Player& offlineForHours() {
  static Player player(5000);
  return player;
}

const bench::Comparison checksum(
    "the sum of a save", "SHA-1 of its text", 1.5, [] { bench::keep(fresh().device.Blob().ComputeChecksum()); },
    [] {
      static const std::string text = fresh().device.Blob().Serialize();
      bench::keep(base::sha1(text));
    });
const bench::Comparison offline(
    "an action behind 5,000 that wait", "the same behind none", 3.0, [] { offlineForHours().act(); },
    [] {
      fresh().device.Processor().Batcher.Clear();
      fresh().act();
    });
const bench::Comparison rules(
    "an action with all that follows", "writing the save's text once", 0,
    [] {
      fresh().device.Processor().Batcher.Clear();
      fresh().act();
    },
    [] { bench::keep(fresh().device.Blob().Serialize()); });

}  // namespace
