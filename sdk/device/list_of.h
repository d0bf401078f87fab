#pragma once

#include <vector>

#include "engine/scene/object.h"

namespace sdk {

// A list of scene objects, filled in a template.
class ListOf : public engine::Component {
 public:
  std::vector<engine::Ref<engine::SceneObject>> items;

  size_t Count() const { return items.size(); }
  // The object, or its component of this type; null if missing.
  template <class T>
  T* GetItem(size_t index) const {
    engine::SceneObject* object = index < items.size() ? items[index].get() : nullptr;
    if constexpr (std::is_same_v<T, engine::SceneObject>) {
      return object;
    } else {
      return object ? object->get<T>() : nullptr;
    }
  }
};

}  // namespace sdk

template <>
struct base::Fields<sdk::ListOf> {
  static constexpr Entry list[] = {field<&sdk::ListOf::items>("_list")};
};
