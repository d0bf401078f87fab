// What the scene knows about a class of components: how to make one, its authored fields, and which hooks it has.
// Modules register their classes at start; templates then name them.
#pragma once

#include <string>
#include <string_view>
#include <type_traits>

#include "base/data/type.h"

namespace engine {

class Component;

// Classes may say when their turn comes within a phase; lower numbers first, equal ones in order of creation:
//   static constexpr int kUpdateOrder = -100, kLateOrder = 50;
struct UpdateOrder {
  static constexpr int Entry = -1000, Layers = -500, Usual = 0, Followers = 500, Globals = 600;
};

struct ComponentType {
  std::string_view name;  // as in templates: "DialogTween"
  const base::Type* type = nullptr;
  const base::Record* record = nullptr;  // null: no authored fields
  Component* (*make)() = nullptr;
  void* (*recordAddress)(Component&) = nullptr;  // the start of the object whose fields `record` describes
  bool updates = false, updatesLate = false;
  int updateOrder = 0, lateOrder = 0;
  int index = 0;  // a running number for each class

  template <class T>
  static const ComponentType& of();
  static const ComponentType* find(std::string_view name);  // only registered classes
  static void add(const ComponentType& type);               // a second class of the same name is refused
};

template <class T>
void registerComponent() {
  static_assert(base::HasFields<T>, "register the class where its field table is visible, even if that is empty");
  ComponentType::add(ComponentType::of<T>());
}

template <class... T>
void registerComponents() {
  (registerComponent<T>(), ...);
}

// A class that adds no fields of its own has those of the class it derives from: registerComponent<Shop, DialogBase>().
template <class T, class Base>
void registerComponent();

namespace detail {

int nextComponentType();

// If a class does not override the hook, &T::onUpdate has the type of Component's. Non-public overrides cannot be named
// and count as overridden.
template <class T>
constexpr bool overridesUpdate() {
  if constexpr (requires { &T::onUpdate; }) {
    return !std::is_same_v<decltype(&T::onUpdate), void (Component::*)()>;
  } else {
    return true;
  }
}
template <class T>
constexpr bool overridesLateUpdate() {
  if constexpr (requires { &T::onLateUpdate; }) {
    return !std::is_same_v<decltype(&T::onLateUpdate), void (Component::*)()>;
  } else {
    return true;
  }
}

template <class T>
ComponentType& describe() {
  static ComponentType type = [] {
    ComponentType t;
    t.type = &base::typeOf<T>();
    t.name = t.type->shortName();
    if constexpr (base::HasFields<T>) t.record = &base::recordOf<T>();
    t.make = []() -> Component* { return new T(); };
    t.recordAddress = [](Component& component) -> void* { return static_cast<T*>(&component); };
    t.updates = overridesUpdate<T>();
    t.updatesLate = overridesLateUpdate<T>();
    if constexpr (requires { T::kUpdateOrder; }) t.updateOrder = T::kUpdateOrder;
    if constexpr (requires { T::kLateOrder; }) t.lateOrder = T::kLateOrder;
    t.index = nextComponentType();
    return t;
  }();
  return type;
}

}  // namespace detail

template <class T>
const ComponentType& ComponentType::of() {
  return detail::describe<T>();
}

template <class T, class Base>
void registerComponent() {
  static_assert(std::is_base_of_v<Base, T> && !base::HasFields<T>);
  static const base::Record record = [] {
    T* address = reinterpret_cast<T*>(uintptr_t{4096});  // any aligned address gives the offset of the base
    const std::ptrdiff_t offset =
        reinterpret_cast<char*>(static_cast<Base*>(address)) - reinterpret_cast<char*>(address);
    return base::Record::joined(base::typeOf<T>(), ComponentType::of<Base>().record, offset, {});
  }();
  detail::describe<T>().record = &record;
  ComponentType::add(ComponentType::of<T>());
}

}  // namespace engine
