#include <GLES3/gl3.h>

#include "engine/draw/gl/device.h"

namespace engine::gl {

static std::string textOf(GLenum name) {
  const GLubyte* text = glGetString(name);
  return text ? reinterpret_cast<const char*>(text) : "Unknown";
}

GraphicsFacts graphicsFacts() {
  GraphicsFacts facts{textOf(GL_RENDERER), textOf(GL_VENDOR), textOf(GL_VERSION)};
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &facts.largestTexture);
  return facts;
}

}  // namespace engine::gl
