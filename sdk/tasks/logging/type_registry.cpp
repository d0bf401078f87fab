/*
 * Keeps one table for the whole process, from a family kind and a class name to a function that
 * creates the object. TypeRegistry::put fills it and TypeRegistry::make looks up under the same
 * lock.
 */
#include "sdk/tasks/logging/type_registry.h"

#include <map>
#include <mutex>

#include "base/text/text.h"

namespace sdk {
namespace {

struct Makers {
  std::mutex lock;
  std::map<std::pair<std::string, std::string>, std::function<std::shared_ptr<void>(void*)>> byName;
};

Makers& makers() {
  // Not deleted at exit, so static destructors can still use the table.
  static auto* instance = new Makers;
  return *instance;
}

}  // namespace

std::string ToDottedName(std::string_view name) {
  std::string text(name);
  // Must come before "::" is replaced: "a::{anonymous}::B" gives "a.B".
  for (const char* unnamed : {"{anonymous}::", "(anonymous namespace)::"}) text = base::replaceAll(text, unnamed, "");
  return base::replaceAll(text, "::", ".");
}

void TypeRegistry::put(std::string_view kind, std::string name, Maker maker) {
  Makers& registry = makers();
  const std::lock_guard guard(registry.lock);
  registry.byName[{std::string(kind), std::move(name)}] = std::move(maker);
}

std::shared_ptr<void> TypeRegistry::make(std::string_view kind, std::string_view name, void* arguments) {
  Maker maker;
  {
    Makers& registry = makers();
    const std::lock_guard guard(registry.lock);
    const auto found = registry.byName.find({std::string(kind), std::string(name)});
    if (found == registry.byName.end()) return nullptr;
    // Copied so that the constructor runs unlocked and may itself use the registry.
    maker = found->second;
  }
  try {
    return maker(arguments);
  } catch (...) {
    return nullptr;
  }
}

}  // namespace sdk
