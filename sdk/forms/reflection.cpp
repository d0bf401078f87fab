/*
 * Keeps a process-wide registry of assemblies and static methods and answers lookups by type, base
 * type or name. Lookups see only what Add() and AddMethod() have registered by then. One lock
 * guards the registry, but pointers to assemblies stay usable after it is released, because
 * assemblies are never removed or moved.
 */
#include "sdk/forms/reflection.h"

#include <deque>
#include <map>
#include <mutex>

namespace sdk {
namespace {

struct KnownType {
  std::mutex lock;
  std::deque<Assembly> scripts, engine;  // a deque, so that elements never move
  std::map<std::pair<std::string, std::string>, ReflectionHelper::Method> methods;
};

// Created on first use, so static initialisers elsewhere can already register, and never
// destroyed, so it still works while the program shuts down.
KnownType& known() {
  static auto* one = new KnownType;
  return *one;
}

}  // namespace

void KilnAssemblies::Add(Assembly assembly, bool ofScripts) {
  const std::lock_guard guard(known().lock);
  (ofScripts ? known().scripts : known().engine).push_back(std::move(assembly));
}

std::vector<const Assembly*> KilnAssemblies::GetScriptAssemblies() {
  const std::lock_guard guard(known().lock);
  std::vector<const Assembly*> all;
  for (const Assembly& one : known().scripts) all.push_back(&one);
  return all;
}

std::vector<const Assembly*> KilnAssemblies::GetScriptAndKilnAssemblies() {
  std::vector<const Assembly*> all = GetScriptAssemblies();
  // Locked only after GetScriptAssemblies() has returned, since that takes the same non-recursive
  // mutex. Scripts come first in the list, so searches by name prefer them.
  const std::lock_guard guard(known().lock);
  for (const Assembly& one : known().engine) all.push_back(&one);
  return all;
}

const base::Type* ReflectionExtensions::GetBaseType(const base::Type& type) {
  const base::Record* record = type.record ? type.record() : nullptr;
  return record && record->base ? record->base->type : nullptr;
}

const Assembly* ReflectionExtensions::GetAssembly(const base::Type& type) {
  for (const Assembly* assembly : KilnAssemblies::GetScriptAndKilnAssemblies())
    if (std::ranges::find(assembly->Types, &type) != assembly->Types.end()) return assembly;
  return nullptr;
}

// Walks up the base types of each type. If C derives from B and B from A, a search for A finds B
// and C but not A itself.
std::vector<const base::Type*> TypeScanner::FindInheritedTypes(std::span<const Assembly* const> assemblies,
                                                               const base::Type& baseType) {
  std::vector<const base::Type*> found;
  for (const Assembly* assembly : assemblies) {
    for (const base::Type* type : assembly->Types) {
      const base::Type* above = ReflectionExtensions::GetBaseType(*type);
      while (above && above != &baseType) above = ReflectionExtensions::GetBaseType(*above);
      if (above) found.push_back(type);
    }
  }
  return found;
}

// Short names need not be unique: the first match in the order of the assemblies wins.
const base::Type* TypeScanner::FindTypeByName(std::span<const Assembly* const> assemblies, std::string_view name) {
  for (const Assembly* assembly : assemblies) {
    for (const base::Type* type : assembly->Types)
      if (type->shortName() == name) return type;
  }
  return nullptr;
}

// Registering the same pair of names again replaces the earlier method.
void ReflectionHelper::AddMethod(std::string qualifiedTypeName, std::string methodName, Method method) {
  const std::lock_guard guard(known().lock);
  known().methods.insert_or_assign({std::move(qualifiedTypeName), std::move(methodName)}, std::move(method));
}

bool ReflectionHelper::TryResolveStaticMethod(const std::string& qualifiedTypeName, const std::string& methodName,
                                              Method& method) {
  const std::lock_guard guard(known().lock);
  const auto found = known().methods.find({qualifiedTypeName, methodName});
  // Copied out under the lock, so the caller can run it without holding the lock. A method
  // registered as null counts as not found.
  method = found == known().methods.end() ? nullptr : found->second;
  return method != nullptr;
}

bool ReflectionHelper::TryResolveTypeInternal(std::string_view qualifiedTypeName, const base::Type*& type) {
  type = nullptr;
  for (const Assembly* assembly : KilnAssemblies::GetScriptAndKilnAssemblies()) {
    // The test of type keeps the first match, although the loops run on to the end.
    for (const base::Type* one : assembly->Types)
      if (!type && ToDottedName(one->name) == qualifiedTypeName) type = one;
  }
  return type != nullptr;
}

}  // namespace sdk
