/*
 * Keeps an object's local pose and derives its world matrix on demand. The rotation is stored
 * twice, as a quaternion and as Euler angles, and each setter that changes it writes both. Changes
 * go through markChanged, which makes the matrices of the object and of those below it stale;
 * matrix() then rebuilds its own from the parent's. World setters convert into the parent's space
 * and hand over to the local ones.
 */
#include "engine/scene/transform.h"

#include <cmath>

#include "engine/scene/faults.h"
#include "engine/scene/object.h"

namespace engine {

static float wrapped(float degrees) {
  // fmod keeps the sign of its input: -90 stays -90 and becomes 270 below, while 725 gives 5.
  const float remainder = std::fmod(degrees, 360.0f);
  const float positive = remainder < 0 ? remainder + 360.0f : remainder;
  return positive < 360.0f ? positive : 0.0f;  // a tiny negative angle rounds up to 360
}
static glm::vec3 wrapped(const glm::vec3& degrees) {
  return {wrapped(degrees.x), wrapped(degrees.y), wrapped(degrees.z)};
}

glm::quat fromEuler(const glm::vec3& degrees) {
  const glm::vec3 half = glm::radians(degrees) * 0.5f;
  const glm::quat x(std::cos(half.x), std::sin(half.x), 0, 0);
  const glm::quat y(std::cos(half.y), 0, std::sin(half.y), 0);
  const glm::quat z(std::cos(half.z), 0, 0, std::sin(half.z));
  // toEuler takes exactly this product apart, so the order of the factors can only be changed in
  // both.
  return y * x * z;
}

glm::vec3 toEuler(const glm::quat& rotation) {
  const glm::mat3 m = glm::mat3_cast(glm::normalize(rotation));  // m[column][row]
  // In the product y * x * z this entry is minus the sine of the pitch. Rounding can push it just
  // past 1, where asin would give NaN.
  const float sine = glm::clamp(-m[2][1], -1.0f, 1.0f);
  glm::vec3 angles;
  if (std::abs(sine) > 0.999999f) {  // straight up or down: yaw and roll turn about the same axis
    // Only the sum or difference of the two turns can be known here, so yaw takes all of it and
    // roll becomes 0.
    angles = {std::copysign(glm::half_pi<float>(), sine), std::atan2(-m[0][2], m[0][0]), 0};
  } else {
    // Both arguments of each atan2 carry the cosine of the pitch as a common factor, which cancels
    // because asin keeps the pitch between -90 and 90 degrees.
    angles = {std::asin(sine), std::atan2(m[2][0], m[2][2]), std::atan2(m[0][1], m[1][1])};
  }
  return wrapped(glm::degrees(angles));
}

glm::quat lookRotation(const glm::vec3& forward, const glm::vec3& up) {
  const float length = glm::length(forward);
  // Written as a negation so that a NaN length also ends here.
  if (!(length > 1e-9f)) return {1, 0, 0, 0};
  const glm::vec3 z = forward / length;
  glm::vec3 x = glm::cross(up, z);
  // `up` is zero or parallel to the direction, so another axis has to stand in. Looking straight
  // up takes (0, 0, -1) and straight down (0, 0, 1); both give x = (1, 0, 0), so right stays
  // right.
  if (glm::dot(x, x) < 1e-12f)
    x = glm::cross(std::abs(z.y) > 0.9f ? glm::vec3(0, 0, z.y > 0 ? -1 : 1) : glm::vec3(0, 1, 0), z);
  x = glm::normalize(x);
  return glm::normalize(glm::quat_cast(glm::mat3(x, glm::cross(z, x), z)));
}

void Transform::setLocalPosition(const glm::vec3& position) {
  if (position == position_) return;
  position_ = position;
  markChanged();
}

void Transform::setLocalRotation(const glm::quat& rotation) {
  rotation_ = glm::normalize(rotation);
  euler_ = toEuler(rotation_);
  markChanged();
}

void Transform::setLocalEuler(const glm::vec3& degrees) {
  // The angles are kept as given, because a round trip through the quaternion can change them:
  // [100, 0, 0] would come back as about [80, 180, 180].
  euler_ = wrapped(degrees);
  rotation_ = fromEuler(euler_);
  markChanged();
}

void Transform::setLocalScale(const glm::vec3& scale) {
  if (scale == scale_) return;
  scale_ = scale;
  markChanged();
}

void Transform::reset() {
  position_ = {0, 0, 0};
  scale_ = {1, 1, 1};
  euler_ = {0, 0, 0};
  rotation_ = {1, 0, 0, 0};
  markChanged();
  // Goes by index and asks for the size each time, since a hook may add components and an iterator
  // would not survive that.
  for (size_t i = 0; i < object_.components().size(); ++i) {
    Component& component = *object_.components()[i];
    guarded(component.type().name, [&] { component.onPlaceReset(); });
  }
}

void Transform::copyPose(const Transform& other) {
  position_ = other.position_;
  scale_ = other.scale_;
  euler_ = other.euler_;
  rotation_ = other.rotation_;
  markChanged();
}

const Transform* Transform::parentTransform() const {
  const SceneObject* parent = object_.parent();
  return parent ? &parent->transform() : nullptr;
}

glm::quat Transform::rotation() const {
  const Transform* parent = parentTransform();
  return parent ? parent->rotation() * rotation_ : rotation_;
}

// Under unrotated parents local and world angles are the same, and the triple that was set is more stable.
static bool isRotated(const Transform* parent) { return parent && parent->rotation() != glm::quat(1, 0, 0, 0); }

glm::vec3 Transform::euler() const { return isRotated(parentTransform()) ? toEuler(rotation()) : euler_; }

glm::vec3 Transform::scale() const {
  // Taking the world rotation off the world matrix leaves the scale on the diagonal: 3 below an
  // unrotated parent of scale 2 gives 6. Shear from rotated, stretched parents ends up in the
  // other entries, which are dropped.
  const glm::mat3 straight = glm::mat3_cast(glm::inverse(rotation())) * glm::mat3(matrix());
  return {straight[0][0], straight[1][1], straight[2][2]};
}

void Transform::setPosition(const glm::vec3& position) {
  const Transform* parent = parentTransform();
  const glm::vec3 local = parent ? parent->toLocal(position) : position;
  // If the parent's scale is 0, as for a pop-up that begins to open, no position is possible: it stays where it is.
  if (std::isfinite(local.x) && std::isfinite(local.y) && std::isfinite(local.z)) return setLocalPosition(local);
  reportWarning(object_.name() + " cannot be moved: its parent has a scale of 0.");
}

void Transform::setRotation(const glm::quat& rotation) {
  const Transform* parent = parentTransform();
  // The world rotation is parent * local, so the parent's inverse has to stand on the left.
  setLocalRotation(parent ? glm::inverse(parent->rotation()) * rotation : rotation);
}

void Transform::setEuler(const glm::vec3& degrees) {
  if (isRotated(parentTransform())) {
    setRotation(fromEuler(degrees));
  } else {
    setLocalEuler(degrees);
  }
}

const glm::mat4& Transform::matrix() const {
  if (isStale_) {
    const glm::mat3 turn = glm::mat3_cast(rotation_);
    // Scaling the columns of the rotation means that a point is scaled first, then turned, then
    // moved.
    const glm::mat4 local(glm::vec4(turn[0] * scale_.x, 0), glm::vec4(turn[1] * scale_.y, 0),
                          glm::vec4(turn[2] * scale_.z, 0), glm::vec4(position_, 1));
    const Transform* parent = parentTransform();
    matrix_ = parent ? parent->matrix() * local : local;
    isStale_ = false;
  }
  return matrix_;
}

glm::mat4 Transform::inverse() const { return glm::inverse(matrix()); }

void Transform::markChanged() {
  ++version_;
  if (isStale_) return;  // then all children are stale too, since reading their matrix would have updated this one
  isStale_ = true;
  // Reached only on the first change after the matrix was read: ten moves with no read between
  // them walk the children once.
  for (SceneObject* child : object_.children()) child->transform().markChanged();
}

}  // namespace engine
