// Assets and bundles by older names: a way to them that finds nothing by path, and what is known of an open bundle.
#pragma once

#include "engine/device/facts.h"
#include "engine/scene/world.h"
#include "game/shell/asset_manager.h"
#include "game/shell/bindable.h"
#include "sdk/tasks/logging/log.h"

namespace game {

class IProtoDatabase;

namespace forms {

// Where its switches for developers are kept, and the words that it was given.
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
struct QLocAssetLoader {  // delivered words go before built-in ones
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

// Nothing can be loaded by this way; what is loaded already can be found.
struct Resources {
  template <class T = engine::Asset>
  static engine::Ref<T> Load(std::string_view /*path*/) {
    return {};
  }
  template <class T>
  static std::vector<T*> FindObjectsOfTypeAll() {
    return engine::World::current().all<T>(engine::Search::All);
  }
  static void UnloadUnusedAssets() {}  // they go with their bundles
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
  std::shared_ptr<engine::Bundle> Bundle;  // none after `Clean`

  bool Contains(std::string_view name) const { return Bundle && Bundle->contains(name); }
  template <class T>
  engine::Ref<T> LoadAsset(std::string_view name) const {
    return Bundle ? Bundle->load<T>(name) : engine::Ref<T>();
  }
  void Clean() { engine::Assets::current().close(std::exchange(Bundle, nullptr), engine::Unload::Destroy); }
  static void PatchBundledShaderReferences(engine::SceneObject&) {}  // they are found by name
  static void PatchBundledSceneReferences(std::string_view /*sceneName*/) {}
};

// The server's name for the definitions of a build; those that are delivered bring their own.
struct ServerVersionInfo final : engine::Asset {
  std::string Label;
};

}  // namespace game

AUTHORED(ServerVersionInfo, Label);
