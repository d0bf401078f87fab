/*
 * Gives each Referable a numbered slot whose generation changes when the object is made and again
 * when it retires, which is how Refs notice its end. Retired slots are reused first; new chunks
 * are added when the used ones are full.
 */
#include "engine/scene/ref.h"

#include "base/error/error.h"
#include "base/tasks/thread_queue.h"

namespace engine {

namespace detail {

static RefSlot firstChunk[kRefChunk];
RefSlot* refChunks[kRefChunks] = {firstChunk};

void throwGone() { throw base::NoObject("The object has been destroyed."); }

}  // namespace detail

using detail::refSlot;

static std::vector<uint32_t> freePlaces;
// Starts at 1: slot 0 keeps generation 0, which never matches the 1 of an empty Ref.
static uint32_t usedPlaces = 1;

static uint32_t takePlace() {
  if (!freePlaces.empty()) {
    const uint32_t index = freePlaces.back();
    freePlaces.pop_back();
    return index;
  }
  if (usedPlaces % detail::kRefChunk == 0) {
    const uint32_t chunk = usedPlaces / detail::kRefChunk;
    if (chunk == detail::kRefChunks) throw base::OutOfRange("Too many scene objects.");
    detail::refChunks[chunk] = new detail::RefSlot[detail::kRefChunk];  // never freed: old Refs may still read it
  }
  return usedPlaces++;
}

Referable::Referable(Kind kind) : kind_(kind) {
  if (!base::MainThread::isCurrent()) throw base::BadOperation("Scene objects can only be created on the main thread.");
  index_ = takePlace();
  generation_ = ++refSlot(index_).generation;
}

Referable::~Referable() { retire(); }

void Referable::setDying(bool dying) {
  if (!isRetired_) refSlot(index_).dying = isDying_ = dying;
}

void Referable::retire() {
  // The destructor calls this again after an earlier retire; a second pass would list the slot as
  // free twice.
  if (isRetired_) return;
  isRetired_ = true;
  isDying_ = false;
  refSlot(index_).dying = false;
  ++refSlot(index_).generation;
  freePlaces.push_back(index_);
}

}  // namespace engine
