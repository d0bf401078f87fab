// What older view models and binders answer to, beside what those of the game do.
#pragma once

#include "game/ui/binding/bound.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/view_model.h"

namespace game::forms {

using UILocBinder = UILocLabelBinder;
using UIStateSwitchBinderBase = UIStateSwitchBinder;

class ViewModelBase : public game::ViewModelBase {
 public:
  virtual void UpdateModels(std::span<const base::Any>) {}  // other models for one that has its first already
};

// One element of a list. Beyond its end, and where there is no list: the whole value.
inline base::Any GetObjectPropertyValue(const game::ViewModelBase& host, const BoundProperty& property) {
  const base::Any element = property.of(host);
  return element ? element : BoundProperty(property.name).of(host);
}

}  // namespace game::forms
