/*
 * Teaches the authored-data reader the value types, assets and components of motion. Each read
 * function checks the shape of a value, reports a mismatch through the reader, and otherwise
 * builds the finished object. Gradients share one routine for their lists of keys, and all colours
 * go through the same parser. registerMotionTypes ties these functions to their types, after the
 * scene types.
 */
#include "engine/motion/motion_types.h"

#include <glm/vec4.hpp>

#include "engine/motion/animator.h"
#include "engine/motion/clip_player.h"
#include "engine/motion/color.h"
#include "engine/motion/particles.h"
#include "engine/scene/authored.h"
#include "engine/scene/scene_types.h"

namespace engine {

using base::Value;

static Color readColor(AuthoredReader& reader, const Value& from) {
  const std::optional<Color> color = from.isText() ? parseColor(from.asText()) : std::nullopt;
  if (!color) reader.fail("expected a colour: \"#FFC43A\", or a name of the palette");
  // Relies on fail not returning, since the colour is empty in that case. A value that is not text
  // fails in the same way as an unknown name.
  return *color;
}

// [[time, value], ...] makes a smooth curve; [[time, value, slope before, slope after], ...] also sets its slopes.
// "linear" and "ease" run from 0 to 1.
static Curve readCurve(AuthoredReader& reader, const Value& from) {
  if (from.isText() && from.asText() == "linear") return Curve::linear();
  if (from.isText() && from.asText() == "ease") return Curve::ease();
  if (!from.isList()) reader.fail("expected a list of keys, \"linear\" or \"ease\"");
  std::vector<Curve::Key> keys;
  bool hasSlopes = false;
  for (size_t i = 0; i < from.size(); ++i) {
    const AuthoredReader::At location(reader, i);
    const Value& key = from.asList()[i];
    if (!key.isList() || (key.size() != 2 && key.size() != 4)) {
      reader.fail("expected [time, value] or [time, value, slope before, slope after]");
    }
    // Slopes start at 0, and a key of two numbers fills only the time and the value.
    Curve::Key& curveKey = keys.emplace_back();
    float* const parts[] = {&curveKey.time, &curveKey.value, &curveKey.in, &curveKey.out};
    for (size_t part = 0; part < key.size(); ++part) reader.read(*parts[part], key.asList()[part]);
    // The first key decides the form and each later one must match it: [[0, 0], [1, 1, 0, 0]]
    // fails at the second key. Mixed keys would leave it open whether to use the given slopes or
    // to compute them.
    if (i > 0 && (key.size() == 4) != hasSlopes) reader.fail("some keys have slopes and others do not");
    hasSlopes = key.size() == 4;
  }
  return hasSlopes ? Curve(std::move(keys)) : Curve::smooth(std::move(keys));
}

// Checks each pair and passes its time and unread value on, so that the caller decides how to read
// the value.
static void readKeys(AuthoredReader& reader, const Value& list, const std::function<void(float, const Value&)>& onKey) {
  if (!list.isList()) reader.fail("expected a list of keys");
  float last = 0;
  for (size_t i = 0; i < list.size(); ++i) {
    const AuthoredReader::At location(reader, i);
    const Value& key = list.asList()[i];
    if (!key.isList() || key.size() != 2) reader.fail("expected a time and its value");
    float time = 0;
    reader.read(time, key.asList()[0]);
    // As last starts at 0, negative times fail too. Equal times are allowed and make a sudden
    // change; the negation also rejects a time that is not a number.
    if (!(time >= last && time <= 1)) reader.fail("times run from 0 to 1, in order");
    last = time;
    onKey(time, key.asList()[1]);
  }
}

// [[time, colour], ...], or colours and opacities apart: {"colors": [[time, colour], ...], "alphas": [[time, 0.5],
// ...]}
static Gradient readGradient(AuthoredReader& reader, const Value& from) {
  Gradient gradient;
  if (!from.isMap()) {
    // Each key is entered in both lists, because a gradient ignores the opacity within its colour
    // keys. "#FF000080" at 0.5 gives a red colour key and an alpha key of 128/255, both at 0.5.
    readKeys(reader, from, [&](float time, const Value& value) {
      const Color color = readColor(reader, value);
      gradient.colors.push_back({time, color});
      gradient.alphas.push_back({time, color.a});
    });
    return gradient;
  }
  // Either list may be left out: without colours the gradient is white, without alphas opaque.
  for (const auto& [name, list] : from.asMap()) {
    const std::string_view key(name);
    const AuthoredReader::At location(reader, key);
    if (key == "colors") {
      readKeys(reader, list, [&](float time, const Value& value) {
        gradient.colors.push_back({time, readColor(reader, value)});
      });
    } else if (key == "alphas") {
      readKeys(reader, list, [&](float time, const Value& value) {
        gradient.alphas.push_back({time, 1});
        reader.read(gradient.alphas.back().alpha, value);
      });
    } else {
      reader.fail("a gradient has \"colors\" and \"alphas\"");
    }
  }
  return gradient;
}

static Range readRange(AuthoredReader& reader, const Value& from) {
  Range range;
  if (!from.isList()) {
    reader.read(range.least, from);
    // A single number becomes both ends, so 3 gives the range from 3 to 3.
    return range.least;
  }
  if (from.size() != 2) reader.fail("expected a number, or the least and the most");
  reader.read(range.least, from.asList()[0]);
  reader.read(range.most, from.asList()[1]);
  return range;
}

void registerMotionTypes() {
  registerSceneTypes();
  registerValue<Curve>(readCurve);
  registerValue<Gradient>(readGradient);
  registerValue<Range>(readRange);
  registerAsset<Clip>();
  registerAsset<AnimatorController>();
  registerComponents<ClipPlayer, Animator, ParticleSystem>();
  registerValue<Color>(readColor);
  registerValue<Color32>(
      [](AuthoredReader& reader, const Value& from) { return static_cast<Color32>(readColor(reader, from)); });
  // Also reads colours, since shader values may be either.
  registerValue<glm::vec4>([](AuthoredReader& reader, const Value& from) {
    // The parts arrive as 0 to 1 in the order red, green, blue, alpha: "#FF0000" gives 1, 0, 0, 1.
    if (from.isText()) {
      const Color color = readColor(reader, from);
      return glm::vec4(color.r, color.g, color.b, color.a);
    }
    glm::vec4 vector{0};
    if (!from.isList() || from.size() != 4) reader.fail("expected a list of 4 numbers, or a colour");
    for (int i = 0; i < 4; ++i) reader.read(vector[i], from.asList()[static_cast<size_t>(i)]);
    return vector;
  });
}

}  // namespace engine
