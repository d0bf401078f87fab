// Load downloaded files into the running game and unload them again. A file's extension selects its loader.
#pragma once

#include "base/tasks/life.h"
#include "game/data/observable/observable.h"
#include "game/shell/content/content_config.h"

namespace game {

class ClientTransactionProcessor;
class JXAssetManager;
class ProtoDatabase;

// The running game cannot load the new content and must restart.
class RestartRequiredException : public base::Error {
 public:
  using Error::Error;
  std::string_view name() const noexcept override { return "RestartRequiredException"; }
};

class DlcFileLoader {
 public:
  explicit DlcFileLoader(std::string extensionToLoad) : extension_(std::move(extensionToLoad)) {}
  virtual ~DlcFileLoader() = default;
  bool CanLoadFile(const sdk::content::ManifestFile& file) const { return file.Path.ends_with(extension_); }
  virtual base::Task<> LoadFile(sdk::content::FileRef file, const sdk::content::ManifestFile& entry) = 0;
  virtual void UnloadFile(const sdk::content::FileRef& file) = 0;
  virtual void AfterLoadComplete() {}  // called once after all files of a change were loaded and unloaded

 private:
  const std::string extension_;
};

class AssetBundleLoader final : public DlcFileLoader {
 public:
  explicit AssetBundleLoader(JXAssetManager& assets) : DlcFileLoader(".bundle"), assets_(assets) {}
  base::Task<> LoadFile(sdk::content::FileRef file, const sdk::content::ManifestFile& entry) override;
  void UnloadFile(const sdk::content::FileRef& file) override;
  void AfterLoadComplete() override;

 private:
  JXAssetManager& assets_;
};

class LocalizationLoader final : public DlcFileLoader {
 public:
  LocalizationLoader(JXAssetManager& assets, std::function<void()> reloadLocaleStrings)
      : DlcFileLoader(".bytes"), assets_(assets), reload_(std::move(reloadLocaleStrings)) {}
  base::Task<> LoadFile(sdk::content::FileRef file, const sdk::content::ManifestFile& entry) override;
  void UnloadFile(const sdk::content::FileRef& file) override;
  void AfterLoadComplete() override {
    if (reload_) reload_();
  }

 private:
  JXAssetManager& assets_;
  const std::function<void()> reload_;
};

// Fills the shared database of definitions in place. During a session it waits until no action is running.
class ProtoDBLoader final : public DlcFileLoader {
 public:
  static constexpr const char* kServerVersionInfoKey = "serverVersionInfo";
  ProtoDBLoader(ProtoDatabase& db, std::function<ClientTransactionProcessor*()> processor)
      : DlcFileLoader(".protodb"), db_(db), processor_(std::move(processor)) {}

  base::OptText ServerVersion;              // the server's name for the current definitions
  Observable<int32_t> ProtoDBLoadCount{0};  // experiments are applied again whenever it grows
  base::Task<> LoadFile(sdk::content::FileRef file, const sdk::content::ManifestFile& entry) override;
  void UnloadFile(const sdk::content::FileRef&) override {}  // the next definitions replace them entirely
  void LoadProtoDbFile(const std::string& path);
  static base::OptText GetServerVerionFromManifestFile(const sdk::content::ManifestFile& entry);  // public for tools

 private:
  ProtoDatabase& db_;
  const std::function<ClientTransactionProcessor*()> processor_;  // returns null before the session
  base::Life life_;
};

}  // namespace game
