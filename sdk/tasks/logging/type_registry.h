// Optional parts that other layers bring along, found by their full names: code that must run without the engine asks
// here for what only the engine has.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "sdk/tasks/logging/full_name.h"

namespace sdk {

class TypeRegistry {
 public:
  // T can be made as a Family from now on.
  template <class Family, class T>
  static void Add(std::string name = fullNameOf<T>()) {
    put(base::typeName<Family>(), std::move(name), [] {
      const std::shared_ptr<Family> made = std::make_shared<T>();
      return std::static_pointer_cast<void>(made);
    });
  }

  // None for an unknown name, another family, or when the constructor fails.
  template <class Family>
  static std::shared_ptr<Family> TryResolve(std::string_view name) {
    return std::static_pointer_cast<Family>(make(base::typeName<Family>(), name));
  }

 private:
  static void put(std::string_view family, std::string name, std::function<std::shared_ptr<void>()> maker);
  static std::shared_ptr<void> make(std::string_view family, std::string_view name);
};

}  // namespace sdk
