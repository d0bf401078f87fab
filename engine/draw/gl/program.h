// A linked program with the values it wants, found by asking the driver.
#pragma once

#include <GLES3/gl3.h>

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string_view>
#include <tuple>
#include <vector>

#include "engine/draw/gl/shaders.h"
#include "engine/draw/values.h"

namespace engine::gl {

class Program {
 public:
  Program(std::string_view shader, const Source& source);  // throws BadFormat with the driver's words
  ~Program() { glDeleteProgram(program_); }
  Program(const Program&) = delete;

  void use() const { glUseProgram(program_); }
  // Takes each value from the first block that has it. Textures go through `bind`, which gets the unit.
  template <class Bind>
  void apply(std::span<const ValueBlock* const> blocks, Bind&& bind) {
    for (Uniform& uniform : uniforms_) {
      if (uniform.isTexture) {
        const std::shared_ptr<Texture>* found = nullptr;
        for (const ValueBlock* block : blocks) {
          if (block && (found = block->findTexture(uniform.id))) break;
        }
        bind(uniform.unit, uniform.id, found ? found->get() : nullptr);
        continue;
      }
      const float* data = nullptr;
      size_t size = 0;
      for (const ValueBlock* block : blocks) {
        if (block && (data = block->find(uniform.id, uniform.kind))) {
          size = block->sizeOf(uniform.id);
          break;
        }
      }
      send(uniform, data, size);
    }
  }

 private:
  struct Uniform {
    PropertyId id;
    ValueKind kind;
    GLint location, size;
    bool isTexture = false;
    int unit = 0;
    std::vector<float> lastSent;  // the value last sent to the driver
  };
  void send(Uniform& uniform, const float* data, size_t size);

  GLuint program_ = 0;
  std::vector<Uniform> uniforms_;
};

class Programs {
 public:
  using Sources = std::function<Source(std::string_view shader, uint32_t variants, Target target, int shape)>;
  explicit Programs(Sources sources = shaderSource) : sources_(std::move(sources)) {}

  // If the driver rejects a program, that is logged once and the fallback for missing shaders is used. Null if that is
  // rejected too, or if only a shadow is missing.
  Program* get(std::string_view shader, uint32_t variants, Target target, int shape = kAnyShape);
  void forget() { programs_.clear(); }

 private:
  Sources sources_;
  std::map<std::tuple<std::string_view, uint32_t, Target, int>, std::shared_ptr<Program>> programs_;
};

}  // namespace engine::gl
