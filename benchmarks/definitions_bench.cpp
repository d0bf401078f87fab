// The content of the game: loading its file, compared with protobuf's own classes for the same records.
#include <chrono>

#include "benchmarks/bench.h"
#include "definitions.pb.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "game/data/records/register_records.h"
#include "game/data/records/setting.h"
#include "game/data/records/sound.h"
#include "game/data/save/player_blob.h"
#include "game/data/wire/generated_serializer.h"

namespace {

using namespace game;
using bench::Comparison;
using bench::keep;

// Times reading and writing a large generated definitions file against protobuf's classes, and
// separately the computing of building costs under a long line of buffs. The file is built in
// memory once and serialized, and both sides of each comparison start from those bytes. The costs
// use a small database of their own, with a player who has finished the last quest. This helper
// puts a new record of the given type into a file under an id and returns it to be filled in.
template <class T>
T& add(ProtoDatabaseFile& file, const std::string& id) {
  auto record = std::make_shared<T>();
  // Taken before the pointer is moved away; it stays valid because the record itself doesn't move
  // and the file now owns it.
  T& added = *record;
  file.Data.set(id, std::move(record));
  return added;
}

// About 10 MB of records like the shipped ones.
const std::string& content() {
  static const std::string bytes = [] {
    RegisterRecords();
    ProtoDatabaseFile file;
    // Each round adds a building, a quest, a setting and a sound, 96,000 records in total, with
    // ids kept apart by their prefixes.
    for (int i = 0; i < 24000; ++i) {
      const std::string n = std::to_string(i);
      auto& building = add<ProtoBuilding>(file, "BuildingHomeBasic_" + n);
      building.ZoneData = ProtoBuildingZone{ZoneType::HOME, AdjacencyRule::ROAD, 10};
      building.ConstructionData = {1, 1, 50 + i, 10, "Buildings/BuildingHomeBasic_" + n};
      // Must follow the assignment above, which replaces the whole ConstructionData. The last
      // building names number 24000, which isn't in the file; here the ids are only written and
      // read, not looked up.
      building.ConstructionData.UpgradeTo = "BuildingHomeBasic_" + std::to_string(i + 1);
      building.NumCars = 2;
      building.CarType = "CarSedan";
      building.CarsPerHour = 90;
      building.MyTags = 1;
      building.OutingData.LootDrops.resize(2);
      for (ProtoCityLootDrop& drop : building.OutingData.LootDrops) drop.ItemId = "EPYellow", drop.Amount = 0.5f;
      auto& quest = add<ProtoQuest>(file, "Quest" + n);
      quest.locKey = "Quest" + n;
      quest.goalTileId = "BuildingHomeBasic_" + n;
      quest.goalAmount = 2;
      quest.nextQuestId = "Quest" + std::to_string(i + 1);
      // The third reward keeps its default values, so the file also contains nearly empty records.
      quest.Rewards.resize(3);
      quest.Rewards[0].flag = "camera";
      quest.Rewards[1].buffId = "buff_zones_village";
      quest.Intro.resize(2);
      quest.Outro.resize(3);
      for (ProtoQuestSequence& step : quest.Outro) step.type = ProtoQuestSequenceType::QUEST_COMPLETE, step.delay = 1;
      add<ProtoSetting>(file, "setting_of_the_game_" + n).stringValue = n;
      auto& sound = add<ProtoSound>(file, "Sound" + n);
      sound.soundFiles = {"Sound" + n};
      sound.volumeMax = sound.pitchMax = 1;
      sound.MusicDuckingVolume = "MusicDucked";
    }
    return GeneratedSerializer::Serialize(file);
  }();
  return bytes;
}

const Comparison load(
    "definitions: read a file of 10 MB", "protobuf", 1.0,
    [] { keep(GeneratedSerializer::Deserialize<ProtoDatabaseFile>(content()).Data.size()); },
    [] {
      peer::ProtoDatabase database;
      database.ParseFromString(content());
      keep(database.data_size());
    });

const Comparison write(
    "definitions: write a file of 10 MB", "protobuf", 1.0,
    [] {
      // Read once and kept, so that later runs time only the writing.
      static const auto file = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(content());
      keep(GeneratedSerializer::Serialize(file).size());
    },
    [] {
      static const auto* database = [] {
        auto* parsed = new peer::ProtoDatabase();
        parsed->ParseFromString(content());
        return parsed;
      }();
      keep(database->SerializeAsString().size());
    });

// What the build screen computes in a frame, with the buffs of a long quest line.
const bench::Figure costs(
    "definitions: costs of 200 buildings with buffs",
    [] {
      ProtoDatabase db;
      db.LoadCustom([](ProtoDatabase::DataMap& data) {
        ProtoDatabaseFile file;
        // A chain from Quest0 to Quest299, in which each quest rewards its own buff on the cost of
        // homes. All 300 buffs therefore concern the building measured below.
        for (int i = 0; i < 300; ++i) {
          auto& quest = add<ProtoQuest>(file, "Quest" + std::to_string(i));
          quest.first = i == 0;
          quest.nextQuestId = "Quest" + std::to_string(i + 1);
          quest.Rewards[0].buffId = "buff" + std::to_string(i);
          auto& effect = add<ProtoBuff>(file, quest.Rewards[0].buffId).TileData.emplace_back();
          effect.Type = BuffType::ZONE_COST;
          effect.Tile = ProtoBuffEffectTile{ZoneType::HOME};
        }
        for (int i = 0; i < 3; ++i) {
          auto& home = add<ProtoBuilding>(file, "home_" + std::to_string(i));
          home.ZoneData = ProtoBuildingZone{ZoneType::HOME};
          // home_2 is upgraded from home_1 and that from home_0, so the measured building has two
          // stages before it.
          if (i > 0) home.ConstructionData.UpgradeFrom = "home_" + std::to_string(i - 1);
        }
        // The comma first hands the records over to the database and then returns true.
        return data = file.Data, true;
      });
      PlayerBlob blob;
      // The last quest of the chain, so the whole line lies behind this player.
      blob.CompletedQuest.SetValue("Quest299");
      const ProtoBuilding& home = ProtoBuilding::Find(db, "home_2");
      // One measurement: 200 costs of the same building, in microseconds.
      const auto frame = [&] {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 200; ++i) keep(home.GetCost(db, blob));
        return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
      };
      // The first measurement is the starting value, so the best is chosen from 51.
      double best = frame();
      for (int i = 0; i < 50; ++i) best = std::min(best, frame());
      return best;
    },
    300, "us");

// In millions of bytes, not in units of 1024 * 1024.
const bench::Figure size(
    "definitions: size of that file", [] { return double(content().size()) / 1e6; }, 0, "MB");

}  // namespace
