// Optional classes of higher layers, found by their full names: code that must also run without the engine uses this
// for parts that need it.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>

#include "sdk/tasks/logging/full_name.h"

namespace sdk {

class TypeRegistry {
 public:
  // Registers T as an implementation of Family, created from arguments of the types A.
  template <class Family, class T, class... A>
  static void Add(std::string name = FullNameOf<T>()) {
    put(base::typeName<Kind<Family, A...>>(), std::move(name), [](void* arguments) {
      const std::shared_ptr<Family> object = std::apply(
          [](A&... values) {
            if constexpr (requires { T::Make(std::move(values)...); })
              return T::Make(std::move(values)...);
            else
              return std::make_shared<T>(std::move(values)...);
          },
          *static_cast<std::tuple<A...>*>(arguments));
      return std::static_pointer_cast<void>(object);
    });
  }

  // Null for an unknown name, another family or other argument types, or if the constructor throws.
  template <class Family, class... A>
  static std::shared_ptr<Family> TryResolve(std::string_view name, A... arguments) {
    std::tuple<A...> values(std::move(arguments)...);
    return std::static_pointer_cast<Family>(make(base::typeName<Kind<Family, A...>>(), name, &values));
  }

 private:
  template <class Family, class... A>
  struct Kind;
  using Maker = std::function<std::shared_ptr<void>(void* arguments)>;
  static void put(std::string_view kind, std::string name, Maker maker);
  static std::shared_ptr<void> make(std::string_view kind, std::string_view name, void* arguments);
};

}  // namespace sdk
