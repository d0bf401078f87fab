/*
 * Brings downloaded files into the running game and takes them out again, with separate loaders
 * for asset bundles, locale files and definitions. Locale files and definitions are first compared
 * with the hash in the manifest, if it has one; a bundle is judged by whether it loads. Damage or
 * a failed load ends in a RestartRequiredException. Definitions are replaced in place, so during a
 * session the transaction processor runs the exchange.
 */
#include "game/shell/content/file_loaders.h"

#include "base/io/files.h"
#include "engine/ui/theme.h"
#include "game/data/definitions/proto_database.h"
#include "game/shell/asset_manager.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/content/hash_util.h"

namespace game {

using sdk::content::FileRef;
using sdk::content::HashUtil;
using sdk::content::ManifestFile;

namespace {

// Up to here only the file's size was checked. The restart checks every byte and downloads damaged files again.
void throwIfDamaged(const FileRef& file, const ManifestFile& entry) {
  // An entry without a hash passes, and so does a missing file, which is left to the loader. Case
  // is ignored because hex digits may be written either way.
  if (entry.Hash && file.Exists() &&
      !base::equalIgnoringCase(HashUtil::ComputeSHA1HashString(base::readFile(file.FullPath())), *entry.Hash))
    throw RestartRequiredException("The file " + file.Path() + " is damaged.");
}

}  // namespace

base::Task<> AssetBundleLoader::LoadFile(FileRef file, const ManifestFile&) {
  if (assets_.IsBundleLoaded(file.Path())) co_return;
  const auto loading = assets_.LoadBundle(file.Path(), file.FullPath());
  if (!co_await loading) throw RestartRequiredException("The bundle " + file.Path() + " cannot be loaded.");
}

void AssetBundleLoader::UnloadFile(const FileRef& file) { assets_.UnloadBundle(file.Path()); }
void AssetBundleLoader::AfterLoadComplete() {
  assets_.FinishUnloading();
  engine::Theme::use("ui/theme");  // that of the release
}

base::Task<> LocalizationLoader::LoadFile(FileRef file, const ManifestFile& entry) {
  throwIfDamaged(file, entry);
  assets_.AddLocale(file);
  return base::finished();
}

void LocalizationLoader::UnloadFile(const FileRef& file) { assets_.RemoveLocale(file); }

void ProtoDBLoader::LoadProtoDbFile(const std::string& path) {
  db_.Clear();
  // The old definitions are already gone here, so after a failed read there is nothing to fall
  // back on. The count grows only after success.
  if (!db_.LoadFile(path)) throw RestartRequiredException("The definitions in " + path + " cannot be read.");
  ProtoDBLoadCount.SetValue(ProtoDBLoadCount.Value() + 1);
}

base::Task<> ProtoDBLoader::LoadFile(FileRef file, const ManifestFile& entry) {
  throwIfDamaged(file, entry);
  const base::OptText version = GetServerVerionFromManifestFile(entry);
  // Without a processor there is no session to wait for, and the definitions are replaced at once.
  if (ClientTransactionProcessor* processor = processor_ ? processor_() : nullptr) {
    const auto load = [this, path = file.FullPath()] {
      LoadProtoDbFile(path);
      return base::finished();
    };
    const auto switching = processor->SwitchServerLabelAsync(version, load);
    co_await base::within(life_, switching);
  } else {
    LoadProtoDbFile(file.FullPath());
  }
  // Set only after the exchange, so a failed load does not announce a version that was never
  // loaded.
  ServerVersion = version;
}

base::OptText ProtoDBLoader::GetServerVerionFromManifestFile(const ManifestFile& entry) {
  const base::Value* version = entry.Meta.find<base::Kind::Text>(kServerVersionInfoKey);
  return version ? base::OptText(std::string(version->asText())) : std::nullopt;
}

}  // namespace game
