// What the shadow map is drawn for: somewhat more than the picture shows, so that one map serves for many frames while
// the camera moves.
#pragma once

#include "engine/draw/view.h"

namespace engine {

class ShadowArea {
 public:
  // Changes only when the picture leaves the area or could get much sharper shadows.
  void follow(const View& picture, const glm::vec3& toSun);
  const View& view() const { return view_; }
  const glm::mat4& matrix() const { return matrix_; }

 private:
  bool isMapUsable(const View& picture, const View& wider, const glm::vec3& toSun, const glm::mat4& newMatrix) const;
  View view_;
  glm::vec3 toSun_{0};
  glm::mat4 matrix_{1};
};

}  // namespace engine
