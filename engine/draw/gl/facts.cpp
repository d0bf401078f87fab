/*
 * Asks the driver, and on Linux the system's files, what the graphics hardware offers.
 * graphicsFacts gathers names, limits, memory and compressed formats in one pass. Its queries go
 * to the current context, so one has to exist.
 */
#include <GLES3/gl3.h>

#include <algorithm>
#include <cstdlib>

#include "base/io/files.h"
#include "engine/draw/gl/device.h"

namespace engine::gl {

static std::string textOf(GLenum name) {
  // The driver returns null on failure, and a std::string must not be made from that.
  const GLubyte* text = glGetString(name);
  return text ? reinterpret_cast<const char*>(text) : "Unknown";
}

// Formats from extensions are given by number.
static constexpr std::pair<GLint, const char*> kCompressedFormats[] = {
    {0x8D64, "ETC_RGB4"},      {GL_COMPRESSED_RGBA8_ETC2_EAC, "ETC2_RGBA8"},
    {0x83F0, "DXT1"},          {0x83F3, "DXT5"},
    {0x93B0, "ASTC_RGBA_4x4"}, {0x93B2, "ASTC_RGBA_5x5"}};

// Some drivers report their card's memory; for others the system is asked.
static int memoryMb() {
  constexpr GLenum kDedicatedKb = 0x9047;  // of GL_NVX_gpu_memory_info
  GLint count = 0, kilobytes = 0;
  glGetIntegerv(GL_NUM_EXTENSIONS, &count);
  for (GLuint i = 0; i < static_cast<GLuint>(count); ++i) {
    const auto* name = reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i));
    // Asked only if the extension is listed; otherwise the number stays 0 and no OpenGL error is
    // raised.
    if (name && std::string_view(name) == "GL_NVX_gpu_memory_info") glGetIntegerv(kDedicatedKb, &kilobytes);
  }
  int megabytes = kilobytes / 1024;
  // The file counts bytes, and shifting by 20 gives megabytes: 8589934592 becomes 8192. With
  // several cards the largest value wins.
  for (const std::string& card : base::listFolders("/sys/class/drm")) {
    const std::string file = "/sys/class/drm/" + card + "/device/mem_info_vram_total";
    if (base::fileExists(file))
      megabytes = std::max(megabytes, static_cast<int>(std::atoll(base::readFile(file).c_str()) >> 20));
  }
  return megabytes;
}

GraphicsFacts graphicsFacts() {
  GraphicsFacts facts{textOf(GL_RENDERER), textOf(GL_VENDOR), textOf(GL_VERSION)};
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &facts.largestTexture);
  try {
    facts.memoryMb = memoryMb();
  } catch (const base::IoError&) {  // no permission to read it
  }
  GLint count = 0;
  glGetIntegerv(GL_NUM_COMPRESSED_TEXTURE_FORMATS, &count);
  std::vector<GLint> formats(static_cast<size_t>(count));
  if (count > 0) glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, formats.data());
  // Goes through the table and not the driver's list, so unknown formats drop out and the names
  // keep the table's order.
  for (const auto& [format, name] : kCompressedFormats) {
    if (std::ranges::find(formats, format) != formats.end()) facts.compressedTextureFormats.emplace_back(name);
  }
  return facts;
}

}  // namespace engine::gl
