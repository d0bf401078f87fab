/*
 * Copies the fields of an object by its field table and points the references in a value at new
 * targets. `copyFields` assigns whole values, so references in a copy keep their old targets until
 * `redirect` has run on it. `redirect` walks records, optionals, lists and maps down to the
 * references, and `holdsRefs` spares it types without any. What is learned about types and records
 * is cached and not renewed, so field tables must be complete before the first call.
 */
#include "engine/scene/copying.h"

#include <unordered_map>

#include "base/data/any.h"
#include "engine/scene/component.h"

namespace engine::detail {

using base::Entry;
using base::Record;
using base::Shape;
using base::Type;

// The name tells what `extra` points to, so both tests must pass before the cast.
const RefAccess* refAccess(const Type& type) {
  return type.extra && type.name.starts_with("engine::Ref<") ? static_cast<const RefAccess*>(type.extra) : nullptr;
}

// The reference test comes before the depth limit: with the outer type at depth 0, a reference at
// depth 9 is still found, but a container there is not opened.
static bool searchRefs(const Type& type, int depth) {
  if (refAccess(type)) return true;
  if (depth > 8) return false;  // records may contain lists of themselves; references are found before that depth
  switch (type.shape) {
    case Shape::Record:
      for (const Record::Member& member : type.record()->members) {
        if (member.entry->kind == Entry::Kind::Field && searchRefs(member.entry->type(), depth + 1)) return true;
      }
      return false;
    case Shape::Optional:
    case Shape::List:
    case Shape::Map:
      return searchRefs(type.container->element(), depth + 1);
    default:
      return false;  // targets of pointers are shared by the copies, not copied
  }
}

bool holdsRefs(const Type& type) {
  static std::unordered_map<const Type*, bool> cache;
  const auto found = cache.find(&type);
  if (found != cache.end()) return found->second;
  return cache[&type] = searchRefs(type, 0);
}

void redirect(const Record& record, void* value, void* context, Redirect counterpartOf) {
  static std::unordered_map<const Record*, std::vector<const Record::Member*>> cache;  // members with references
  const auto [members, isNew] = cache.try_emplace(&record);
  if (isNew) {
    for (const Record::Member& member : record.members) {
      const bool isCopied = member.entry->kind == Entry::Kind::Field ||
                            (member.entry->kind == Entry::Kind::Property && member.entry->read && member.entry->write);
      if (isCopied && holdsRefs(member.entry->type())) members->second.push_back(&member);
    }
  }
  // The loop binds the vector once. Nested calls may add records to the cache and rehash it, which
  // invalidates the iterator `members` but not the vector.
  for (const Record::Member* member : members->second) {
    if (member->entry->kind == Entry::Kind::Field) {
      redirect(member->entry->type(), member->value(value), context, counterpartOf);
    } else {
      // A property is not changed in place: its value is read, redirected and set again, so its
      // setter runs even if no reference changed.
      base::Any property = member->get(value);
      redirect(member->entry->type(), property.data(), context, counterpartOf);
      member->set(value, property);
    }
  }
}

void redirect(const Type& type, void* value, void* context, Redirect counterpartOf) {
  if (const RefAccess* ref = refAccess(type)) {
    if (Referable* target = ref->get(value)) {
      if (Referable* counterpart = counterpartOf(context, target)) ref->set(value, counterpart);
    }
    return;
  }
  if (!holdsRefs(type)) return;
  if (type.shape == Shape::Record) {
    redirect(*type.record(), value, context, counterpartOf);
  } else if (type.shape == Shape::Optional) {
    if (void* content = type.container->get(value))
      redirect(type.container->element(), content, context, counterpartOf);
  } else if (type.shape == Shape::List) {
    for (size_t i = 0; i < type.container->size(value); ++i)
      redirect(type.container->element(), type.container->at(value, i), context, counterpartOf);
  } else {
    // Only maps get here, since `holdsRefs` is false for the shapes not handled above. The state
    // reaches the callback through the pointer `argument`.
    struct Visit {
      const Type& element;
      void* context;
      Redirect counterpartOf;
    } visit{type.container->element(), context, counterpartOf};
    type.container->each(value, &visit, [](void* argument, const void*, void* item) {
      const auto& v = *static_cast<Visit*>(argument);
      redirect(v.element, item, v.context, v.counterpartOf);
    });
  }
}

// Takes the same members as `redirect`: fields, and properties that can be both read and written.
// A field whose type has no `assign` keeps the value it has in `to`.
void copyFields(const Record& record, void* to, const void* from) {
  for (const Record::Member& member : record.members) {
    if (member.entry->kind == Entry::Kind::Field) {
      if (const auto assign = member.entry->type().assign) assign(member.value(to), member.value(from));
    } else if (member.entry->kind == Entry::Kind::Property && member.entry->write && member.entry->read) {
      member.set(to, member.get(from));
    }
  }
}

}  // namespace engine::detail
