#include "engine/draw/visible.h"

#include "engine/draw/camera.h"
#include "engine/draw/coarse_world.h"
#include "engine/draw/light.h"
#include "engine/draw/snapshot.h"
#include "engine/scene/faults.h"

namespace engine {

static Active<Visible>& visible() {
  static Active<Visible> all;
  return all;
}

void Visible::show() { visible().add(*this); }
void Visible::hide() { visible().remove(*this); }

static uint32_t collectedFrames = 0;
void Visible::claim() { claimed_ = collectedFrames; }
bool Visible::claimed() const { return claimed_ == collectedFrames; }

void collectVisible(Frame& frame) {
  frame.clear();
  frame.globals = globalValues();
  ++collectedFrames;
  for (const Camera* camera : Camera::all()) frame.views.push_back(camera->view());
  coarsenWorld(frame);
  for (View& view : takeWantedViews()) frame.views.push_back(std::move(view));
  for (const bool claimers : {true, false}) {
    visible().walk([&](Visible& one) {
      if (one.claimsOthers() != claimers || one.claimed()) return;
      const size_t before = frame.items.size();
      const auto* component = dynamic_cast<const Component*>(&one);
      const std::string_view name = component ? component->type().name : "picture";
      if (!guarded(name, [&] { one.addTo(frame); })) frame.items.resize(before);  // the others are still drawn
    });
  }
}

}  // namespace engine
