/*
 * Applies clips to objects. Building a ClipPose resolves each track's text to an object, a
 * component field and an axis once, so that show merely evaluates curves and writes numbers.
 * Events go a separate way: callEvents finds those within a span of playing time, and sendEvent
 * calls the named function with whatever argument its parameter type asks for.
 */
#include "engine/motion/clip.h"

#include <algorithm>
#include <cmath>

#include "engine/motion/color.h"
#include "engine/scene/faults.h"
#include "engine/scene/messages.h"

namespace engine {

using base::Any;
using base::Shape;
using base::Type;

void sendEvent(const Ref<SceneObject>& object, const AnimationEvent& event) {
  callByNameWith(object, event.functionName, [&](const Type& type) -> Any {
    // The whole event goes to functions that take one; otherwise the parameter's type picks the
    // text, the float or the integer.
    if (&type == &base::typeOf<AnimationEvent>()) return event;
    if (type.shape == Shape::Text) return event.stringParameter;
    if (type.shape == Shape::Real) return convertedTo(event.floatParameter, type);
    return convertedTo(event.intParameter, type);
  });
}

float Clip::duration() const {
  // An explicit length wins even if keys lie beyond it. Otherwise keys up to 0.3 and an event at
  // 0.5 give 0.5, and an empty clip gives 0.
  if (length > 0) return length;
  float last = 0;
  for (const Track& track : tracks) last = std::max(last, track.keys.lastTime());
  for (const Event& event : events) last = std::max(last, event.time);
  return last;
}

ClipPose::ClipPose(const Ref<Clip>& clip, SceneObject& root) : clip_(clip) {
  for (const Clip::Track& track : clip->tracks) {
    Target target{};
    target.object = track.of.empty() ? &root : root.find(track.of);
    // This points into the clip's own tracks, so they must not be changed while the pose is in
    // use.
    target.curve = &track.keys;
    if (!target.object || !find(target, track.value)) {
      // A track without a target is left out with a warning, and the others still play.
      reportWarning(clip->path() + ": there is no " + track.value + " at \"" + track.of + "\" in " + root.name() + ".");
      continue;
    }
    targets_.push_back(target);
  }
}

static int axisOf(std::string_view part) {
  if (part.size() != 1) return -1;
  const size_t index = std::string_view("xyzwrgba").find(part[0]);
  // Both sets of letters share the axes 0 to 3: b is at index 6 and gives 2, like z.
  return index == std::string_view::npos ? -1 : static_cast<int>(index % 4);
}

bool ClipPose::find(Target& target, std::string_view value) const {
  using Kind = Target::Kind;
  // "Image.color.a" splits into the component Image, the field color and axis 3; "position.y" has
  // just the first two parts.
  const size_t dot = value.find('.');
  const std::string_view first = value.substr(0, dot),
                         rest = dot == std::string_view::npos ? "" : value.substr(dot + 1);
  if (first == "active" && rest.empty()) {
    target.kind = Kind::Active;
    return true;
  }
  for (const auto& [name, kind] :
       {std::pair("position", Kind::Position), {"rotation", Kind::Rotation}, {"scale", Kind::Scale}}) {
    if (first != name) continue;
    target.kind = kind;
    target.axis = axisOf(rest);
    return target.axis >= 0 && target.axis < 3;
  }
  const size_t second = rest.find('.');
  const std::string_view field = rest.substr(0, second);
  for (const auto& component : target.object->components()) {
    if (component->type().name != first || !component->type().record) continue;
    const base::Record::Member* member = component->type().record->find(field);
    // Reading is needed as well as writing, because write changes one part of the present value or
    // mixes with it.
    if (!member || !member->entry->write || !member->entry->read) return false;
    const Type& type = member->entry->type();
    target.component = component.get();
    target.member = member;
    target.axis = second == std::string_view::npos ? 0 : axisOf(rest.substr(second + 1));
    // Vectors and colours are floats in a row.
    const bool isFloat = type.shape == Shape::Real && type.size == sizeof(float);
    // A row needs a named part that lies within its size: 12 bytes hold 3 floats, so w is refused.
    const bool isRow = second != std::string_view::npos && type.shape == Shape::Other &&
                       type.size % sizeof(float) == 0 &&
                       (type.name.starts_with("glm::") || &type == &base::typeOf<Color>());
    target.kind = type.shape == Shape::Bool ? Kind::Flag : type.shape == Shape::Int ? Kind::Whole : Kind::Number;
    // write stores an int32_t, so integers of another size are refused.
    if (target.kind == Kind::Whole) return type.size == sizeof(int32_t);
    return target.kind == Kind::Flag || isFloat ||
           (isRow && target.axis >= 0 && target.axis < static_cast<int>(type.size / sizeof(float)));
  }
  return false;
}

void ClipPose::write(const Target& target, float value, float weight) {
  using Kind = Target::Kind;
  // At weight 0.25, a present 10 and a target of 20 give 12.5. From weight 1 on, the present value
  // has no influence.
  const auto mixed = [&](float now) { return weight >= 1 ? value : now + (value - now) * weight; };
  Transform& transform = target.object->transform();
  const auto replaced = [&](glm::vec3 triple) {
    // One axis changes and the others are kept, so separate tracks can drive x and y.
    triple[target.axis] = mixed(triple[target.axis]);
    return triple;
  };
  switch (target.kind) {
    case Kind::Position:
      return transform.setLocalPosition(replaced(transform.localPosition()));
    case Kind::Rotation:
      return transform.setLocalEuler(replaced(transform.localEuler()));
    case Kind::Scale:
      return transform.setLocalScale(replaced(transform.localScale()));
    case Kind::Active:
      return target.object->setActive(value >= 0.5f);
    default:
      break;
  }
  Component* component = target.component.get();
  // The component may have gone since the track was looked up.
  if (!component) return;
  void* record = component->type().recordAddress(*component);
  Any memberValue = target.member->get(record);
  if (target.kind == Kind::Flag) {
    // Flags and whole numbers ignore the weight: a flag is on from 0.5, and 2.5 rounds to 3.
    memberValue = value >= 0.5f;
  } else if (target.kind == Kind::Whole) {
    memberValue = static_cast<int32_t>(std::lround(value));
  } else {
    float* number = static_cast<float*>(memberValue.data()) + target.axis;
    *number = mixed(*number);
  }
  target.member->set(record, memberValue);
}

void ClipPose::show(float time, float weight) const {
  if (!clip_) return;
  for (const Target& target : targets_) {
    // Switching on or off cannot be mixed, so a clip that fades in takes over at half weight.
    if (target.object && (weight >= 0.5f || target.kind != Target::Kind::Active))
      write(target, target.curve->at(time), weight);
  }
}

void ClipPose::callEvents(SceneObject& root, double from, double to) const {
  // The negated comparison also ends the call for times that are not numbers.
  if (!clip_ || clip_->events.empty() || !(to > from)) return;
  const double duration = clip_->duration();
  const Ref<SceneObject> object = root;
  // Starts with the round that contains `from`; the -1 of a fresh state counts as round 0.
  const double loops = clip_->loop && duration > 0 ? std::floor(std::max(from, 0.0) / duration) : 0;
  for (double start = loops * duration; start <= to; start += duration) {
    for (size_t i = 0; clip_ && i < clip_->events.size(); ++i) {
      const Clip::Event& event = clip_->events[i];
      const double time = start + event.time;
      // Leaving out `from` and including `to` calls an event once when spans follow each other. In
      // a 2 second loop, an event at 0.5 is called for 2.5 and 4.5 in the span from 1.9 to 4.5.
      if (time > from && time <= to) sendEvent(object, {event.call, event.text, event.number, event.amount});
    }
    // The clip is tested again because a called function may have changed this pose.
    if (!clip_ || !clip_->loop || duration <= 0) break;
  }
}

}  // namespace engine

CITY_TABLE_OF(engine, Clip::Track, field<&T::of>("of"), field<&T::value>("value"), field<&T::keys>("keys"));
// The members number and amount are called "int" and "float" in the authored form.
CITY_TABLE_OF(engine, Clip::Event, field<&T::time>("time"), field<&T::call>("call"), field<&T::text>("text"),
              field<&T::number>("int"), field<&T::amount>("float"));
CITY_TABLE_OF(engine, Clip, field<&T::tracks>("tracks"), field<&T::events>("events"), field<&T::length>("length"),
              field<&T::loop>("loop"));
