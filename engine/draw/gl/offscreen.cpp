/*
 * Sets up an OpenGL ES 3 context that needs no window and makes it current on the constructing
 * thread, or throws BadOperation. The destructor releases the context before destroying it, so it
 * belongs on the same thread.
 */
#include <EGL/egl.h>
#include <EGL/eglext.h>

#include "base/error/error.h"
#include "engine/draw/gl/device.h"

namespace engine::gl {

Offscreen::Offscreen() {
  const auto platform =
      reinterpret_cast<PFNEGLGETPLATFORMDISPLAYEXTPROC>(eglGetProcAddress("eglGetPlatformDisplayEXT"));
  // Without the extension's entry point, the default display is tried instead.
  display_ = platform ? platform(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr)
                      : eglGetDisplay(EGL_DEFAULT_DISPLAY);
  if (!display_ || !eglInitialize(display_, nullptr, nullptr))
    throw base::BadOperation("this machine cannot draw without a display");
  eglBindAPI(EGL_OPENGL_ES_API);
  const EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_ES3_BIT, EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_NONE};
  EGLConfig config = nullptr;
  EGLint found = 0;
  eglChooseConfig(display_, wanted, &config, 1, &found);
  const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_NONE};
  // If no configuration fits, the context stays null and ends in the same error as a failed
  // creation.
  context_ = found ? eglCreateContext(display_, config, nullptr, version) : nullptr;
  if (!context_ || !eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, context_)) {
    throw base::BadOperation("this machine does not support OpenGL ES 3.0");
  }
}

Offscreen::~Offscreen() {
  eglMakeCurrent(display_, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
  eglDestroyContext(display_, context_);
}

}  // namespace engine::gl
