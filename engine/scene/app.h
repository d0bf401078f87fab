// The running game without a window: the world, the time and the frame with its phases. Tests and tools call `frame` by
// hand. Input, layout and drawing join through `at`.
#pragma once

#include "base/data/event.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/messages.h"
#include "engine/scene/routine.h"
#include "engine/scene/scenes.h"
#include "engine/scene/world.h"

namespace engine {

// What runs in a frame, in this order.
enum class Phase : uint8_t {
  Input,    // pause, native messages, touches and keys
  Touches,  // are sent to the objects below them
  Scenes,   // loads that are ready; pending `started`
  Update,
  Routines,  // delayed calls, then routines that are due
  Motion,    // animators, clips, particles, video
  Awaits,    // functions that waited for a task
  Late,      // pending `started`, late updates
  Layout,    // every pending `started`, then the places of the interface
  Endings,   // destroyed objects are removed
  Draw,
  After,  // routines that waited for the picture; destroyed objects are removed
};

class App {
 public:
  App();
  ~App();
  App(const App&) = delete;
  static App& current();  // throws when no game runs

  // Runs one frame, `seconds` after the last one. Does nothing while paused.
  void frame(double seconds);

  // Higher layers join a phase here; they run after what the scene itself does in it.
  base::Event<>& at(Phase phase) { return phaseEvents_[static_cast<size_t>(phase)]; }

  void setPaused(bool paused);  // calls the hooks before it returns
  bool paused() const { return isPaused_; }
  void quit();  // calls `onQuitting`, then destroys all objects
  bool quitting() const { return isQuitting_; }

  FrameTime& time() { return time_; }
  World& world() { return world_; }
  Routines& routines() { return routines_; }
  DelayedCalls& delayedCalls() { return delayedCalls_; }
  Assets& assets() { return assets_; }
  Scenes& scenes() { return scenes_; }

 private:
  void runPhases();
  void run(Phase phase);
  void resumeAwaits();
  void destroyEverything();

  FrameTime time_;
  base::Event<> phaseEvents_[static_cast<size_t>(Phase::After) + 1];
  bool isPaused_ = false, isQuitting_ = false, isInHooks_ = false, isQuitPending_ = false;
  Routines routines_;
  DelayedCalls delayedCalls_;
  World world_;
  Assets assets_;
  Scenes scenes_;
};

}  // namespace engine
