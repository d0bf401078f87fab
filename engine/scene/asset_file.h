// Turns one authored file into its asset: a template of objects, or an object of a registered data class.
//
//   {"name": "Settings", "components": [{"type": "DialogTween", "InSeconds": 0.3,
//      "panel": {"node": 2}, "icon": {"asset": "ui/gear"}, "tapped": [{"node": 2, "call": "Close"}]}],
//    "children": [{"id": 2, "name": "Panel", "active": false, "use": "ui/panel"}]}
//
// The type of a component may also be a key of its own, which reads better if each type occurs once:
//
//   {"name": "Title", "Rect": {"anchors": "top"}, "Label": {"style": "title", "text": "Settings"}}
//
// References name a node by its id or its path of names from the root ("Panel/Row"), an asset by its path, or contain a
// data object directly. "use" inserts another template; its components are changed by naming their types again, and
// objects inside it with {"at": "Row/Icon", ...} among the children.
//
// Files may refer to each other in a loop: a screen that opens another, whose back button leads to the first. So a
// template first gets its objects, then their fields. A template that uses another one whose fields are still being
// read waits for them.
#pragma once

#include <memory>
#include <unordered_map>

#include "engine/scene/assets.h"
#include "engine/scene/authored.h"

namespace engine {

class AssetFileReader : public AuthoredReader, public std::enable_shared_from_this<AssetFileReader> {
 public:
  // Set while the game is played: a damaged file is skipped, and an unknown name costs only its own value, since files
  // may be older or newer than the program. Each is reported once. Off for authors, who need an error where the content
  // is loaded.
  inline static bool toleratesFaults = false;
  // In a mirrored interface, rotations are mirrored too.
  inline static bool mirrorsRotations = false;

  AssetFileReader(AssetSource& source, const std::string& file, std::string path)
      : AuthoredReader(source.name() + "/" + file), source_(source), key_(file), path_(std::move(path)) {}
  // The source knows the asset before its fields are read, so files may refer to each other.
  Asset& read(std::string_view text);

 protected:
  void readRef(const RefAccess& ref, void* to, const base::Value& from) override;
  void onUnknownName(const std::string& cause) override;

 private:
  static constexpr int kMaxNodeDepth = 64;
  static constexpr size_t kMaxObjects = 20'000;

  Asset& readTemplate();
  void readObjects();
  void readFieldsOfAll();
  void readFieldsNow();
  static void resumeReaders(std::vector<std::shared_ptr<AssetFileReader>>& readers);
  void discard();
  AssetFileReader* findBuilder(std::string_view path) const;  // the reader that is building that template's objects
  Asset& readData(const base::Value& value);
  std::unique_ptr<Asset> makeData(const base::Value& value, const AssetType*& type);
  void fillData(Asset& asset, const AssetType& type, const base::Value& value);
  SceneObject& build(const base::Value& node, SceneObject* parent, int depth);
  void applyNode(SceneObject& object, const base::Value& node, int depth);
  void addChildren(SceneObject& object, const base::Value& list, int depth);
  void readPose(Transform& transform, const base::Value& node);
  void addComponents(SceneObject& object, const base::Value& list);
  void addComponent(Component& component, const base::Value& fields);
  SceneObject& copyTemplate(const base::Value& path, SceneObject* parent);
  SceneObject* placeholderIfMissing(const base::Value& node, SceneObject* parent);
  Asset& addToSource(std::unique_ptr<Asset> asset);

  AssetSource& source_;
  const std::string key_, path_;
  base::Value value_;
  SceneObject* root_ = nullptr;
  std::unordered_map<int64_t, SceneObject*> ids_;
  std::vector<std::pair<Component*, const base::Value*>> unreadFields_;
  int assetCount_ = 0;
  // Copies whose originals get their fields later.
  std::vector<std::pair<const SceneObject*, SceneObject*>> earlyCopies_;
  std::vector<std::shared_ptr<AssetFileReader>> waitingForFields_;   // readers that wait for our fields
  std::vector<std::shared_ptr<AssetFileReader>> waitingForObjects_;  // readers that wait for our objects
  int awaitedTemplates_ = 0;
  size_t copiedObjects_ = 0;  // objects from other templates
};

}  // namespace engine
