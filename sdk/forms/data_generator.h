// Base class for tools that create a data file in steps and report the time.
#pragma once

#include "base/tasks/clock.h"

namespace sdk::content {

class AbstractDataGenerator {
 public:
  virtual ~AbstractDataGenerator() = default;
  int64_t ElapsedMilliseconds = 0;  // duration of the last `Generate`

  bool Generate(bool clean, bool dryRun) {
    const base::TimeSpan start = base::steadyNow();
    if (clean) Clean();
    Init();
    Preprocess();
    const bool result = EnumerateData(dryRun);
    PostProcess();
    ElapsedMilliseconds = static_cast<int64_t>((base::steadyNow() - start).totalSeconds() * 1000);
    return result;
  }

  virtual void Preprocess() {}
  virtual bool EnumerateData(bool dryRun) = 0;
  virtual void PostProcess() {}
  virtual void Init() = 0;
  virtual void Clean() = 0;
  virtual std::string OutputPath() const = 0;
  virtual std::string Name() const = 0;
  virtual std::string GeneratedType() const = 0;
};

}  // namespace sdk::content
