/*
 * Raises the errors of the ordered containers: a stale iterator and a missing key.
 */
#include "base/data/ordered.h"

namespace base {

void throwChangedDuringWalk() { throw BadOperation("The collection was changed during an iteration."); }
void throwNoKey() { throw NotFound("The given key was not present in the collection."); }

}  // namespace base
