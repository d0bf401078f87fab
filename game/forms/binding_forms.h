// What older view models and binders answer to, beside what those of the game do.
#pragma once

#include "engine/motion/animator.h"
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

// Where names are looked up: the table of the view model's class knows them all.
struct ViewModelCacheManager {
  using Member = const base::Record::Member*;
  static Member GetPropertyInfo(const game::ViewModelBase& caller, std::string_view name) {
    const Member found = caller.type().record->find(name);
    return found && found->entry->kind != base::Entry::Kind::Call ? found : nullptr;
  }
  static Member GetFunctionInfo(const game::ViewModelBase& caller, std::string_view name) {
    const Member found = caller.type().record->find(name);
    return found && found->entry->kind == base::Entry::Kind::Call ? found : nullptr;
  }
};

using BindPropertyIndexPair = BoundProperty;  // a name, and which element of its list
using PropertiesIndexPair = ViewModelBinder::Model;

// Notes on fields for an editor of templates.
struct BindableProperty {
  enum class PropertyType : int32_t { Property, Function };
  PropertyType type = PropertyType::Property;
};
struct BindEventMask {};
struct Unbindable {};

struct AnimatorExtensions {
  static bool ParameterExists(const engine::Animator& animator, std::string_view name) {
    return animator.hasParameter(name);
  }
};

// One element of a list. Beyond its end, and where there is no list: the whole value.
inline base::Any GetObjectPropertyValue(const game::ViewModelBase& host, const BoundProperty& property) {
  const base::Any element = property.of(host);
  return element ? element : BoundProperty(property.name).of(host);
}

}  // namespace game::forms
