/*
 * Builds the tree of objects of each JSON template below a folder and flattens the trees into a
 * set of paths. addFolder walks the folders, a single TemplateReader loads the templates and those
 * they use, and addPaths collects the result. The reader keeps what it has loaded, so a template
 * that many others use is parsed once. hasObject then searches the finished set by endings.
 */
#include "content/records_tool/template_objects.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/data/json.h"
#include "base/io/files.h"

namespace content {

namespace {

struct TemplateObject {
  std::string name;
  std::vector<TemplateObject> children;

  // The first object below this one whose path ends with `path`.
  TemplateObject* find(std::string_view path) {
    // Goes depth first. For "Coins/Rate" the first step is "Coins"; a child of that name is
    // searched for "Rate", and if that fails, the child is searched for the whole path. Without a
    // slash, the matching child is itself the result.
    const size_t slash = std::min(path.find('/'), path.size());
    for (TemplateObject& child : children) {
      TemplateObject* found = child.name != path.substr(0, slash) ? nullptr
                              : slash == path.size()              ? &child
                                                                  : child.find(path.substr(slash + 1));
      if (found || (found = child.find(path))) return found;
    }
    return nullptr;
  }
};

class TemplateReader {
 public:
  explicit TemplateReader(std::string folder) : folder_(std::move(folder)) {}

  // The root of a template, which is empty if there is no such file. `name`: as in "use", such as "ui/button".
  const TemplateObject& read(const std::string& name) {
    // The empty object is stored before the file is read, so templates that use each other in a
    // circle meet it instead of recursing forever. Nested reads add to the map meanwhile, which
    // leaves references into a std::map valid.
    const auto [it, isNew] = templates_.try_emplace(name);
    const std::string file = base::joinPath(folder_, name + ".json");
    if (isNew && base::fileExists(file)) it->second = readObject(base::parseAuthoredJson(base::readText(file), file));
    return it->second;
  }

 private:
  TemplateObject readObject(const base::Value& authored) {
    const base::Value* use = authored.isMap() ? authored.find("use") : nullptr;
    // A copy, so the changes below do not reach the stored template that others use.
    TemplateObject object = use && use->isText() ? read(std::string(use->asText())) : TemplateObject();
    applyChanges(object, authored);
    return object;
  }

  // A child with "at" changes an object that the used template already has; all others are new.
  void applyChanges(TemplateObject& object, const base::Value& authored) {
    if (!authored.isMap()) return;
    if (const base::Value* name = authored.find("name"); name && name->isText()) object.name = name->asText();
    const base::Value* children = authored.find("children");
    if (!children || !children->isList()) return;
    // Children are handled in order, so "at" can also find one that was added earlier in the same
    // list. An "at" that finds nothing is passed over.
    for (const base::Value& child : children->asList()) {
      if (!child.isMap()) continue;
      const base::Value* at = child.find("at");
      if (!at) {
        object.children.push_back(readObject(child));
      } else if (TemplateObject* existing = object.find(at->asText())) {
        // Changes below `existing` do not move it, as it lies in the list of its own parent.
        applyChanges(*existing, child);
      }
    }
  }

  const std::string folder_;
  std::map<std::string, TemplateObject> templates_;
};

// Paths begin with a slash and the root's name, and hasObject relies on that slash.
void addPaths(const TemplateObject& object, const std::string& parentPath, std::set<std::string>& paths) {
  const std::string path = parentPath + "/" + object.name;
  paths.insert(path);
  for (const TemplateObject& child : object.children) addPaths(child, path, paths);
}

// `prefix`: the folder's path below that of all templates, with a slash at its end.
void addFolder(TemplateReader& reader, const std::string& folder, const std::string& prefix,
               std::set<std::string>& paths) {
  for (const std::string& file : base::listFiles(folder)) {
    // The name without ".json" has the same form as in "use", so both find the same stored
    // template.
    if (file.ends_with(".json")) addPaths(reader.read(prefix + file.substr(0, file.size() - 5)), "", paths);
  }
  for (const std::string& inner : base::listFolders(folder))
    addFolder(reader, base::joinPath(folder, inner), prefix + inner + "/", paths);
}

}  // namespace

std::set<std::string> objectPathsIn(const std::string& templateFolder) {
  TemplateReader reader(templateFolder);
  std::set<std::string> paths;
  addFolder(reader, templateFolder, "", paths);
  return paths;
}

bool hasObject(const std::set<std::string>& objectPaths, std::string_view path) {
  // The slash makes the first name match as a whole: "Coins/Rate" fits "/Panel/Coins/Rate" but not
  // "/Panel/MyCoins/Rate".
  const std::string ending = "/" + std::string(path);
  return std::ranges::any_of(objectPaths, [&](const std::string& known) { return known.ends_with(ending); });
}

}  // namespace content
