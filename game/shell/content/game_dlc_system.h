// A content system knows one family of the release's file groups, and when the game needs which of their files.
#pragma once

#include "game/shell/content/content_config.h"
#include "sdk/content/batch.h"

namespace game {

enum class ManifestSufficiency {  // the worst answer counts
  ManifestSufficient,             // the current release is enough
  NewManifestSufficient,          // only the new one is enough
  NeitherSufficient
};

class GameDLCSystem {
 public:
  using ConfigPtr = std::shared_ptr<const TavrinMatchDlcConfig>;
  virtual ~GameDLCSystem() = default;
  // Each may return null if nothing is needed. Returning the same batch again means no change.
  virtual sdk::content::BatchPtr CreateTier0Batch(const ConfigPtr&) { return nullptr; }
  virtual sdk::content::BatchPtr CreateBatchForGameState(const ConfigPtr&, const DlcGameState&,
                                                         bool /*differentManifest*/) {
    return nullptr;
  }
  virtual sdk::content::BatchPtr GetBatchForBackgroundFetch(const ConfigPtr&) { return nullptr; }
  virtual ManifestSufficiency CheckManifestSufficiencyForGameState(const sdk::content::Manifest* /*current*/,
                                                                   const sdk::content::Manifest* /*fresh*/,
                                                                   const DlcGameState&) {
    return ManifestSufficiency::ManifestSufficient;
  }
  virtual void OnBatchLoaded(const sdk::content::BatchPtr&) {}
  virtual void OnBackgroundBatchComplete(const sdk::content::BatchPtr&) {}
};

// Files without which the game cannot start: the definitions, and everything that is always needed.
class GlobalDataDLCSystem final : public GameDLCSystem {
 public:
  static constexpr std::string_view kBaselineAssetGroup = "Baseline", kProtoDBAssetGroup = "ProtoDB";
  sdk::content::BatchPtr CreateTier0Batch(const ConfigPtr& config) override;
  sdk::content::BatchPtr CreateBatchForGameState(const ConfigPtr& config, const DlcGameState& state,
                                                 bool differentManifest) override;
  ManifestSufficiency CheckManifestSufficiencyForGameState(const sdk::content::Manifest* current,
                                                           const sdk::content::Manifest* fresh,
                                                           const DlcGameState& state) override;
  void OnBatchLoaded(const sdk::content::BatchPtr& batch) override { currentBatch_ = batch; }

 private:
  sdk::content::BatchPtr currentBatch_;
};

// Content for later in the game. Nothing waits for it: it is downloaded in the background.
class SceneProgressionDLCSystem final : public GameDLCSystem {
 public:
  static constexpr std::string_view ManifestGroupPrefix = "SceneProgression";
  base::Event<> SceneProgressionDLCBatchLoaded;
  sdk::content::BatchPtr CreateBatchForGameState(const ConfigPtr& config, const DlcGameState& state,
                                                 bool differentManifest) override;
  sdk::content::BatchPtr GetBatchForBackgroundFetch(const ConfigPtr& config) override;
  void OnBatchLoaded(const sdk::content::BatchPtr& batch) override;
  void OnBackgroundBatchComplete(const sdk::content::BatchPtr& batch) override;

 private:
  sdk::content::BatchPtr currentBatch_;
  base::OptText fetchedManifestHash_;
};

// Names the font group of a language; so far the game is installed with all fonts.
class LanguageDLCSystem final : public GameDLCSystem {
 public:
  static std::string GetGroupNameForLocale(const std::string& locale);
};

bool IsOnDevice(const sdk::content::BatchEntry& entry);
// True if all files of the group and of the groups that it needs are on the device.
bool CheckIfGroupIsLoadableWithoutDownload(const GameDLCSystem::ConfigPtr& config,
                                           const sdk::content::ManifestGroup& group);

}  // namespace game
