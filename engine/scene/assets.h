// Finds assets: first those already loaded, then bundles in the order in which they were opened, then built-in files. A
// path needs no extension; the requested type decides between several files. Moving a file to another folder breaks no
// older reference: if the full path is not found, its last part is searched for.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/tasks/life.h"
#include "engine/scene/asset.h"
#include "engine/scene/asset_cache.h"
#include "engine/scene/object.h"
#include "engine/scene/routine.h"

namespace engine {

// A place with files; it makes each asset once.
class AssetSource {
 public:
  virtual ~AssetSource() = default;
  const std::string& name() const { return name_; }
  bool contains(std::string_view path) const { return files_.count(std::string(path)) > 0; }
  std::vector<std::string> paths() const;

  // Null if no asset of that name is a T. For a component type, returns the component on a template's root.
  template <class T>
  Ref<T> load(std::string_view path);
  template <class F>
  bool loadAny(std::string_view path, F&& accept);  // offers what the files hold, until one is accepted

  Asset* load(const std::string& file);  // by its full name; throws if it is invalid

 protected:
  explicit AssetSource(std::string name) : name_(std::move(name)) {}
  virtual std::string read(const std::string& file) = 0;
  enum class FoundBy : uint8_t { Path, PathOrName };
  void addFile(const std::string& file, FoundBy foundBy);

 private:
  friend class AssetFileReader;
  friend class Assets;
  const std::string name_;
  std::unordered_map<std::string, std::vector<std::string>> files_;  // path without extension to files
  std::unordered_map<std::string, std::unique_ptr<Asset>> assets_;
  bool isIncomplete_ = false;  // an asset refers to one that no source has
};

using Bundle = AssetSource;

// A bundle that a worker opens: wait for it with co_yield.
class BundleLoad final : public Operation {
 public:
  bool done() const override { return task_.ended(); }
  const std::shared_ptr<Bundle>& bundle() const { return bundle_; }  // null if it could not be opened
  const std::string& error() const { return error_; }
  const base::Task<>& task() const { return task_; }  // ends when loading has finished

 private:
  friend class Assets;
  base::Task<> task_;
  std::shared_ptr<Bundle> bundle_;
  std::string error_;
};

enum class Unload { Keep, Destroy };  // whether assets from a closed bundle survive

class Assets {
 public:
  ~Assets();
  static Assets& current();

  void addFolder(const std::string& folder);  // for built-in content
  std::shared_ptr<BundleLoad> open(std::string path);
  void close(const std::shared_ptr<Bundle>& bundle, Unload mode);
  // Call before closing a bundle soon: until then it only supplies what no other source has.
  void demote(const std::shared_ptr<Bundle>& bundle);
  const std::vector<std::shared_ptr<Bundle>>& bundles() const { return bundles_; }

  // Searches all sources; null if missing. Throws BadFormat if the file is invalid.
  template <class T>
  Ref<T> load(std::string_view path, int tier = 0);
  AssetCache cache;
  template <class T>
  Ref<T> loadBuiltIn(std::string_view path);

  std::vector<std::string> builtInPaths() const;

  // For references inside files, whose type is known only at run time. False when missing.
  bool resolve(std::string_view path, const RefAccess& ref, void* to);

 private:
  friend class AssetSource;
  bool find(std::string_view path, int tier, const AssetCache::Accept& accept);
  bool findNamed(std::string_view name, int tier, const AssetCache::Accept& accept);
  void discardLoadedAssets();
  std::vector<std::shared_ptr<Bundle>> bundles_, demotedBundles_;
  std::vector<std::shared_ptr<AssetSource>> folders_;
  std::vector<std::unique_ptr<Asset>> retiredAssets_;  // of closed bundles; they live as long as the game
  base::Life life_;
};

// Writes a bundle, which is a zip file; for tools that pack content.
void writeBundle(const std::string& path, const std::vector<std::pair<std::string, std::string>>& files);
std::shared_ptr<Bundle> openBundle(const std::string& path);  // throws; any thread

namespace detail {
template <class T>
T* partOf(Asset& asset) {
  auto* original = dynamic_cast<Template*>(&asset);
  if constexpr (std::is_same_v<T, SceneObject>) {
    return original ? &original->root() : nullptr;
  } else if constexpr (std::is_base_of_v<Asset, T>) {
    return dynamic_cast<T*>(&asset);
  } else {
    return original ? original->root().template get<T>() : nullptr;
  }
}
}  // namespace detail

template <class F>
bool AssetSource::loadAny(std::string_view path, F&& accept) {
  const auto found = files_.find(std::string(path));
  if (found == files_.end()) return false;
  const std::vector<std::string> files = found->second;
  for (const std::string& file : files) {
    if (Asset* asset = load(file); asset && accept(*asset)) return true;
  }
  return false;
}

template <class T>
Ref<T> AssetSource::load(std::string_view path) {
  Ref<T> result;
  loadAny(path, [&](Asset& asset) {
    result = Ref<T>(detail::partOf<T>(asset));
    return static_cast<bool>(result);
  });
  return result;
}

template <class T>
Ref<T> Assets::load(std::string_view path, int tier) {
  Ref<T> found;
  find(path, tier, [&](Asset& asset) {
    found = Ref<T>(detail::partOf<T>(asset));
    return static_cast<bool>(found);
  });
  return found;
}

template <class T>
Ref<T> Assets::loadBuiltIn(std::string_view path) {
  for (const auto& folder : folders_) {
    if (Ref<T> found = folder->template load<T>(path)) return found;
  }
  return {};
}

template <class T>
Ref<T> load(std::string_view path) {
  return Assets::current().load<T>(path);
}

// Adds a fresh copy of a template below `parent`; null if the content lacks that template.
SceneObject* spawn(std::string_view path, SceneObject* parent);

}  // namespace engine
