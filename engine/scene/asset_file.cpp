/*
 * Parses one authored file and builds its asset, for templates in two steps: objects first, then
 * the fields of their components. `build` and `applyNode` create the tree recursively and only
 * queue the fields, which `readFieldsOfAll` fills later. All readers share a stack of active reads
 * and a table of templates still without their fields; by these, files that refer to each other in
 * a loop find out who has to wait. A waiting reader is kept in a list of the reader it waits for,
 * which resumes it. A failed reader removes its own assets and discards those that wait for it.
 */
#include "engine/scene/asset_file.h"

#include <algorithm>
#include <glm/vec3.hpp>

#include "base/data/json.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/scene/copying.h"
#include "engine/scene/faults.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"

namespace engine {

using base::Kind;
using base::Value;

// The first asset gets the plain key and later parts a number: "shop", "shop#1", "shop#2".
// `discard` rebuilds the same keys from `assetCount_`, so both must change together.
Asset& AssetFileReader::addToSource(std::unique_ptr<Asset> asset) {
  asset->path_ = path_;
  Asset& added = *asset;
  source_.assets_[assetCount_ == 0 ? key_ : key_ + "#" + std::to_string(assetCount_)] = std::move(asset);
  ++assetCount_;
  return added;
}

// The files being read, and for each whether its objects or its fields are. Templates may refer to each other in their
// fields, but not "use" each other, as that would never end.
namespace {
enum class ReadStep { Objects, Fields };
struct ActiveRead {
  AssetFileReader* reader;
  ReadStep step;
};
// The innermost read is last, as a reference in a field can start another reader on top of this
// one. `ReadScope` removes its entry even when an exception passes through.
std::vector<ActiveRead> activeReads;

struct ReadScope {
  ReadScope(AssetFileReader* reader, ReadStep step) { activeReads.push_back({reader, step}); }
  ~ReadScope() { activeReads.pop_back(); }
};

// Thrown while reading a field that needs a template whose objects are not built yet: the field is read again later.
struct ObjectsFirst {
  AssetFileReader* reader;
};
}  // namespace

// Templates that have their objects, but not yet their fields.
static std::unordered_map<const SceneObject*, AssetFileReader*>& unfinishedReaders() {
  static std::unordered_map<const SceneObject*, AssetFileReader*> readers;
  return readers;
}

Asset& AssetFileReader::read(std::string_view text) {
  try {
    // A level of nodes takes two levels of JSON, the object and its "children" list, so 64 levels
    // need 128, and 32 more are left for the values inside: 160. The result is a member because
    // `unreadFields_` points into it, possibly until long after this call has returned.
    value_ = base::parseJson(text, {.depth = 2 * kMaxNodeDepth + 32, .comments = true});
  } catch (const base::BadFormat& error) {
    fail(error.message());
  }
  if (!value_.isMap()) fail("expected a template or a data object");
  try {
    return value_.find("type") ? readData(value_) : readTemplate();
  } catch (...) {
    discard();
    throw;
  }
}

// After an error, removes the incomplete asset and everything built from it.
void AssetFileReader::discard() {
  // An empty `root_` marks this reader as given up: `resumeReaders` skips it, and the recursion
  // below does not enter it again when templates wait for each other in a loop.
  unfinishedReaders().erase(std::exchange(root_, nullptr));
  waitingForFields_.insert(waitingForFields_.end(), waitingForObjects_.begin(), waitingForObjects_.end());
  waitingForObjects_.clear();
  for (const auto& dependent : std::exchange(waitingForFields_, {})) {
    if (dependent->root_) dependent->discard();
  }
  for (int part = 0; part < assetCount_; ++part)
    source_.assets_.erase(part == 0 ? key_ : key_ + "#" + std::to_string(part));
}

void AssetFileReader::onUnknownName(const std::string& cause) {
  if (!toleratesFaults) fail(cause);
  reportWarning(withPlace(cause) + ". It is ignored.");
}

// ---- data ---------------------------------------------------------------------------------------------------------

std::unique_ptr<Asset> AssetFileReader::makeData(const Value& value, const AssetType*& type) {
  const Value* name = value.find<Kind::Text>("type");
  if (!name) fail("a data object needs its \"type\"");
  type = AssetType::find(name->asText());
  if (!type) fail("unknown type \"" + std::string(name->asText()) + "\"");
  std::unique_ptr<Asset> asset = type->make();
  asset->type_ = type;
  return asset;
}

void AssetFileReader::fillData(Asset& asset, const AssetType& type, const Value& value) {
  readFields(*type.record, type.recordAddress(asset), value, {"type"});
  asset.onLoaded();
}

Asset& AssetFileReader::readData(const Value& value) {
  const AssetType* type = nullptr;
  Asset& asset = addToSource(makeData(value, type));
  fillData(asset, *type, value);
  return asset;
}

// ---- references ---------------------------------------------------------------------------------------------------

void AssetFileReader::readRef(const RefAccess& ref, void* to, const Value& from) {
  // The forms are tried in this order, so a value with both an "asset" text and a "node" is taken
  // as an asset.
  if (from.isNull()) {
    ref.set(to, nullptr);
    return;
  }
  if (const Value* path = from.find<Kind::Text>("asset")) {
    if (!Assets::current().resolve(path->asText(), ref, to)) {
      // Unlike a missing node below, a missing asset is only a warning even when faults are not
      // tolerated.
      source_.isIncomplete_ = true;
      reportWarning(file() + ": the asset \"" + std::string(path->asText()) + "\" is missing.");
    }
    return;
  }
  if (const Value* node = from.find("node")) {
    SceneObject* object = nullptr;
    // A number is an id of this file, a text is a path from the root, and an empty text is the
    // root itself. In a template, fields are read after its objects are built, so a reference may
    // name a node that comes later in the file.
    if (node->kind() == Kind::Int) {
      const auto found = ids_.find(node->asInt());
      object = found == ids_.end() ? nullptr : found->second;
    } else if (node->isText() && root_) {
      object = node->asText().empty() ? root_ : root_->find(node->asText());
    }
    if (object) {
      // The object itself is offered first, then its components in order; the first one that fits
      // the type of the field is taken.
      if (ref.set(to, object)) return;
      for (const auto& component : object->components()) {
        if (ref.set(to, component.get())) return;
      }
    }
    const std::string reason =
        object ? object->name() + " has no " + std::string(ref.target().name) : "there is no such node";
    if (!toleratesFaults) fail(reason);
    return reportWarning(file() + ": " + reason);  // it may be in a part that is missing
  }
  if (from.find("type")) {
    const AssetType* type = nullptr;
    Asset& part = addToSource(makeData(from, type));
    // The type is checked before the fields of the part are read. On a mismatch, `discard` removes
    // the part together with the rest of the file.
    if (!ref.set(to, &part)) fail(std::string(type->name) + " is not a " + std::string(ref.target().name));
    return fillData(part, *type, from);
  }
  fail("expected {\"node\": ...}, {\"asset\": ...} or a data object with its \"type\"");
}

// ---- templates ----------------------------------------------------------------------------------------------------

Asset& AssetFileReader::readTemplate() {
  readObjects();
  Asset& asset = *source_.assets_.at(key_);
  // From here until its fields are set, whoever copies this template is told by the table to wait
  // for them.
  if (root_) unfinishedReaders()[root_] = this;
  // With early copies outstanding, the fields are left to `resumeReaders`, which gets here through
  // the last template this one waits for.
  if (root_ && awaitedTemplates_ == 0) readFieldsOfAll();
  resumeReaders(waitingForObjects_);
  return asset;
}

void AssetFileReader::readObjects() {
  const ReadScope scope(this, ReadStep::Objects);
  const Value* use = value_.find("use");
  SceneObject& root = use ? copyTemplate(*use, nullptr) : World::makeTemplate(base::fileName(path_));
  if (const auto found = source_.assets_.find(key_); found != source_.assets_.end() && found->second) {
    World::deleteTemplate(root);  // a template that it uses refers to this file, and so has read it already
    // `root_` stays empty, so `readTemplate` returns the asset that is already there, and waiting
    // lists which this reader has joined pass over it.
    return;
  }
  auto templateAsset = std::make_unique<Template>();
  templateAsset->root_ = root_ = &root;
  // The copy still has the name of the used template. A "name" in the node can replace this one
  // again.
  if (use) root.rename(base::fileName(path_));
  // Known to the source before its nodes are applied, so that templates used by its children can
  // refer back to this file.
  addToSource(std::move(templateAsset));
  applyNode(root, value_, 0);
}

// Fills a copy that was made before its original had its fields. The copy may have got more objects and components
// since, after those of the original.
static void copyFieldsAgain(const SceneObject& original, SceneObject& copy) {
  std::unordered_map<const Referable*, Referable*> counterparts;
  std::vector<Component*> filled;
  // Walks both trees in step. The loops are bounded by the original, since what the copy got in
  // addition stands behind the parts they share.
  const auto fill = [&](const auto& self, const SceneObject& from, SceneObject& to) -> void {
    counterparts[&from] = &to;
    for (size_t i = 0; i < from.components().size(); ++i) {
      Component &source = *from.components()[i], &other = *to.components()[i];
      counterparts[&source] = &other;
      const ComponentType& type = source.type();
      if (!type.record) continue;
      detail::copyFields(*type.record, type.recordAddress(other), type.recordAddress(source));
      filled.push_back(&other);
    }
    for (size_t i = 0; i < from.children().size(); ++i) self(self, *from.children()[i], *to.children()[i]);
  };
  fill(fill, original, copy);
  // A second pass, because a field may point to an object that the first one reaches later. A
  // reference to the original's "Panel" now leads to the copy's "Panel"; for a target outside the
  // original, the function returns null.
  for (Component* component : filled) {
    const ComponentType& type = component->type();
    detail::redirect(*type.record, type.recordAddress(*component), &counterparts, [](void* context, Referable* target) {
      const auto& copies = *static_cast<decltype(counterparts)*>(context);
      const auto found = copies.find(target);
      return found == copies.end() ? nullptr : found->second;
    });
  }
}

void AssetFileReader::readFieldsOfAll() {
  try {
    const ReadScope scope(this, ReadStep::Fields);
    readFieldsNow();
  } catch (const ObjectsFirst& missing) {
    // The queue of fields is kept, so the later attempt starts again from the first one. This
    // template stays in the table of unfinished ones meanwhile.
    return missing.reader->waitingForObjects_.push_back(shared_from_this());
  }
  unfinishedReaders().erase(root_);
  resumeReaders(waitingForFields_);
}

void AssetFileReader::readFieldsNow() {
  // Before the fields of this file, as those override the used template: if that says size 20 and
  // this file 30, copying afterwards would bring back 20.
  for (const auto& [original, copy] : earlyCopies_) copyFieldsAgain(*original, *copy);
  for (const auto& [component, fields] : unreadFields_) {
    const At location(*this, component->object().name());
    const At type(*this, component->type().name);
    if (!component->type().record) {
      // Without a record there is nothing to fill, so any key but these two is an error instead of
      // being lost silently.
      for (const auto& [key, unused] : fields->asMap()) {
        const std::string_view name(key);
        if (name != "type" && name != "enabled") fail("has no fields, found \"" + std::string(name) + "\"");
      }
      continue;
    }
    readFields(*component->type().record, component->type().recordAddress(*component), *fields, {"type", "enabled"});
  }
}

void AssetFileReader::resumeReaders(std::vector<std::shared_ptr<AssetFileReader>>& readers) {
  while (!readers.empty()) {
    // Taken off the list before it runs, since reading may change the list. The local pointer
    // keeps the reader alive meanwhile.
    const std::shared_ptr<AssetFileReader> reader = std::move(readers.back());
    readers.pop_back();
    // A template that uses an unfinished one twice is in its list twice, with a count of 2: the
    // first entry lowers it to 1 and moves on, the second to 0 and reads the fields. A reader that
    // waited for objects and has a count of 0 goes on directly.
    if (!reader->root_ || (reader->awaitedTemplates_ > 0 && --reader->awaitedTemplates_ > 0)) continue;
    try {
      reader->readFieldsOfAll();
    } catch (const base::BadFormat& error) {
      reader->discard();
      if (!toleratesFaults) throw;
      reportWarning(error.message() + " It is skipped.");
      // `discard` has erased the entry; the null put in its place does not count as a loaded asset
      // in `readObjects`.
      reader->source_.assets_[reader->key_] = nullptr;
    }
  }
}

AssetFileReader* AssetFileReader::findBuilder(std::string_view path) const {
  for (const auto& [reader, step] : activeReads) {
    // A reader at its fields does not match, since its objects are complete and can be copied. The
    // same path in another source is a different file.
    if (step == ReadStep::Objects && reader->path_ == path && &reader->source_ == &source_) return reader;
  }
  return nullptr;
}

static size_t objectsIn(const SceneObject& object) {
  size_t count = 1;
  for (const SceneObject* child : object.children()) count += objectsIn(*child);
  return count;
}

SceneObject& AssetFileReader::copyTemplate(const Value& path, SceneObject* parent) {
  if (!path.isText()) fail("\"use\" names a template");
  if (AssetFileReader* builder = findBuilder(path.asText())) {
    const auto found = std::ranges::find(activeReads, builder, &ActiveRead::reader);
    // Say A uses B, a field of B refers to C, and C uses A. The stack holds A at its objects, B at
    // its fields and C at its objects, so C cannot copy A yet. The exception discards C and is
    // caught by B, which waits for A; once A has its objects, B reads its fields again and so
    // loads C anew. Without a step at fields in between, the chain consists of "use" alone and
    // cannot be resolved.
    if (std::none_of(found, activeReads.end(), [](const ActiveRead& read) { return read.step == ReadStep::Fields; }))
      fail("a template cannot use itself");
    throw ObjectsFirst{builder};
  }
  const Ref<SceneObject> original = Assets::current().load<SceneObject>(path.asText());
  if (!original) fail("the template \"" + std::string(path.asText()) + "\" is missing");
  // Counted before the copy is made, so a template that is too large costs no memory. Objects the
  // original got from other templates are included.
  copiedObjects_ += objectsIn(*original);
  if (copiedObjects_ > kMaxObjects) fail("too many objects");  // a few files that use each other can ask for billions
  SceneObject& copy = World::copyIntoTemplate(*original, parent);
  // The copy has its objects, but the original's fields are still to come. The pair is noted for
  // `copyFieldsAgain`, and list and count grow by one for each copy, as `resumeReaders` expects.
  if (const auto unfinished = unfinishedReaders().find(original.get()); unfinished != unfinishedReaders().end()) {
    earlyCopies_.emplace_back(original.get(), &copy);
    unfinished->second->waitingForFields_.push_back(shared_from_this());
    ++awaitedTemplates_;
  }
  return copy;
}

// An empty stand-in for a part whose template is missing, so lookups still work.
SceneObject* AssetFileReader::placeholderIfMissing(const Value& node, SceneObject* parent) {
  const Value* path = node.find<Kind::Text>("use");
  // A template that is still being built counts as present, which leaves the decision about it to
  // `copyTemplate`.
  if (!path || !toleratesFaults || findBuilder(path->asText()) || Assets::current().load<SceneObject>(path->asText()))
    return nullptr;
  source_.isIncomplete_ = true;
  reportWarning(file() + ": the template \"" + std::string(path->asText()) + "\" is missing and skipped.");
  const Value* name = node.find<Kind::Text>("name");
  SceneObject& gap = World::makeTemplate(name ? name->asText() : base::fileName(path->asText()), parent);
  if (const Value* id = node.find<Kind::Int>("id")) ids_.emplace(id->asInt(), &gap);
  return &gap;
}

SceneObject& AssetFileReader::build(const Value& node, SceneObject* parent, int depth) {
  if (!node.isMap()) fail("expected an object");
  if (depth > kMaxNodeDepth) fail("nested too deeply");
  // "at" changes an object that exists already, so nothing is created. `parent` is set here, as
  // only `addChildren` calls this; the root is made in `readObjects`.
  if (const Value* at = node.find<Kind::Text>("at")) {
    SceneObject* inner = parent->find(at->asText());
    if (!inner) fail("there is no \"" + std::string(at->asText()) + "\"");
    applyNode(*inner, node, depth);
    return *inner;
  }
  if (SceneObject* gap = placeholderIfMissing(node, parent)) return *gap;
  const Value* use = node.find("use");
  SceneObject& object = use ? copyTemplate(*use, parent) : World::makeTemplate("Object", parent);
  applyNode(object, node, depth);
  return object;
}

void AssetFileReader::readPose(Transform& transform, const Value& node) {
  const auto vector = [&](std::string_view key, auto&& apply) {
    if (const Value* value = node.find(key)) {
      const At location(*this, key);
      glm::vec3 triple{0};
      // Qualified because this class has a `read` of its own, which hides the inherited ones.
      AuthoredReader::read(triple, *value);
      apply(triple);
    }
  };
  vector("position", [&](const glm::vec3& v) { transform.setLocalPosition(v); });
  const bool isMirrored = mirrorsRotations && node.find("Rect");
  // Mirroring left and right keeps the turn about x and reverses the other two: (10, 20, 30)
  // becomes (10, -20, -30).
  vector("rotation", [&](const glm::vec3& v) { transform.setLocalEuler(isMirrored ? glm::vec3(v.x, -v.y, -v.z) : v); });
  vector("scale", [&](const glm::vec3& v) { transform.setLocalScale(v); });
}

void AssetFileReader::applyNode(SceneObject& object, const Value& node, int depth) {
  const Value* children = nullptr;
  for (const auto& [key, value] : node.asMap()) {
    const std::string_view name(key);
    const At location(*this, name);
    if (name == "name") {
      if (!value.isText()) fail("expected a text");
      object.rename(value.asText());
    } else if (name == "id") {
      if (value.kind() != Kind::Int) fail("expected a whole number");
      // Ids count within one file: those inside a used template are unknown here and may repeat
      // the same numbers.
      if (!ids_.emplace(value.asInt(), &object).second) fail("a second node with this id");
    } else if (name == "active") {
      if (value.kind() != Kind::Bool) fail("expected true or false");
      object.setActive(value.asBool());
    } else if (name == "layer") {
      // A value that is neither text nor a whole number becomes -1 and so fails the range check
      // below.
      const int layer = value.isText()              ? findLayer(value.asText())
                        : value.kind() == Kind::Int ? static_cast<int>(value.asInt())
                                                    : -1;
      if (layer < 0 || layer > 31) fail("expected a layer: its name or a number from 0 to 31");
      object.setLayers(layer);
    } else if (name == "components") {
      addComponents(object, value);
    } else if (name == "children") {
      if (!value.isList()) fail("expected a list");
      children = &value;
    } else if (const ComponentType* type = ComponentType::find(name)) {
      Component* component = nullptr;
      // Takes the first component of this type, be it from the used template or from an earlier
      // key, and adds one only if there is none.
      for (const auto& old : object.components()) {
        if (!component && &old->type() == type) component = old.get();
      }
      addComponent(component ? *component : object.add(*type), value);
    } else if (name != "position" && name != "rotation" && name != "scale" && name != "use" && name != "at") {
      // The capital letter only selects the message; both cases are handled alike.
      const bool isClass = !name.empty() && name.front() >= 'A' && name.front() <= 'Z';
      onUnknownName(isClass ? "no component of this name is registered" : "unknown field of an object");
    }
  }
  readPose(object.transform(), node);
  if (children) addChildren(object, *children, depth);  // last: their templates may refer to a component of this object
}

void AssetFileReader::addChildren(SceneObject& object, const Value& list, int depth) {
  const At location(*this, "children");
  const auto& children = list.asList();
  for (size_t i = 0; i < children.size(); ++i) {
    const At index(*this, i);
    SceneObject& child = build(children[i], &object, depth + 1);
    // A parent on layer 5 passes 5 on to a child that names none. An object reached by "at" keeps
    // the layer it has.
    if (object.layer() != 0 && !children[i].find("layer") && !children[i].find("at")) child.setLayers(object.layer());
  }
}

void AssetFileReader::addComponents(SceneObject& object, const Value& list) {
  if (!list.isList()) fail("expected a list");
  // Taken before anything is added, so entries of this list do not change each other. If the used
  // template brought two labels and the list names three, the first two entries change those in
  // order and the third adds a new one.
  const size_t inheritedCount = object.components().size();  // components from the used template
  std::vector<bool> changed(inheritedCount);
  const auto& components = list.asList();
  for (size_t i = 0; i < components.size(); ++i) {
    const At location(*this, i);
    const Value* name = components[i].find<Kind::Text>("type");
    if (!name) fail("a component needs its \"type\"");
    const ComponentType* type = ComponentType::find(name->asText());
    if (!type) {
      onUnknownName("unknown type \"" + std::string(name->asText()) + "\"");
      continue;
    }
    Component* component = nullptr;
    for (size_t old = 0; old < inheritedCount && !component; ++old) {
      if (changed[old] || &object.components()[old]->type() != type) continue;
      component = object.components()[old].get();
      changed[old] = true;
    }
    addComponent(component ? *component : object.add(*type), components[i]);
  }
}

void AssetFileReader::addComponent(Component& component, const Value& fields) {
  if (!fields.isMap()) fail("expected the fields of " + std::string(component.type().name));
  const base::Record* record = component.type().record;
  // If the component's record has a field named "enabled", the key belongs to that field and does
  // not switch the component here.
  if (const Value* enabled = fields.find("enabled"); enabled && !(record && record->find("enabled"))) {
    if (enabled->kind() != Kind::Bool) fail("\"enabled\" is true or false");
    component.setEnabled(enabled->asBool());
  }
  // Only queued, since a field may refer to nodes that are not built yet.
  unreadFields_.emplace_back(&component, &fields);
}

}  // namespace engine
