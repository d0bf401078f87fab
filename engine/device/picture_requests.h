// Under Wayland, a program isn't told that its window was minimised. But the desktop then no longer requests pictures.
#pragma once

#include "base/tasks/clock.h"

struct SDL_Window;
struct wl_callback;
struct wl_surface;

namespace engine {

class PictureRequests {
 public:
  void follow(SDL_Window* window);
  void onShow();         // call before each picture is shown
  bool stopped() const;  // always false under other systems

 private:
  wl_surface* surface_ = nullptr;
  wl_callback* pending_ = nullptr;  // until the next picture is requested
  base::TimeSpan shownAt_;
};

}  // namespace engine
