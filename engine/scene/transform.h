// An object's position, rotation and scale, relative to its parent and in the world. Left-handed, y up, z forward;
// positive yaw turns forward to the right. Euler angles are degrees, applied z, x, y.
#pragma once

#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec3.hpp>

namespace engine {

class SceneObject;

class Transform {
 public:
  explicit Transform(SceneObject& object) : object_(object) {}
  Transform(const Transform&) = delete;
  SceneObject& object() const { return object_; }

  const glm::vec3& localPosition() const { return position_; }
  const glm::quat& localRotation() const { return rotation_; }
  const glm::vec3& localScale() const { return scale_; }
  // The triple last written, each in [0, 360), until the rotation is set another way.
  const glm::vec3& localEuler() const { return euler_; }
  void setLocalPosition(const glm::vec3& position);
  void setLocalRotation(const glm::quat& rotation);
  void setLocalEuler(const glm::vec3& degrees);
  void setLocalScale(const glm::vec3& scale);
  void reset();  // the pose of a new child

  glm::vec3 position() const { return matrix()[3]; }
  glm::quat rotation() const;
  glm::vec3 euler() const;
  glm::vec3 scale() const;  // approximate under rotated, stretched parents
  void setPosition(const glm::vec3& position);
  void setRotation(const glm::quat& rotation);
  void setEuler(const glm::vec3& degrees);

  const glm::mat4& matrix() const;  // from here to the world
  glm::mat4 inverse() const;        // from the world to here
  glm::vec3 toWorld(const glm::vec3& point) const { return matrix() * glm::vec4(point, 1); }
  glm::vec3 toLocal(const glm::vec3& point) const { return inverse() * glm::vec4(point, 1); }
  glm::vec3 vectorToWorld(const glm::vec3& vector) const { return matrix() * glm::vec4(vector, 0); }
  glm::vec3 right() const { return rotation() * glm::vec3(1, 0, 0); }
  glm::vec3 up() const { return rotation() * glm::vec3(0, 1, 0); }
  glm::vec3 forward() const { return rotation() * glm::vec3(0, 0, 1); }

  uint32_t version() const { return version_; }  // changes once the matrix last read is outdated

 private:
  friend class SceneObject;
  friend class World;
  const Transform* parentTransform() const;
  void copyPose(const Transform& other);  // its local pose
  void markChanged();

  SceneObject& object_;
  glm::vec3 position_{0}, scale_{1}, euler_{0};
  glm::quat rotation_{1, 0, 0, 0};
  mutable glm::mat4 matrix_{1};
  mutable bool isStale_ = true;
  uint32_t version_ = 0;
};

glm::quat fromEuler(const glm::vec3& degrees);
glm::vec3 toEuler(const glm::quat& rotation);  // each in [0, 360)
// Looks along `forward` with the top towards `up`; a zero direction gives no rotation.
glm::quat lookRotation(const glm::vec3& forward, const glm::vec3& up = {0, 1, 0});

}  // namespace engine
