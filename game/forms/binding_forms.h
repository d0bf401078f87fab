// Promised functions of view models and binders, in addition to those of the game.
#pragma once

#include "engine/motion/animator.h"
#include "game/ui/binding/bound_members.h"
#include "game/ui/binding/state_binders.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/binding/view_model.h"

namespace game::forms {

using UILocBinder = UILocLabelBinder;
using UIStateSwitchBinderBase = UIStateSwitchBinder;

class ViewModelBase : public game::ViewModelBase {
 public:
  virtual void UpdateModels(std::span<const base::Any>) {}  // replaces further models; the first one stays
};

// Looks up members by name in the table of the view model's class.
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

using BindPropertyIndexPair = BoundProperty;  // a name with an optional list index
using PropertiesIndexPair = ViewModelBinder::Model;

// Field annotations for a template editor.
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
  static bool ParameterExists(const engine::Animator& animator, int32_t nameHash) {
    return animator.hasParameter(engine::ParameterId(nameHash));
  }
};

// The list element at the property's index, or the whole value if there is no such element or no list.
inline base::Any GetObjectPropertyValue(const game::ViewModelBase& host, const BoundProperty& property) {
  const base::Any element = property.Of(host);
  return element ? element : BoundProperty(property.name).Of(host);
}

}  // namespace game::forms
