/*
 * Compiles and links shader text, asks the driver which uniforms the result has, and later sends
 * only values that changed. The constructor fills uniforms_, apply looks up a value for each, and
 * send compares it with lastSent. Programs builds each combination at its first request and keeps
 * the result, even a failure. Since glUniform calls reach the program in use, use() must come
 * before apply().
 */
#include "engine/draw/gl/program.h"

#include <cstring>
#include <string>

#include "base/error/error.h"
#include "engine/draw/shader.h"
#include "engine/scene/faults.h"

namespace engine::gl {

namespace {
GLuint compiled(GLenum kind, const std::string& text, std::string_view name) {
  const GLuint shader = glCreateShader(kind);
  const char* source = text.c_str();
  glShaderSource(shader, 1, &source, nullptr);
  glCompileShader(shader);
  GLint isCompiled = 0;
  glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
  if (isCompiled) return shader;
  char words[2000] = "";
  glGetShaderInfoLog(shader, sizeof words, nullptr, words);
  glDeleteShader(shader);
  throw base::BadFormat("shader " + std::string(name) + ": " + words);
}
}  // namespace

Program::Program(std::string_view shader, const Source& source) {
  const GLuint vertex = compiled(GL_VERTEX_SHADER, source.vertex, shader);
  const GLuint fragment = compiled(GL_FRAGMENT_SHADER, source.fragment, shader);
  program_ = glCreateProgram();
  glAttachShader(program_, vertex);
  glAttachShader(program_, fragment);
  glLinkProgram(program_);
  glDeleteShader(vertex);
  glDeleteShader(fragment);
  GLint isLinked = 0;
  glGetProgramiv(program_, GL_LINK_STATUS, &isLinked);
  if (!isLinked) {
    char words[2000] = "";
    glGetProgramInfoLog(program_, sizeof words, nullptr, words);
    glDeleteProgram(program_);
    throw base::BadFormat("shader " + std::string(shader) + ": " + words);
  }
  // Needed before the glUniform1i calls below; the new program stays in use afterwards.
  glUseProgram(program_);
  GLint count = 0;
  glGetProgramiv(program_, GL_ACTIVE_UNIFORMS, &count);
  int unit = 0;
  for (GLint i = 0; i < count; ++i) {
    char name[128];
    GLint size = 0;
    GLenum type = 0;
    glGetActiveUniform(program_, i, sizeof name, nullptr, &size, &type, name);
    // The driver reports an array as `_BalloonColors[0]`, while values are looked up by the plain
    // name.
    if (char* bracket = std::strchr(name, '[')) *bracket = 0;
    Uniform uniform{propertyId(name), ValueKind::Vector, glGetUniformLocation(program_, name), size};
    if (type == GL_FLOAT)
      uniform.kind = ValueKind::Float;
    else if (type == GL_FLOAT_MAT4)
      uniform.kind = ValueKind::Matrix;
    else if (type == GL_FLOAT_VEC4)
      uniform.kind = size > 1 ? ValueKind::Vectors : ValueKind::Vector;
    else {
      // Whatever is not a float, mat4 or vec4 is taken for a sampler, so shaders must not declare
      // uniforms of other types. Units count up from 0 in the driver's order.
      uniform.isTexture = true;
      uniform.unit = unit++;
      glUniform1i(uniform.location, uniform.unit);
    }
    uniforms_.push_back(std::move(uniform));
  }
}

void Program::send(Uniform& uniform, const float* data, size_t size) {
  const size_t count = uniform.kind == ValueKind::Float    ? 1
                       : uniform.kind == ValueKind::Matrix ? 16
                                                           : 4u * uniform.size;
  float whole[256] = {};  // missing values are 0
  // A vec4 array of 8 needs 32 floats; if only 12 are given, the other 20 are sent as 0.
  if (!data || size < count) {
    if (data) std::memcpy(whole, data, size * sizeof(float));
    data = whole;
  }
  if (uniform.lastSent.size() == count && !std::memcmp(uniform.lastSent.data(), data, count * sizeof(float))) return;
  uniform.lastSent.assign(data, data + count);
  if (uniform.kind == ValueKind::Float)
    glUniform1fv(uniform.location, 1, data);
  else if (uniform.kind == ValueKind::Matrix)
    glUniformMatrix4fv(uniform.location, 1, GL_FALSE, data);
  else
    glUniform4fv(uniform.location, uniform.size, data);
}

// The key holds only a view of the name, so its characters must outlive the entry.
Program* Programs::get(std::string_view shader, uint32_t variants, Target target, int shape) {
  const auto [it, isNew] = programs_.try_emplace({shader, variants, target, shape});
  std::shared_ptr<Program>& program = it->second;
  if (!isNew) return program.get();
  try {
    program = std::make_shared<Program>(shader, sources_(shader, variants, target, shape));
  } catch (const base::BadFormat& error) {
    reportWarning("The graphics driver rejects the " + error.message());
    const std::string_view standIn = missingShader().name;
    if (target == Target::Picture && get(standIn, 0, target)) program = programs_[{standIn, 0, target, kAnyShape}];
  }
  return program.get();
}

}  // namespace engine::gl
