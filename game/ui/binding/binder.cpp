/*
 * Links a widget to the view model it shows. On creation a binder picks its host and subscribes to
 * the names in its fields; changes of these, and start, enabling or taps if bindEvents has the
 * flag, lead to bind(), which runs the subclass's OnBind. ViewModelBinder adds a second view
 * model, child_, which it initialises with values of the host when it binds, or without arguments
 * through OnSpawn.
 */
#include "game/ui/binding/binder.h"

#include "engine/scene/faults.h"
#include "engine/scene/safely.h"
#include "engine/ui/widgets/button.h"

namespace game {

using base::Any;

// Looks above first, because a ViewModelBinder stands beside the view model it fills and needs
// another one as its host.
ViewModelBase* UIBinderBase::HostOf(const engine::SceneObject& object) {
  if (engine::SceneObject* parent = object.parent()) {
    if (auto* viewModel = parent->above<ViewModelBase>()) return viewModel;
  }
  return object.get<ViewModelBase>();
}

void UIBinderBase::onCreated() {
  if (auto* button = object().get<engine::Button>())
    subscriptions_ += button->clicked.on(engine::safely([this] { OnGesture(); }));
  host_ = hostViewModel ? hostViewModel : engine::Ref<ViewModelBase>(HostOf(object()));
  if (!host_) return;
  const base::Record* record = host_->type().record;
  std::vector<std::string_view> names;
  EachBoundName(*type().record, type().recordAddress(*this), [&](BoundKind kind, const std::string& name) {
    if (kind != BoundKind::Followed || name.empty()) return;
    if (record && !record->find(name)) return;  // templates may name what only some view models have
    // "GetPrices[1]" and "GetPrices[2]" share the name "GetPrices"; following it twice would bind
    // twice for each change.
    if (std::find(names.begin(), names.end(), name) != names.end()) return;
    names.push_back(name);
    subscriptions_ += host_->OnProperty(name, [this, name] { HandlePropertyChanged(name); });
  });
}

void UIBinderBase::bind() {
  try {
    OnBind();
  } catch (...) {
    engine::reportFault(object().name() + "." + std::string(type().name), std::current_exception());
  }
}

bool UIBinderBase::mayBind() const { return !host_ || host_->IsInitialized(); }

// A property change binds whatever bindEvents says, and without asking mayBind().
void UIBinderBase::HandlePropertyChanged(std::string_view) { bind(); }

void UIBinderBase::onEnabled() {
  if (bindEvents & BindEvents::Visible && mayBind()) bind();
}

void UIBinderBase::onStarted() {
  if (!host_) host_ = HostOf(object());  // host added after its widget: read, but not followed
  // Visible counts here too, as the host may have been found only just now, after onEnabled.
  if ((bindEvents & BindEvents::Start || bindEvents & BindEvents::Visible) && mayBind()) bind();
}

void UIBinderBase::OnGesture() {
  if (bindEvents & BindEvents::Gesture && mayBind()) bind();
}

std::string UIBinderBase::text(const BoundProperty& property) const {
  const Any found = value(property);
  return found ? found.text() : std::string();
}

void UIBinderBase::call(const BoundFunction& function) const {
  const base::Record* record = host_ ? host_->type().record : nullptr;
  const base::Record::Member* member = record ? record->find(function.name) : nullptr;
  if (member && member->entry->call && !member->entry->type)
    member->entry->call(member->part(host_->type().recordAddress(*host_)), nullptr);
}

// ---- nested view models --------------------------------------------------------------------------------------------

void ViewModelBinder::onCreated() {
  UIBinderBase::onCreated();
  child_ = object().get<ViewModelBase>();
}

std::vector<Any> ViewModelBinder::models() const {
  std::vector<Any> values;
  // The template list ["GetItem", 3] gives the value of GetItem, then 3. A property without a
  // value leaves an empty entry, so later ones keep their place.
  for (const Model& model : bindProperties)
    values.push_back(model.property.name.empty() ? Any(static_cast<int32_t>(model.index)) : value(model.property));
  return values;
}

void ViewModelBinder::OnBind() {
  // Unless allowReinitialize is set, the child gets its values once, and later binds leave it
  // alone.
  if (child_ && (!child_->IsInitialized() || allowReinitialize)) child_->Initialize(host(), models());
}

void ViewModelBinder::OnSpawn() {
  if (selfInitialize && child_ && !child_->IsInitialized()) child_->Initialize();
}

void ViewModelBinder::onStarted() {
  UIBinderBase::onStarted();
  if ((spawnEvent & BindEvents::Start || spawnEvent & BindEvents::Visible) && object().active()) OnSpawn();
  // Set last, so that onEnabled does not spawn before the start: the first showing spawns here,
  // once.
  hasStarted_ = true;
}

void ViewModelBinder::onEnabled() {
  UIBinderBase::onEnabled();
  if (hasStarted_ && spawnEvent & BindEvents::Visible && object().active()) OnSpawn();
}

void ViewModelBinder::OnGesture() {
  UIBinderBase::OnGesture();
  if (spawnEvent & BindEvents::Gesture && object().active()) OnSpawn();
}

}  // namespace game
