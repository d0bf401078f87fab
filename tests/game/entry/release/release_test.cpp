// A new release during a session: it arrives, the player accepts, and the city continues with it.
#include <gtest/gtest.h>

#include <filesystem>

#include "backend/services/table.h"
#include "base/data/compress.h"
#include "base/io/zip.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/building.h"
#include "game/data/records/quest.h"
#include "game/data/records/register_records.h"
#include "game/data/wire/generated_serializer.h"
#include "game/entry/game_component.h"
#include "game/play/city/player_city.h"
#include "game/shell/build_info.h"
#include "game/shell/content/file_loaders.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/loading_transitions.h"
#include "game/view/animation/billboard_video.h"
#include "sdk/content/hash_util.h"
#include "sdk/content/manifest_json.h"
#include "sdk/localization/package_file.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

using sdk::content::ManifestUtil;

// Gives an archive a comment.
std::string withComment(std::string archive) {
  // A zip archive ends with the length of its comment in two bytes, low byte first, followed by
  // the comment. Setting the low byte to 1 and appending one character keeps the archive readable
  // while its hash changes. The archive must have no comment yet, or the length would be wrong.
  archive[archive.size() - 2] = 1;
  return archive + '!';
}

// Gives an archive a comment, a video a further byte, and roads in the definitions another price.
constexpr int32_t kNextRoadPrice = 77;
// The leading bytes decide the kind: "PK" opens a zip archive and "VID" a video; whatever else
// comes is read as definitions. A test that changes files of another kind, such as texts, needs
// its own function.
std::string renewFile(std::string file) {
  if (file.starts_with("PK")) return withComment(std::move(file));
  if (file.starts_with("VID")) return file + '!';
  RegisterRecords();
  const auto definitions = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(file);
  // `definitions` is const, but its map holds shared pointers, so the record behind the pointer
  // can be altered and is then written with the new price.
  std::dynamic_pointer_cast<ProtoBuilding>(definitions.Data.at("BuildingRoad_0"))->ConstructionData.Cost =
      kNextRoadPrice;
  return GeneratedSerializer::Serialize(definitions);
}

// The release shipped with the game, with other bytes in the named files.
std::string publishNext(const std::string& from, const base::TempFolder& to, const std::set<std::string>& changed,
                        std::string (*change)(std::string) = withComment, bool isRequired = false) {
  std::filesystem::copy(from, to.path(),
                        std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing);
  const std::string list = to.file("manifest.zip");
  const auto manifest = ManifestUtil::LoadFromDiskZipped(list, true);
  for (sdk::content::ManifestGroup* group : manifest->Groups) {
    if (isRequired) group->Meta = base::Value::map({{"requiredUpdate", true}});
    for (sdk::content::ManifestFile& file : group->Files) {
      if (!changed.contains(file.Path)) continue;
      // Read under the old hashes. `HashedPath()` is asked again at the end, when the entry has
      // its new ones, so that the bytes land where the changed list points.
      std::string bytes = base::readFile(to.file(file.HashedPath()));
      // Unpacking needs the old unpacked size, so it has to come before `Size` is overwritten.
      if (file.Compress) bytes = base::unpack(bytes, base::Packing::Zlib, static_cast<size_t>(file.Size));
      bytes = change(std::move(bytes));
      // `Hash` and `Size` describe the unpacked bytes, `CompressedHash` and `CompressedSize` the
      // packed ones. As they are computed from the changed bytes, even a damaged file agrees with
      // the list, so the tests reach the checks of the content and not just those of the hashes.
      file.Hash = sdk::content::HashUtil::ComputeSHA1HashString(bytes);
      file.Size = static_cast<int64_t>(bytes.size());
      if (file.Compress) {
        bytes = base::pack(bytes, base::Packing::Zlib, 1);
        file.CompressedHash = sdk::content::HashUtil::ComputeSHA1HashString(bytes);
        file.CompressedSize = static_cast<int64_t>(bytes.size());
      }
      base::writeFile(to.file(file.HashedPath()), bytes);
    }
  }
  // Makes the list differ from the shipped one even if `changed` is empty.
  ++manifest->BuildTime;
  base::removeFile(list);
  ManifestUtil::SaveToDiskZipped(*manifest, list);
  return *ManifestUtil::LoadFromDiskZipped(list, true)->Hash;
}

TEST(Release, ReplacesTheContentOfARunningCityCompletely) {
  constexpr const char* kFilm = "videos/signs.video";
  const base::TempFolder releaseFolder;
  kit::Start start;
  const std::string next =
      publishNext(start.locations.packaged, releaseFolder,
                  {"people.bundle", "land.bundle", "homes.bundle", "data/game.protodb", kFilm}, renewFile);
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                           backend::allServices());
  start.locations.services = backend.address();
  ModelRoot& root = start.play();
  std::vector<std::string> faults;
  engine::sendFaultsTo({[&](const std::string& text, std::exception_ptr) { faults.push_back(text); }});
  // Locals are destroyed in reverse order, so the receiver is reset before `faults`, which it
  // writes to, is gone.
  const base::Hold cleanup([] { engine::sendFaultsTo({}); });

  GameComponent& game = *GameComponent::Instance();
  EXPECT_NE(game.GetDLCManifestHash(), next);
  bool isReady = false;
  const base::Subscription releaseSubscription = game.Content()->NewReleaseReady.on([&] { isReady = true; });
  start.run([&] { return isReady; });
  bool isReloaded = false;
  // Subscribed before the switch, so that the event can't be missed. The wait below also asks for
  // the cover to be gone, since the board may be ready while the loading screen still hides it.
  const base::Subscription subscription = root.GameboardModel->OnGameboardInitialized.on([&] { isReloaded = true; });
  game.SwitchToNewRelease();
  start.run([&] { return isReloaded && !root.SceneTransitionHelper->Cover()->Showing.Value(); });
  EXPECT_EQ(game.GetDLCManifestHash(), next);
  EXPECT_EQ(GameComponent::Instance(), &game) << "the game must not restart";
  EXPECT_EQ(root.ProtoDB->GetDataByTypeAndId<ProtoBuilding>("BuildingRoad_0")->ConstructionData.Cost, kNextRoadPrice);
  for (const char* path : {"Prefabs/Citizens/CitizenGardener", "board/look", "Curves/WalkRoutes"})
    EXPECT_TRUE(engine::load<engine::Asset>(path)) << path;
  EXPECT_TRUE(BillboardVideo::FindVideo(kFilm)) << "the stadium's screen would stay dark";
  // 300 frames of 0.05 seconds are 15 seconds of play, time for whatever still refers to the
  // replaced content to report a fault.
  for (int i = 0; i < 300; ++i) start.stage.frame(0.05);
  EXPECT_EQ(base::join(faults, "\n"), "");
}

// To a newcomer, the whole city is new; others have decided when the next release comes.
TEST(Release, IsOfferedOnceToPlayersWhoKnowTheOldOne) {
  kit::Start start;
  PlayerBlob& blob = start.play().LocalPlayerInfo->Blob;
  GameComponent& game = *GameComponent::Instance();
  int offers = 0;
  const base::Subscription dialogSubscription = game.ContentDialog()->Opened.on([&] { ++offers; });
  game.Content()->NewReleaseReady.raise();
  EXPECT_EQ(offers, 0);
  blob.CompletedQuest.SetValue(base::OptText("Quest001"));
  // Two releases become ready, yet the count may only go from 0 to 1.
  for (int releases = 0; releases < 2; ++releases) game.Content()->NewReleaseReady.raise();
  EXPECT_EQ(offers, 1);
}

TEST(Release, KeepsThePricesOfThePlayersExperiment) {
  kit::Start start;
  const ModelRoot& root = start.play();
  const auto price = [&] {
    return root.ProtoDB->GetDataByTypeAndId<ProtoBuilding>("BuildingRoad_0")->ConstructionData.Cost;
  };
  const int32_t usual = price();
  root.TransactionProcessor->Variants.SetValue(R"({"road_price":"cheap"})");
  const int32_t cheap = price();
  ASSERT_LT(cheap, usual);
  // Loads the shipped definitions again, as a new release would, and these carry the usual price.
  // The cheap one has to be applied on top once more although `Variants` hasn't changed.
  GameComponent::Instance()->Content()->GetFileLoader<ProtoDBLoader>()->LoadProtoDbFile(kit::shippedDefinitions());
  EXPECT_EQ(price(), cheap) << "the server still judges by them";
  root.TransactionProcessor->Variants.SetValue(std::nullopt);
  EXPECT_EQ(price(), usual) << "the experiment has ended";
}

// An archive with other files. Those that become empty are left out.
std::string repacked(std::string archive, std::string (*change)(const std::string& name, std::string bytes)) {
  // `change` gets each entry's name and unpacked bytes. Returning an empty string is the way to
  // remove an entry; one that was empty before drops out too, unless `change` fills it.
  const base::ZipReader old(std::make_shared<base::MemoryStream>(std::move(archive)));
  base::ZipWriter writer;
  for (const base::ZipEntry& entry : old.entries()) {
    const std::string bytes = change(entry.name, old.read(entry.name));
    if (!bytes.empty()) writer.add(entry.name, bytes);
  }
  base::MemoryStream bytes;
  writer.finish(bytes);
  return withComment(bytes.bytes());  // differs even if no file was changed
}

// Entries of up to 5000 bytes stay whole. The archive around them is written anew and can be read,
// so the damage shows only when a longer entry is used.
std::string cutFiles(std::string bundle) {
  return repacked(std::move(bundle), [](const std::string&, std::string bytes) { return bytes.substr(0, 5000); });
}

std::string withoutAModel(std::string bundle) {
  return repacked(std::move(bundle),
                  [](const std::string& name, std::string bytes) { return name == "looks/house_1.mesh" ? "" : bytes; });
}

// The result is a readable package that lacks one text, so only a search for that text can tell.
// `texts` must be a valid package with a bundle "Dialogs", since neither is checked here.
std::string withoutText(const char* text, const std::string& texts) {
  sdk::localization::LocPackage package = sdk::localization::ReadPackage(texts).SuccessValue();
  package.Bundles.find("Dialogs")->Strings.remove(text);
  return sdk::localization::WritePackage(package);
}

// The player only waits a little longer.
TEST(Release, IsReplacedByTheLastGoodOneIfAFileIsUnusable) {
  const auto noise = [](std::string) { return std::string(5000, 'x'); };
  const auto noTexts = [](std::string) { return sdk::localization::WritePackage({}); };
  const auto lacksAName = [](std::string texts) { return withoutText("BuildingHomeBasic_0_name", texts); };
  const auto lacksATask = [](std::string texts) { return withoutText("Quest002_directive", texts); };
  const std::pair<const char*, std::string (*)(std::string)> cases[] = {
      {"data/game.protodb", noise},     {"text/en_US/game.bytes", lacksAName},
      {"homes.bundle", withoutAModel},  {"text/en_US/game.bytes", lacksATask},
      {"text/en_US/game.bytes", noise}, {"text/en_US/game.bytes", noTexts},
      {"homes.bundle", noise},          {"homes.bundle", cutFiles}};
  for (const auto& [path, change] : cases) {
    SCOPED_TRACE(path);
    const base::TempFolder releaseFolder;
    kit::Start start;
    const std::string next = publishNext(start.locations.packaged, releaseFolder, {path}, change);
    base::makeFolder(start.player.file("DLC"));
    // Puts the release's list into the player's folder before the first start, while the changed
    // file lies only with the services. The game thus begins with the unusable release and has to
    // find its way back.
    base::writeFile(start.player.file("DLC/manifest.zip"), base::readFile(releaseFolder.file("manifest.zip")));
    backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                             backend::allServices());
    start.locations.services = backend.address();
    // Both starts share one player folder. The first can reach the services; the second can't, and
    // must open the city from what is already there.
    for (const bool isOnline : {true, false}) {
      backend.setUnreachable(!isOnline);
      EXPECT_TRUE(start.play().GameboardModel->City());
      EXPECT_NE(GameComponent::Instance()->GetDLCManifestHash(), next);
    }
  }
}

// Plays until the game has refused the release that the services offer.
static void playUntilRefused(kit::Start& start, const base::TempFolder& releaseFolder, const std::string& next) {
  // The services end with this function, and `start` keeps their old address. Callers therefore
  // don't play on afterwards.
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                           backend::allServices());
  start.locations.services = backend.address();
  start.play();
  const auto& content = *GameComponent::Instance()->Content();
  // Waits for the refusal itself, because the old hash would also be in use before the new release
  // was looked at.
  start.run([&] { return content.CrashRecovery.Releases.RefusedReleases().contains(next); });
  EXPECT_NE(GameComponent::Instance()->GetDLCManifestHash(), next);
}

std::string withoutTheCity(std::string bundle) {
  return repacked(std::move(bundle),
                  [](const std::string& name, std::string bytes) { return name == "scenes/City.json" ? "" : bytes; });
}

// Otherwise houses or buttons would be gone, or a player's story would end.
TEST(Release, IsNotOfferedDuringPlayIfSomethingIsDamagedOrMissing) {
  // Entries without the searched text pass unchanged. The quotes belong to the pattern, so that
  // longer names which merely contain it aren't hit.
  const auto usesANewPiece = [](std::string bundle) {
    return repacked(std::move(bundle), [](const std::string&, std::string bytes) {
      return base::replaceAll(bytes, "\"ui/button_build\"", "\"ui/button_of_tomorrow\"");
    });
  };
  const auto usesANewClass = [](std::string bundle) {
    return repacked(std::move(bundle), [](const std::string&, std::string bytes) {
      return base::replaceAll(bytes, "\"UIRootViewModel\":", "\"ViewModelOfTomorrow\":");
    });
  };
  const auto listsANewClass = [](std::string bundle) {
    return repacked(std::move(bundle), [](const std::string&, std::string bytes) {
      return base::replaceAll(bytes, "\"type\": \"SceneValues\"", "\"type\": \"ValuesOfTomorrow\"");
    });
  };
  const auto withoutAQuest = [](std::string file) {
    RegisterRecords();
    auto definitions = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(file);
    definitions.Data.remove("Quest004");
    return GeneratedSerializer::Serialize(definitions);
  };
  // Unlike in `withoutAQuest`, the quest stays and only its goal becomes one that the game is
  // expected not to know. The cast to a reference throws if the record is no quest, so the case
  // can't run without its change.
  const auto withANewGoal = [](std::string file) {
    RegisterRecords();
    auto definitions = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(file);
    dynamic_cast<ProtoQuest&>(*definitions.Data.at("Quest004")).goalType = QuestGoalType{99};
    return GeneratedSerializer::Serialize(definitions);
  };
  const std::pair<const char*, std::string (*)(std::string)> cases[] = {
      {"homes.bundle", cutFiles},          {"homes.bundle", withoutAModel},     {"town.bundle", withoutTheCity},
      {"town.bundle", usesANewPiece},      {"town.bundle", usesANewClass},      {"land.bundle", listsANewClass},
      {"data/game.protodb", withANewGoal}, {"data/game.protodb", withoutAQuest}};
  for (const auto& [path, change] : cases) {
    for (const bool isRequired : {false, true}) {
      SCOPED_TRACE(path);
      const base::TempFolder releaseFolder;
      kit::Start start;
      std::set<std::string> changed = {path};
      // The set holds one name at this point, so `begin()` is `path`. The added bundle goes
      // through the same `change`; where that finds nothing to alter, the archive comment still
      // gives it other bytes.
      if (changed.begin()->ends_with(".bundle")) changed.insert("fair.bundle");  // not needed by the start itself
      const std::string next = publishNext(start.locations.packaged, releaseFolder, changed, change, isRequired);
      playUntilRefused(start, releaseFolder, next);
    }
  }
}

// The player would look at the loading screen for as long as the download takes.
TEST(Release, DoesNotKeepTheCityClosedForMoreThanAMinute) {
  const base::TempFolder releaseFolder;
  kit::Start start;
  const std::string next = publishNext(start.locations.packaged, releaseFolder, {"town.bundle"}, withComment, true);
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                           backend::allServices());
  const base::Hold slow = base::expectLateResponse();
  // Leaves the next request with "town" in its path without an answer, so the download hangs
  // instead of failing. An error could make the game give up early, and the time limit would stay
  // untested.
  backend.interceptNext(
      [](const auto& request) { return request.path.find("town") != std::string::npos; },
      [](const auto&, const auto&) { return backend::Response{.delivery = {.neverResponds = true}}; });
  start.locations.services = backend.address();
  start.begin();
  // The hash is already the new one while the bundle is still out. Waiting for it makes sure that
  // the start depends on the release when the minute begins.
  start.run([&] {
    GameComponent* game = GameComponent::Instance();
    return game && game->GetDLCManifestHash() == next;
  });
  // 61 frames of one second, just over the minute that the player may be kept waiting. After that
  // the city has to open with another release.
  for (int i = 0; i < 61; ++i) start.stage.frame(1);
  start.waitForCity();
  EXPECT_NE(GameComponent::Instance()->GetDLCManifestHash(), next);
}

// Otherwise, the texts or the definitions would be gone, and the next starts would fail.
TEST(Release, IsNotOfferedDuringPlayIfAGroupIsMisnamed) {
  for (const std::string_view name :
       {GlobalDataDLCSystem::kProtoDBAssetGroup, GlobalDataDLCSystem::kBaselineAssetGroup}) {
    SCOPED_TRACE(name);
    const base::TempFolder releaseFolder;
    kit::Start start;
    // No file is changed. The returned hash is ignored, because renaming a group alters the list
    // once more; `next` is read after that.
    publishNext(start.locations.packaged, releaseFolder, {});
    const std::string list = releaseFolder.file("manifest.zip");
    const auto manifest = ManifestUtil::LoadFromDiskZipped(list, true);
    for (sdk::content::ManifestGroup* group : manifest->Groups)
      if (group->Name == name) group->Name += "2";
    base::removeFile(list);
    ManifestUtil::SaveToDiskZipped(*manifest, list);
    const std::string next = *ManifestUtil::LoadFromDiskZipped(list, true)->Hash;
    playUntilRefused(start, releaseFolder, next);
  }
}

// A required release comes in after the city was built, so only the next start shows what it lacks.
TEST(Release, IsNotGoodBeforeItHasBuiltACity) {
  // Returns "{}" because `repacked` would take an empty string as a removal. The scene is thus
  // present and readable but holds nothing, so finding the file doesn't show that the city is
  // lacking.
  const auto withAnEmptyCity = [](std::string bundle) {
    return repacked(std::move(bundle), [](const std::string& name, std::string bytes) {
      return name == "scenes/City.json" ? "{}" : bytes;
    });
  };
  const base::TempFolder releaseFolder;
  kit::Start start;
  const std::string next = publishNext(start.locations.packaged, releaseFolder, {"town.bundle"}, withAnEmptyCity, true);
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                           backend::allServices());
  start.locations.services = backend.address();
  start.play();
  EXPECT_EQ(GameComponent::Instance()->GetDLCManifestHash(), next);
  EXPECT_TRUE(GameComponent::Instance()->Content()->CrashRecovery.Releases.RefusedReleases(1).empty())
      << "the installed one has not failed";
  // This start is the first to build its city from the installed release. That fails, and the
  // player must still get a city, from another release.
  EXPECT_TRUE(start.play().GameboardModel->City());
  EXPECT_NE(GameComponent::Instance()->GetDLCManifestHash(), next);
}

// Models that are not needed in the first hour come in during play.
TEST(Release, IsGoodBeforeItsLaterGroupsHaveComeIn) {
  const base::TempFolder releaseFolder;
  kit::Start start;
  publishNext(start.locations.packaged, releaseFolder, {"homes.bundle", "town.bundle"}, withComment, true);
  const std::string list = releaseFolder.file("manifest.zip");
  const auto manifest = ManifestUtil::LoadFromDiskZipped(list, true);
  // A copy, because the loop below erases the entry from its group and a pointer to it would no
  // longer be valid.
  const sdk::content::ManifestFile homes = *manifest->GetGroupByName("Baseline")->GetFileByPath("homes.bundle");
  for (sdk::content::ManifestGroup* group : manifest->Groups) {
    // Erasing has to come before adding, or the entry would be removed again at once. In effect
    // the bundle moves from "Baseline" to "SceneProgression1" with its hashes unchanged.
    std::erase_if(group->Files, [](const auto& file) { return file.Path == "homes.bundle"; });
    if (group->Name == "SceneProgression1") group->Files.push_back(homes);
  }
  base::removeFile(list);
  ManifestUtil::SaveToDiskZipped(*manifest, list);
  backend::Backend backend({.definitions = kit::shippedDefinitions(), .content = releaseFolder.path()},
                           backend::allServices());
  start.locations.services = backend.address();
  const auto next = ManifestUtil::LoadFromDiskZipped(list, true)->Hash;
  // The second start is the real check: had the first not counted the release as good because a
  // later group was still out, the game would now go back to the older one.
  for (int starts = 0; starts < 2; ++starts) {
    EXPECT_TRUE(start.play().GameboardModel->City());
    EXPECT_EQ(GameComponent::Instance()->GetDLCManifestHash(), next);
  }
}

// Only developer builds have a menu, and run its commands.
TEST(Release, HasTheDeveloperMenuOnlyInDeveloperBuilds) {
  for (const bool isDevelopers : {false, true}) {
    kit::Start start;
    start.begin();
    const auto build = engine::load<BuildInfo>("entry/build_info");
#ifndef CITY_SANITIZED  // those are developer builds
    ASSERT_EQ(build->BuildConfiguration, "release");
#endif
    // Alters the loaded asset itself, after `begin()` but before the start has completed, so that
    // the game meets this configuration when it decides about the menu.
    build->BuildConfiguration = isDevelopers ? "development" : "release";
    start.run([] { return GameComponent::Instance() && GameComponent::Instance()->DLCStartupComplete.Value(); });
    EXPECT_EQ(DebugMenu::IsAvailable(), isDevelopers);
    bool wasCalled = false;
    if (isDevelopers)
      DebugMenu::Instance()->Add({"Probe", [&] { return wasCalled = true, ""; }, 0, engine::Key::RightBracket});
    // Both keys go down before a single frame runs, and neither is released, so Alt is held when
    // the bracket arrives. In a release build the same keys must have no effect.
    for (const engine::Key key : {engine::Key::Alt, engine::Key::RightBracket})
      engine::input().post({.kind = engine::InputEvent::Kind::KeyDown, .key = key});
    start.stage.frame();
    EXPECT_EQ(wasCalled, isDevelopers);
    DebugMenuController::Show();
    start.stage.frames(3);
    const GameController* top = ToDoList::OuterInstance().Controller();
    EXPECT_EQ(top && top->Name() == "DebugMenu", isDevelopers);
    if (!isDevelopers) continue;
    // Calls the remaining commands once, "Probe" included, and expects no more than that they
    // return. A new command that ends the run or destroys data needs one of these four prefixes,
    // or it is run here.
    for (const DebugMenuCallable& command : DebugMenu::Instance()->Commands()) {
      if (command.FriendlyName.starts_with("Crash") || command.FriendlyName.starts_with("Damage") ||
          command.FriendlyName.starts_with("Delete") || command.FriendlyName.starts_with("Take"))
        continue;
      command.Call();
    }
  }
}

}  // namespace
}  // namespace game
