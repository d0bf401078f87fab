// Draws frames with OpenGL ES 3.0 into a picture of its own, which then goes to the window or to a file. So a window
// that changes its size or loses its surface costs nothing but the next copy.
#pragma once

#include <memory>
#include <string>

#include "engine/draw/frame.h"

namespace engine::gl {

class Device {
 public:
  Device();  // needs a current context; each Device belongs to its context
  ~Device();
  Device(const Device&) = delete;

  // Draws all views; `width` and `height` are the pixels of the screen's picture.
  DrawCost draw(const Frame& frame, int width, int height);

  // Whether each form of the interface's rectangles gets a program of its own: more calls, but less work for a
  // processor that draws every pixel itself. Where there is no graphics chip it is so from the first frame on.
  void drawFormsApart(bool apart);

  // Copies the picture to the context's own surface, stretched to its size.
  void show(int windowWidth, int windowHeight, unsigned framebuffer = 0);

  Image picture();                       // of the last frame
  Image picture(const Texture& target);  // of a texture that a view drew into; empty when none did

  // The context is gone with all it held; a new one is current. Everything is sent again when it is needed. `draw` sees
  // by itself when another context took the place of the old one.
  void lost();

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

// What the graphics card says about itself.
struct GraphicsFacts {
  std::string name, vendor, version;
  int largestTexture = 0, memoryMb = 0;     // 0: it does not say, or uses the machine's own
  std::vector<std::string> packedTextures;  // "ETC2_RGBA8"
};
GraphicsFacts graphicsFacts();  // needs a current context

// A context without window or display, for tests and tools; current on this thread while it lives.
class Offscreen {
 public:
  Offscreen();  // throws BadOperation when the machine has no way to draw
  ~Offscreen();
  Offscreen(const Offscreen&) = delete;

 private:
  void* display_ = nullptr;
  void* context_ = nullptr;
};

}  // namespace engine::gl
