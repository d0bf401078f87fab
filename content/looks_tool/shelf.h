// Finished looks by name. Baking is the slow part, so it is kept in a folder under the form's own hash: after a change
// only the looks that really differ are baked again.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/looks_tool/book.h"
#include "engine/draw/mesh.h"

namespace content {

class LookShelf {
 public:
  // `kept` is the folder for baked looks; empty keeps nothing.
  explicit LookShelf(const LookBook& book, std::string kept = {}) : book_(book), kept_(std::move(kept)) {}

  // The stand-in for a look that nobody described; what is wrong with a description is thrown.
  std::shared_ptr<engine::Mesh> get(const std::string& name);
  // Makes many at once on all processors.
  void prepare(const std::vector<std::string>& names);

 private:
  std::shared_ptr<engine::Mesh> make(const std::string& name) const;

  const LookBook& book_;
  std::string kept_;
  std::unordered_map<std::string, std::shared_ptr<engine::Mesh>> ready_;
};

}  // namespace content
