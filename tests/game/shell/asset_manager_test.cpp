#include "game/shell/asset_manager.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "game/shell/player_prefs.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

class Goods final : public engine::Asset {
 public:
  int32_t price = 0;
};

}  // namespace
}  // namespace game

template <>
struct base::Fields<game::Goods> {
  static constexpr Entry list[] = {field<&game::Goods::price>("price")};
};

namespace game {
namespace {

struct AssetManager : testing::Test {
  AssetManager() {
    engine::registerAsset<Goods>();
    engine::registerAsset<AssetGroup>();
    engine::registerAsset<SpriteAtlas>();
  }
  std::string bundle(const std::string& name, std::vector<std::pair<std::string, std::string>> files) {
    engine::writeBundle(folder.file(name), files);
    return folder.file(name);
  }
  void load(const std::string& name) {
    const auto loading = manager.LoadBundle(name, folder.file(name));
    while (!loading.ended()) base::Pool::waitUntilIdle(), stage.frame();
    EXPECT_TRUE(loading.value());
  }
  static std::string goods(int price) { return R"({"type": "Goods", "price": )" + std::to_string(price) + "}"; }
  static int32_t price(std::string_view path, std::string_view group = {}) {
    const auto found = JXAssetManager::Load<Goods>(path, CachePolicy::EvictOnLevelEntryAndExit, group);
    return found ? found->price : 0;
  }

  kit::Stage stage;
  base::TempFolder folder;
  JXAssetManager manager{folder.path()};
};

TEST_F(AssetManager, GivesAssetsOfTheCurrentRelease) {
  bundle("one", {{"shop/bread.json", goods(1)}, {"shop/milk.json", goods(2)}});
  bundle("two", {{"market/bread.json", goods(3)}});
  load("one");
  EXPECT_EQ(price("shop/bread"), 1);
  EXPECT_TRUE(JXAssetManager::GetCachedAsset<Goods>("shop/bread"));
  EXPECT_FALSE(JXAssetManager::GetCachedAsset<Goods>("shop/milk"));
  manager.UnloadBundle("one");
  EXPECT_FALSE(manager.IsBundleLoaded("one"));
  EXPECT_EQ(price("shop/milk"), 2) << "old assets stay available until the next bundle is loaded";
  load("two");
  EXPECT_EQ(price("shop/bread"), 1) << "the asset is already in the cache";
  manager.FinishUnloading();
  EXPECT_EQ(price("shop/bread"), 3) << "the new bundle has it in another place";
  EXPECT_EQ(price("shop/milk"), 0);
}

TEST_F(AssetManager, KeepsNamesAsLongAsTheyAreHeld) {
  bundle("one", {{"a.json", goods(1)}, {"b.json", goods(2)}, {"c.json", goods(3)}});
  load("one");
  const auto fill = [] {
    JXAssetManager::Load<Goods>("a");
    JXAssetManager::Load<Goods>("b", CachePolicy::EvictOnRegionChange);
    JXAssetManager::Load<Goods>("c", CachePolicy::EvictManually);
  };
  const std::pair<CachePolicy, std::string> cases[] = {{CachePolicy::DoNotCache, "abc told"},
                                                       {CachePolicy::EvictOnLevelEntryAndExit, "abc"},
                                                       {CachePolicy::EvictOnRegionChange, "c told"},
                                                       {CachePolicy::EvictManually, " told"},
                                                       {CachePolicy::EvictAll, " told"}};
  for (const auto& [policy, left] : cases) {
    fill();
    std::string cachedNames, told;
    const base::Subscription subscription =
        JXAssetManager::onAssetCacheDestroyed().on([&](CachePolicy) { told = " told"; });
    JXAssetManager::ClearAssetCache(policy);
    for (const char* name : {"a", "b", "c"}) {
      if (JXAssetManager::CacheContains(name)) cachedNames += name;
    }
    EXPECT_EQ(cachedNames + told, left) << static_cast<int32_t>(policy);
  }
  EXPECT_FALSE(JXAssetManager::GetCachedAsset<Goods>("a"));
}

TEST_F(AssetManager, AsksTheGroupFirstAndCallsBackWhenAnAtlasComes) {
  bundle("one", {{"bread.json", goods(1)},
                 {"cheap/bread.json", goods(7)},
                 {"Sale.json", R"({"type": "AssetGroup", "Assets": [{"asset": "cheap/bread"}]})"}});
  bundle("two", {{"Icons.json", R"({"type": "SpriteAtlas", "Sprites": {"bread": "icons/bread"}})"}});
  load("one");
  EXPECT_EQ(price("any/bread", "Sale"), 7);
  JXAssetManager::ToggleAssetGroups();
  EXPECT_EQ(price("bread", "Sale"), 1);
  JXAssetManager::ToggleAssetGroups();

  std::string calls;
  manager.RequestAtlas("Icons", [&](SpriteAtlas&) { calls += "first "; });
  manager.RequestAtlas("Icons", [&](SpriteAtlas& atlas) { calls += *atlas.GetSprite("bread"); });
  load("two");
  EXPECT_EQ(calls, "icons/bread") << "the last request counts";
}

TEST_F(AssetManager, NotesForDevelopersWhatIsLoaded) {
  bundle("one", {{"a.json", goods(1)}, {"b.json", goods(2)}});
  load("one");
  price("a");
  EXPECT_EQ(JXAssetManager::DebugLogLoadedAssets(), "") << "recording is off";
  const std::pair<void (*)(), std::pair<const char*, bool*>> switches[] = {
      {JXAssetManager::ToggleSlowLoadAssetWarning, {"JXAssetManagerLog", &JXAssetManager::DisplaySlowAssetWarning}},
      {JXAssetManager::ToggleAssetGroups, {"JXAssetManagerAssetGroups", &JXAssetManager::EnableAssetGroups}},
      {JXAssetManager::ToggleDebugTrackLoadedAssets, {"JXAssetManagerDebug", &JXAssetManager::DebugTrackLoadedAssets}}};
  for (const auto& [toggle, setting] : switches) {
    const bool before = *setting.second;
    toggle();
    EXPECT_EQ(*setting.second, !before) << setting.first;
    EXPECT_EQ(PrefKey<int32_t>(setting.first).Value(), before ? 0 : 1) << setting.first;
  }
  JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::PreloadingDone;
  for (const char* name : {"a", "b", "b"}) price(name);
  EXPECT_EQ(JXAssetManager::DebugLogLoadedAssets("Start: "),
            "Start: Uncached assets=b\nLoaded assets=a,b\nPreloaded assets=");
  JXAssetManager::ClearDebugLoadedAssets();
  EXPECT_TRUE(JXAssetManager::DebugLoadedAssets.empty());
  JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::Default;
  for (const auto& [toggle, setting] : switches) toggle();
}

}  // namespace
}  // namespace game
