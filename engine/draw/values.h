// Named values that shaders read. Names are interned once and then compared as numbers. A shader takes a name from the
// block of the material slot, the block of the renderer, the material, and the global values, in this order.
#pragma once

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

namespace engine {

class Texture;

using PropertyId = int32_t;
PropertyId propertyId(std::string_view name);  // any thread
std::string_view propertyName(PropertyId id);

enum class ValueKind : uint8_t { Float, Vector, Matrix, Vectors, Texture };

class ValueBlock {
 public:
  void set(PropertyId id, float value) { put(id, ValueKind::Float, &value, 1); }
  void set(PropertyId id, const glm::vec4& value) { put(id, ValueKind::Vector, &value[0], 4); }
  void set(PropertyId id, const glm::mat4& value) { put(id, ValueKind::Matrix, &value[0][0], 16); }
  void set(PropertyId id, std::span<const glm::vec4> values);
  void set(PropertyId id, std::shared_ptr<Texture> texture);

  // Null if the name is missing or of another kind.
  const float* find(PropertyId id, ValueKind kind) const;
  size_t sizeOf(PropertyId id) const;  // floats; 0 if missing
  const std::shared_ptr<Texture>* findTexture(PropertyId id) const;
  float getFloat(PropertyId id, float missing = 0) const;
  glm::vec4 getVector(PropertyId id, const glm::vec4& missing = {}) const;

  bool has(PropertyId id) const { return entry(id) != nullptr; }
  bool empty() const { return entries_.empty(); }
  void clear();
  uint32_t version() const { return version_; }  // changes whenever a value does

  struct Entry {
    PropertyId id;
    ValueKind kind;
    uint16_t size;    // floats
    uint32_t offset;  // into the floats or the textures
  };
  std::span<const Entry> entries() const { return entries_; }
  const float* data(const Entry& entry) const { return floats_.data() + entry.offset; }

 private:
  const Entry* entry(PropertyId id) const;
  void put(PropertyId id, ValueKind kind, const float* data, size_t count);

  std::vector<Entry> entries_;
  std::vector<float> floats_;
  std::vector<std::shared_ptr<Texture>> textures_;
  uint32_t version_ = 0;
};

}  // namespace engine
