/*
 * Opens and retires content bundles, finds assets by name and serves the text files of the
 * languages. A load tries an asset group first, then the engine's cache and bundles. LoadBundle
 * also answers atlas requests that were waiting; UnloadBundle merely demotes a bundle, and
 * FinishUnloading closes it, so that call comes last in a change of release, after the new bundles
 * are open. The cache, the group settings and the debug records are shared by the whole program,
 * while bundles and texts belong to one manager.
 */
#include "game/shell/asset_manager.h"

#include <algorithm>

#include "base/io/files.h"
#include "base/io/http.h"
#include "base/tasks/clock.h"
#include "engine/device/facts.h"
#include "engine/sound/audio_clip.h"
#include "game/shell/player_prefs.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using sdk::content::FileRef;
using Log = sdk::Log<JXAssetManager>;

namespace {

engine::AssetCache& cache() { return engine::Assets::current().cache; }

// Null if the host has nothing at this address.
base::Task<base::OptText> fetchBytes(std::string address) {
  const auto request = std::make_shared<base::HttpRequest>(base::HttpCall{.url = std::move(address)});
  request->send();
  while (!request->isDone()) {
    const auto waiting = base::delay(0.01);
    co_await waiting;
  }
  // A successful but empty answer gives an empty text, not null, so callers can tell it from a
  // failure.
  co_return request->error().empty() ? base::OptText(request->bytes()) : std::nullopt;
}

// Flips the flag and stores it at once as 1 or 0, so that the two agree.
void toggle(bool& flag, const char* key) {
  flag = !flag;
  PrefKey<int32_t>(key).Set(flag ? 1 : 0);
}

std::string joinNames(const base::OrderedSet<std::string>& names) {
  std::vector<std::string> list;
  for (const std::string& name : names) list.push_back(name);
  return base::join(list, ",");
}

}  // namespace

JXAssetManager::JXAssetManager(std::string builtInFolder) : builtInFolder_(std::move(builtInFolder)) {}

JXAssetManager::~JXAssetManager() {
  // Bundles that still wait for FinishUnloading are no longer in bundles_, so both lists have to
  // be closed.
  for (const auto& bundle : unloadingBundles_) engine::Assets::current().close(bundle, engine::Unload::Destroy);
  for (const auto& [name, bundle] : bundles_) engine::Assets::current().close(bundle, engine::Unload::Destroy);
}

// ---- by name ------------------------------------------------------------------------------------------------------

engine::Asset* JXAssetManager::findAsset(std::string_view path, CachePolicy policy, std::string_view assetGroup) {
  // The group named by the call goes before the default one. With neither, or with groups switched
  // off, the result is null and Load goes on to the engine.
  if (assetGroup.empty()) assetGroup = DefaultAssetGroup;
  if (assetGroup.empty() || !EnableAssetGroups) return nullptr;
  const auto group = engine::Assets::current().load<AssetGroup>(assetGroup, static_cast<int>(policy));
  // The folder is dropped for the lookup: "sounds/bell" is searched as "bell".
  return group ? group->GetAsset(base::fileName(path)) : nullptr;
}

void JXAssetManager::ClearAssetCache(CachePolicy policy) {
  // The event is not raised here, since the assets are just marked and not yet removed.
  if (policy == CachePolicy::EvictOnLevelEntryAndExit) return cache().markIdle();
  cache().forget(static_cast<int>(policy));
  onAssetCacheDestroyed().raise(policy);
}

base::Event<CachePolicy>& JXAssetManager::onAssetCacheDestroyed() {
  static base::Event<CachePolicy> event;
  return event;
}

void JXAssetManager::UnloadAllSoundAssets() {
  cache().each([](engine::Asset& asset) {
    if (auto* clip = dynamic_cast<engine::AudioClip*>(&asset); clip && clip->loaded()) clip->unload();
  });
}

void JXAssetManager::RequestAtlas(const std::string& tag, AtlasCallback callback) {
  // If the atlas can be loaded now, the callback runs inside this call. Otherwise it waits until
  // LoadBundle calls ResolveSpriteAtlases.
  if (const auto atlas = Load<SpriteAtlas>(tag)) return callback(*atlas);
  pendingCallbacks_.set(tag, std::move(callback));
}

void JXAssetManager::ResolveSpriteAtlases(const engine::Bundle& bundle) {
  // Walks over a copy of the tags, because the loop removes entries and a callback may request
  // more atlases. A tag that this bundle lacks stays for a later one.
  for (const std::string& tag : std::vector<std::string>(pendingCallbacks_.keys())) {
    if (!bundle.contains(tag)) continue;
    const auto atlas = Load<SpriteAtlas>(tag);
    if (!atlas) continue;
    // Copied and removed before the call: if the callback requests the same tag again, its new
    // entry is not erased afterwards.
    const AtlasCallback callback = *pendingCallbacks_.find(tag);
    pendingCallbacks_.remove(tag);
    callback(*atlas);
  }
}

// ---- bundles ------------------------------------------------------------------------------------------------------

base::Task<bool> JXAssetManager::LoadBundle(std::string name, std::string path) {
  const std::shared_ptr<engine::BundleLoad> load = engine::Assets::current().open(path);
  const auto openTask = load->task();
  // The code after the wait uses members, so the wait is bound to the life of this manager.
  co_await base::within(life_, openTask);
  if (!load->bundle()) {
    Log::Error("The bundle {0} cannot be opened: {1}", name, load->error());
    co_return false;
  }
  bundles_.set(name, load->bundle());
  // While old bundles are still being retired, the cache is left alone; FinishUnloading then
  // clears it once for all of them.
  if (unloadingBundles_.empty()) ClearAssetCache(CachePolicy::EvictManually);  // it may have what was missing
  ResolveSpriteAtlases(*load->bundle());
  co_return true;
}

void JXAssetManager::UnloadBundle(std::string_view name) {
  const auto* bundle = bundles_.find(name);
  if (!bundle) return;
  engine::Assets::current().demote(*bundle);
  unloadingBundles_.push_back(*bundle);
  // `bundle` points into this map, so the removal comes after its last use. From here on
  // IsBundleLoaded is false for the name, though the bundle is still open.
  bundles_.remove(name);
}

// Assets cached by name may be outdated now; later lookups return the new ones.
void JXAssetManager::FinishUnloading() {
  if (unloadingBundles_.empty()) return;
  ClearAssetCache(CachePolicy::EvictManually);
  // The list is emptied before the first bundle is closed, so a later LoadBundle clears the cache
  // itself again. Unlike the destructor, this keeps assets that are in use.
  for (const auto& bundle : std::exchange(unloadingBundles_, {}))
    engine::Assets::current().close(bundle, engine::Unload::Keep);
}

// ---- texts --------------------------------------------------------------------------------------------------------

void JXAssetManager::RemoveLocale(const FileRef& file) {
  // Takes out one entry, so a file that was added twice remains once. An unknown file is ignored.
  const auto found = std::find(locales_.begin(), locales_.end(), file);
  if (found != locales_.end()) locales_.erase(found);
}

base::Task<> JXAssetManager::PreloadLocale(FileRef file) {
  const std::string path = file.FullPath(),
                    language = sdk::localization::DeviceLocaleCode(engine::deviceFacts().locale);
  // The language matches if its code occurs anywhere in the path: for "fr", texts/fr.bin is taken
  // and texts/it.bin is neither read nor added.
  if (preloaded_.contains(path) || path.find(language) == std::string::npos) co_return;
  const auto fetchTask = fetchBytes(path.find("://") == std::string::npos ? "file://" + path : path);
  if (const base::OptText bytes = co_await base::within(life_, fetchTask)) preloaded_.set(path, *bytes);
  // Added even if the fetch failed; OpenDelivered then reads the file itself.
  locales_.push_back(file);
}

std::vector<std::string> JXAssetManager::DeliveredFiles() const {
  std::vector<std::string> files;
  for (const FileRef& file : locales_) files.push_back(file.FullPath());
  return files;
}

std::optional<std::string> JXAssetManager::OpenDelivered(const std::string& path) const {
  for (const FileRef& file : locales_) {
    const std::string full = file.FullPath();
    // The given path may be just the end of the full one: texts/fr.bin matches
    // /data/r7/texts/fr.bin. If several files match, the one added first is used.
    if (!full.ends_with(path)) continue;
    const std::string* preloaded = preloaded_.find(full);
    return preloaded ? *preloaded : file.ReadAll();
  }
  return std::nullopt;
}

std::optional<std::string> JXAssetManager::LoadBuiltIn(const std::string& path) const {
  const std::string file = base::joinPath(builtInFolder_, path);
  return base::fileExists(file) ? std::optional(base::readFile(file)) : std::nullopt;
}

std::vector<std::string> JXAssetManager::BuiltInLocales() const {
  const std::string folder = base::joinPath(builtInFolder_, sdk::localization::StartupPackagePath(""));
  std::vector<std::string> codes;
  // Cut at the first dot: fr.json gives fr, and a name without a dot stays whole.
  for (const std::string& file : base::listFiles(folder)) codes.push_back(file.substr(0, file.find('.')));
  return codes;
}

// Static, so no manager's life bounds the wait: whatever the callbacks refer to must last until
// the answer comes.
base::Task<> JXAssetManager::LoadDataKilnWebRequest(std::string path, std::function<void(std::string bytes)> onSuccess,
                                                    std::function<void()> onFail) {
  const auto fetchTask = fetchBytes(std::move(path));
  base::OptText bytes = co_await fetchTask;
  if (bytes && onSuccess) onSuccess(std::move(*bytes));
  if (!bytes && onFail) onFail();
}

// ---- for developers -----------------------------------------------------------------------------------------------

void JXAssetManager::ToggleSlowLoadAssetWarning() { toggle(DisplaySlowAssetWarning, "JXAssetManagerLog"); }
void JXAssetManager::ToggleDebugTrackLoadedAssets() { toggle(DebugTrackLoadedAssets, "JXAssetManagerDebug"); }
void JXAssetManager::ToggleAssetGroups() { toggle(EnableAssetGroups, "JXAssetManagerAssetGroups"); }

void JXAssetManager::recordLoad(std::string_view path) {
  if (!DebugTrackLoadedAssets || DebugLoadState == DebugLoadingState::Default) return;
  const std::string name(path);
  // Load calls this before it loads; afterwards the asset could already be cached and would not
  // count as uncached.
  const bool isCached = CacheContains(path);
  if (DebugLoadState == DebugLoadingState::Preloading) {
    if (!isCached) DebugPreloadedAssets.add(name);
    return;
  }
  // Suppose bell was preloaded and gear was not: loading both now notes both as loaded, and gear
  // also as uncached.
  DebugLoadedAssets.add(name);
  if (!isCached) DebugUncachedAssets.add(name);
}

std::string JXAssetManager::DebugLogLoadedAssets(const std::string& prefix) {
  if (!DebugTrackLoadedAssets) return {};
  const std::string uncached = prefix + "Uncached assets=" + joinNames(DebugUncachedAssets);
  // Keeps the whole line with its prefix, not single names. ClearDebugLoadedAssets leaves this set
  // alone, so it gathers the results of several rounds.
  DebugAllUncachedAssets.add(uncached);
  return uncached + "\nLoaded assets=" + joinNames(DebugLoadedAssets) +
         "\nPreloaded assets=" + joinNames(DebugPreloadedAssets);
}

void JXAssetManager::ClearDebugLoadedAssets() {
  if (!DebugTrackLoadedAssets) return;
  for (auto* names : {&DebugLoadedAssets, &DebugPreloadedAssets, &DebugUncachedAssets}) *names = {};
}

}  // namespace game
