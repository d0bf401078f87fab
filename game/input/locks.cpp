/*
 * Gives each run its own instance of both locks, so holds from one run don't count in another.
 */
#include "game/input/locks.h"

#include "base/data/per_run.h"

namespace game {

static base::PerRun<CameraLockSystem> cameraLocks;
CameraLockSystem& CameraLockSystem::Instance() { return *cameraLocks; }

static base::PerRun<InputDisablerSystem> inputDisablers;
InputDisablerSystem& InputDisablerSystem::Instance() { return *inputDisablers; }

}  // namespace game
