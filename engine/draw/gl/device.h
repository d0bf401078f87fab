// Draws frames with OpenGL ES 3.0 into its own buffer, which is then copied to the window or to a file. So a window
// that changes its size or loses its surface costs only the next copy.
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

  // Whether each kind of interface rectangle gets its own program: more calls, but less work per pixel when the
  // processor draws. On by default if there is no graphics chip.
  void useProgramPerShape(bool enabled);

  // Copies the picture to the context's own surface, stretched to its size.
  void show(int windowWidth, int windowHeight, unsigned framebuffer = 0);

  Image picture();                       // of the last frame
  Image picture(const Texture& target);  // of a texture that a view drew into; empty when none did

  // Call when the context was lost with everything in it and a new one is current. Everything is uploaded again as
  // needed.
  void onContextLost();

 private:
  struct Inner;
  std::unique_ptr<Inner> inner_;
};

// What the graphics card says about itself.
struct GraphicsFacts {
  std::string name, vendor, version;
  int largestTexture = 0, memoryMb = 0;               // 0: unknown, or shared with the machine
  std::vector<std::string> compressedTextureFormats;  // "ETC2_RGBA8"
};
GraphicsFacts graphicsFacts();  // needs a current context

// A context without window or display, for tests and tools; current on this thread while it lives.
class Offscreen {
 public:
  Offscreen();  // throws BadOperation if the machine cannot draw
  ~Offscreen();
  Offscreen(const Offscreen&) = delete;

 private:
  void* display_ = nullptr;
  void* context_ = nullptr;
};

}  // namespace engine::gl
