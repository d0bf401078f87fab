/*
 * Finds an asset by its path and makes it on first use. A request hands an accept callback down
 * through find, findNamed and loadAny to a source's load, which returns the kept asset or reads
 * and builds one. The callback tests each candidate and also stores the result, so a refusal
 * simply moves the search on to the next file. Bundles are opened on a worker and join the search
 * when that ends. Opening or closing one may move loaded assets to a retired list, where old
 * pointers to them stay good.
 */
#include "engine/scene/assets.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "engine/scene/app.h"
#include "engine/scene/asset_file.h"
#include "engine/scene/copying.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"

namespace engine {

std::string_view Asset::name() const { return base::fileName(path_); }

Template::~Template() {
  // A template can end without a root, and then there is nothing to delete.
  if (root_) World::deleteTemplate(*root_);
}

// ---- kinds --------------------------------------------------------------------------------------------------------

static std::unordered_map<std::string_view, AssetType>& assetTypes() {
  // Made on first use, so types can be added while other static objects are still being
  // constructed.
  static std::unordered_map<std::string_view, AssetType> types;
  return types;
}

const AssetType* AssetType::find(std::string_view name) {
  const auto found = assetTypes().find(name);
  return found == assetTypes().end() ? nullptr : &found->second;
}

// The key only views the text of type.name, which must therefore outlive the registry. Adding the
// same name and record again is harmless and keeps the first entry; the same name with another
// record throws.
void AssetType::add(const AssetType& type) {
  const auto [it, added] = assetTypes().emplace(type.name, type);
  if (!added && it->second.record != type.record) {
    throw base::BadOperation("Two asset classes are called " + std::string(type.name) + ".");
  }
}

// Builds a new object through the type, then copies the fields in its record. onLoaded comes last,
// so it sees the copied fields and the path.
std::unique_ptr<Asset> cloneData(const Asset& original) {
  const AssetType* type = original.type_;
  if (!type) throw base::BadArgument(original.path_ + " is not an authored asset.");
  std::unique_ptr<Asset> copied = type->make();
  copied->path_ = original.path_;
  copied->type_ = type;
  detail::copyFields(*type->record, type->recordAddress(*copied), type->recordAddress(const_cast<Asset&>(original)));
  copied->onLoaded();
  return copied;
}

static std::unordered_map<std::string, AssetDecoder>& decoders() {
  static std::unordered_map<std::string, AssetDecoder> registry;
  return registry;
}

void registerAssetFile(std::string extension, AssetDecoder decode) { decoders()[std::move(extension)] = decode; }

AssetDecoder findAssetDecoder(std::string_view extension) {
  const auto found = decoders().find(std::string(extension));
  return found == decoders().end() ? nullptr : found->second;
}

// ---- sources ------------------------------------------------------------------------------------------------------

static std::string withoutExtension(const std::string& file) {
  return file.substr(0, file.size() - base::extension(file).size());
}

// With PathOrName, "icons/sword.png" is listed under "icons/sword" and "sword"; with Path, only
// under the first. Files that share a key stay in the order of adding, which is the order in which
// loadAny offers them.
void AssetSource::addFile(const std::string& file, FoundBy foundBy) {
  const std::string path = withoutExtension(file);
  files_[path].push_back(file);
  const std::string bareName(base::fileName(path));
  if (foundBy == FoundBy::PathOrName && bareName != path) files_[bareName].push_back(file);
}

std::vector<std::string> AssetSource::paths() const {
  std::vector<std::string> result;
  for (const auto& [path, files] : files_) result.push_back(path);
  std::sort(result.begin(), result.end());
  return result;
}

Asset* AssetSource::load(const std::string& file) {
  // A null entry counts as found: a file that failed before gives null again without another read.
  if (const auto found = assets_.find(file); found != assets_.end()) return found->second.get();
  const std::string_view extension = base::extension(file);
  if (extension == ".json") {
    try {
      return &std::make_shared<AssetFileReader>(*this, file, withoutExtension(file))->read(read(file));
    } catch (const base::BadFormat& error) {
      // Without tolerance the error reaches the caller and no null is kept here.
      if (!AssetFileReader::toleratesFaults) throw;
      reportWarning(error.message() + " It is skipped.");
      return (assets_[file] = nullptr).get();
    }
  }
  const AssetDecoder decode = findAssetDecoder(extension);
  if (!decode) return nullptr;  // unknown file type
  std::unique_ptr<Asset> asset;
  try {
    asset = decode(name_ + "/" + file, read(file));
  } catch (const base::BadFormat& error) {  // like a missing file: it must not keep the game from starting
    reportWarning(name_ + "/" + file + " is damaged: " + error.message());
    return (assets_[file] = nullptr).get();
  }
  // For "ui/icon.png" in the folder "content" the decoder got "content/ui/icon.png", while the
  // asset's path is "ui/icon". It is set before onLoaded, which can then rely on it.
  asset->path_ = withoutExtension(file);
  asset->onLoaded();
  return (assets_[file] = std::move(asset)).get();
}

namespace {

class Folder final : public AssetSource {
 public:
  // Files are listed once, here; one that appears on disk later is not found.
  explicit Folder(const std::string& path) : AssetSource(path) { gather(""); }

 protected:
  std::string read(const std::string& file) override { return base::readFile(base::joinPath(name(), file)); }

 private:
  void gather(const std::string& subfolder) {
    const std::string folder = subfolder.empty() ? name() : base::joinPath(name(), subfolder);
    for (const std::string& file : base::listFiles(folder))
      addFile(subfolder.empty() ? file : subfolder + "/" + file, FoundBy::Path);
    for (const std::string& inner : base::listFolders(folder))
      gather(subfolder.empty() ? inner : subfolder + "/" + inner);
  }
};

}  // namespace

// ---- everything ---------------------------------------------------------------------------------------------------

Assets::~Assets() {
  for (const auto* list : {&bundles_, &demotedBundles_}) {
    for (const auto& bundle : *list) bundle->assets_.clear();  // other owners may keep the bundle alive
  }
}

Assets& Assets::current() { return App::current().assets(); }

void Assets::addFolder(const std::string& folder) { folders_.push_back(std::make_shared<Folder>(folder)); }

// Parameters are taken by value, as the coroutine goes on after its caller has returned. An
// exception from the worker becomes a text, so deliver gets either a bundle and an empty error, or
// null and the cause.
static base::Task<> finishOpening(base::LifeRef life, std::string path,
                                  std::function<void(std::shared_ptr<Bundle>, std::string)> deliver) {
  auto openTask = base::Pool::run([path] { return openBundle(path); });
  std::shared_ptr<Bundle> bundle;
  std::string error;
  try {
    auto opened = base::within(life, openTask);
    bundle = co_await opened;
  } catch (const std::exception& exception) {
    error = exception.what();
  }
  deliver(std::move(bundle), std::move(error));
}

std::shared_ptr<BundleLoad> Assets::open(std::string path) {
  auto load = std::make_shared<BundleLoad>();
  load->task_ =
      finishOpening(life_.ref(), std::move(path), [this, load](std::shared_ptr<Bundle> bundle, std::string error) {
        // It may have what others lack.
        if (bundle && std::ranges::any_of(bundles_, [](const auto& other) { return other->isIncomplete_; }))
          discardLoadedAssets();
        if (bundle) bundles_.push_back(bundle);
        // Both results are stored inside the task, so they are in place by the time done() is
        // true.
        load->bundle_ = std::move(bundle);
        load->error_ = std::move(error);
      });
  return load;
}

// Assets of the open bundles are made again when they are next needed.
void Assets::discardLoadedAssets() {
  // Only open bundles are emptied; demoted ones and built-in folders keep their assets.
  for (const auto& bundle : bundles_) {
    for (auto& [file, asset] : bundle->assets_) retiredAssets_.push_back(std::move(asset));
    // The moved entries are null now, and load would take them for files that failed, so they must
    // go.
    bundle->assets_.clear();
    bundle->isIncomplete_ = false;
  }
}

void Assets::close(const std::shared_ptr<Bundle>& bundle, Unload mode) {
  if (!bundle) return;
  if (mode == Unload::Keep) {
    // A demoted bundle is not in bundles_, so the call below would miss its assets.
    for (auto& [file, asset] : bundle->assets_) retiredAssets_.push_back(std::move(asset));
    discardLoadedAssets();  // other bundles may refer to its assets
  }
  bundle->assets_.clear();
  bundle->files_.clear();
  const std::shared_ptr closed = bundle;  // it may be an element of these lists
  std::erase(bundles_, closed);
  std::erase(demotedBundles_, closed);
}

// A bundle that is not in the open list, or was demoted before, is left as it is.
void Assets::demote(const std::shared_ptr<Bundle>& bundle) {
  const std::shared_ptr demoted = bundle;
  if (std::erase(bundles_, demoted) > 0) demotedBundles_.push_back(demoted);
}

bool Assets::findNamed(std::string_view name, int tier, const AssetCache::Accept& accept) {
  if (cache.find(name, accept)) return true;
  const auto take = [&](Asset& asset) {
    if (!accept(asset)) return false;
    cache.keep(name, asset, tier);
    return true;
  };
  // Demoted bundles come after the open ones, but still before the built-in folders.
  for (const auto* list : {&bundles_, &demotedBundles_}) {
    // Each pass reads the size anew and holds its own pointer to the bundle, so the loop stays
    // valid if loading changes the list.
    for (size_t i = 0; i < list->size(); ++i) {
      if (std::shared_ptr((*list)[i])->loadAny(name, take)) return true;
    }
  }
  // Folders list files without extension, so "ui/icon.png" is tried again as "ui/icon". The
  // extension then no longer counts: "ui/icon.jpg" would be offered too.
  const std::string_view bareName = name.substr(0, name.size() - base::extension(name).size());
  for (const auto& folder : folders_) {
    if (folder->loadAny(name, take) || (bareName != name && folder->loadAny(bareName, take))) return true;
  }
  return false;
}

bool Assets::find(std::string_view path, int tier, const AssetCache::Accept& accept) {
  if (findNamed(path, tier, accept)) return true;
  const std::string_view last = base::fileName(path);
  // A hit for "icon" from "old/ui/icon" is cached as "icon", so the full path is still searched
  // for first next time. Folders list only full paths, so there this step finds just top-level
  // files.
  return last != path && !last.empty() && findNamed(last, tier, accept);
}

std::vector<std::string> Assets::builtInPaths() const {
  std::vector<std::string> result;
  for (const auto& folder : folders_) {
    // Sorted within each folder only; a path that two folders share appears twice.
    for (std::string& path : folder->paths()) result.push_back(std::move(path));
  }
  return result;
}

SceneObject* spawn(std::string_view path, SceneObject* parent) {
  const Ref<SceneObject> original = load<SceneObject>(path);
  return original ? &copy(*original, parent, Attach::Fresh) : nullptr;
}

// A reference takes the asset itself if set accepts it, else the template's root object, else the
// first fitting component on that root. Parts of child objects are not tried.
static bool assignReference(Asset& asset, const RefAccess& ref, void* to) {
  if (ref.set(to, &asset)) return true;
  auto* original = dynamic_cast<Template*>(&asset);
  if (!original) return false;
  if (ref.set(to, &original->root())) return true;
  for (const auto& component : original->root().components()) {
    if (ref.set(to, component.get())) return true;
  }
  return false;
}

bool Assets::resolve(std::string_view path, const RefAccess& ref, void* to) {
  return find(path, 0, [&](Asset& asset) { return assignReference(asset, ref, to); });
}

}  // namespace engine
