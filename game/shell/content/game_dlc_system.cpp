/*
 * Chooses the manifest groups that the game needs and collects them in batches, together with the
 * groups they depend on. The global and the progression system share batchOf and differ in the
 * groups they accept. The global one repeats its loaded batch while the manifest stays the same;
 * the progression one takes just the groups already on the device, unless the state asks about a
 * background release. Both rely on OnBatchLoaded to learn which batch is in use.
 */
#include "game/shell/content/game_dlc_system.h"

#include "base/text/text.h"

namespace game {

using namespace sdk::content;

bool IsOnDevice(const BatchEntry& entry) {
  // Compares existence and size, not content: with 600 of 1000 bytes stored, the file does not
  // count yet. A copy in the streaming assets counts whatever its size.
  const FileRef& file = entry.UncompressedFileRef;
  return (entry.StreamingAssetsFileRef && entry.StreamingAssetsFileRef->Exists()) ||
         (file.Exists() && file.Length() == entry.File.Size);
}

bool CheckIfGroupIsLoadableWithoutDownload(const GameDLCSystem::ConfigPtr& config, const ManifestGroup& group) {
  // This batch just lists files and is not handed to a downloader. If the list is empty, all_of is
  // true and the group counts as loadable.
  Batch batch(config, "CheckForLoadableFileBatch");
  batch.AddGroupAndDependencies(group);
  return std::ranges::all_of(batch.Entries(), [](const auto& entry) { return IsOnDevice(*entry); });
}

namespace {

template <class F>
BatchPtr batchOf(const GameDLCSystem::ConfigPtr& config, const char* name, F&& isWanted) {
  if (!config->Manifest) throw base::NotFound("There is no content manifest.");
  auto batch = std::make_shared<Batch>(config, name);
  for (const ManifestGroup* group : config->Manifest->Groups) {
    if (isWanted(*group)) batch->AddGroupAndDependencies(*group);
  }
  return batch;
}

bool belongsToStart(const ManifestGroup& group) {
  return group.Name == GlobalDataDLCSystem::kBaselineAssetGroup ||
         group.Name == GlobalDataDLCSystem::kProtoDBAssetGroup;
}
bool belongsToProgression(const ManifestGroup& group) {
  return group.Name.starts_with(SceneProgressionDLCSystem::ManifestGroupPrefix);
}

bool requiresUpdate(const Manifest& manifest) {
  const ManifestGroup* baseline = manifest.GetGroupByName(GlobalDataDLCSystem::kBaselineAssetGroup);
  // Without a baseline group or without this key, the update is optional.
  const base::Value* required = baseline ? baseline->Meta.find("requiredUpdate") : nullptr;
  return required && required->asBool();
}

}  // namespace

BatchPtr GlobalDataDLCSystem::CreateTier0Batch(const ConfigPtr& config) {
  return batchOf(config, "GlobalDataDLCSystemTier0", belongsToStart);
}

BatchPtr GlobalDataDLCSystem::CreateBatchForGameState(const ConfigPtr& config, const DlcGameState&,
                                                      bool differentManifest) {
  return differentManifest ? batchOf(config, "GlobalDataDLCSystemProgress", belongsToStart) : currentBatch_;
}

// Never replaces a release by an older one: the installed release may be newer than the host's.
ManifestSufficiency GlobalDataDLCSystem::CheckManifestSufficiencyForGameState(const Manifest* current,
                                                                              const Manifest* fresh,
                                                                              const DlcGameState&) {
  // A release of the same age with another hash counts as newer, and without a current release any
  // fresh one does. Being newer is not enough, though: its baseline group must also demand the
  // update.
  const bool isNewer = fresh && (!current || (!fresh->IsOlderThan(*current) && fresh->Hash != current->Hash));
  return isNewer && requiresUpdate(*fresh) ? ManifestSufficiency::NewManifestSufficient
                                           : ManifestSufficiency::ManifestSufficient;
}

BatchPtr SceneProgressionDLCSystem::CreateBatchForGameState(const ConfigPtr& config, const DlcGameState& state, bool) {
  return batchOf(config, "GameState SceneProgression", [&](const ManifestGroup& group) {
    return belongsToProgression(group) &&
           (state.BackgroundDownloadManifest || CheckIfGroupIsLoadableWithoutDownload(config, group));
  });
}

BatchPtr SceneProgressionDLCSystem::GetBatchForBackgroundFetch(const ConfigPtr& config) {
  if (!config->Manifest || config->Manifest->Hash == fetchedManifestHash_) return nullptr;
  // Remembered before the download, so that repeated calls do not offer the same release again.
  // OnBackgroundBatchComplete forgets it after an error.
  fetchedManifestHash_ = config->Manifest->Hash;
  const BatchPtr batch = batchOf(config, "Background SceneProgression", belongsToProgression);
  return batch->Entries().empty() ? nullptr : batch;
}

void SceneProgressionDLCSystem::OnBatchLoaded(const BatchPtr& batch) {
  // The coordinator passes the old batch object again if its files are unchanged, so comparing
  // pointers is enough to stay silent then.
  if (batch != currentBatch_) SceneProgressionDLCBatchLoaded.raise();
  currentBatch_ = batch;
}

void SceneProgressionDLCSystem::OnBackgroundBatchComplete(const BatchPtr& batch) {
  if (batch->EncounteredErrors()) fetchedManifestHash_.reset();  // try again
}

std::string LanguageDLCSystem::GetGroupNameForLocale(const std::string& locale) {
  // For example, "en-US" gives "fonts_en-us".
  return "fonts_" + base::lowerInvariant(locale);
}

}  // namespace game
