// How a surface is drawn: a shader, its keywords and values. Materials are shared and never edited for one object; what
// differs between objects goes into their value blocks.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/shader.h"
#include "engine/draw/texture.h"
#include "engine/draw/values.h"

namespace engine {

class Material {
 public:
  explicit Material(std::string_view shader = "Model", std::string_view name = {}) : name(name) { setShader(shader); }
  // A copy has all properties but its own id.
  Material(const Material& other)
      : name(other.name),
        instancing(other.instancing),
        values(other.values),
        shader_(other.shader_),
        keywords_(other.keywords_),
        variants_(other.variants_) {}
  Material& operator=(const Material&) = delete;

  std::string name;
  bool instancing = true;  // without it the colours and other values of single objects are ignored
  ValueBlock values;

  const Shader& shader() const { return *shader_; }  // the fallback if the name is unknown
  void setShader(std::string_view name);

  void enable(std::string_view keyword);
  void disable(std::string_view keyword);
  bool enabled(std::string_view keyword) const;
  uint32_t variants() const { return variants_; }  // one bit for each of kVariantKeywords

  const std::shared_ptr<Texture>& mainTexture() const;  // white if there is none
  void setMainTexture(std::shared_ptr<Texture> texture);

  uint64_t id() const { return id_; }

 private:
  const Shader* shader_ = nullptr;
  std::vector<std::string> keywords_;
  uint32_t variants_ = 0;
  uint64_t id_ = nextDrawId();
};

}  // namespace engine
