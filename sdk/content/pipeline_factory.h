// Chooses how each file of a batch comes onto the device, and which copy the loaders open.
#pragma once

#include "sdk/content/batch.h"
#include "sdk/content/pipeline.h"

namespace sdk::content {

class PipelineFactory {
 public:
  explicit PipelineFactory(LoggerPtr logger) : logger_(std::move(logger)) {}
  virtual ~PipelineFactory() = default;
  virtual PipelinePtr CreatePipeline(BatchEntry& entry);

  // Stored files of the right size count as whole. After a crash they are all read and hashed again.
  std::atomic<bool> SkipVerifyIfSizeMatches{false};

 protected:
  const LoggerPtr logger_;
};

// In a browser, where the page delivers the files and each is used in place.
class PipelineFactoryWebGL final : public PipelineFactory {
 public:
  using PipelineFactory::PipelineFactory;
  PipelinePtr CreatePipeline(BatchEntry& entry) override;
};

}  // namespace sdk::content
