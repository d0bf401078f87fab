#include "engine/device/picture_requests.h"

#undef SDL_VIDEO_DRIVER_X11  // the next header would include macros with names such as None
#include <SDL_syswm.h>
#include <wayland-client.h>

namespace engine {

void PictureRequests::follow(SDL_Window* window) {
  SDL_SysWMinfo system;
  SDL_VERSION(&system.version);
  if (SDL_GetWindowWMInfo(window, &system) && system.subsystem == SDL_SYSWM_WAYLAND) surface_ = system.info.wl.surface;
}

void PictureRequests::onShow() {
  if (!surface_ || pending_) return;
  static constexpr wl_callback_listener kListener{[](void* pending, wl_callback* request, uint32_t) {
    wl_callback_destroy(request);
    *static_cast<wl_callback**>(pending) = nullptr;
  }};
  pending_ = wl_surface_frame(surface_);
  wl_callback_add_listener(pending_, &kListener, &pending_);
  shownAt_ = base::steadyNow();
}

bool PictureRequests::stopped() const {
  constexpr double kLongestWaitSeconds = 1.5;  // covered windows may get a request only once a second
  return pending_ && (base::steadyNow() - shownAt_).totalSeconds() > kLongestWaitSeconds;
}

}  // namespace engine
