/*
 * Remembers the ModelRoot that was constructed last; Instance, Current and both Timeline accessors
 * reach the session through it.
 */
#include "game/shell/model_root.h"

#include "base/error/error.h"
#include "game/data/schedule/timeline.h"

namespace game {

static ModelRoot* currentRoot = nullptr;

ModelRoot::ModelRoot() { currentRoot = this; }

ModelRoot::~ModelRoot() {
  // A root built later may have taken over, and its pointer must survive.
  if (currentRoot == this) currentRoot = nullptr;
}

ModelRoot* ModelRoot::Current() { return currentRoot; }

ModelRoot& ModelRoot::Instance() {
  if (!currentRoot) throw base::NoObject("No session is running.");
  return *currentRoot;
}

Timeline& Timeline::RealtimeInstance() { return *ModelRoot::Instance().RealtimeTimeline; }
Timeline& Timeline::BogInstance() { return *ModelRoot::Instance().BogTimeline; }

}  // namespace game
