#include "game/shell/model_root.h"

#include "base/error/error.h"
#include "game/data/schedule/timeline.h"

namespace game {

static ModelRoot* current = nullptr;

ModelRoot::ModelRoot() { current = this; }

ModelRoot::~ModelRoot() {
  if (current == this) current = nullptr;
}

ModelRoot* ModelRoot::Current() { return current; }

ModelRoot& ModelRoot::Instance() {
  if (!current) throw base::NoObject("No session runs.");
  return *current;
}

Timeline& Timeline::RealtimeInstance() { return *ModelRoot::Instance().RealtimeTimeline; }
Timeline& Timeline::BogInstance() { return *ModelRoot::Instance().BogTimeline; }

}  // namespace game
