// Where a batching client keeps a copy of the jobs that it has queued but not yet sent, so that they survive the app.
#pragma once

#include <string>
#include <string_view>

#include "base/data/event.h"

namespace sdk {

// A job as one line without a line break. The line is cut at its last comma: `data` stands before it, `additional`
// behind.
template <class T>
class IJobSerializer {
 public:
  virtual ~IJobSerializer() = default;
  virtual std::string Serialize(const T& job) = 0;
  virtual T Deserialize(std::string_view data, std::string_view additional) = 0;  // throws: the line is skipped
};

template <class T>
class IBatchedJobStorage {
 public:
  virtual ~IBatchedJobStorage() = default;

  base::Event<const T&> OnJobLoaded;               // by `Init`, for each job that an earlier run left
  base::Event<const T*> OnInsufficientJobStorage;  // the device is full; null when no single job is to blame

  virtual bool IsDisposed() const = 0;
  virtual void Init() = 0;
  virtual void Store(const T& job) = 0;    // into the current batch
  virtual int BeginBatch() = 0;            // closes it, starts the next one and gives the id of the closed one
  virtual void EndBatch(int batchId) = 0;  // forgets its jobs
  virtual void Dispose() = 0;
};

}  // namespace sdk
