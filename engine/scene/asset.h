// Objects loaded from files, shared and never changed: templates, data, pictures, sounds. Hold them by Ref; after an
// unload the Ref is empty.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/scene/ref.h"

namespace engine {

class SceneObject;
struct AssetType;

class Asset : public Referable {
 public:
  Asset() : Referable(Kind::Asset) {}
  const std::string& path() const { return path_; }  // without extension
  std::string_view name() const;                     // the last part of the path
  const AssetType* type() const { return type_; }    // of authored data, else null
  virtual void onLoaded() {}                         // called when all authored fields are set

 private:
  friend class AssetSource;
  friend class AssetFileReader;
  friend std::unique_ptr<Asset> cloneData(const Asset& original);
  std::string path_;
  const AssetType* type_ = nullptr;
};

// A tree of objects read from a file. It is not in the scene; `spawn` and `copy` make the objects that live there.
class Template final : public Asset {
 public:
  ~Template() override;
  SceneObject& root() const { return *root_; }

 private:
  friend class AssetFileReader;
  SceneObject* root_ = nullptr;
};

// Classes of data, written as {"type": "BuildInfo", ...fields}. Registered at start.
struct AssetType {
  std::string_view name;
  const base::Record* record;
  std::unique_ptr<Asset> (*make)();
  void* (*recordAddress)(Asset&);

  static const AssetType* find(std::string_view name);
  static void add(const AssetType& type);
};

template <class T>
void registerAsset() {
  AssetType::add({base::typeOf<T>().shortName(), &base::recordOf<T>(), [] { return std::unique_ptr<Asset>(new T()); },
                  [](Asset& asset) -> void* { return static_cast<T*>(&asset); }});
}

// A copy of authored data that may be changed.
std::unique_ptr<Asset> cloneData(const Asset& original);

// Other kinds of files, by extension: ".png". The function gets the bytes and throws BadFormat if they are invalid.
using AssetDecoder = std::unique_ptr<Asset> (*)(const std::string& file, std::string bytes);
void registerAssetFile(std::string extension, AssetDecoder decode);
AssetDecoder findAssetDecoder(std::string_view extension);

// The bytes of a ".txt" or ".bytes" file as they are.
class TextAsset final : public Asset {
 public:
  explicit TextAsset(std::string bytes) : bytes(std::move(bytes)) {}
  const std::string bytes;
};

// Plain data of lower layers as an asset: load<SharedAsset<Texture>>("ui/gear")->value.
template <class T>
class SharedAsset final : public Asset {
 public:
  explicit SharedAsset(std::shared_ptr<T> value) : value(std::move(value)) {}
  const std::shared_ptr<T> value;
};

}  // namespace engine
