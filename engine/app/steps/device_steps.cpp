/*
 * Ties the devices to the phases of a frame: messages and input first, then motion, and sound at
 * the end. Pausing goes through `setPaused`, which leaves a flag for the sound step of the first
 * frame after it.
 */
#include "engine/app/steps/device_steps.h"

#include "engine/device/console.h"
#include "engine/device/input.h"
#include "engine/device/native_bridge.h"
#include "engine/device/preferences.h"
#include "engine/motion/moving.h"
#include "engine/scene/faults.h"
#include "engine/sound/audio_source.h"

namespace engine {

static void deliverMessages() {
  for (const NativeBridge::Message& message : NativeBridge::current().takeMessages()) {
    callByName(World::current().find(message.object), message.method, message.text);
  }
}

DeviceSteps::DeviceSteps(App& app) : app_(app) {
  sendFaultsTo({[](const std::string& text, std::exception_ptr error) {
    writeConsole(error ? ConsoleKind::Exception : ConsoleKind::Warning, text, "Scene");
  }});
  inputSubscription_ = app.at(Phase::Input).on([] {
    // Messages are delivered before the input moves on to this frame.
    deliverMessages();
    input().nextFrame();
  });
  motionSubscription_ = app.at(Phase::Motion).on([&app] { moveAll(static_cast<float>(app.time().delta)); });
  soundSubscription_ = app.at(Phase::After).on([this, &app] {
    // Sound was silent during the pause, so the music does not skip ahead.
    playSounds(std::exchange(hasResumed_, false) ? 0 : static_cast<float>(app.time().realDelta));
  });
}

// Takes back the receiver that the constructor set for the faults of scenes.
DeviceSteps::~DeviceSteps() { sendFaultsTo({}); }

void DeviceSteps::setPaused(bool paused) {
  if (!paused) {
    // The clock is set right before the app resumes, so that whatever runs on resuming sees the
    // current time.
    base::syncUtc();
    hasResumed_ = true;
  }
  app_.setPaused(paused);
  setSoundsPaused(paused);
  // Saved last, so that preferences changed while the app pauses are included.
  if (paused) guarded("preferences", [] { preferences().save(); });
}

}  // namespace engine
