/*
 * Writes small bundles into a temporary folder, loads them through a JXAssetManager and checks
 * which asset a path yields, what the cache keeps and what is noted for developers. The tests load
 * through static methods that share one cache and a few switches, whereas bundles are loaded and
 * unloaded on the manager of the fixture. A switch that a test turns must therefore be turned back
 * before it ends.
 */
#include "game/shell/asset_manager.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "game/shell/player_prefs.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// The price tells apart assets that have the same name in different bundles.
class Goods final : public engine::Asset {
 public:
  int32_t price = 0;
};

}  // namespace
}  // namespace game

// A specialization has to stand in a namespace that encloses base, so game is closed before it and
// opened again afterwards.
template <>
struct base::Fields<game::Goods> {
  static constexpr Entry list[] = {field<&game::Goods::price>("price")};
};

namespace game {
namespace {

// Types are registered before any bundle is loaded, because the "type" field of the JSON selects
// the class to create.
struct AssetManager : testing::Test {
  AssetManager() {
    engine::registerAsset<Goods>();
    engine::registerAsset<AssetGroup>();
    engine::registerAsset<SpriteAtlas>();
  }
  std::string makeBundle(const std::string& name, std::vector<std::pair<std::string, std::string>> files) {
    engine::writeBundle(folder.file(name), files);
    return folder.file(name);
  }
  void loadBundle(const std::string& name) {
    // Loading needs both the pool and the frames of the stage, so the loop lets the pool finish
    // and then runs a frame until the task has ended.
    const auto loading = manager.LoadBundle(name, folder.file(name));
    while (!loading.ended()) base::Pool::waitUntilIdle(), stage.frame();
    EXPECT_TRUE(loading.value());
  }
  static std::string goodsJson(int price) { return R"({"type": "Goods", "price": )" + std::to_string(price) + "}"; }
  // Returns 0 for an asset that is not found, so test prices must differ from 0.
  static int32_t price(std::string_view path, std::string_view group = {}) {
    const auto found = JXAssetManager::Load<Goods>(path, CachePolicy::EvictOnLevelEntryAndExit, group);
    return found ? found->price : 0;
  }

  kit::Stage stage;
  // Must stay above the manager, which is built from its path.
  base::TempFolder folder;
  JXAssetManager manager{folder.path()};
};

TEST_F(AssetManager, GivesAssetsOfTheCurrentRelease) {
  makeBundle("one", {{"shop/bread.json", goodsJson(1)}, {"shop/milk.json", goodsJson(2)}});
  makeBundle("two", {{"market/bread.json", goodsJson(3)}});
  loadBundle("one");
  EXPECT_EQ(price("shop/bread"), 1);
  EXPECT_TRUE(JXAssetManager::GetCachedAsset<Goods>("shop/bread"));
  EXPECT_FALSE(JXAssetManager::GetCachedAsset<Goods>("shop/milk"));
  manager.UnloadBundle("one");
  EXPECT_FALSE(manager.IsBundleLoaded("one"));
  EXPECT_EQ(price("shop/milk"), 2) << "old assets stay available until the next bundle is loaded";
  loadBundle("two");
  EXPECT_EQ(price("shop/bread"), 1) << "the asset is already in the cache";
  manager.FinishUnloading();
  // The bundle has only "market/bread", yet "shop/bread" finds it once the old assets and the
  // cached copy are gone.
  EXPECT_EQ(price("shop/bread"), 3) << "the new bundle has it in another place";
  EXPECT_EQ(price("shop/milk"), 0);
}

TEST_F(AssetManager, KeepsNamesAsLongAsTheyAreHeld) {
  makeBundle("one", {{"a.json", goodsJson(1)}, {"b.json", goodsJson(2)}, {"c.json", goodsJson(3)}});
  loadBundle("one");
  const auto fill = [] {
    JXAssetManager::Load<Goods>("a");
    JXAssetManager::Load<Goods>("b", CachePolicy::EvictOnRegionChange);
    JXAssetManager::Load<Goods>("c", CachePolicy::EvictManually);
  };
  // Each text lists the names that survive clearing with that policy, followed by "told" if
  // listeners were informed. EvictOnRegionChange, for example, removes a and b and leaves c.
  // DoNotCache removes nothing but still informs.
  const std::pair<CachePolicy, std::string> cases[] = {{CachePolicy::DoNotCache, "abc told"},
                                                       {CachePolicy::EvictOnLevelEntryAndExit, "abc"},
                                                       {CachePolicy::EvictOnRegionChange, "c told"},
                                                       {CachePolicy::EvictManually, " told"},
                                                       {CachePolicy::EvictAll, " told"}};
  for (const auto& [policy, left] : cases) {
    // Filled again for each case, since the case before may have removed names.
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
  makeBundle("one", {{"bread.json", goodsJson(1)},
                     {"cheap/bread.json", goodsJson(7)},
                     {"Sale.json", R"({"type": "AssetGroup", "Assets": [{"asset": "cheap/bread"}]})"}});
  makeBundle("two", {{"Icons.json", R"({"type": "SpriteAtlas", "Sprites": {"bread": "icons/bread"}})"}});
  loadBundle("one");
  // "any/bread" matches "cheap/bread" of the group by its last part, so the group's 7 wins. With
  // groups switched off, the plain path gives 1.
  EXPECT_EQ(price("any/bread", "Sale"), 7);
  JXAssetManager::ToggleAssetGroups();
  EXPECT_EQ(price("bread", "Sale"), 1);
  JXAssetManager::ToggleAssetGroups();

  std::string calls;
  manager.RequestAtlas("Icons", [&](SpriteAtlas&) { calls += "first "; });
  // Replaces the first request for the same atlas; both wait until bundle "two" brings it.
  manager.RequestAtlas("Icons", [&](SpriteAtlas& atlas) { calls += *atlas.GetSprite("bread"); });
  loadBundle("two");
  EXPECT_EQ(calls, "icons/bread") << "the last request counts";
}

TEST_F(AssetManager, NotesForDevelopersWhatIsLoaded) {
  makeBundle("one", {{"a.json", goodsJson(1)}, {"b.json", goodsJson(2)}});
  loadBundle("one");
  // Puts a into the cache while nothing is recorded, which is why only b is uncached later.
  price("a");
  EXPECT_EQ(JXAssetManager::DebugLogLoadedAssets(), "") << "recording is off";
  // Every switch flips a static flag and stores it as 0 or 1 under its key in the preferences.
  const std::pair<void (*)(), std::pair<const char*, bool*>> switches[] = {
      {JXAssetManager::ToggleSlowLoadAssetWarning, {"JXAssetManagerLog", &JXAssetManager::DisplaySlowAssetWarning}},
      {JXAssetManager::ToggleAssetGroups, {"JXAssetManagerAssetGroups", &JXAssetManager::EnableAssetGroups}},
      {JXAssetManager::ToggleDebugTrackLoadedAssets, {"JXAssetManagerDebug", &JXAssetManager::DebugTrackLoadedAssets}}};
  for (const auto& [toggle, setting] : switches) {
    const bool wasOn = *setting.second;
    toggle();
    EXPECT_EQ(*setting.second, !wasOn) << setting.first;
    EXPECT_EQ(PrefKey<int32_t>(setting.first).Value(), wasOn ? 0 : 1) << setting.first;
  }
  JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::PreloadingDone;
  // Loading b twice must list it once.
  for (const char* name : {"a", "b", "b"}) price(name);
  EXPECT_EQ(JXAssetManager::DebugLogLoadedAssets("Start: "),
            "Start: Uncached assets=b\nLoaded assets=a,b\nPreloaded assets=");
  JXAssetManager::ClearDebugLoadedAssets();
  EXPECT_TRUE(JXAssetManager::DebugLoadedAssets.empty());
  JXAssetManager::DebugLoadState = JXAssetManager::DebugLoadingState::Default;
  // Turns all three back, as flags and preferences outlive this test.
  for (const auto& [toggle, setting] : switches) toggle();
}

}  // namespace
}  // namespace game
