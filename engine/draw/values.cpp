/*
 * Interns property names as numbers and stores values under them. A `ValueBlock` keeps a short
 * list of entries, each pointing by offset into a shared array of floats or into the list of
 * textures. Setters go through `entry` to reuse a place where they can, and raise the version so
 * that readers notice.
 */
#include "engine/draw/values.h"

#include <cstring>
#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

#include "engine/draw/texture.h"

namespace engine {

namespace {
struct Names {
  std::mutex lock;
  std::deque<std::string> texts;  // a deque, so that addresses stay valid
  // The keys are views into `texts`, so a text must never be removed or changed.
  std::unordered_map<std::string_view, PropertyId> ids;
};
Names& names() {
  static Names registry;
  return registry;
}
}  // namespace

PropertyId propertyId(std::string_view name) {
  Names& registry = names();
  std::lock_guard lock(registry.lock);
  if (const auto found = registry.ids.find(name); found != registry.ids.end()) return found->second;
  const auto id = static_cast<PropertyId>(registry.texts.size());
  // The text is stored first, so that the key views the stored copy and not the caller's string.
  // The id is its index, taken before it was added.
  registry.ids.emplace(registry.texts.emplace_back(name), id);
  return id;
}

std::string_view propertyName(PropertyId id) {
  Names& registry = names();
  std::lock_guard lock(registry.lock);
  return id >= 0 && static_cast<size_t>(id) < registry.texts.size() ? std::string_view(registry.texts[id])
                                                                    : std::string_view();
}

const ValueBlock::Entry* ValueBlock::entry(PropertyId id) const {
  for (const Entry& e : entries_) {
    if (e.id == id) return &e;
  }
  return nullptr;
}

void ValueBlock::put(PropertyId id, ValueKind kind, const float* data, size_t count) {
  auto* found = const_cast<Entry*>(entry(id));
  if (!found) found = &entries_.emplace_back(Entry{id, kind, 0, 0});
  // A new or too small entry gets fresh floats at the end, and so does a former texture, whose
  // offset counts textures. A float at 0 that becomes a vector may move to 1 to 4; its old place
  // stays unused until `clear`.
  if (found->size < count || found->kind == ValueKind::Texture) {
    found->offset = static_cast<uint32_t>(floats_.size());
    floats_.resize(floats_.size() + count);
  } else if (found->kind == kind && found->size == count &&
             !std::memcmp(&floats_[found->offset], data, count * sizeof(float))) {
    // An equal value leaves the version alone, so setting it every frame looks like no change.
    return;
  }
  found->kind = kind;
  found->size = static_cast<uint16_t>(count);
  if (count) std::memcpy(&floats_[found->offset], data, count * sizeof(float));
  ++version_;
}

void ValueBlock::set(PropertyId id, std::span<const glm::vec4> values) {
  put(id, ValueKind::Vectors, values.empty() ? nullptr : &values[0][0], values.size() * 4);
}

void ValueBlock::set(PropertyId id, std::shared_ptr<Texture> texture) {
  auto* found = const_cast<Entry*>(entry(id));
  if (!found) found = &entries_.emplace_back(Entry{id, ValueKind::Float, 0, 0});
  // An entry that held floats needs a place among the textures; one that held a texture keeps its
  // own.
  if (found->kind != ValueKind::Texture) {
    *found = {id, ValueKind::Texture, 0, static_cast<uint32_t>(textures_.size())};
    textures_.emplace_back();
  }
  textures_[found->offset] = std::move(texture);
  ++version_;
}

// The pointer lasts only until the next `set` or `clear`, as the floats may move.
const float* ValueBlock::find(PropertyId id, ValueKind kind) const {
  const Entry* found = entry(id);
  return found && found->kind == kind && kind != ValueKind::Texture ? &floats_[found->offset] : nullptr;
}

size_t ValueBlock::sizeOf(PropertyId id) const {
  const Entry* found = entry(id);
  return found ? found->size : 0;
}

const std::shared_ptr<Texture>* ValueBlock::findTexture(PropertyId id) const {
  const Entry* found = entry(id);
  return found && found->kind == ValueKind::Texture ? &textures_[found->offset] : nullptr;
}

float ValueBlock::getFloat(PropertyId id, float missing) const {
  const float* value = find(id, ValueKind::Float);
  return value ? *value : missing;
}

glm::vec4 ValueBlock::getVector(PropertyId id, const glm::vec4& missing) const {
  const float* v = find(id, ValueKind::Vector);
  return v ? glm::vec4(v[0], v[1], v[2], v[3]) : missing;
}

void ValueBlock::clear() {
  entries_.clear();
  floats_.clear();
  textures_.clear();
  // Counts on instead of restarting, so that a reader with an older version sees the clearing.
  ++version_;
}

}  // namespace engine
