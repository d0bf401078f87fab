/*
 * Checks a release for damage and gaps, and returns a sentence about the first fault found.
 * ReleaseContent first collects assets, the references between them, definitions and texts from
 * the files; only then does findFault search them, since one file may name what another holds. Its
 * search starts from the city's scene and the assets that definitions name, and follows the
 * references found in the bundles' JSON. Last, the definitions are compared with those in use.
 */
#include "game/release_check/release_check.h"

#include <algorithm>

#include "base/data/json.h"
#include "base/io/files.h"
#include "base/io/stream.h"
#include "base/io/zip.h"
#include "engine/draw/mesh.h"
#include "engine/scene/bundle.h"
#include "engine/scene/component_type.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/presentation.h"
#include "game/data/records/quest.h"
#include "sdk/localization/package_file.h"

namespace game {

namespace {

constexpr const char* kCityScene = "scenes/City";

// Records that saves name. Without its last finished quest, a player's story would end.
constexpr std::string_view kSavedKinds[] = {"ProtoBuff",     "ProtoBuilding",        "ProtoCitizen",
                                            "ProtoCityItem", "ProtoCritter",         "ProtoInventoryItem",
                                            "ProtoProject",  "ProtoProjectSchedule", "ProtoQuest"};

class ReleaseContent {
 public:
  // Assets of the game itself count as present from the start, so a release may refer to them.
  explicit ReleaseContent(const std::set<std::string>& builtIn) : isInGame_(!builtIn.empty()), assets_(builtIn) {}

  // The ending decides how a file is read; a file with another ending is ignored. A failed load
  // becomes an exception, so that FindReleaseFault can name the file.
  void add(const std::string& file) {
    if (file.ends_with(".bundle")) addBundle(file);
    if (file.ends_with(".protodb") && !db_.LoadStream(base::readFile(file))) throw base::BadFormat("no definitions");
    if (!file.ends_with(".bytes")) return;
    auto texts = sdk::localization::ReadPackage(base::readFile(file));
    if (!texts.IsSuccessful()) throw base::BadFormat("no texts");
    texts_.push_back(texts.SuccessValue());
  }

  // Looks up the saved kinds' records by id, so a renamed quest counts as a removed one. Without
  // readable definitions in use there is nothing to compare, and no fault.
  base::OptText findRemoved(const std::string& definitionsInUse) const {
    ProtoDatabase inUse;
    if (definitionsInUse.empty() || !inUse.LoadStream(definitionsInUse)) return std::nullopt;
    for (const ProtoData& record : inUse.GetDataByType<ProtoData>()) {
      const bool isSaved = std::ranges::find(kSavedKinds, record.TypeName()) != std::end(kSavedKinds);
      if (isSaved && !db_.GetDataByTypeAndId<ProtoData>(record.id))
        return "\"" + record.id + "\" was removed or renamed, but players' cities still name it. Put it back.";
    }
    return std::nullopt;
  }

  // Names, texts and goals are checked even while files are still to come, but missing assets only
  // if `isWhole` is set. The city's scene must be there in both cases.
  base::OptText findFault(bool isWhole) const {
    if (!db_.IsLoaded().Value()) return "There are no definitions.";
    if (!assets_.contains(kCityScene)) return "The city's scene is missing.";
    std::set<std::string> wantedAssets = {kCityScene};
    for (const ProtoPrefab& screen : db_.GetDataByType<ProtoPrefab>()) wantedAssets.insert(screen.prefabPath);
    for (const ProtoBuilding& building : db_.GetDataByType<ProtoBuilding>()) {
      const std::string& assetPath = building.ConstructionData.BuildingAssetPath;
      if (assetPath.empty()) continue;  // bare land
      if (!hasText(building.id + "_name")) return "\"" + building.id + "\" has no name.";
      wantedAssets.insert(assetPath);
    }
    for (const ProtoQuest& quest : db_.GetDataByType<ProtoQuest>()) {
      // Quests may share a text through locKey; one without it uses its own id, so "q1" needs
      // "q1_directive".
      const std::string& key = quest.locKey.empty() ? quest.id : quest.locKey;
      if (!hasText(key + "_directive")) return "\"" + quest.id + "\" has no text.";
      if (!base::isDeclared(quest.goalType)) return "\"" + quest.id + "\" needs a newer version of the game.";
    }
    if (!isWhole) return std::nullopt;
    // A release may hold unused files that refer to nothing, so only what the city, its screens and its buildings lead
    // to counts.
    for (std::set<std::string> seen; !wantedAssets.empty();) {
      const std::string path = wantedAssets.extract(wantedAssets.begin()).value();
      // Keeps assets that refer to each other from looping forever. If scenes/City names models/a
      // and that names scenes/City, the third round skips the scene and the loop ends.
      if (!seen.insert(path).second) continue;
      if (!assets_.contains(path)) return "\"" + path + "\" is missing.";
      if (const auto referenced = references_.find(path); referenced != references_.end())
        wantedAssets.insert(referenced->second.begin(), referenced->second.end());
    }
    return std::nullopt;
  }

 private:
  // A text missing in one language counts as missing, and without a text package every text is
  // missing.
  bool hasText(const std::string& key) const {
    return !texts_.empty() &&
           std::ranges::all_of(texts_, [&](const auto& language) { return language.Find("Dialogs", key); });
  }
  static std::string withoutExtension(const std::string& path) {
    return path.substr(0, path.size() - base::extension(path).size());
  }

  void addBundle(const std::string& file) {
    const base::ZipReader archive(std::make_shared<base::FileStream>(file, base::FileOpen::Read));
    for (const base::ZipEntry& entry : archive.entries()) {
      const std::string bytes = archive.read(entry.name, engine::kMaxBundledFileBytes),
                        path = withoutExtension(entry.name);
      // The mesh is not kept; what counts is whether reading it throws.
      if (entry.name.ends_with(".mesh")) engine::readMesh(bytes);
      if (entry.name.ends_with(".json")) {
        const base::Value value = base::parseJson(bytes, {.comments = true});
        addReferences(value, isInGame_ && !value.find("type"), references_[path]);
      }
      assets_.insert(path);
      assets_.emplace(base::fileName(path));  // templates may name others without their folder
    }
  }

  // `isNode`: an object of a template. It names its components, of which a newer game may have more: a button without
  // them would do nothing.
  static void addReferences(const base::Value& value, bool isNode, std::set<std::string>& references) {
    if (value.isList()) {
      for (const base::Value& entry : value.asList()) addReferences(entry, isNode, references);
    } else if (value.isMap()) {
      const auto addClass = [&](std::string_view name) {
        // An unknown component is stored like an asset. Unless an asset has that name, findFault
        // reports it as missing once something wanted leads here.
        if (isNode && !engine::ComponentType::find(name)) references.emplace(name);
      };
      for (const auto& [key, entry] : value.asMap()) {
        const std::string_view name(key);
        // These keys count at every depth, whatever `isNode` says: "models/a.mesh" becomes the
        // reference models/a.
        if ((name == "asset" || name == "use") && entry.isText())
          references.insert(withoutExtension(std::string(entry.asText())));
        // In ASCII, "[" comes right after "Z", so "Button" passes and "button" does not.
        if (name >= "A" && name < "[") addClass(name);  // begins with a capital letter
        if (isNode && name == "components")
          for (const base::Value& component : entry.asList()) addClass(component["type"].asText());
        addReferences(entry, isNode && name == "children", references);
      }
    }
  }

  const bool isInGame_;           // otherwise, the components are not known
  std::set<std::string> assets_;  // paths without extension, and bare names
  std::map<std::string, std::set<std::string>> references_;
  ProtoDatabase db_;
  std::vector<sdk::localization::LocPackage> texts_;  // one for each language
};

}  // namespace

base::OptText FindReleaseFault(const CheckedRelease& release, const std::set<std::string>& builtIn) {
  ReleaseContent content(builtIn);
  for (const std::string& file : release.files) {
    try {
      content.add(file);
    } catch (const base::IoError&) {
      // Must stay ahead of the general handler, or a file that cannot be read would be reported as
      // damaged.
      throw;
    } catch (const std::exception& error) {
      return file + " is damaged: " + error.what();
    }
  }
  // Comes before findRemoved, which would find every saved record removed if the release had no
  // definitions.
  const base::OptText fault = content.findFault(release.isWhole);
  return fault ? fault : content.findRemoved(release.definitionsInUse);
}

}  // namespace game
