#include "game/shell/asset_manager.h"

#include <algorithm>

#include "base/io/files.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using sdk::content::FileRef;

JXAssetManager::~JXAssetManager() {
  for (const auto& [name, bundle] : bundles_) engine::Assets::current().close(bundle, engine::Unload::Destroy);
}

base::Task<bool> JXAssetManager::LoadBundle(std::string name, std::string path) {
  const std::shared_ptr<engine::BundleLoad> load = engine::Assets::current().open(path);
  const auto opening = load->task();
  co_await base::within(life_, opening);
  if (!load->bundle()) {
    sdk::Log<JXAssetManager>::Error("The bundle {0} cannot be opened: {1}", name, load->error());
    co_return false;
  }
  bundles_.set(name, load->bundle());
  co_return true;
}

void JXAssetManager::UnloadBundle(std::string_view name) {
  const auto* bundle = bundles_.find(name);
  if (!bundle) return;
  engine::Assets::current().close(*bundle, engine::Unload::Keep);
  bundles_.remove(name);
}

void JXAssetManager::RemoveLocale(const FileRef& file) {
  const auto found = std::find(locales_.begin(), locales_.end(), file);
  if (found != locales_.end()) locales_.erase(found);
}

std::vector<std::string> JXAssetManager::DeliveredFiles() const {
  std::vector<std::string> files;
  for (const FileRef& file : locales_) files.push_back(file.FullPath());
  return files;
}

std::optional<std::string> JXAssetManager::OpenDelivered(const std::string& path) const {
  for (const FileRef& file : locales_) {
    if (file.FullPath().ends_with(path)) return file.ReadAll();
  }
  return std::nullopt;
}

std::optional<std::string> JXAssetManager::LoadBuiltIn(const std::string& path) const {
  const std::string file = base::joinPath(builtIn_, path);
  return base::fileExists(file) ? std::optional(base::readFile(file)) : std::nullopt;
}

}  // namespace game
