// The interface for storing jobs that are queued but not yet sent, so that they survive the end of the app.
#pragma once

#include <string>
#include <string_view>

#include "base/data/event.h"

namespace sdk {

// Converts a job to a single line. When it is read, the line is split at its last comma into `data` and `additional`.
template <class T>
class IJobSerializer {
 public:
  virtual ~IJobSerializer() = default;
  virtual std::string Serialize(const T& job) = 0;
  virtual T Deserialize(std::string_view data, std::string_view additional) = 0;  // if it throws, the line is skipped
};

template <class T>
class IBatchedJobStorage {
 public:
  virtual ~IBatchedJobStorage() = default;

  base::Event<const T&> OnJobLoaded;               // raised by `Init` for each job of an earlier run
  base::Event<const T*> OnInsufficientJobStorage;  // the device is full; null when no single job is to blame

  virtual bool IsDisposed() const = 0;
  virtual void Init() = 0;
  virtual void Store(const T& job) = 0;    // adds it to the current batch
  virtual int BeginBatch() = 0;            // closes the current batch, starts the next and returns the closed one's id
  virtual void EndBatch(int batchId) = 0;  // deletes its jobs
  virtual void Dispose() = 0;
};

}  // namespace sdk
