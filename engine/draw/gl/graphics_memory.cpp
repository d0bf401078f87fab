/*
 * Keeps the driver's side of what is drawn: mesh buffers, textures and multisampled surfaces, each
 * in a map under the id of its original. bindMesh and bindTexture compare version numbers and send
 * data only when these differ, adding the bytes to uploadedBytes. Each use stamps an entry with
 * frame_, and nextFrame drops entries whose stamp is too old. The entries do not release driver
 * objects on destruction, so they must be freed before they leave their map, unless the context is
 * already gone.
 */
#include "engine/draw/gl/graphics_memory.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "engine/draw/quality.h"

namespace engine::gl {

namespace {

constexpr uint64_t kFramesUntilFreed = 600;

const void* offset(size_t bytes) { return reinterpret_cast<const void*>(bytes); }

// The locations match the `in` lines of kVertexInputs. Normalized signed bytes arrive divided by
// 127, so kFlatVertex can multiply by 127 to get whole numbers back.
void describeVertices() {
  const auto attribute = [](GLuint location, GLint size, GLenum type, bool isNormalized, size_t byteOffset) {
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, size, type, isNormalized, sizeof(Vertex), offset(byteOffset));
  };
  attribute(0, 3, GL_FLOAT, false, offsetof(Vertex, position));
  attribute(1, 3, GL_BYTE, true, offsetof(Vertex, normal));
  attribute(2, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, color));
  attribute(3, 4, GL_FLOAT, false, offsetof(Vertex, uv));
}

constexpr GLuint kFirstInstanceValue = 4, kInstanceValues = 10;

void enableInstances() {
  for (GLuint i = 0; i < kInstanceValues; ++i) {
    glEnableVertexAttribArray(kFirstInstanceValue + i);
    glVertexAttribDivisor(kFirstInstanceValue + i, 1);
  }
}

// OpenGL ES 3.0 draws cannot name a first instance, so the start is built into the pointers: with
// `first` 3, each attribute begins 3 * sizeof(Instance) bytes further on. The pointers refer to
// whichever buffer is bound to GL_ARRAY_BUFFER during the call, so the instance buffer must be
// bound before.
void describeInstances(uint32_t first) {
  const size_t start = first * sizeof(Instance);
  const auto attribute = [start](GLuint location, size_t byteOffset) {
    glVertexAttribPointer(location, 4, GL_FLOAT, GL_FALSE, sizeof(Instance), offset(start + byteOffset));
  };
  for (GLuint row = 0; row < 3; ++row) attribute(4 + row, offsetof(Instance, rows) + 16 * row);
  attribute(7, offsetof(Instance, color));
  attribute(8, offsetof(Instance, amounts));
  attribute(9, offsetof(Instance, flash));
  for (GLuint half = 0; half < 2; ++half) {
    glVertexAttribIPointer(10 + half, 4, GL_UNSIGNED_INT, sizeof(Instance),
                           offset(start + offsetof(Instance, palette) + 16 * half));
  }
  attribute(12, offsetof(Instance, clip));
  attribute(13, offsetof(Instance, more));
}

}  // namespace

void Surface::resize(int newWidth, int newHeight) {
  const int sampleCount = std::max(1, graphicsQuality().samples);
  // A changed quality setting counts like a changed size, so the next call rebuilds the surface.
  if (drawBuffer && width == newWidth && height == newHeight && samples == sampleCount) return;
  free();
  samples = sampleCount;
  areSamplesGone = false;
  // A count of 0 asks for ordinary storage with one sample: 4 stays 4, 1 becomes 0.
  const int storedSamples = samples > 1 ? samples : 0;
  width = newWidth;
  height = newHeight;
  glGenFramebuffers(1, &drawBuffer);
  glGenFramebuffers(1, &plainBuffer);
  glGenRenderbuffers(1, &colour);
  glGenRenderbuffers(1, &depth);
  glBindRenderbuffer(GL_RENDERBUFFER, colour);
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, storedSamples, GL_RGBA8, width, height);
  glBindRenderbuffer(GL_RENDERBUFFER, depth);
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, storedSamples, GL_DEPTH_COMPONENT24, width, height);
  glBindFramebuffer(GL_FRAMEBUFFER, drawBuffer);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, colour);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth);
  glGenTextures(1, &texture);
  glActiveTexture(GL_TEXTURE0);
  glBindTexture(GL_TEXTURE_2D, texture);
  glTexStorage2D(GL_TEXTURE_2D, 1, GL_RGBA8, width, height);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
  glBindFramebuffer(GL_FRAMEBUFFER, plainBuffer);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
}

// Whoever draws into drawBuffer again must set areSamplesGone back to false, or the new picture
// does not reach `texture`. Depth can go before the copy, which takes only colour; colour can go
// only after it, being its source.
void Surface::resolveSamples() {
  if (areSamplesGone) return;  // nothing was drawn since
  glBindFramebuffer(GL_READ_FRAMEBUFFER, drawBuffer);
  // Discards the samples: a phone would otherwise write each of them back to memory, where none is read again.
  const auto forget = [](GLenum attachment) { glInvalidateFramebuffer(GL_READ_FRAMEBUFFER, 1, &attachment); };
  forget(GL_DEPTH_ATTACHMENT);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, plainBuffer);
  glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  forget(GL_COLOR_ATTACHMENT0);
  areSamplesGone = true;
}

void Surface::free() {
  if (!drawBuffer) return;
  glDeleteFramebuffers(1, &drawBuffer);
  glDeleteFramebuffers(1, &plainBuffer);
  glDeleteRenderbuffers(1, &colour);
  glDeleteRenderbuffers(1, &depth);
  glDeleteTextures(1, &texture);
  // Zero marks the surface as empty: a second free does nothing, and resize builds everything anew
  // even at the same size.
  drawBuffer = 0;
}

void GraphicsMemory::MeshCopy::free() {
  for (const Array& array : arrays) glDeleteVertexArrays(1, &array.id);
  glDeleteBuffers(1, &vertices);
  glDeleteBuffers(1, &indices);
}

// Looks for an array made for this buffer and start, else makes one, else takes over the one
// unused for longest. A taken-over array keeps its vertex layout and index buffer, so only its
// instance pointers are set again.
void GraphicsMemory::MeshCopy::bind(GLuint instances, uint32_t first) {
  constexpr size_t kMaxArrays = 12;  // several parts, for camera and shadow, times three buffers
  const auto matches = [&](const Array& array) { return array.instances == instances && array.first == first; };
  if (const auto found = std::ranges::find_if(arrays, matches); found != arrays.end()) {
    found->lastUse = ++uses;
    return glBindVertexArray(found->id);
  }
  Array* array;
  if (arrays.size() < kMaxArrays) {
    array = &arrays.emplace_back();
    glGenVertexArrays(1, &array->id);
    glBindVertexArray(array->id);
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    describeVertices();
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
    enableInstances();
  } else {
    array = &*std::ranges::min_element(arrays, {}, &Array::lastUse);
    glBindVertexArray(array->id);
  }
  // A vertex array does not remember the GL_ARRAY_BUFFER binding itself, so both cases need it set
  // here.
  glBindBuffer(GL_ARRAY_BUFFER, instances);
  describeInstances(first);
  array->instances = instances;
  array->first = first;
  array->lastUse = ++uses;
}

void GraphicsMemory::bindMesh(const Mesh& mesh, GLuint instances, uint32_t first) {
  MeshCopy& copy = meshes_[mesh.id()];
  if (!copy.vertices) {
    glGenBuffers(1, &copy.vertices);
    glGenBuffers(1, &copy.indices);
  }
  copy.lastFrame = frame_;
  // Must come before the upload: binding GL_ELEMENT_ARRAY_BUFFER changes the current vertex array,
  // which therefore has to be one of this mesh's own.
  copy.bind(instances, first);
  if (copy.version != mesh.version()) {
    // A mesh that changed once will change again.
    const GLenum usage = copy.version ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW;
    const auto send = [&](GLenum target, GLuint buffer, const void* data, size_t bytes, size_t& room) {
      glBindBuffer(target, buffer);
      // Buffers only grow: after 3000 bytes, an upload of 2000 reuses the room and one of 3100
      // replaces it. The buffer keeps its name, so existing vertex arrays stay valid.
      if (bytes > room) {
        glBufferData(target, static_cast<GLsizeiptr>(bytes), data, usage);
        room = bytes;
      } else {
        glBufferSubData(target, 0, static_cast<GLsizeiptr>(bytes), data);
      }
      uploadedBytes += bytes;
    };
    send(GL_ARRAY_BUFFER, copy.vertices, mesh.vertices().data(), mesh.vertices().size() * sizeof(Vertex),
         copy.vertexBytes);
    send(GL_ELEMENT_ARRAY_BUFFER, copy.indices, mesh.indices().data(), mesh.indices().size() * 4, copy.indexBytes);
    copy.version = mesh.version();
  }
}

void GraphicsMemory::send(TextureCopy& copy, const Texture& texture) {
  constexpr GLenum target = GL_TEXTURE_2D;
  const bool isRgba = texture.format() == PixelFormat::Rgba;
  const GLenum format = isRgba ? GL_RGBA : GL_RED;
  int firstRow = 0, endRow = texture.height();
  // Storage from glTexStorage2D cannot change its size, so another size takes a new texture.
  // Filters and wrapping are set only along with it and must be chosen before the first draw.
  const bool needsNewTexture = !copy.texture || copy.width != texture.width() || copy.height != texture.height();
  if (needsNewTexture) {
    if (copy.texture) glDeleteTextures(1, &copy.texture);
    glGenTextures(1, &copy.texture);
    glBindTexture(target, copy.texture);
    int levels = 1;
    if (texture.mipmaps) {
      // One more level for each halving down to 1: a texture of 256 by 64 gets 9.
      for (int size = std::max(texture.width(), texture.height()); size > 1; size /= 2) ++levels;
    }
    const GLenum inner = isRgba ? GL_RGBA8 : GL_R8;
    glTexStorage2D(target, levels, inner, texture.width(), texture.height());
    if (!isRgba) {
      // A texture with one channel reads as white with its value as alpha.
      const GLint swizzle[] = {GL_ONE, GL_ONE, GL_ONE, GL_RED};
      for (int i = 0; i < 4; ++i) glTexParameteri(target, GL_TEXTURE_SWIZZLE_R + i, swizzle[i]);
    }
    const GLint minFilter = texture.smooth ? (texture.mipmaps ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR) : GL_NEAREST;
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, minFilter);
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, texture.smooth ? GL_LINEAR : GL_NEAREST);
    const GLint wrap = texture.repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    glTexParameteri(target, GL_TEXTURE_WRAP_S, wrap);
    glTexParameteri(target, GL_TEXTURE_WRAP_T, wrap);
    copy.width = texture.width();
    copy.height = texture.height();
  } else {
    texture.changedSince(copy.version, firstRow, endRow);
  }
  // Image rows begin at the top, texture rows at the bottom.
  const size_t row = texture.rowBytes();
  const int rows = endRow - firstRow;
  std::vector<uint8_t> flippedRows(row * std::max(rows, 0));
  // The rows are packed without padding; the default alignment of 4 would misread one-byte pixels
  // if the width is not a multiple of 4.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  if (rows > 0) {
    const uint8_t* from = texture.pixels();
    // With height 10, firstRow 2 and endRow 5, image row 4 is copied first and lands in texture
    // row 10 - 5 = 5, and row 2 lands in row 7.
    for (int y = 0; y < rows; ++y) std::copy_n(from + (endRow - 1 - y) * row, row, &flippedRows[y * row]);
    glTexSubImage2D(target, 0, 0, texture.height() - endRow, texture.width(), rows, format, GL_UNSIGNED_BYTE,
                    flippedRows.data());
    uploadedBytes += flippedRows.size();
  }
  if (texture.mipmaps) glGenerateMipmap(target);
  copy.version = texture.version();
}

void GraphicsMemory::bindTexture(int unit, const Texture* texture) {
  if (!texture) texture = whiteTexture().get();
  glActiveTexture(GL_TEXTURE0 + unit);
  // What was drawn into a target is found in surfaces_ under the texture's id. Its plain copy is
  // bound, so resolveSamples must have run for the latest drawing to show; a target without a
  // surface shows white.
  if (texture->isTarget()) {
    const auto found = surfaces_.find(texture->id());
    if (found != surfaces_.end()) {
      found->second.lastFrame = frame_;
      glBindTexture(GL_TEXTURE_2D, found->second.texture);
      return;
    }
    texture = whiteTexture().get();
  }
  TextureCopy& copy = textures_[texture->id()];
  copy.lastFrame = frame_;
  if (copy.version != texture->version()) {
    // send updates an existing copy through the current binding, so it has to be bound first; a
    // new texture is bound by send itself.
    if (copy.texture) glBindTexture(GL_TEXTURE_2D, copy.texture);
    send(copy, *texture);
  }
  glBindTexture(GL_TEXTURE_2D, copy.texture);
}

Surface& GraphicsMemory::surface(uint64_t target, int width, int height) {
  // The reference survives the adding of other surfaces, but not nextFrame dropping this one, nor
  // forget or free.
  Surface& surface = surfaces_[target];
  surface.resize(width, height);
  surface.lastFrame = frame_;
  return surface;
}

const Surface* GraphicsMemory::findSurface(uint64_t target) const {
  const auto found = surfaces_.find(target);
  return found == surfaces_.end() ? nullptr : &found->second;
}

void GraphicsMemory::nextFrame() {
  uploadedBytes = 0;
  if (++frame_ % 64) return;
  const auto drop = [this](auto& copies, auto&& free) {
    for (auto copy = copies.begin(); copy != copies.end();) {
      // Checks run at every 64th frame: an entry last used in frame 100 is kept up to frame 700
      // and goes at the next check, in frame 704.
      if (copy->second.lastFrame + kFramesUntilFreed >= frame_) {
        ++copy;
        continue;
      }
      free(copy->second);
      copy = copies.erase(copy);
    }
  };
  drop(meshes_, [](MeshCopy& copy) { copy.free(); });
  drop(textures_, [](TextureCopy& copy) { glDeleteTextures(1, &copy.texture); });
  drop(surfaces_, [](Surface& surface) { surface.free(); });
}

// Deletes nothing in the driver, since in a new context the same numbers may belong to new
// objects.
void GraphicsMemory::forget() {
  meshes_.clear();
  textures_.clear();
  surfaces_.clear();
}

void GraphicsMemory::free() {
  for (auto& [id, copy] : meshes_) copy.free();
  for (auto& [id, copy] : textures_) glDeleteTextures(1, &copy.texture);
  for (auto& [id, surface] : surfaces_) surface.free();
  forget();
}

}  // namespace engine::gl
