// Copies trees of objects: components are created again and get the authored fields of their originals. References to
// something inside the original point to its counterpart in the copy.
#pragma once

#include "engine/scene/component_type.h"
#include "engine/scene/ref.h"

namespace engine {

namespace detail {

// `redirect` replaces the references inside a value of any type with what `counterpartOf` returns; null leaves one
// unchanged.
using Redirect = Referable* (*)(void* context, Referable* target);
bool holdsRefs(const base::Type& type);
void redirect(const base::Type& type, void* value, void* context, Redirect counterpartOf);
void redirect(const base::Record& record, void* value, void* context, Redirect counterpartOf);  // all its fields
const RefAccess* refAccess(const base::Type& type);                                             // null: not a reference

void copyFields(const base::Record& record, void* to, const void* from);

}  // namespace detail
}  // namespace engine
