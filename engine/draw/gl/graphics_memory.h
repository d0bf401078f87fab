// Copies of meshes and textures in graphics memory. They are updated when the original's version changes, and freed
// when not drawn for a while.
#pragma once

#include <GLES3/gl3.h>

#include <unordered_map>
#include <vector>

#include "engine/draw/mesh.h"
#include "engine/draw/queue.h"
#include "engine/draw/texture.h"

namespace engine::gl {

// A multisampled buffer to draw into, and its plain copy to read from.
struct Surface {
  int width = 0, height = 0, samples = 0;
  GLuint drawBuffer = 0, colour = 0, depth = 0;  // multisampled
  GLuint plainBuffer = 0, texture = 0;
  bool areSamplesGone = false;  // only the plain copy still shows the last frame
  uint64_t lastFrame = 0;
  void resize(int newWidth, int newHeight);
  void resolveSamples();  // resolves the samples into the plain copy
  void free();
};

class GraphicsMemory {
 public:
  // Binds the mesh with the instances from `first` on.
  void bindMesh(const Mesh& mesh, GLuint instances, uint32_t first);
  // Null binds a white texture.
  void bindTexture(int unit, const Texture* texture);
  Surface& surface(uint64_t target, int width, int height);
  const Surface* findSurface(uint64_t target) const;

  void nextFrame();
  void forget();  // the context is gone with everything in it
  void free();
  size_t uploadedBytes = 0;

 private:
  struct MeshCopy {
    // A vertex array, kept so that drawing the same again takes one call.
    struct Array {
      GLuint id = 0, instances = 0;
      uint32_t first = 0;
      uint64_t lastUse = 0;
    };
    std::vector<Array> arrays;
    GLuint vertices = 0, indices = 0;
    uint32_t version = 0;
    size_t vertexBytes = 0, indexBytes = 0;
    uint64_t lastFrame = 0, uses = 0;
    void bind(GLuint instances, uint32_t first);
    void free();
  };
  struct TextureCopy {
    GLuint texture = 0;
    uint32_t version = 0;
    int width = 0, height = 0;
    uint64_t lastFrame = 0;
  };
  void send(TextureCopy& copy, const Texture& texture);

  std::unordered_map<uint64_t, MeshCopy> meshes_;
  std::unordered_map<uint64_t, TextureCopy> textures_;
  std::unordered_map<uint64_t, Surface> surfaces_;
  uint64_t frame_ = 0;
};

}  // namespace engine::gl
