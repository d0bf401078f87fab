// A player with a small city, and the definitions that it needs.
#pragma once

#include "game/data/expressions/eval_context.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/data/records/setting.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/turn.h"
#include "game/transactions/processor/services.h"
#include "tests/kit/content_maker.h"

namespace game {

// Sets up a small player state in memory and runs transactions against it, with fake services
// answering in place of a server. The constructor loads a few definitions, a city "0" without
// tiles and 300 coins; tests then put tiles into that city directly and pass an action to run().
// There the action is serialized and read back, its data is fetched, it is processed against the
// blob, and the blob is checked. Changes stay in the blob, so successive actions build on each
// other.
inline const base::OffsetDate kNoon = base::OffsetDate::utc(base::Date::of(2024, 5, 6, 12));

// Server storage in memory, and services with prepared answers.
class FakeServices final : public IServiceLocator, public sdk::IStorageService {
 public:
  base::OrderedMap<sdk::BlobId, std::string> texts;
  std::optional<bool> profane = false;
  std::optional<PurchaseRecord> purchase;
  std::vector<base::Value> tracked;
  bool broken = false;  // nothing can be deleted
  bool silent = false;  // nothing can be read

  sdk::IStorageService& Storage() override { return *this; }
  base::Task<std::optional<bool>> ContainsProfanity(std::string, std::string) override {
    return base::finished(profane);
  }
  base::Task<std::optional<PurchaseRecord>> ValidateReceipt(sdk::Pid, std::string) override {
    return base::finished(purchase);
  }
  base::Task<sdk::Result<std::string, std::string>> Impersonate(sdk::Pid) override { throw base::BadOperation(); }
  void Track(std::string, std::string, base::Value data) override { tracked.push_back(std::move(data)); }

  base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
    // Fails the whole request, whereas an id without a text fails only its own entry inside a
    // successful answer.
    if (silent) return base::finished(sdk::MultiBlobDataResult::Error(sdk::StorageError::Unknown));
    sdk::BlobDataResults results;
    for (const sdk::BlobId& id : ids) {
      const std::string* text = texts.find(id);
      results.set(id, text ? sdk::BlobDataResult::Success({*text, sdk::Cas{1}})
                           : sdk::BlobDataResult::Error(sdk::StorageError::DoesNotExist));
    }
    return base::finished(sdk::MultiBlobDataResult::Success(results));
  }
  base::Task<sdk::BlobDataResult> GetBlob(sdk::BlobId, sdk::BlobType, std::optional<sdk::Cas>) override {
    throw base::BadOperation();
  }
  // Overwrites without comparing the Cas passed in, so a version conflict can't arise here.
  base::Task<sdk::CasResult> SaveBlob(sdk::BlobId id, std::string text, std::optional<sdk::Cas>, bool,
                                      std::optional<int64_t>, bool) override {
    texts.set(id, text);
    return base::finished(sdk::CasResult::Success({2}));
  }
  base::Task<sdk::AppendResult> AppendToBlob(sdk::BlobId id, std::string text, std::optional<int64_t>) override {
    texts[id] += text;
    return base::finished(sdk::AppendResult::Success(static_cast<int64_t>(texts[id].size())));
  }
  base::Task<sdk::Result<sdk::StorageError>> DeleteBlob(sdk::BlobId id, sdk::BlobType,
                                                        std::optional<sdk::Cas>) override {
    // Thrown before the removal, so the text is still there after a failed delete.
    if (broken) throw base::BadOperation("The disk is gone.");
    texts.remove(id);
    return base::finished(sdk::Result<sdk::StorageError>::Success());
  }
};

class ActionTown {
 public:
  // `addDefinitions` adds to the definitions.
  explicit ActionTown(const std::function<void(ContentMaker&)>& addDefinitions = {}) {
    loadMade(db, [&](ContentMaker& content) {
      building(content, "BuildingEmpty", ZoneType::EMPTY, 0);
      building(content, "BuildingRoad", ZoneType::ROAD, 10);
      building(content, "BuildingHomeBasic_0", ZoneType::HOME, 50, "BuildingHomeBasic_1");
      building(content, "BuildingHomeBasic_1", ZoneType::HOME, 100, "", "BuildingHomeBasic_0");
      auto& cityRecord = content.add<ProtoCity>("city_0");
      cityRecord.Width = 4;
      cityRecord.Height = 3;
      content.addSetting("StartingPopulationHomeStandard", "2");
      // Runs after the defaults, so a test can define an id such as BuildingHomeBasic_1 again with
      // other values.
      if (addDefinitions) addDefinitions(content);
    });
    cityData = std::make_shared<CityData>();
    // The blob and cityData share one object, so actions see the tiles placed through cityData. If
    // an action puts another city into the blob, the test must assign cityData again.
    blob.Cities.Set("0", cityData);
    coins(300);
  }

  // Writes both upgrade links even when they are left out, so defining a level again means passing
  // its links again.
  static ProtoBuilding& building(ContentMaker& content, const char* id, ZoneType zone, int32_t cost,
                                 const char* upgradeTo = "", const char* upgradeFrom = "") {
    auto& record = content.add<ProtoBuilding>(id);
    record.ZoneData.emplace().Type = zone;
    record.ConstructionData.Cost = cost;
    record.ConstructionData.UpgradeTo = upgradeTo;
    record.ConstructionData.UpgradeFrom = upgradeFrom;
    return record;
  }

  // Puts the tile straight into TileDict, replacing one at the same place. No coins are taken, the
  // Placed counts stay as they are and the city's size is not checked.
  int32_t build(int32_t x, int32_t z, const char* id, int32_t population = 0) {
    const int32_t index = TileCoordinates::Index(x, z);
    const auto tile = std::make_shared<TileData>(id, index);
    tile->Population = population;
    cityData->TileDict.Set(index, tile);
    return index;
  }
  const TileData& tile(int32_t index) const { return *cityData->TileDict[index]; }
  void coins(int32_t amount) { blob.Inventory.Set("Coin", amount); }
  int32_t coins() const { return blob.Inventory["Coin"]; }

  // Runs it as a new action, after a round trip through its bytes: one that is not registered, or omits a field, fails
  // here. Nothing may change before the checkpoint, nor by a refused action. All that a successful one has changed must
  // be stored in the save.
  template <class Result = TransactionResult>
  std::shared_ptr<Result> run(const Transaction& transaction) {
    // Null if the action returned another result type, so callers that ask for a specific one
    // check the pointer.
    return std::dynamic_pointer_cast<Result>(run(transaction, context));
  }
  TransactionResultPtr run(const Transaction& transaction, const TransactionContext& context) {
    RegisterActions();
    const std::unique_ptr<Transaction> arrived =
        GeneratedSerializer::Deserialize<Transaction>(GeneratedSerializer::Serialize(transaction));
    Transaction& action = *arrived;
    blob.LoadState.SetValue(BlobLoadState::LoadedExisting);
    // Taken after decoding and before any step of the action, so it describes the untouched blob
    // that a refused action is compared with.
    action.ChecksumAtBeginning = blob.ComputeChecksum();
    OperationLog log;
    OperationContext operation(log, context, blob);
    const auto fetched = fetch(action, operation);
    fetched.value();
    const auto task = action.ProcessAsync(operation);
    const TransactionResultPtr result = task.value();
    if (!result->IsSuccess()) {
      EXPECT_EQ(blob.ComputeChecksum(), action.ChecksumAtBeginning) << result->ToString();
    } else {
      // Reads the save into a second blob with the same definitions. A change that the save omits
      // is absent there, which the comparisons below can show.
      PlayerBlob storedBlob(0, &db);
      storedBlob.Deserialize(blob.Serialize());
      EXPECT_EQ(storedBlob.ComputeChecksum(), blob.ComputeChecksum()) << action.ToString();
      EXPECT_EQ(storedBlob.Serialize(), blob.Serialize()) << action.ToString();
    }
    return result;
  }
  TransactionResultType code(const Transaction& action) { return run(action)->ResultType; }

  // The action first states what it needs, then the operation reads it. Both arguments are held by
  // reference across the awaits, so they must outlive the returned task.
  static base::Task<> fetch(Transaction& action, OperationContext& operation) {
    auto request = action.RequestData(operation);
    co_await request;
    auto reading = operation.FetchRequestedData();
    co_await reading;
  }

  // Members are initialised in this order, and later ones take pointers to those above them. The
  // pointers also tie a town to its address: a copy would still point into the first one.
  ProtoDatabase db;
  PlayerBlob blob{0, &db};
  std::shared_ptr<CityData> cityData;
  Observable<sdk::Pid> player{sdk::Pid(int64_t{42})};
  Observable<int64_t> device;
  FakeServices services;
  ProtoExpressionBaseEvalContext expressions{&blob, &db};
  TransactionContext context{
      {ClientServerType::Client, "city", &player, &device, &db, nullptr, &expressions, &services}};
};

}  // namespace game
