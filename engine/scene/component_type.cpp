/*
 * Keeps the table of registered component classes that `find` searches by name; it stores views
 * and pointers, so a type must outlive it.
 */
#include "engine/scene/component_type.h"

#include <unordered_map>

#include "base/error/error.h"

namespace engine {

static std::unordered_map<std::string_view, const ComponentType*>& registered() {
  static std::unordered_map<std::string_view, const ComponentType*> types;
  return types;
}

int detail::nextComponentType() {
  static int count = 0;
  return count++;
}

const ComponentType* ComponentType::find(std::string_view name) {
  const auto found = registered().find(name);
  return found == registered().end() ? nullptr : found->second;
}

void ComponentType::add(const ComponentType& type) {
  const auto [it, added] = registered().emplace(type.name, &type);
  // Registering the same type again changes nothing; only a different type under a taken name
  // throws, and the first one stays.
  if (!added && it->second != &type) {
    throw base::BadOperation("Two component classes are called " + std::string(type.name) + ".");
  }
}

}  // namespace engine
