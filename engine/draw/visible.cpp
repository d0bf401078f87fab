/*
 * Gathers each frame's views and drawable items. Things register themselves in one shared list
 * while shown, and collectVisible walks it twice: first those that claim others, then the rest,
 * leaving out whatever was claimed on the way.
 */
#include "engine/draw/visible.h"

#include "engine/draw/camera.h"
#include "engine/draw/coarse_world.h"
#include "engine/draw/light.h"
#include "engine/draw/snapshot.h"
#include "engine/scene/faults.h"

namespace engine {

static ActiveList<Visible>& visible() {
  static ActiveList<Visible> active;
  return active;
}

void Visible::show() { visible().add(*this); }
void Visible::hide() { visible().remove(*this); }

// Raising this number ends all earlier claims at once. It is 1 in the first gathering, so the
// initial 0 of a new item does not count as claimed.
static uint32_t collectedFrames = 0;
void Visible::claim() { claimedInFrame_ = collectedFrames; }
bool Visible::claimed() const { return claimedInFrame_ == collectedFrames; }

void collectVisible(Frame& frame) {
  frame.clear();
  frame.globals = globalValues();
  ++collectedFrames;
  for (const Camera* camera : Camera::all()) frame.views.push_back(camera->view());
  coarsenWorld(frame);
  for (View& view : takeWantedViews()) frame.views.push_back(std::move(view));
  for (const bool claimsOthers : {true, false}) {
    visible().walk([&](Visible& item) {
      if (item.claimsOthers() != claimsOthers || item.claimed()) return;
      // If addTo fails halfway, the items it has already added are cut off again.
      const size_t before = frame.items.size();
      const auto* component = dynamic_cast<const Component*>(&item);
      const std::string_view name = component ? component->type().name : "picture";
      if (!guarded(name, [&] { item.addTo(frame); })) frame.items.resize(before);  // the others are still drawn
    });
  }
}

}  // namespace engine
