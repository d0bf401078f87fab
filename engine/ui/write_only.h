// A write-only property for templates that sets several fields at once; it is neither read nor copied.
#pragma once

#include "base/data/type.h"

namespace engine {

template <auto Set>
constexpr base::Entry writeOnly(std::string_view name) {
  using Class = typename base::detail::CallOf<decltype(Set)>::Class;
  using Value = std::tuple_element_t<0, typename base::detail::CallOf<decltype(Set)>::Args>;
  base::Entry entry;
  entry.name = name;
  entry.kind = base::Entry::Kind::Property;
  entry.type = &base::typeOf<Value>;
  entry.write = [](void* object, const void* from) {
    (static_cast<Class*>(object)->*Set)(*static_cast<const Value*>(from));
  };
  return entry;
}

}  // namespace engine
