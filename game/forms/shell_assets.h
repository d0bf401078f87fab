// Promised names for assets and bundles: a loader that finds nothing by path, and facts about an open bundle.
#pragma once

#include "engine/device/facts.h"
#include "engine/scene/world.h"
#include "game/shell/asset_manager.h"
#include "game/shell/bindable.h"
#include "sdk/tasks/logging/log.h"

namespace game {

class IProtoDatabase;

namespace forms {

// The asset manager's developer switches and locale files.
struct JXAssetManager {
  static constexpr const char *kDebugTrackAssetsKey = "JXAssetManagerDebug",
                              *kDebugLogSlowAssetsKey = "JXAssetManagerLog",
                              *kEnableAssetGroups = "JXAssetManagerAssetGroups",
                              *kStartupLocPathInResources = "Localization/Startup", *kStartupLocPackageName = "Startup";
  template <class... A>
  static void Log(std::string_view format, const A&... args) {
    sdk::Log<game::JXAssetManager>::Info(format, args...);
  }
  template <class... A>
  static void LogWarning(std::string_view format, const A&... args) {
    sdk::Log<game::JXAssetManager>::Warn(format, args...);
  }
  template <class... A>
  static void LogError(std::string_view format, const A&... args) {
    sdk::Log<game::JXAssetManager>::Error(format, args...);
  }
  static std::vector<std::string> GetLocaleFiles(const game::JXAssetManager& assets, const std::string& localeCode) {
    return sdk::localization::LocaleFilesOf(assets, localeCode);
  }
  static std::optional<std::string> OpenLocaleStream(const game::JXAssetManager& assets, const std::string& path) {
    return assets.OpenDelivered(path);
  }
  static void OnGameDidLoad(const IProtoDatabase&) {}
};
struct QLocAssetLoader {  // downloaded texts first, then built-in ones
  static sdk::localization::StreamResult FindResource(const game::JXAssetManager& assets, const std::string& path) {
    return sdk::localization::FindLocaleResource(assets, path);
  }
};
struct KilnQLocAssetLoader {
  static sdk::localization::StreamResult FindResource(const game::JXAssetManager& assets, const std::string& path) {
    return sdk::localization::FindBuiltInResource(assets, path);
  }
};
struct DeviceLocale {
  static std::string GetDeviceLocaleCode() { return sdk::localization::DeviceLocaleCode(engine::deviceFacts().locale); }
  static std::string GetCultureIdByLanguage(std::string_view systemLanguage) {
    return sdk::localization::CultureIdByLanguage(systemLanguage);
  }
};

}  // namespace forms

// Loads nothing by path, but can find loaded objects and built-in assets.
struct Resources {
  template <class T = engine::Asset>
  static engine::Ref<T> Load(std::string_view /*path*/) {
    return {};
  }
  template <class T>
  static std::vector<T*> FindObjectsOfTypeAll() {
    return engine::World::current().all<T>(engine::Search::All);
  }
  static void UnloadUnusedAssets() {}  // assets are unloaded with their bundles
  template <class T>
  static engine::Ref<T> GetBuiltinResource(std::string_view path) {
    return engine::Assets::current().loadBuiltIn<T>(path);
  }
};

class LoadedBundle {
 public:
  LoadedBundle(std::string filename, std::shared_ptr<engine::Bundle> bundle, std::string prefix = {})
      : Filename(std::move(filename)), PrefixPath(std::move(prefix)), Bundle(std::move(bundle)) {
    if (PrefixPath.ends_with('/')) PrefixPath.pop_back();
  }
  const std::string Filename;
  std::string PrefixPath;
  std::shared_ptr<engine::Bundle> Bundle;  // null after `Clean`

  bool Contains(std::string_view name) const { return Bundle && Bundle->contains(name); }
  template <class T>
  engine::Ref<T> LoadAsset(std::string_view name) const {
    return Bundle ? Bundle->load<T>(name) : engine::Ref<T>();
  }
  void Clean() { engine::Assets::current().close(std::exchange(Bundle, nullptr), engine::Unload::Destroy); }
  static void PatchBundledShaderReferences(engine::SceneObject&) {}  // not needed: shaders are found by name
  static void PatchBundledSceneReferences(std::string_view /*sceneName*/) {}
};

// The server's name for a build's definitions; delivered definitions bring their own.
struct ServerVersionInfo final : engine::Asset {
  std::string Label;
};

}  // namespace game

AUTHORED(ServerVersionInfo, Label);
