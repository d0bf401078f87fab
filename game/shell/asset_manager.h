// The delivered files that the game has open: its bundles, and the words of each language. What is in a bundle is found
// like everything else, by `engine::load`; the one that was opened first wins.
#pragma once

#include "base/tasks/life.h"
#include "engine/scene/assets.h"
#include "sdk/content/file_system.h"
#include "sdk/localization/localization_package.h"

namespace game {

class JXAssetManager final : public sdk::localization::LocaleAssets {
 public:
  explicit JXAssetManager(std::string builtInFolder) : builtIn_(std::move(builtInFolder)) {}
  ~JXAssetManager() override;  // the bundles go with all that was taken from them

  bool IsBundleLoaded(std::string_view name) const { return bundles_.contains(name); }
  base::Task<bool> LoadBundle(std::string name, std::string path);  // false: it cannot be opened
  void UnloadBundle(std::string_view name);                         // what was taken from it stays

  void AddLocale(const sdk::content::FileRef& file) { locales_.push_back(file); }
  void RemoveLocale(const sdk::content::FileRef& file);

  std::vector<std::string> DeliveredFiles() const override;
  std::optional<std::string> OpenDelivered(const std::string& path) const override;
  std::optional<std::string> LoadBuiltIn(const std::string& path) const override;

 private:
  const std::string builtIn_;
  base::OrderedMap<std::string, std::shared_ptr<engine::Bundle>> bundles_;
  std::vector<sdk::content::FileRef> locales_;
  base::Life life_;
};

}  // namespace game
