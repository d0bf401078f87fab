// Finds types and functions by name at run time, for callers that cannot link to them. C++ keeps no names, so each
// module registers what can be found:
//
//   KilnAssemblies::Add({"game", {&base::typeOf<Step>(), &base::typeOf<TapStep>()}});
//   ReflectionHelper::AddMethod("Game.Tools", "Count", [](auto arguments) { return std::any(arguments.size()); });
#pragma once

#include <any>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/type.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {

struct Assembly {
  std::string Name;
  std::vector<const base::Type*> Types;  // in the order of their declaration
};

class KilnAssemblies {
 public:
  static void Add(Assembly assembly, bool ofScripts = true);  // false: a module of the engine
  static std::vector<const Assembly*> GetScriptAssemblies();
  static std::vector<const Assembly*> GetScriptAndKilnAssemblies();
};

struct TypeScanner {
  // All types derived from this one, without itself.
  static std::vector<const base::Type*> FindInheritedTypes(std::span<const Assembly* const> assemblies,
                                                           const base::Type& baseType);
  // By name without namespace; null if there is none.
  static const base::Type* FindTypeByName(std::span<const Assembly* const> assemblies, std::string_view name);
};

struct ReflectionExtensions {
  static const base::Type* GetBaseType(const base::Type& type);  // null if it has none
  static bool IsEnum(const base::Type& type) { return type.shape == base::Shape::Enum; }
  static bool IsGenericType(const base::Type& type) { return type.name.find('<') != std::string_view::npos; }
  static std::string_view GetMemberType(const base::Type&) { return "TypeInfo"; }
  static const Assembly* GetAssembly(const base::Type& type);  // null if no module has registered it
};

class ReflectionHelper {
 public:
  using Method = std::function<std::any(std::span<const std::any> arguments)>;
  static void AddMethod(std::string qualifiedTypeName, std::string methodName, Method method);

  // These return false for an unknown name, and set nothing.
  static bool TryResolveStaticMethod(const std::string& qualifiedTypeName, const std::string& methodName,
                                     Method& method);
  static bool TryResolveTypeInternal(std::string_view qualifiedTypeName, const base::Type*& type);
  template <class T, class... A>
  static bool TryResolve(std::string_view qualifiedTypeName, std::shared_ptr<T>& result, A... args) {
    result = TypeRegistry::TryResolve<T>(qualifiedTypeName, std::move(args)...);
    return result != nullptr;
  }
};
using QLoggerReflectionHelper = ReflectionHelper;

}  // namespace sdk
