// Copies trees of objects: components are made anew and get the authored fields of their originals. A reference to
// something inside the original becomes one to its counterpart in the copy.
#pragma once

#include "engine/scene/component_type.h"
#include "engine/scene/ref.h"

namespace engine {

class SceneObject;

namespace detail {

// `value`, of any type that holds references somewhere, gets them redirected by `other`; false from it leaves one
// alone.
using Redirect = Referable* (*)(void* context, Referable* target);
bool holdsRefs(const base::Type& type);
void redirect(const base::Type& type, void* value, void* context, Redirect other);
void redirect(const base::Record& record, void* value, void* context, Redirect other);  // all its fields
const RefAccess* refAccess(const base::Type& type);                                     // none: not a reference

void copyFields(const base::Record& record, void* to, const void* from);

}  // namespace detail
}  // namespace engine
