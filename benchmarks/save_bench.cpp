// The cost of a player's action in a grown city.
#include <algorithm>
#include <chrono>
#include <thread>

#include "base/data/hash.h"
#include "benchmarks/bench.h"
#include "tests/kit/device/device.h"

namespace game {

// Repaints one house: the smallest change that touches the board.
struct BenchPaint final : Transaction {
  // ProcessAsync dereferences the tile with this key, so the city must have one there.
  int32_t Tile = 32896;
  base::OptText Palette;

  base::Task<TransactionResultPtr> ProcessAsync(OperationContext& operation) override {
    PlayerBlob& blob = operation.BlobContext().GetPrimaryPlayerBlobOrThrow();
    VerifyAboveModifyBelowCheckpoint(operation);
    // Changes a clone and puts it back with Set, so the tile object that was in the dictionary
    // stays as it was.
    const auto tile = blob.Cities["0"]->TileDict[Tile]->Clone();
    tile->PaletteId = Palette;
    blob.Cities["0"]->TileDict.Set(Tile, tile);
    blob.AddInventoryAmount("Coin", 1, false);
    return base::finished(TransactionResultPtr(std::make_shared<TransactionResult>()));
  }
  ProgressLossInfo GetProgressLossInfo(const TransactionResult&) const override { return ProgressLossInfo(); }
};

}  // namespace game

// Gives both fields a name and a number for the wire. The constructor of Player registers the type
// before the first action is committed.
template <>
struct base::Fields<game::BenchPaint> {
  using Base = game::Transaction;
  static constexpr int tag = 9002;
  static constexpr Entry list[] = {field<&game::BenchPaint::Tile>("Tile").wire(1),
                                   field<&game::BenchPaint::Palette>("Palette").wire(2)};
};

namespace {

using namespace game;

// Takes the place of the server without any network: the first call fails, while a batch gets an
// empty answer at once. So no figure here contains time spent on a connection.
struct Nobody final : IEndpointCaller {
  base::Task<InitEndpointResponse> CallInitEndpointAsync(base::OptText) override {
    return base::faulted<InitEndpointResponse>(base::Error(""));
  }
  base::Task<BatchEndpointResponse> CallBatchEndpointAsync(BatchEndpointArgs) override {
    return base::finished(BatchEndpointResponse());
  }
};

// Replaces the tile at each key that a new city has. The index grows between name and population:
// the first tile is BuildingHomeBasic_0 with 1 inhabitant, the fifth BuildingHomeBasic_4 with 5,
// and the fortieth has 0. The fixed date keeps the save the same from run to run.
void build(PlayerBlob& blob) {
  const auto cityData = std::make_shared<CityData>(base::Value(), nullptr);
  int32_t index = 0;
  for (const int32_t key : cityData->TileDict.Keys()) {
    const auto tile = std::make_shared<TileData>("BuildingHomeBasic_" + std::to_string(index % 5), key);
    tile->Population = ++index % 40;
    tile->ConstructionTime = base::OffsetDate::utc(base::Date::of(2024, 1, 2));
    cityData->TileDict.Set(key, tile);
  }
  blob.Cities.Set("0", cityData);
}

// The usual way to replace files: each save is a new one, and deletes the previous one.
struct NewFiles final : SaveFiles {
  // Only a write from the start makes a new file; one further in is left to the base class. The
  // file is read back, so the result tells whether it holds exactly these bytes.
  bool Write(const std::string& path, std::string_view bytes, size_t start) override {
    if (start > 0) return SaveFiles::Write(path, bytes, start);
    base::writeFile(path, bytes);
    return base::readFile(path) == bytes;
  }
  void Rename(const std::string& from, const std::string& to) override { base::moveFile(from, to); }
};

struct Player {
  // The order matters: the files are set before the device starts, and the checksum is initialised
  // after build() has changed the blob without the processor. The pending actions come last, on
  // top of that state.
  explicit Player(size_t pending, std::shared_ptr<SaveFiles> files = std::make_shared<SaveFiles>()) {
    wire::RegisterSubtypes<BenchPaint>();
    device.files = std::move(files);
    device.start();
    build(device.blob());
    device.processor().InitializeLastProcessedChecksum();
    for (size_t i = 0; i < pending; ++i) act();
  }
  void act() {
    const auto action = std::make_shared<BenchPaint>();
    // The colours alternate, so that every action really changes the tile: the first paints it
    // red, the second blue.
    action->Palette = ++count % 2 ? "red" : "blue";
    device.processor().CommitAsync(action).value();
  }
  Nobody server;
  ProtoDatabase db;
  // Built from the server and the database, so it has to be declared after them.
  kit::Device device{server, db, sdk::Pid(20000000001)};
  int count = 0;
};
Player& freshPlayer() {
  static Player player(0);
  return player;
}
// Nothing here clears its batcher, unlike that of freshPlayer(), so the measured actions come on
// top of the first 5,000.
Player& offlineForHours() {
  static Player player(5000);
  return player;
}

// The text is made once and kept, so the peer's time is that of the hash alone, while ours covers
// everything from the blob to the sum.
const bench::Comparison checksum(
    "the sum of a save", "SHA-1 of its text", 1.5, [] { bench::keep(freshPlayer().device.blob().ComputeChecksum()); },
    [] {
      static const std::string text = freshPlayer().device.blob().Serialize();
      bench::keep(base::sha1(text));
    });
const bench::Comparison offline(
    "action: behind 5,000 that wait", "the same behind none", 3.0, [] { offlineForHours().act(); },
    [] {
      // Without this, the peer's own actions would pile up from run to run, and it would no longer
      // stand behind none.
      freshPlayer().device.processor().Batcher.Clear();
      freshPlayer().act();
    });

// There is a pause between two taps, in which the disk starts to write.
bench::Comparison::Seconds compareTaps() {
  static Player player(0), peer(0, std::make_shared<NewFiles>());
  std::vector<double> ours, theirs;
  for (int tap = 0; tap < 120; ++tap) {
    for (auto [actor, took] : {std::pair(&player, &ours), std::pair(&peer, &theirs)}) {
      std::this_thread::sleep_for(std::chrono::milliseconds(30));
      actor->device.processor().Batcher.Clear();
      const auto from = std::chrono::steady_clock::now();
      actor->act();
      took->push_back(std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count());
    }
  }
  // Sorts in place and takes the element at 60 of 120. A few very slow taps do not move it, as
  // they would an average.
  const auto median = [](std::vector<double>& times) { return std::ranges::sort(times), times[times.size() / 2]; };
  return {median(ours), median(theirs)};
}
const bench::Comparison files("action: a tap, until it is in the files", "new files each time", 0.3, compareTaps);

// Shows where an action spends its time: each part compared with the whole.
void wholeAction() {
  freshPlayer().device.processor().Batcher.Clear();
  freshPlayer().act();
}
// Runs the transaction directly, without the processor. The context keeps pointers to the
// observables and services, so these are static like itself. The blob is built in the first run
// and then reused; the log is new each time.
void actionRules() {
  static const Observable<sdk::Pid> player{sdk::Pid(20000000001)};
  static const Observable<int64_t> device;
  static kit::NoServices services;
  static const TransactionContext context(
      {.PrimaryPid = &player, .DeviceId = &device, .ProtoDB = &freshPlayer().db, .ServiceLocator = &services});
  static PlayerBlob blob;
  if (blob.Cities.Count() == 0) build(blob);
  static int count = 0;
  OperationLog log;
  OperationContext operation(log, context, blob);
  BenchPaint action;
  action.Palette = ++count % 2 ? "red" : "blue";
  action.ProcessAsync(operation).value();
}
// An aim of 0 prints no verdict. The ratio is the part's share: 0.25 means a quarter of the whole
// action.
const bench::Comparison shares[] = {
    {"action: its rules", "all of it", 0, actionRules, wholeAction},
    {"action: the sums before, within and after", "all of it", 0,
     [] {
       for (int i = 0; i < 3; ++i) bench::keep(freshPlayer().device.blob().ComputeChecksum());
     },
     wholeAction},
    {"action: the save as JSON", "all of it", 0, [] { bench::keep(freshPlayer().device.blob().Serialize()); },
     wholeAction},
    {"action: its batch", "all of it", 0,
     [] {
       // wholeAction leaves one action in the batch, so this acts only if there has been none yet.
       if (freshPlayer().device.processor().Batcher.BatchList.Batches.empty()) freshPlayer().act();
       bench::keep(GeneratedSerializer::Serialize(freshPlayer().device.processor().Batcher.BatchList));
     },
     wholeAction}};

}  // namespace
