// Changes that need not be on the disk at once: they are written a little later, some files at a time, with other
// callers served in between.
#pragma once

#include <functional>
#include <set>
#include <string>

#include "backend/front/loop.h"
#include "base/io/files.h"
#include "base/tasks/life.h"

namespace backend {

class DelayedWrites {
 public:
  using Write = std::function<void(const std::string& id, base::Flush flush)>;  // must also call `remove`
  explicit DelayedWrites(Write write) : write_(std::move(write)) {}
  // Writes the rest. The game waits for this to close, so after a quarter of a second, files are no longer flushed to
  // the disk: a power loss could then take the last changes.
  ~DelayedWrites();
  DelayedWrites(const DelayedWrites&) = delete;

  void add(const std::string& id) { ids_.insert(id); }
  void remove(const std::string& id) { ids_.erase(id); }  // after it was written or deleted
  size_t size() const { return ids_.size(); }
  void writePeriodically(Loop& loop, double seconds = kWriteIntervalSeconds);  // repeats until destroyed

 private:
  static constexpr double kWriteIntervalSeconds = 5;
  bool writeSome();  // false: some still wait

  const Write write_;
  std::set<std::string> ids_;
  std::string lastTriedId_;
  base::Life life_;
};

}  // namespace backend
