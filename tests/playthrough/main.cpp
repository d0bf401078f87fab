// Plays a first session against the real services, over HTTP, with the shipped content.
#include <cstdio>

#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/data/json.h"
#include "base/tasks/clock.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/remote/service_client_endpoint_caller.h"
#include "sdk/services/storage/storage_client.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/device/device.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/wait.h"

namespace {

// Gives the device the storage service over the playthrough's own client, which visitNeighbour()
// uses to read another player's save. What is not overridden stays as kit::NoServices has it.
struct Services final : kit::NoServices {
  explicit Services(const sdk::ServiceClientPtr& client) : storage(client) {}
  sdk::IStorageService& Storage() override { return storage; }
  sdk::StorageService storage;
};

using Push = game::PushResultType;

// The steps are printed instead of the log.
void silenceLogs() { sdk::Config::SetCurrent(std::make_shared<sdk::Config>()); }

// Holds both ends of the game in one process: the backend with its saves, and a device that talks
// to it over HTTP. The constructor logs in and starts the device; run() then plays the steps and
// tracks the coins that each must leave. A failed step clears allSucceeded_ but does not stop the
// run, so the later steps are printed too.
class Playthrough {
 public:
  Playthrough() {
    game::RegisterActions();
    if (!db_.LoadFile(kit::shippedDefinitions())) throw base::Error("There is no content; build everything first.");
    game::TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions_.FunctionTable);
    sdk::ServicesSettings settings;
    settings.QorvaneAppId = "1";
    settings.QorvaneServiceUrl = backend_.url();
    settings.ThreadDispatcher = dispatcher_;
    settings.ServiceTimeoutTimeSpan = kit::Connection::kTimeout;
    client_ = std::make_shared<sdk::ServiceClient>(web_, settings.Build());
    // Must come before the device is built, as it fills player_ and install_.
    login();
    endpoints_.emplace(client_, "tallmast-prod");
    device_.emplace(*endpoints_, db_, player_, install_);
    device_->expressions = &expressions_;
    device_->services = std::make_shared<Services>(client_);
    device_->start();
    silenceLogs();  // the device has turned the log of errors on
  }

  bool run() {
    runAction<game::NewPlayer>("starts", 0, true);
    runAction<game::NewCity>("founds a city", 300, "0", now());
    // This sync also brings the citizens into the device's copy, so they are counted after it.
    sync(Push::HandledCASMismatch);  // citizens have moved in meanwhile
    std::printf("  %d citizens have moved in\n", device_->blob().Citizens.Count());
    allSucceeded_ &= device_->blob().Citizens.Count() == 16;

    const std::vector<int32_t> plots = emptyPlots(2);
    const auto& house = game::ProtoBuilding::Find(db_, "BuildingHomeBasic_0");
    // The expected balance, computed here from the content's prices; runAction() compares it with
    // what the device holds. It starts from the 300 coins that founding the city left.
    int32_t coins = 300;
    for (const int32_t plot : plots) {
      const game::TileCoordinates tile(plot);
      const auto home = std::make_shared<game::TileData>("BuildingHomeBasic_0", plot);
      // Arguments are evaluated before the action runs, so the price is the one for the blob
      // before this house stands. The next pass asks for it again.
      runAction<game::ModifyCity>("builds a house", coins -= house.GetCost(db_, device_->blob()), "0",
                                  std::vector{game::ModifyCityAction{tile.x, tile.y, home}});
    }
    coins -= house.GetUpgradeCost(db_, device_->blob());
    runAction<game::MergeTiles>("merges two houses", coins, "0", house.id, plots);
    sync(Push::PushedAllChanges);

    visitNeighbour(coins);
    sync(Push::PushedAllChanges);

    backend_.setUnreachable(true);
    // An action is committed on the device and needs no server: this one must succeed, and the
    // sync after it must end with an exception.
    runAction<game::CollectBank>("collects, offline", coins, "0", now());
    sync(Push::Exception);
    device_->kill();
    // The server is still unreachable here, so the device has to start without it.
    device_->start();
    backend_.setUnreachable(false);
    runAction<game::CollectBank>("starts again and collects", coins, "0", now());
    sync(Push::PushedAllChanges);

    const int32_t ours = device_->blob().ComputeChecksum(), theirs = storedChecksum();
    std::printf("device %d, server %d: %s\n", ours, theirs, ours == theirs ? "equal" : "DIFFERENT");
    return ours == theirs && allSucceeded_;
  }

 private:
  // The reference may point into the task, so callers that pass a temporary one copy or use the
  // value within the same expression.
  template <class T>
  const T& wait(const base::Task<T>& task, kit::Place place = kit::Place::current()) {
    // Both queues are emptied on this thread and nowhere else in the program, so a task whose
    // continuation waits in one of them would not end without this step.
    const auto step = [&] {
      dispatcher_->Update();
      base::MainThread::queue()->run();
    };
    kit::waitUntil([&] { return task.ended(); }, step, place);
    return task.value();
  }
  static base::OffsetDate now() { return base::offsetNow(); }

  // Creates a new account while there is no session yet, then makes the session from the answer.
  // The client takes the token to be good for an hour from now.
  void login() {
    const sdk::JsonResult created =
        wait(client_->SimpleRequestJson("qis/v2/app/1/account/create", sdk::WebMethod::Post, base::Value::map()));
    const base::Value& data = created.ResponseValue["data"];
    player_ = sdk::Pid(data["game_account"]["player_id"].asText());
    base::parse(data["install_credentials"]["id"].asText(), install_);
    const auto session = std::make_shared<sdk::ServiceSession>(std::nullopt, player_.ToQid(), sdk::Snid::QisGameAccount,
                                                               sdk::Snuid(player_.ToString()));
    client_->SetSession(session);
    session->SetToken(std::string(data["qis_token"]["token"].asText()), base::utcNow().plus({base::TimeSpan::kHour}));
    std::printf("player %s\n", player_.ToString().c_str());
  }

  template <class T, class... A>
  void runAction(const char* description, int32_t coinsLeft, A&&... arguments) {
    const auto result = wait(device_->processor().CommitAsync(std::make_shared<T>(std::forward<A>(arguments)...)));
    allSucceeded_ &= result->IsSuccess() && device_->blob().GetInventoryAmount("Coin") == coinsLeft;
    std::printf("%s: %s, %d coins\n", description, base::nameOf(result->ResultType).c_str(),
                device_->blob().GetInventoryAmount("Coin"));
  }
  // Compares the last push alone; the results of earlier pushes in the same sync do not count.
  void sync(Push expected) {
    const game::SyncResult result = wait(device_->processor().SynchronizeAsync());
    std::printf("  sync: %s\n", base::nameOf(result.GetLastPush().ResultType).c_str());
    allSucceeded_ &= result.GetLastPush().ResultType == expected;
  }

  // A neighbour has visited the player, and gets a visit in return.
  void visitNeighbour(int32_t coins) {
    const game::CityData& ownCity = *device_->blob().Cities["0"];
    runAction<game::ConsumeCityVisits>("reads who was here", coins, "0", ownCity.Salt, 1000, now());
    // Takes the first visit of the first entry, so at least one visit must have been recorded by
    // now.
    const int64_t neighbour = ownCity.VisitData.Items().begin()->second->front().Visitor;
    // Filled for reading: the visit itself is committed on the player's own device, but needs the
    // neighbour's salt and a tile that exists there.
    game::PlayerBlob host;
    host.HandleFetchResult(wait(device_->services->Storage().GetBlob({sdk::Pid(neighbour), game::PlayerBlob::kBlobName},
                                                                     sdk::BlobType::Regular, std::nullopt)));
    const game::CityData& cityData = *host.Cities["0"];
    const game::TileCoordinates liked(cityData.TileDict.Keys().front());
    runAction<game::VisitCity>(
        ("likes a place in the city of " + host.PlayerName.Value().value_or("")).c_str(), coins, neighbour, "0",
        cityData.Salt, std::vector{game::VisitCityAction{liked.x, liked.y, "like"}}, device_->blob().VisitNum, now());
  }

  // Gives fewer when the city has fewer. run() needs two, one for each house to merge.
  std::vector<int32_t> emptyPlots(size_t count) const {
    std::vector<int32_t> plots;
    for (const auto& [index, tile] : device_->blob().Cities["0"]->TileDict) {
      if (tile->Id == game::TileData::kEmptyPlotId && plots.size() < count) plots.push_back(index);
    }
    return plots;
  }
  int32_t storedChecksum() {
    game::PlayerBlob blob(player_, &db_, nullptr);
    // The save is read on the backend's own loop. The blob is a local that is used right after, so
    // the lambda must have ended when call() returns.
    backend_.loop().call([&] { blob.Deserialize(backend_.find<backend::Players>()->readSave(player_).BlobText); });
    return blob.ComputeChecksum();
  }

  // Declared first, so it is there when the other members are built and is destroyed last.
  backend::Backend backend_{{.definitions = kit::shippedDefinitions()}, backend::allServices()};
  std::shared_ptr<sdk::FrameThreadDispatcher> dispatcher_ = std::make_shared<sdk::FrameThreadDispatcher>();
  std::shared_ptr<sdk::KilnWebClient> web_ =
      std::make_shared<sdk::KilnWebClient>(kit::Connection::settingsWithLongTimeout(), dispatcher_);
  game::ProtoDatabase db_;
  game::ProtoExpressionBaseEvalContext expressions_;
  sdk::ServiceClientPtr client_;
  sdk::Pid player_;
  int64_t install_ = 0;
  std::optional<game::ServiceClientEndpointCaller> endpoints_;
  mutable std::optional<kit::Device> device_;
  bool allSucceeded_ = true;
};

}  // namespace

int main(int count, char** words) {
  if (count > 1) {
    std::puts(
        "playthrough: a player starts, builds, merges, visits a neighbour, collects, goes offline and starts again.\n"
        "Prints every step and the checksums of both copies of the save; fails if they differ, or if a step does not\n"
        "end as it should. It takes no options.");
    // Asking for help is a success; any other argument ends with 2, and nothing is played.
    return words[1] == std::string_view("--help") || words[1] == std::string_view("-h") ? 0 : 2;
  }
  try {
    // wait() runs the main thread's queue, so this thread must be the main one before the
    // playthrough logs in.
    base::MainThread::adopt();
    silenceLogs();
    return Playthrough().run() ? 0 : 1;
  } catch (const base::Error& error) {
    std::fprintf(stderr, "playthrough: %s\n", error.what());
    return 1;
  }
}
