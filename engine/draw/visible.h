// Anything that adds something to the picture: models, particles, canvases.
#pragma once

#include "engine/draw/frame.h"
#include "engine/scene/active.h"

namespace engine {

class Visible {
 public:
  Visible() = default;
  Visible(const Visible&) = delete;
  virtual ~Visible() { hide(); }
  virtual void addTo(Frame& frame) = 0;

  // Canvases are gathered first and draw the visible things below them themselves, between the panels before and after.
  virtual bool claimsOthers() const { return false; }
  void claim();
  bool claimed() const;

 protected:
  void show();  // call in `onEnabled`
  void hide();  // call in `onDisabled`

 private:
  friend void collectVisible(Frame& frame);
  friend ActiveList<Visible>;
  int activeIndex_ = -1;
  uint32_t claimedInFrame_ = 0;  // the number of the gathering in which it was claimed
};

// Views of all cameras and everything visible, for the back end.
void collectVisible(Frame& frame);

}  // namespace engine
