// A soft line through points. Each stretch between two of them takes the same share of the way, however long it is.
#pragma once

#include <glm/vec3.hpp>
#include <vector>

namespace game {

class CRSpline {
 public:
  explicit CRSpline(std::vector<glm::vec3> pts) : pts_(std::move(pts)) {}  // the ends are only pulled at
  static CRSpline through(const std::vector<glm::vec3>& path);             // ends chosen to run on straight
  glm::vec3 Interp(float t) const;                                         // 0 to 1

 private:
  std::vector<glm::vec3> pts_;
};

}  // namespace game
