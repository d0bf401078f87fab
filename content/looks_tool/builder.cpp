/*
 * Turns the JSON description of a look into a shape. Each piece is repeated, built as a solid or
 * as a use of a part, and placed; a part leads back to the list of its own pieces, so the work is
 * recursive. Names in formulas, colours and texts are looked up in a scope that holds the part's
 * values and the number of the copy. All random choices draw from one sequence seeded by the
 * look's name, so the order in which values are read is part of the result. A Builder serves one
 * build, as the sequence and the nesting depth carry on.
 */
#include "content/looks_tool/builder.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "base/error/error.h"
#include "content/looks_tool/formula.h"

namespace content {

using base::BadFormat;
using base::Value;
using glm::vec2;
using glm::vec3;

namespace {
// Keys that any piece may have, whether a solid or the use of a part. buildPart() and buildSolid()
// reject keys they do not know, so a new option must be entered in one of these lists.
constexpr std::string_view kCommonKeys[] = {"at",  "turn", "scale", "copies", "step", "around", "mirror", "if",
                                            "use", "soft", "round", "shade",  "fine", "clear",  "ground"};
constexpr std::string_view kSolids[] = {"box",    "stack", "lathe",  "ball", "card", "gable", "awning",
                                        "digits", "star",  "ribbon", "rope", "glow", "land"};
// One list for all solids: "eave" on a box passes the check though only the gable reads it.
constexpr std::string_view kSolidOptions[] = {
    "paint", "top",   "edge",   "bands", "shine",   "dye",   "bevel",    "sides", "faces",  "wall",   "eave",
    "rows",  "thick", "detail", "size",  "stripes", "width", "strength", "foam",  "pencil", "layers", "water"};
// A part that uses itself would recurse without end. 24 nested parts pass, the next one throws.
constexpr int kDeepestPart = 24;

template <size_t N>
bool isOneOf(const std::string_view (&keys)[N], std::string_view key) {
  return std::ranges::find(keys, key) != std::end(keys);
}

// A fault within a part, which names the part.
struct PartFault : BadFormat {
  using BadFormat::BadFormat;
};
}  // namespace

// Mixes in one byte at a time; unsigned overflow simply wraps. The cast keeps the result
// independent of whether char is signed. Any change here would change the random choices in all
// looks.
static uint64_t seedOf(std::string_view name) {
  uint64_t seed = 1469598103934665603ull;
  for (const char c : name) seed = (seed ^ static_cast<unsigned char>(c)) * 1099511628211ull;
  return seed;
}

Builder::Builder(const LookBook& book, std::string_view name, bool isFar, float minFarSize)
    : book_(book), random_(seedOf(name)), isFar_(isFar), minFarSize_(minFarSize) {}

// Searches the newest names first and then the scopes outside, so the `i` of a copy hides a part's
// value of that name. The pointer is only good until that scope gets another name.
const Builder::PartArgument* Builder::Scope::find(std::string_view name) const {
  for (const Scope* scope = this; scope; scope = scope->outer) {
    for (auto entry = scope->names.rbegin(); entry != scope->names.rend(); ++entry) {
      if (entry->first == name) return &entry->second;
    }
  }
  return nullptr;
}

Shape Builder::buildLook(const Value& look) {
  Shape out;
  Scope scope;
  // The only name a look starts with. buildPart() sets it again, as parts do not see the names of
  // their user.
  scope.names.emplace_back("far", isFar_ ? 1.0 : 0.0);
  addPieces(look, scope, out);
  return out;
}

void Builder::addPieces(const Value& list, const Scope& scope, Shape& target) {
  // A single object counts as a list of one piece.
  if (list.isMap()) return addPiece(list, scope, target);
  if (!list.isList()) throw BadFormat("a list of pieces is expected");
  for (const Value& item : list.asList()) addPiece(item, scope, target);
}

void Builder::addPiece(const Value& piece, const Scope& scope, Shape& target) {
  if (!piece.isMap()) throw BadFormat("a piece must be an object in braces");
  // `around` is also the number of copies and takes precedence over `copies`. Fractions are cut
  // off, and a count of 0 or less gives nothing.
  const int around = static_cast<int>(number(piece, "around", 0, scope));
  const int copies = around ? around : static_cast<int>(number(piece, "copies", 1, scope));
  for (int i = 0; i < copies; ++i) {
    Scope inner{&scope, {}};
    // Only repeated pieces define `i`; in others the name is unknown unless the part has such a
    // value.
    if (around || piece.find("copies")) inner.names.emplace_back("i", static_cast<double>(i));
    // Evaluated for each copy, so a formula with `i` can leave out single ones. A copy left out
    // here is not built and draws no random numbers for its shape.
    if (number(piece, "if", 1, inner) == 0) continue;
    // Also for left-out pieces: both forms must use the same random numbers.
    const Shape shape = buildPiece(piece, inner);
    // The use of a part is not measured, because its pieces were already tested one by one inside.
    // The size is taken before `scale` applies. For `fine` the presence of the key is enough; its
    // value is not read.
    if (isFar_ && (piece.find("fine") || (!piece.find("use") && shape.largestSide() < minFarSize_))) continue;
    glm::mat4 transform = transformOf(piece, inner);
    // The turn comes after the piece's own place, so `at` sets the radius: with at = [1, 0, 0] and
    // around = 4, copy 1 stands at [0, 0, -1]. Steps are likewise applied outside, along the axes
    // of the surroundings and not those turned by `turn`.
    if (around)
      transform = glm::rotate(glm::mat4(1), glm::radians(360.0f * static_cast<float>(i) / static_cast<float>(around)),
                              vec3(0, 1, 0)) *
                  transform;
    else if (i > 0 && piece.find("step"))
      transform = glm::translate(glm::mat4(1), vector(piece["step"], inner) * static_cast<float>(i)) * transform;
    target.add(shape, transform);
    // The reflection is applied last, so the copy lies across the middle of the surrounding part,
    // not of the piece. Any text but "z" mirrors x. The same shape is added twice, so both sides
    // share their random choices.
    if (const Value* mirror = piece.find("mirror")) {
      target.add(shape,
                 glm::scale(glm::mat4(1), text(*mirror, inner) == "z" ? vec3(1, 1, -1) : vec3(-1, 1, 1)) * transform);
    }
  }
}

// GLM multiplies each step on the right, so a point passes through them backwards: scaled first,
// then turned about z, x and y, and moved last. `at` is therefore not affected by `turn` or
// `scale`.
glm::mat4 Builder::transformOf(const Value& piece, const Scope& scope) {
  glm::mat4 transform(1);
  if (const Value* value = piece.find("at")) transform = glm::translate(transform, vector(*value, scope));
  if (const Value* value = piece.find("turn")) {
    // A single number turns about the height.
    const vec3 angles = value->isList() ? vector(*value, scope) : vec3(0, number(*value, scope), 0);
    transform = glm::rotate(transform, glm::radians(angles.y), vec3(0, 1, 0));
    transform = glm::rotate(transform, glm::radians(angles.x), vec3(1, 0, 0));
    transform = glm::rotate(transform, glm::radians(angles.z), vec3(0, 0, 1));
  }
  if (const Value* value = piece.find("scale"))
    transform = glm::scale(transform,
                           value->isList() ? vector(*value, scope) : vec3(static_cast<float>(number(*value, scope))));
  return transform;
}

Shape Builder::buildPiece(const Value& piece, const Scope& scope) {
  Shape shape = piece.find("use") ? buildPart(piece, scope) : buildSolid(piece, scope);
  // Balls look round unless told otherwise; other pieces keep their faces as built.
  if (const double round = number(piece, "round", piece.find("ball") ? 0.65 : 0, scope); round > 0)
    shape.soften(static_cast<float>(round));
  if (const double clear = number(piece, "clear", 0, scope); clear > 0) {
    // Applies to all corners, also those from the pieces of a part, and replaces the values these
    // had set themselves.
    for (Corner& corner : shape.corners) corner.clear = static_cast<float>(std::min(clear, 1.0));
  }
  if (piece.find("ground")) {
    for (Corner& corner : shape.corners) corner.ground = 1;
  }
  if (const double soft = number(piece, "soft", 0, scope); soft > 0) {
    // The shade is added last, so that the rounding, `clear` and `ground` above change only the
    // piece and not its shade.
    shape.add(
        footShade(shape, static_cast<float>(soft), static_cast<float>(number(piece, "shade", 0.38, scope)), isFar_),
        glm::mat4(1));
  }
  return shape;
}

Shape Builder::buildPart(const Value& piece, const Scope& scope) {
  const std::string literal(piece["use"].isText() ? piece["use"].asText() : "");
  const bool isKnown = book_.parts_.count(literal) || book_.looks_.count(literal);
  // A text that names a part or look is taken literally, even if the scope has a value of that
  // name. Only otherwise is it looked up, which lets a part receive the name of another part as a
  // value.
  const std::string name = isKnown ? literal : text(piece["use"], scope);
  const auto part = book_.parts_.find(name);
  const auto look = book_.looks_.find(name);
  if (part == book_.parts_.end() && look == book_.looks_.end()) throw BadFormat("there is no part \"" + name + "\"");
  if (++depth_ > kDeepestPart) throw BadFormat("part \"" + name + "\" contains itself");
  // Has no outer scope: a part sees `far` and its own values, nothing from the place that uses it.
  Scope inner;
  inner.names.emplace_back("far", isFar_ ? 1.0 : 0.0);
  // If a part and a look share the name, the part wins.
  const Value& definition = part != book_.parts_.end() ? part->second : look->second;
  // Only a part written as an object can declare values with defaults. Looks and parts that are
  // plain lists accept just the common keys.
  const bool takesValues = part != book_.parts_.end() && definition.isMap();
  for (const auto& [key, value] : piece.asMap()) {
    // Catches misspelt values, which would otherwise silently leave the default in force.
    if (!isOneOf(kCommonKeys, key) && !(takesValues && definition.find(key)))
      throw BadFormat("part \"" + name + "\" takes no \"" + key.str() + "\"");
  }
  if (takesValues) {
    for (const auto& [key, value] : definition.asMap()) {
      if (std::string_view(key) == "make" || std::string_view(key) == "about") continue;
      const Value* argument = piece.find(key);
      // Given values are read in the user's scope, defaults in the part's own, where they may
      // refer to values read before them. For {"h": 0.2, "make": [{"box": [0.09, "h", 0.09]}]}, a
      // use with "h": 0.3 makes the box 0.3 high.
      inner.names.emplace_back(std::string_view(key),
                               argument ? readArgument(*argument, scope) : readArgument(value, inner));
    }
  }
  Shape out;
  try {
    // Without "make" the definition itself is the piece or list of pieces, as for looks.
    addPieces(definition.isMap() && definition.find("make") ? definition["make"] : definition, inner, out);
  } catch (const PartFault&) {
    // Already names the innermost part, where the fault is; the parts around it add nothing.
    throw;
  } catch (const base::Error& error) {
    throw PartFault(book_.files_.placeOf({part == book_.parts_.end() ? "looks" : "parts", name}) + "part " + name +
                    ": " + error.message());
  }
  --depth_;
  return out;
}

// Settles what a value is before the part sees it, as the meaning may depend on the user's names.
// The order is number, truth value, gradient, known name, colour, formula; what fits none of them
// stays raw for text() or points().
Builder::PartArgument Builder::readArgument(const Value& value, const Scope& scope) {
  if (value.isNumber()) return value.asDouble();
  if (value.kind() == base::Kind::Bool) return value.asBool() ? 1.0 : 0.0;
  if (value.isList()) {
    // Two colours make a gradient; other lists stay unchanged.
    const auto& list = value.asList();
    if (list.size() == 2 && list[0].isText() && findPaint(list[0].asText(), scope)) return paint(value, scope);
    return value;
  }
  if (!value.isText()) return value;
  // Copies the value, so that paints and lists can be handed on through several parts.
  if (const PartArgument* found = scope.find(value.asText())) return *found;
  if (const std::optional<Paint> colour = findPaint(value.asText(), scope)) return *colour;
  try {
    return number(value, scope);
  } catch (const BadFormat&) {
    // Not a formula, so probably a plain text such as the name of a part. A real mistake shows up
    // where the value is used.
    return value;
  }
}

double Builder::number(const Value& value, const Scope& scope) {
  if (value.isNumber()) return value.asDouble();
  if (value.kind() == base::Kind::Bool) return value.asBool();
  if (!value.isText()) throw BadFormat("a number is expected");
  const auto names = [&scope](std::string_view name) -> std::optional<double> {
    const PartArgument* found = scope.find(name);
    // Formulas only know numbers; a name that holds a colour or a list counts as unknown to them.
    const double* givenNumber = found ? std::get_if<double>(found) : nullptr;
    return givenNumber ? std::optional(*givenNumber) : std::nullopt;
  };
  // Random numbers in formulas come from the builder's own sequence, so each evaluation moves it
  // on.
  return Formula(names, [this] { return random_(); }).value(value.asText());
}

double Builder::number(const Value& piece, std::string_view key, double missing, const Scope& scope) {
  const Value* found = piece.find(key);
  return found ? number(*found, scope) : missing;
}

vec3 Builder::vector(const Value& value, const Scope& scope) {
  if (!value.isList() || value.size() != 3) throw BadFormat("three numbers are expected");
  const auto& list = value.asList();
  // Braces guarantee evaluation from left to right, which fixes the order of random numbers.
  // Ordinary function arguments would not.
  return {static_cast<float>(number(list[0], scope)), static_cast<float>(number(list[1], scope)),
          static_cast<float>(number(list[2], scope))};
}

// The vector type sets how many numbers a point needs: 2 for outlines, 3 for paths, 4 for hills.
template <class V>
std::vector<V> Builder::points(const Value& value, const Scope& scope) {
  const Value* list = &value;
  if (value.isText()) {
    const PartArgument* found = scope.find(value.asText());
    // The name may stand for a list that was passed to the part. It was kept raw, so formulas in
    // it are evaluated here, with the part's names and not the user's.
    if (found && std::holds_alternative<Value>(*found)) list = &std::get<Value>(*found);
  }
  if (!list->isList()) throw BadFormat("a list of points is expected");
  std::vector<V> out;
  for (const Value& point : list->asList()) {
    if (!point.isList() || point.size() != static_cast<size_t>(V::length()))
      throw BadFormat("each point has " + std::to_string(V::length()) + " numbers");
    V& p = out.emplace_back();
    for (int i = 0; i < V::length(); ++i) p[i] = static_cast<float>(number(point.asList()[i], scope));
  }
  return out;
}

std::string Builder::text(const Value& value, const Scope& scope) const {
  if (!value.isText()) throw BadFormat("a text is expected");
  const PartArgument* found = scope.find(value.asText());
  // A text that is no name in the scope stands for itself.
  if (!found) return std::string(value.asText());
  if (const Value* givenText = std::get_if<Value>(found); givenText && givenText->isText())
    return std::string(givenText->asText());
  // Numbers are rounded to whole ones, so that a value of 3 can be shown by `digits` as "3".
  if (const double* givenNumber = std::get_if<double>(found)) return std::to_string(std::lround(*givenNumber));
  throw BadFormat("\"" + std::string(value.asText()) + "\" is not a text");
}

// Reads "name", "name@dye", "name*factor" and choices with "|". Returns nothing if the name is no
// colour, so that readArgument() can try other meanings.
std::optional<Paint> Builder::findPaint(std::string_view text, const Scope& scope) {
  // Splits before anything else, so each choice can have its own factor and dye, as in
  // "red|cream*0.8". The chosen text has no bar left, so the call below goes only one level
  // deeper.
  if (const size_t bar = text.find('|'); bar != std::string_view::npos) {
    std::vector<std::string_view> choices;
    for (size_t from = 0; from <= text.size();) {
      const size_t to = std::min(text.find('|', from), text.size());
      choices.push_back(text.substr(from, to - from));
      from = to + 1;
    }
    return findPaint(
        choices[std::min(choices.size() - 1, static_cast<size_t>(random_() * static_cast<double>(choices.size())))],
        scope);
  }
  const size_t star = text.find('*'), at = text.find('@');
  // npos is the largest value, so the minimum works with either sign, both or none.
  const std::string_view name = text.substr(0, std::min(star, at));
  Paint out;
  if (const PartArgument* found = scope.find(name)) {
    const Paint* givenPaint = std::get_if<Paint>(found);
    // A name in the scope hides a colour of the same name, even when it holds no paint.
    if (!givenPaint) return std::nullopt;
    out = *givenPaint;
  } else if (book_.colors_.count(name) || (name.size() == 7 && name[0] == '#')) {
    out = Paint(book_.color(name));
  } else {
    return std::nullopt;
  }
  // The dye is a single digit.
  if (at != std::string_view::npos && at + 1 < text.size()) out.dye = text[at + 1] - '0';
  // All that follows the star is a formula, so the dye has to come before it: "wall@1*0.8".
  if (star != std::string_view::npos) out = out.darker(static_cast<float>(number(Value(text.substr(star + 1)), scope)));
  return out;
}

Paint Builder::paint(const Value& value, const Scope& scope) {
  // The lower end comes from the first colour, the upper end and `base` from the second. The
  // higher of the two dyes applies to the whole gradient.
  if (value.isList()) {
    if (value.size() != 2) throw BadFormat("a gradient has two colours");
    Paint out = paint(value.asList()[0], scope);
    const Paint topPaint = paint(value.asList()[1], scope);
    out.high = topPaint.high;
    out.dye = std::max(out.dye, topPaint.dye);
    out.base = topPaint.base;
    return out;
  }
  if (!value.isText()) throw BadFormat("a colour is expected");
  const std::optional<Paint> found = findPaint(value.asText(), scope);
  return found ? *found : Paint(book_.color(value.asText()));  // throws, as there is no such colour
}

Paint Builder::paint(const Value& piece, std::string_view key, const Paint& missing, const Scope& scope) {
  const Value* found = piece.find(key);
  return found ? paint(*found, scope) : missing;
}

LandPlan Builder::landPlan(const Value& form) {
  // The land is read without any names, so neither `far`, `i` nor a part's values can change it.
  // LookBook::land() reads the same form this way for looking up heights.
  const Scope emptyScope;
  LandPlan plan;
  const auto four = [&](std::string_view key, glm::vec4& to) {
    const Value* list = form.find(key);
    if (!list) return;
    if (list->size() != 4) throw BadFormat(std::string(key) + " has four numbers");
    for (int i = 0; i < 4; ++i) to[i] = static_cast<float>(number(list->asList()[i], emptyScope));
  };
  four("area", plan.area);
  four("flat", plan.flat);
  // Missing keys keep the defaults of LandPlan, here and below. The lower limit keeps the land
  // from being cut into a huge number of cells, or into cells of size 0.
  plan.cell = std::max(0.25f, static_cast<float>(number(form, "cell", plan.cell, emptyScope)));
  plan.waves = static_cast<float>(number(form, "waves", plan.waves, emptyScope));
  plan.crosses = static_cast<float>(number(form, "crosses", plan.crosses, emptyScope));
  plan.highest = static_cast<float>(number(form, "highest", plan.highest, emptyScope));
  plan.riverWidth = static_cast<float>(number(form, "river_width", plan.riverWidth, emptyScope));
  if (const Value* hills = form.find("hills")) {
    for (const glm::vec4& hill : points<glm::vec4>(*hills, emptyScope))
      plan.hills.push_back({{hill.x, hill.y}, hill.z, hill.w});
  }
  if (const Value* rise = form.find("rise")) {
    const std::vector<vec2> line = points<vec2>(*rise, emptyScope);
    // A line with any other number of points is ignored, and the defaults stay.
    if (line.size() == 2) {
      plan.riseAt = line[0];
      plan.riseTo = line[1];
    }
  }
  if (const Value* line = form.find("shore")) plan.shore = points<vec2>(*line, emptyScope);
  if (const Value* line = form.find("river")) plan.river = points<vec2>(*line, emptyScope);
  return plan;
}

Shape Builder::buildLand(const Value& piece, const Scope& scope) {
  const auto list = [&](std::string_view key) {
    std::vector<Paint> out;
    if (const Value* colours = piece.find(key)) {
      for (const Value& colour : colours->asList()) out.push_back(paint(colour, scope));
    }
    // Gives at least one paint, so the lists handed to the land are never empty.
    return out.empty() ? std::vector<Paint>{Paint()} : out;
  };
  const auto paintOf = [&](std::string_view key) { return paint(piece, key, Paint(), scope); };
  return Land(landPlan(piece["land"]))
      .shape({list("layers"), list("water"), paintOf("edge"), paintOf("foam"), paintOf("pencil")});
}

Solid Builder::readSolid(const Value& piece, const Scope& scope) {
  const Paint cream(vec3(1, 0.945f, 0.847f));
  Solid solid;
  solid.paint = paint(piece, "paint", cream, scope);
  // The separate keys win over the shine and dye that came with the paint, which serve as their
  // defaults.
  solid.paint.shine = static_cast<float>(number(piece, "shine", solid.paint.shine, scope));
  solid.paint.dye = static_cast<int>(number(piece, "dye", solid.paint.dye, scope));
  // Without `top`, the top gets the paint's upper colour without a gradient. Copied only now, so
  // that it includes the shine and dye set above.
  Paint head = solid.paint;
  head.low = head.high;
  solid.top = paint(piece, "top", head, scope);
  solid.edge = paint(piece, "edge", cream, scope);
  if (const Value* bands = piece.find("bands")) {
    for (const Value& band : bands->asList()) solid.bands.push_back(paint(band, scope));
  }
  // The formula is evaluated in the far form too and its result multiplied by 0, so that both
  // forms draw the same random numbers.
  solid.bevel = static_cast<float>(number(piece, "bevel", 0, scope)) * (isFar_ ? 0 : 1);
  solid.sides = std::clamp(static_cast<int>(number(piece, "sides", 8, scope)), 3, 64);
  // The far form keeps two thirds of the sides, but not fewer than 5 unless there were fewer: 12
  // become 8, 8 become 5 and 4 stay 4. Banded solids keep all of theirs.
  if (isFar_ && solid.bands.empty()) solid.sides = std::min(solid.sides, std::max(5, solid.sides * 2 / 3));
  if (const Value* faces = piece.find("faces")) solid.faces = text(*faces, scope);
  return solid;
}

Shape Builder::buildSolid(const Value& piece, const Scope& scope) {
  std::string_view kind;
  for (const std::string_view name : kSolids) {
    // There is no break, so if a piece names several solids, the last in kSolids is built.
    if (piece.find(name)) kind = name;
  }
  if (kind.empty()) throw BadFormat("a piece must have a known solid or use a part");
  for (const auto& [key, value] : piece.asMap()) {
    // Unknown keys are refused, as a misspelt option would otherwise have no visible effect.
    if (!isOneOf(kCommonKeys, key) && !isOneOf(kSolids, key) && !isOneOf(kSolidOptions, key))
      throw BadFormat("a " + std::string(kind) + " has no \"" + key.str() +
                      "\": the first lines of looks_tool/book.h name all options");
  }
  const Solid solid = readSolid(piece, scope);
  const Value& form = piece[kind];
  if (kind == "box") return box(vector(form, scope), solid);
  if (kind == "stack") return stack(points<vec3>(form, scope), solid);
  if (kind == "lathe") return lathe(points<vec2>(form, scope), solid);
  if (kind == "ball") {
    // One number makes a sphere, three give a radius for each axis.
    const vec3 radius = form.isList() ? vector(form, scope) : vec3(static_cast<float>(number(form, scope)));
    const int detail = std::clamp(static_cast<int>(number(piece, "detail", 1, scope)), 0, 3);
    // The far form is one level coarser, but not below 0.
    return ball(radius, isFar_ ? std::max(0, detail - 1) : detail, solid);
  }
  if (kind == "card")
    return card(points<vec2>(form, scope), static_cast<float>(number(piece, "thick", 0.03, scope)), solid);
  if (kind == "awning") {
    const vec3 size = vector(form, scope);
    return awning(size.x, size.y, size.z, std::clamp(static_cast<int>(number(piece, "stripes", 9, scope)), 1, 60),
                  solid);
  }
  // Read as a text, so the digits may also come from a number passed to the part.
  if (kind == "digits") return digits(text(form, scope), static_cast<float>(number(piece, "size", 0.2, scope)), solid);
  if (kind == "star")
    return star(static_cast<float>(number(form, scope)), static_cast<float>(number(piece, "thick", 0.03, scope)),
                solid);
  if (kind == "land") return buildLand(piece, scope);
  if (kind == "glow")
    return glow(static_cast<float>(number(form, scope)), static_cast<float>(number(piece, "strength", 0.4, scope)),
                solid);
  if (kind == "rope")
    return rope(points<vec3>(form, scope), static_cast<float>(number(piece, "width", 0.01, scope)), solid);
  if (kind == "ribbon")
    return ribbon(points<vec3>(form, scope), static_cast<float>(number(piece, "width", 0.1, scope)), solid);
  // Only the gable is left: every other name in kSolids has returned above. A new solid needs its
  // branch before this line, or it is built as a roof.
  const vec3 size = vector(form, scope);
  Roof roof{size.x, size.y, size.z};
  roof.eave = static_cast<float>(number(piece, "eave", roof.eave, scope));
  roof.thick = static_cast<float>(number(piece, "thick", roof.thick, scope));
  roof.rows = std::clamp(static_cast<int>(number(piece, "rows", roof.rows, scope)), 1, 12);
  // Walls without a paint of their own take the edge's.
  return gable(roof, solid, paint(piece, "wall", solid.edge, scope));
}

}  // namespace content
