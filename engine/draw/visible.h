// Whatever adds something to the picture: models, particles, canvases.
#pragma once

#include <span>

#include "engine/draw/frame.h"

namespace engine {

class Visible {
 public:
  Visible() = default;
  Visible(const Visible&) = delete;
  virtual ~Visible() { hide(); }
  virtual void addTo(Frame& frame) = 0;

  // Something that stands below a canvas is drawn by it, between the panels before and behind it.
  bool ownedByCanvas = false;

 protected:
  void show();  // from `onEnabled`
  void hide();  // from `onDisabled`

 private:
  int place_ = -1;
};

// Views of all cameras and everything visible, for the back end.
void gather(Frame& frame);

}  // namespace engine
