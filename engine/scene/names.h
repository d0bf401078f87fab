// Each name of an object is stored once, with a linked list of the scene's objects that have it: objects are looked up
// by name in every frame, and copies share the name of their template.
#pragma once

#include <string>
#include <string_view>

namespace engine {

class SceneObject;

namespace detail {

struct NameEntry {
  std::string text;
  int uses = 0;
  SceneObject *first = nullptr, *last = nullptr;
  NameEntry* clone = nullptr;  // text + "(Clone)", once it was needed
};

NameEntry* takeName(std::string_view text);
NameEntry* takeName(NameEntry* entry);
void dropName(NameEntry* entry);
NameEntry* findName(std::string_view text);  // does not count as a use
NameEntry* takeCloneName(NameEntry* entry);

}  // namespace detail
}  // namespace engine
