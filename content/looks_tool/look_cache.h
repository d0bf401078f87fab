// Finished looks by name. Baking is slow, so the results are kept in a folder under the hash of their form: after a
// change only looks that really differ are baked again.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/looks_tool/book.h"
#include "engine/draw/mesh.h"

namespace content {

class LookCache {
 public:
  // `cacheFolder` keeps baked looks; empty: none are kept.
  explicit LookCache(const LookBook& book, std::string cacheFolder = {})
      : book_(book), cacheFolder_(std::move(cacheFolder)) {}

  // A placeholder for a look without a description; a faulty description throws.
  std::shared_ptr<engine::Mesh> get(const std::string& name);
  // Makes many at once on all processors.
  void prepare(const std::vector<std::string>& names);

 private:
  std::shared_ptr<engine::Mesh> make(const std::string& name) const;

  const LookBook& book_;
  std::string cacheFolder_;
  std::unordered_map<std::string, std::shared_ptr<engine::Mesh>> ready_;
};

}  // namespace content
