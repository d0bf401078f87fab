#pragma once

#include "base/tasks/task.h"

namespace base {

// Ends well when the task ends, however that was.
template <class T>
Task<> endOf(const Task<T>& task) {
  TaskSource<> source;
  task.onEnd([source] { source.tryDone(); });
  return source.task();
}

}  // namespace base
