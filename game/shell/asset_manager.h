// Gives the game its delivered files: the open bundles, and the texts of each language. `engine::load` finds any of
// them by name. Call this class instead to choose how long an asset stays cached, or in which group it is looked up:
//
//   JXAssetManager::Load<engine::AudioClip>("bell", CachePolicy::EvictManually, "AssetGroupAudio");
#pragma once

#include "base/data/event.h"
#include "base/tasks/life.h"
#include "game/shell/asset_group.h"
#include "sdk/content/file_system.h"
#include "sdk/localization/localization_package.h"

namespace game {

enum class CachePolicy : int32_t {
  DoNotCache = -1,
  EvictOnLevelEntryAndExit,
  EvictOnRegionChange,
  EvictManually,
  EvictAll  // only for `ClearAssetCache`
};

class JXAssetManager final : public sdk::localization::LocaleAssets {
 public:
  explicit JXAssetManager(std::string builtInFolder);
  ~JXAssetManager() override;  // closes the bundles with everything loaded from them

  // ---- assets by name; null if there is none ----
  template <class T>
  static engine::Ref<T> Load(std::string_view path, CachePolicy policy = CachePolicy::EvictOnLevelEntryAndExit,
                             std::string_view assetGroup = {}) {
    if (T* grouped = findInGroup<T>(path, policy, assetGroup)) return engine::Ref<T>(grouped);
    recordLoad(path);
    return engine::Assets::current().load<T>(path, static_cast<int>(policy));
  }
  // Searches only the cache and the group, not the bundles.
  template <class T>
  static engine::Ref<T> GetCachedAsset(std::string_view key, CachePolicy policy = CachePolicy::EvictOnLevelEntryAndExit,
                                       std::string_view assetGroup = {}) {
    engine::Ref<T> found;
    const auto take = [&](engine::Asset& asset) {
      return found = engine::Ref<T>(engine::detail::partOf<T>(asset)), static_cast<bool>(found);
    };
    engine::AssetCache& cache = engine::Assets::current().cache;
    if (cache.find(key, take) || cache.find(key.substr(key.rfind('/') + 1), take)) return found;
    return engine::Ref<T>(findInGroup<T>(key, policy, assetGroup));
  }
  template <class T>
  static void InitPrefabReference(std::string_view name, engine::Ref<T>& variable) {
    if (!variable && !name.empty()) variable = Load<T>(name);
  }
  static bool CacheContains(std::string_view key) { return engine::Assets::current().cache.contains(key); }
  // The lowest tier is only marked for removal; loading an asset again clears its mark.
  static void ClearAssetCache(CachePolicy policy = CachePolicy::EvictManually);
  static base::Event<CachePolicy>& onAssetCacheDestroyed();
  static void UnloadAllSoundAssets();  // they are unpacked again when next played

  static inline bool EnableAssetGroups = true;
  static inline std::string DefaultAssetGroup;  // used by calls that name no group

  // Called now, or as soon as a bundle with the atlas is loaded. If two wait for the same atlas, only the later one is
  // called.
  using AtlasCallback = std::function<void(SpriteAtlas&)>;
  void RequestAtlas(const std::string& tag, AtlasCallback callback);
  void ResolveSpriteAtlases(const engine::Bundle& bundle);  // answers waiting atlas requests

  // ---- bundles ----
  bool IsBundleLoaded(std::string_view name) const { return bundles_.contains(name); }
  base::Task<bool> LoadBundle(std::string name, std::string path);  // false: it cannot be opened
  // Assets already loaded from it stay. Until `FinishUnloading` it also serves what no other bundle has, so that
  // nothing is missing while releases change.
  void UnloadBundle(std::string_view name);
  void FinishUnloading();

  // ---- texts ----
  void AddLocale(const sdk::content::FileRef& file) { locales_.push_back(file); }
  void RemoveLocale(const sdk::content::FileRef& file);
  // Reads a file of the device's language in advance, and adds it.
  base::Task<> PreloadLocale(sdk::content::FileRef file);
  std::vector<std::string> DeliveredFiles() const override;
  std::optional<std::string> OpenDelivered(const std::string& path) const override;
  std::optional<std::string> LoadBuiltIn(const std::string& path) const override;
  std::vector<std::string> BuiltInLocales() const override;

  // Passes on the content of an address. An error response counts as no content.
  static base::Task<> LoadDataKilnWebRequest(std::string path, std::function<void(std::string bytes)> onSuccess,
                                             std::function<void()> onFail = {});

  // ---- for developers ----
  enum class DebugLoadingState { Default, Preloading, PreloadingDone };
  static inline DebugLoadingState DebugLoadState = DebugLoadingState::Default;
  static inline bool DisplaySlowAssetWarning = false, DebugTrackLoadedAssets = false;
  static inline base::OrderedSet<std::string> DebugUncachedAssets, DebugLoadedAssets, DebugPreloadedAssets,
      DebugAllUncachedAssets;
  static void ToggleSlowLoadAssetWarning();
  static void ToggleDebugTrackLoadedAssets();
  static void ToggleAssetGroups();
  static std::string DebugLogLoadedAssets(const std::string& prefix = {});
  static void ClearDebugLoadedAssets();

 private:
  static engine::Asset* findAsset(std::string_view path, CachePolicy policy, std::string_view assetGroup);
  template <class T>
  static T* findInGroup(std::string_view path, CachePolicy policy, std::string_view assetGroup) {
    engine::Asset* entry = findAsset(path, policy, assetGroup);
    return entry ? engine::detail::partOf<T>(*entry) : nullptr;
  }
  static void recordLoad(std::string_view path);

  const std::string builtInFolder_;
  base::OrderedMap<std::string, std::shared_ptr<engine::Bundle>> bundles_;
  std::vector<std::shared_ptr<engine::Bundle>> unloadingBundles_;
  std::vector<sdk::content::FileRef> locales_;
  base::OrderedMap<std::string, std::string> preloaded_;  // bytes by full path
  base::OrderedMap<std::string, AtlasCallback> pendingCallbacks_;
  base::Life life_;
};

}  // namespace game
