#pragma once

#include "base/tasks/task.h"

namespace base {

// Completes without an error when the task ends, even if that failed.
template <class T>
Task<> whenEnded(const Task<T>& task) {
  TaskSource<> source;
  task.onEnd([source] { source.tryDone(); });
  return source.task();
}

}  // namespace base
