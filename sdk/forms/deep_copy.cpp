#include "sdk/forms/deep_copy.h"

#include <map>

#include "base/error/error.h"

namespace sdk {
namespace {

using base::Shape;
using base::Type;

// For each original object: the pointer that holds its copy, and the type of that pointer.
using Known = std::map<const void*, std::pair<const Type*, const void*>>;

void separate(const Type& type, void* value, Known& known);

// `pointer` is a copy that still points to the original's object.
void separatePointer(const Type& type, void* pointer, Known& known) {
  void* shared = type.container->get(pointer);
  if (!shared) return;
  const Type& element = type.container->element();
  if (const auto found = known.find(shared); found != known.end() && found->second.first == &type)
    return type.assign(pointer, found->second.second);
  if (type.container->isDerived && type.container->isDerived(pointer))
    throw base::BadOperation("A subclass cannot be copied through a pointer to " + std::string(element.name));
  if (!type.container->add || !element.assign)
    throw base::BadOperation(std::string(element.name) + " cannot be copied");
  void* made = type.container->add(pointer);
  element.assign(made, shared);
  known.insert_or_assign(shared, std::pair(&type, static_cast<const void*>(pointer)));
  separate(element, made, known);
}

void separate(const Type& type, void* value, Known& known) {
  if (type.shape == Shape::Pointer) return separatePointer(type, value, known);
  if (type.shape == Shape::Record) {
    for (const base::Record::Member& member : type.record()->members)
      if (member.entry->kind == base::Entry::Kind::Field) separate(member.entry->type(), member.value(value), known);
  } else if (type.shape == Shape::Optional) {
    if (void* content = type.container->get(value)) separate(type.container->element(), content, known);
  } else if (type.shape == Shape::List) {
    for (size_t i = 0, size = type.container->size(value); i < size; ++i)
      separate(type.container->element(), type.container->at(value, i), known);
  } else if (type.shape == Shape::Map) {
    struct Walk {
      const Type& element;
      Known& known;
    } walk{type.container->element(), known};
    type.container->each(value, &walk, [](void* context, const void*, void* item) {
      auto& [element, known] = *static_cast<Walk*>(context);
      separate(element, item, known);
    });
  } else if (type.shape == Shape::Other && type.name.starts_with("std::function<")) {
    type.destroy(value);
    type.make(value);
  }
}

}  // namespace

void ObjectExtensions::separate(const Type& type, void* copy) {
  Known known;
  sdk::separate(type, copy, known);
}

bool ArrayTraverse::Step() {
  for (size_t i = 0; i < lengths_.size(); ++i) {
    if (Position[i] < lengths_[i] - 1) {
      ++Position[i];
      std::fill_n(Position.begin(), i, 0);
      return true;
    }
  }
  return false;
}

}  // namespace sdk
