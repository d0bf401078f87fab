// A binder is a component on the object of a widget, and shows values of the view model above in that widget. A new
// kind of binder declares its names as `BoundProperty` and applies them:
//
//   class UIFillBinder : public UIBinderBase {
//    public:
//     engine::Ref<engine::Bar> _target;  // if empty, the widget on this object
//     BoundProperty bindProperty;
//     void OnBind() override {
//       engine::Bar* bar = widget(_target);
//       const auto amount = value<float>(bindProperty);
//       if (bar && amount) bar->setAmount(*amount);
//     }
//   };
//   BINDABLE(UIFillBinder, UIBinderBase, _target, bindProperty);
//
// If it shows a single value, derive it from `ValueBinder` (value_binders.h).
//
// The host is the nearest view model strictly above, or, if there is none, the one on the widget's own object.
#pragma once

#include "engine/scene/object.h"
#include "game/ui/binding/bound_members.h"
#include "game/ui/binding/view_model.h"

namespace game {

// When a binder binds, besides changes of its properties. Can be combined: "Start, Visible".
enum class BindEvents : int32_t { None = 0, Start = 1, Visible = 2, Gesture = 32 };
inline bool operator&(BindEvents events, BindEvents flag) {
  return (static_cast<int32_t>(events) & static_cast<int32_t>(flag)) != 0;
}

class UIBinderBase : public engine::Component {
 public:
  engine::Ref<ViewModelBase> hostViewModel;  // overrides the nearest one
  BindEvents bindEvents = BindEvents::None;

  // The view model that an object's widgets use, or null.
  static ViewModelBase* HostOf(const engine::SceneObject& object);

  void ForceBind() { bind(); }
  virtual void OnGesture();  // call when the object's button was tapped

  void onCreated() override;
  void onEnabled() override;
  void onStarted() override;

 protected:
  virtual void OnBind() {}
  virtual void HandlePropertyChanged(std::string_view name);  // called for followed properties; binds

  void bind();           // catches and reports errors
  bool mayBind() const;  // false while the host has no data
  ViewModelBase* host() const { return host_.get(); }

  base::Any value(const BoundProperty& property) const { return host_ ? property.Of(*host_) : base::Any(); }
  template <class T>
  std::optional<T> value(const BoundProperty& property) const {  // null if it has another type
    const base::Any found = value(property);
    const T* typed = found.as<T>();
    return typed ? std::optional<T>(*typed) : std::nullopt;
  }
  std::string text(const BoundProperty& property) const;  // empty if there is no value
  void call(const BoundFunction& function) const;

  // The target set in the template, or else the component of that type on the same object.
  template <class W>
  W* widget(engine::Ref<W>& target) const {
    if (!target) target = object().template get<W>();
    return target.get();
  }

 private:
  engine::Ref<ViewModelBase> host_;
  base::Subscriptions subscriptions_;
};

// Initialises the view model on its own object, or one created by a subclass, with values of the host.
class ViewModelBinder : public UIBinderBase {
 public:
  struct Model {  // without a property, passes `index` itself
    BoundProperty property;
    int index = 0;
  };
  std::vector<Model> bindProperties;
  BindEvents spawnEvent = BindEvents::None;
  bool selfInitialize = false;
  bool allowReinitialize = false;

  void onCreated() override;
  void onEnabled() override;
  void onStarted() override;
  void OnGesture() override;

 protected:
  void OnBind() override;
  virtual void OnSpawn();
  std::vector<base::Any> models() const;
  engine::Ref<ViewModelBase> child_;

 private:
  bool hasStarted_ = false;
};

}  // namespace game

template <>
struct base::Names<game::BindEvents> {
  using B = game::BindEvents;
  static constexpr EnumName list[] = {
      {"None", B::None}, {"Start", B::Start}, {"Visible", B::Visible}, {"Gesture", B::Gesture}};
};
template <>
struct base::Fields<game::UIBinderBase> {
  static constexpr Entry list[] = {field<&game::UIBinderBase::hostViewModel>("hostViewModel"),
                                   field<&game::UIBinderBase::bindEvents>("bindEvents")};
};
template <>
struct base::Fields<game::ViewModelBinder::Model> {
  static constexpr Entry list[] = {field<&game::ViewModelBinder::Model::property>("property"),
                                   field<&game::ViewModelBinder::Model::index>("index")};
};
BINDABLE(ViewModelBinder, UIBinderBase, bindProperties, spawnEvent, selfInitialize, allowReinitialize);
