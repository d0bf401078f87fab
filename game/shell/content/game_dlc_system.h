// A content system knows one family of the release's groups, and which of their files the game needs when.
#pragma once

#include "game/shell/content/content_config.h"
#include "sdk/content/batch.h"

namespace game {

enum class ManifestSufficiency {  // the worst answer counts
  ManifestSufficient,             // the present release will do
  NewManifestSufficient,          // only the new one will
  NeitherSufficient
};

class GameDLCSystem {
 public:
  using ConfigPtr = std::shared_ptr<const TavrinMatchDlcConfig>;
  virtual ~GameDLCSystem() = default;
  // Each may need nothing. The same batch again means that nothing changes.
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

// Without these the game cannot start: the definitions, and all that is always needed.
class GlobalDataDLCSystem final : public GameDLCSystem {
 public:
  static constexpr std::string_view kBaselineAssetGroup = "Baseline", kProtoDBAssetGroup = "ProtoDB";
  sdk::content::BatchPtr CreateTier0Batch(const ConfigPtr& config) override;
  sdk::content::BatchPtr CreateBatchForGameState(const ConfigPtr& config, const DlcGameState& state,
                                                 bool differentManifest) override;
  ManifestSufficiency CheckManifestSufficiencyForGameState(const sdk::content::Manifest* current,
                                                           const sdk::content::Manifest* fresh,
                                                           const DlcGameState& state) override;
  void OnBatchLoaded(const sdk::content::BatchPtr& batch) override { current_ = batch; }

 private:
  sdk::content::BatchPtr current_;
};

// What the player comes to later. Nobody waits for it: it arrives in the background.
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
  sdk::content::BatchPtr current_;
  base::OptText fetchedManifestHash_;
};

// Names the fonts of a language; so far the game comes with all of them.
class LanguageDLCSystem final : public GameDLCSystem {
 public:
  static std::string GetGroupNameForLocale(const std::string& locale);
};

// All that the group and those it needs consist of is on the device already.
bool CheckIfGroupIsLoadableWithoutDownload(const GameDLCSystem::ConfigPtr& config,
                                           const sdk::content::ManifestGroup& group);

}  // namespace game
