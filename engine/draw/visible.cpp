#include "engine/draw/visible.h"

#include <vector>

#include "engine/draw/camera.h"
#include "engine/draw/coarse_world.h"
#include "engine/draw/light.h"
#include "engine/draw/snapshot.h"
#include "engine/scene/faults.h"

namespace engine {

static std::vector<Visible*>& visible() {
  static std::vector<Visible*> all;
  return all;
}

void Visible::show() {
  if (place_ >= 0) return;
  place_ = static_cast<int>(visible().size());
  visible().push_back(this);
}

void Visible::hide() {
  if (place_ < 0) return;
  visible().back()->place_ = place_;
  visible()[static_cast<size_t>(place_)] = visible().back();
  visible().pop_back();
  place_ = -1;
}

static uint32_t gatherings = 0;
void Visible::claim() { claimed_ = gatherings; }

void gather(Frame& frame) {
  frame.clear();
  frame.globals = globalValues();
  ++gatherings;
  for (const Camera* camera : Camera::all()) frame.views.push_back(camera->view());
  coarsenWorld(frame);
  for (View& view : takeWantedViews()) frame.views.push_back(std::move(view));
  for (const bool claimers : {true, false}) {
    for (size_t i = 0; i < visible().size(); ++i) {
      Visible& one = *visible()[i];
      if (one.claimsOthers() != claimers || one.claimed_ == gatherings) continue;
      const size_t before = frame.items.size();
      const auto* component = dynamic_cast<const Component*>(&one);
      const std::string_view name = component ? component->type().name : "picture";
      if (!guarded(name, [&] { one.addTo(frame); })) frame.items.resize(before);  // the others are still shown
    }
  }
}

}  // namespace engine
