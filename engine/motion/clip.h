// Animation by tracks: each sets one number on the animated object or one below it. A clip changes only what it has
// tracks for.
//
//   {"type": "Clip", "tracks": [{"of": "Panel/Icon", "value": "position.y", "keys": [[0, 0], [0.3, 40]]},
//                               {"value": "AnimatedAlpha.alpha", "keys": [[0, 0], [0.2, 1]]}],
//    "events": [{"time": 0.3, "call": "playSound", "text": "Pop"}]}
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "engine/motion/curve.h"
#include "engine/scene/asset.h"
#include "engine/scene/object.h"

namespace engine {

// The argument of functions called by clips or states. They may also take just the text, a number, or nothing.
struct AnimationEvent {
  std::string functionName, stringParameter;
  int intParameter = 0;
  float floatParameter = 0;
  friend bool operator==(const AnimationEvent&, const AnimationEvent&) = default;
};
void sendEvent(const Ref<SceneObject>& object, const AnimationEvent& event);

class Clip final : public Asset {
 public:
  // "position", "rotation" and "scale" are local and have the parts x, y, z; "active" switches; anything else is a
  // field of a component, "Image.color.a".
  struct Track {
    std::string of, value;
    Curve keys;
  };
  struct Event {
    float time = 0;
    std::string call, text;
    int number = 0;
    float amount = 0;
  };

  std::vector<Track> tracks;
  std::vector<Event> events;
  float length = 0;  // 0: up to the last key or event
  bool loop = false;

  float duration() const;
};

// A clip applied to an object, with each track's target already looked up.
class ClipPose {
 public:
  ClipPose() = default;
  ClipPose(const Ref<Clip>& clip, SceneObject& root);
  const Ref<Clip>& clip() const { return clip_; }

  // Shows the clip as it is at a time. Below weight 1 it is mixed with what is there.
  void show(float time, float weight = 1) const;
  // Calls the events after `from`, up to and with `to`; times run on over loops.
  void callEvents(SceneObject& root, double from, double to) const;

 private:
  struct Target {
    enum class Kind : uint8_t { Position, Rotation, Scale, Active, Number, Flag, Whole } kind;
    int axis = 0;
    Ref<SceneObject> object;
    Ref<Component> component;
    const base::Record::Member* member = nullptr;
    const Curve* curve = nullptr;
  };
  bool find(Target& target, std::string_view value) const;
  static void write(const Target& target, float value, float weight);

  Ref<Clip> clip_;
  std::vector<Target> targets_;
};

}  // namespace engine

CITY_FIELDS_OF(engine, Clip::Track);
CITY_FIELDS_OF(engine, Clip::Event);
CITY_FIELDS_OF(engine, Clip);
