/*
 * Draws pictures from JSON descriptions, with shapes given as formulas for the distance from a
 * point to their rim. StickerBook keeps the parsed forms by name; for a picture, Reader flattens a
 * form and the stickers it uses into one list of pieces, each with the chain of places that leads
 * to it. Drawing then asks the pieces for their distance at each pixel's centre and lays their
 * colours in list order, so later ones cover earlier ones. Names are looked up while drawing, so a
 * sticker may use one that is read later. Films are built from a drawn sheet.
 */
#include "content/looks_tool/sticker.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "base/data/json.h"
#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/draw/video.h"

namespace content {

using base::BadFormat;
using base::Value;
using glm::vec2;
using glm::vec3;

namespace {

constexpr int kSheetSide = 4;                            // pictures in a row, and number of rows
constexpr float kRimWidth = 5, kCutSideWidth = 3;        // width of the light rim, and how far its cut side shows below
constexpr int kMaxUses = 100;                            // of other stickers, within one
// source() starts with this text, so a new value changes the source of all stickers, even where no
// description was touched.
constexpr std::string_view kDrawingVersion = "drawn 1";  // change the number when drawing changes
// addCopies refuses a key that is not listed here, so an option that Reader learns to read has to
// be added here too.
constexpr std::string_view kPieceKeys[] = {"oval",   "box",  "path",   "line",   "star",  "use",
                                           "at",     "size", "paint",  "round",  "width", "soft",
                                           "inside", "turn", "copies", "around", "mirror"};

// The place of a sticker inside another one.
struct Place {
  vec2 at{0};
  // The turn is in radians and runs clockwise on the picture, since y points down.
  float size = 1, turn = 0;
  vec2 about{0};
  bool isMirrored = false;
  // Undoes the steps in reverse: a sticker is turned first, then mirrored, then scaled and moved.
  // With at (50, 50) and size 0.5, the field's point (75, 75) becomes (50, 50). The size must not
  // be 0, which addSticker ensures with a minimum.
  vec2 back(vec2 p) const {  // from the field to the sticker
    p = (p - at) / size;
    if (isMirrored) p.x = 100 - p.x;
    if (turn == 0) return p;
    const float s = std::sin(-turn), c = std::cos(-turn);
    const vec2 d = p - about;
    return about + vec2(d.x * c - d.y * s, d.x * s + d.y * c);
  }
};

// Ovals and boxes use middle and half, paths and lines use points. These are in units of the
// sticker that describes the piece, before its places are applied.
struct Piece {
  enum class Kind { Oval, Box, Path, Line } kind = Kind::Oval;
  std::vector<vec2> points;
  vec2 middle{0}, half{0};
  float round = 0, soft = 0;
  vec3 paint{1};
  bool isInside = false;
  std::vector<Place> places;  // the innermost first

  // Negative inside the piece; in units of the field.
  float distance(vec2 p) const {
    float scale = 1;
    // Goes from the outermost place to the innermost, as each maps a point of its surroundings
    // into its own inside. The product of the sizes brings the result back to the field's units:
    // 10 units within a sticker of size 0.5 count as 5, so the light rim keeps its width around
    // small stickers.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
      p = place->back(p);
      scale *= place->size;
    }
    return plain(p) * scale;
  }

 private:
  float plain(const vec2& p) const {
    if (kind == Kind::Oval) {
      const vec2 q = (p - middle) / half;
      const float k = glm::length(q);
      if (half.x == half.y) return (k - 1) * half.x;
      // For an oval that is no circle this is an estimate: the excess k - 1 is divided by how fast
      // k grows here. With half (40, 20) and a point 44 to the right of the middle, k is 1.1 and
      // slope 0.0275, which gives 4. At the very middle the slope is 0, so the smaller radius is
      // used.
      const float slope = glm::length(q / half);
      return slope > 1e-6f ? k * (k - 1) / slope : -std::min(half.x, half.y);
    }
    if (kind == Kind::Box) {
      // The rounding stays within the box's size. With half (20, 20), round 5 and a point 25 to
      // the right of the middle, q is (10, -15) and the result 10 + 0 - 5 = 5.
      const vec2 q = glm::abs(p - middle) - half + round;
      return glm::length(glm::max(q, vec2(0))) + std::min(std::max(q.x, q.y), 0.0f) - round;
    }
    float nearest = 1e9f;
    bool isWithin = false;
    const size_t count = points.size();
    for (size_t i = 0; i < count; ++i) {
      // A line stops at its last point, while a path goes on from there to its first.
      if (kind == Kind::Line && i + 1 == count) break;
      const vec2 &a = points[i], &b = points[(i + 1) % count];
      const vec2 ab = b - a;
      // The clamp keeps the closest point between a and b. The 1e-6 prevents a division by zero
      // where two neighbouring points are equal.
      nearest = std::min(
          nearest,
          glm::length(p - a - ab * std::clamp(glm::dot(p - a, ab) / std::max(1e-6f, glm::dot(ab, ab)), 0.0f, 1.0f)));
      // Counts the sides that a ray to the right crosses; an odd number means inside. The first
      // test also ensures that b.y - a.y is not 0 in the division.
      if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) isWithin = !isWithin;
    }
    // Taking round away widens the shape by that much on all sides, which is what gives a line its
    // thickness.
    return (kind == Kind::Path && isWithin ? -nearest : nearest) - round;
  }
};

class Reader {
 public:
  Reader(const LookBook& colors, const std::map<std::string, Value, std::less<>>& stickers)
      : colors_(colors), stickers_(stickers) {}

  // addSticker calls this again for nested stickers, so their pieces land in the list where the
  // use stood.
  std::vector<Piece> read(const Value& list) {
    if (!list.isList()) throw BadFormat("a list of pieces is expected");
    std::vector<Piece> pieces;
    for (const Value& item : list.asList()) addCopies(item, pieces);
    return pieces;
  }

 private:
  static std::vector<float> numbers(const Value& value, size_t least, size_t most) {
    if (!value.isList() || value.size() < least || value.size() > most)
      throw BadFormat("a piece has the wrong number of values");
    std::vector<float> out;
    for (const Value& number : value.asList()) out.push_back(static_cast<float>(number.asDouble()));
    return out;
  }
  static std::vector<vec2> line(const Value& value) {
    std::vector<vec2> out;
    for (const Value& point : value.asList()) {
      const std::vector<float> n = numbers(point, 2, 2);
      out.emplace_back(n[0], n[1]);
    }
    if (out.size() < 2) throw BadFormat("a line needs at least two points");
    return out;
  }

  void addCopies(const Value& value, std::vector<Piece>& pieces) {
    for (const auto& [key, option] : value.asMap()) {
      if (std::ranges::find(kPieceKeys, key.view()) == std::end(kPieceKeys))
        throw BadFormat("a piece has no \"" + key.str() +
                        "\": the first lines of looks_tool/sticker.h name all options");
    }
    const int copies = value.find("copies") ? static_cast<int>(value["copies"].asInt()) : 1;
    // Zero or negative copies still give one piece.
    for (int i = 0; i < std::clamp(copies, 1, 64); ++i) {
      std::vector<Place> places;
      // The order of the places counts: a piece is turned by itself, then carried around the
      // circle, then mirrored.
      if (const Value* turn = value.find("turn")) {
        const std::vector<float> t = numbers(*turn, 3, 3);
        places.push_back({.turn = t[2] * 0.01745329f, .about = {t[0], t[1]}});
      }
      if (copies > 1) {
        // With 4 copies the angles are 0, 90, 180 and 270 degrees, so the first stays where it was
        // described.
        const std::vector<float> a = numbers(value["around"], 2, 2);
        places.push_back(
            {.turn = 6.2831853f * static_cast<float>(i) / static_cast<float>(copies), .about = {a[0], a[1]}});
      }
      addItem(value, places, pieces);
      // The mirrored twin lies above its original. As the later of the two, it is also the one
      // that a following inside piece is clipped to.
      if (value.find("mirror")) {
        places.push_back({.isMirrored = true});
        addItem(value, places, pieces);
      }
    }
  }

  void addItem(const Value& value, std::vector<Place> places, std::vector<Piece>& pieces) {
    if (value.find("use")) return addSticker(value, std::move(places), pieces);
    Piece piece = readPiece(value);
    piece.places = std::move(places);
    pieces.push_back(std::move(piece));
  }

  void addSticker(const Value& value, std::vector<Place> places, std::vector<Piece>& pieces) {
    const std::string_view name = value["use"].asText();
    const auto found = stickers_.find(name);
    if (found == stickers_.end()) throw BadFormat("there is no sticker \"" + std::string(name) + "\"");
    Place place;
    if (const Value* at = value.find("at")) place.at = {numbers(*at, 2, 2)[0], numbers(*at, 2, 2)[1]};
    if (const Value* size = value.find("size")) place.size = std::max(0.01f, static_cast<float>(size->asDouble()));
    // Size and position come before the turn, circle and mirror of this use, as those are given in
    // coordinates of the surrounding field.
    places.insert(places.begin(), place);
    // Counts the uses in the whole picture, not their depth, and copies count one by one. This
    // ends the recursion when a sticker uses itself, directly or through others.
    if (++uses_ > kMaxUses) throw BadFormat("it contains itself");
    for (Piece& piece : read(found->second.isMap() ? found->second["make"] : found->second)) {
      piece.places.insert(piece.places.end(), places.begin(), places.end());  // applied after the piece's own places
      pieces.push_back(std::move(piece));
    }
  }

  Piece readPiece(const Value& value) const {
    Piece piece;
    if (const Value* round = value.find("round")) piece.round = static_cast<float>(round->asDouble());
    if (const Value* soft = value.find("soft")) piece.soft = static_cast<float>(soft->asDouble());
    if (const Value* inside = value.find("inside")) piece.isInside = inside->asBool();
    if (const Value* paint = value.find("paint")) piece.paint = colors_.color(paint->asText());
    if (const Value* oval = value.find("oval")) {
      const std::vector<float> o = numbers(*oval, 3, 4);
      piece.middle = {o[0], o[1]};
      // With three numbers o.back() is o[2] again, which makes a circle. The minimum keeps plain()
      // from dividing by 0.
      piece.half = glm::max(vec2(o[2], o.back()), vec2(0.1f));
    } else if (const Value* box = value.find("box")) {
      const std::vector<float> b = numbers(*box, 4, 4);
      piece.kind = Piece::Kind::Box;
      piece.half = vec2(b[2], b[3]) / 2.0f;
      // A box is described by its upper left corner: [10, 20, 40, 20] has half (20, 10) and middle
      // (30, 30).
      piece.middle = vec2(b[0], b[1]) + piece.half;
      piece.round = std::min({piece.round, piece.half.x, piece.half.y});
    } else if (const Value* path = value.find("path")) {
      piece.kind = Piece::Kind::Path;
      piece.points = line(*path);
    } else if (const Value* stroke = value.find("line")) {
      piece.kind = Piece::Kind::Line;
      piece.points = line(*stroke);
      // Half the width lies on either side of the line; without a width it is 4 wide. This
      // replaces the option "round".
      piece.round = value.find("width") ? static_cast<float>(value["width"].asDouble()) / 2 : 2;
    } else if (const Value* star = value.find("star")) {
      const std::vector<float> s = numbers(*star, 4, 5);
      const int tips = s.size() > 4 ? std::clamp(static_cast<int>(s[4]), 3, 40) : 5;
      piece.kind = Piece::Kind::Path;
      for (int i = 0; i < tips * 2; ++i) {
        // Tips and inner points take turns, starting with a tip straight up. [50, 50, 40, 16]
        // begins at (50, 10), and its next point is 36 degrees further, 16 from the middle.
        const float angle = 3.14159265f * static_cast<float>(i) / static_cast<float>(tips), r = i % 2 ? s[3] : s[2];
        piece.points.emplace_back(s[0] + std::sin(angle) * r, s[1] - std::cos(angle) * r);
      }
    } else {
      throw BadFormat("a piece is an oval, box, path, line or star, or uses another sticker");
    }
    return piece;
  }

  const LookBook& colors_;
  const std::map<std::string, Value, std::less<>>& stickers_;
  int uses_ = 0;
};

// The square of the field that the picture shows, normally all of it. Pieces that would be cut off at the rim move
// inwards; if that is not enough, the square grows.
struct Window {
  vec2 low{0};
  float side = 100;

  template <class F>
  static Window around(const F& covered) {
    constexpr float kStep = 0.5f, kFar = 60, kAir = 1.5f;
    bool isCut = false;
    // Tests a frame of points 1.5 within the field; if none is covered, the normal square stays.
    for (float offset = kAir; offset <= 100 - kAir && !isCut; offset += kStep)
      isCut = covered({offset, kAir}) || covered({offset, 100 - kAir}) || covered({kAir, offset}) ||
              covered({100 - kAir, offset});
    Window window;
    if (!isCut) return window;
    vec2 low(100), high(0);
    // The frame's points lie on this grid too, so at least one is found and low and high get real
    // values. What lies more than 60 outside the field is not seen.
    for (float y = -kFar; y <= 100 + kFar; y += kStep) {
      for (float x = -kFar; x <= 100 + kFar; x += kStep) {
        if (!covered({x, y})) continue;
        low = glm::min(low, vec2(x, y));
        high = glm::max(high, vec2(x, y));
      }
    }
    low -= kAir;
    high += kAir;
    window.side = std::max({100.0f, high.x - low.x, high.y - low.y});
    // Stays as close to the centred square as the contents allow. If x is covered from -3 to 60,
    // low and high become -4.5 and 61.5, the side stays 100, and the left edge moves from 0 to
    // -4.5.
    window.low = glm::clamp(vec2((100 - window.side) / 2), high - window.side, low);
    return window;
  }
};

}  // namespace

// Parsing comes first, so a text that can't be parsed changes nothing. A name that was read before
// gets the new form.
void StickerBook::read(std::string_view text, const std::string& file) {
  const Value stickers = base::parseAuthoredJson(text, file);
  files_.add(file, text);
  for (const auto& [name, value] : stickers.asMap()) stickers_[std::string(std::string_view(name))] = value;
}

void StickerBook::readFolder(const std::string& folder) {
  for (const std::string& name : AuthoredFiles::listIn(folder))
    read(base::readText(base::joinPath(folder, name)), name);
}

std::vector<std::string> StickerBook::names() const {
  std::vector<std::string> out;
  for (const auto& [name, value] : stickers_) out.push_back(name);
  return out;
}

std::string StickerBook::source(const std::string& name) const {
  std::string source(kDrawingVersion);
  // Borders use these two colours without any form naming them.
  for (const char* color : {"white", "card_edge"}) source += colors_.codeOfColor(color);
  addSource(Value::map({{"use", name}}), source);
  return source;
}

void StickerBook::addSource(const Value& form, std::string& source) const {
  if (form.isList()) {
    for (const Value& item : form.asList()) addSource(item, source);
  } else if (form.isMap()) {
    for (const auto& [key, value] : form.asMap()) {
      addSource(value, source);
      if (!value.isText()) continue;
      // A colour can change while its name stays the same, so its code is added as well.
      if (key.view() == "paint") source += colors_.codeOfColor(value.asText());
      const auto used = key.view() == "use" || key.view() == "film" ? stickers_.find(value.asText()) : stickers_.end();
      if (used == stickers_.end()) continue;
      const std::string text = base::writeJson(used->second);
      // A text that is already there is not followed again, which also ends the walk for stickers
      // that use each other.
      if (source.find(text) != std::string::npos) continue;
      source += text;
      addSource(used->second, source);
    }
  }
}

bool StickerBook::isTexture(const std::string& name) const {
  const auto found = stickers_.find(name);
  return found != stickers_.end() && found->second.find("texture");
}

bool StickerBook::isFilm(const std::string& name) const {
  const auto found = stickers_.find(name);
  return found != stickers_.end() && found->second.isMap() && found->second.find("film");
}

std::string StickerBook::film(const std::string& name, int height) const {
  constexpr float kPicturesPerSecond = 8;
  constexpr int kSlide = 3;  // pictures until the next sign is in place
  const Value& form = stickers_.at(name);
  // A height of 160 gives signs of 128 in frames 280 wide.
  const int size = height * 4 / 5, width = height * 7 / 4;
  const engine::Image sheet = draw(std::string(form["film"].asText()), size);
  const vec3 ground = colors_.color(std::string(form["paint"].asText()));
  // 1.5 seconds make 12 frames. The minimum of 4 leaves one frame with the sign in place after the
  // slide.
  const int framesPerSign = std::max(kSlide + 1, static_cast<int>(form["seconds"].asDouble() * kPicturesPerSecond));
  std::vector<engine::Image> frames;
  for (int i = 0; i < kSheetSide * kSheetSide; ++i) {
    for (int step = 0; step < framesPerSign; ++step) {
      engine::Image& frame = frames.emplace_back(width, height);
      // With a width of 280 the distances are 210, 140, 70 and then 0.
      const int away = width * std::max(0, kSlide - step) / (kSlide + 1);
      // The previous sign leaves to the left while this one comes from the right.
      const auto coverage = [&](int sign, int x, int y) -> const uint8_t* {
        // Without these bounds the neighbouring signs of the sheet would show.
        if (x < 0 || x >= size || y < 0 || y >= size) return nullptr;
        return sheet.at(sign % kSheetSide * size + x, sign / kSheetSide * size + y);
      };
      for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
          const int left = x - (width - size) / 2 - away, top = y - (height - size) / 2;
          const uint8_t* ink = coverage(i, left, top);
          // The previous sign is one frame width further left, so the two can't overlap. Sign 15
          // comes before sign 0, which lets the film repeat without a jump.
          if (!ink && away)
            ink = coverage((i + kSheetSide * kSheetSide - 1) % (kSheetSide * kSheetSide), left + width, top);
          const float part = ink ? static_cast<float>(ink[3]) / 255 : 0;
          uint8_t* pixel = frame.at(x, y);
          for (int c = 0; c < 3; ++c) {
            const float under = ground[c] * 255, over = ink ? ink[c] : 0;
            pixel[c] = static_cast<uint8_t>(std::lround(under + (over - under) * part));
          }
          pixel[3] = 255;
        }
      }
    }
  }
  return engine::packVideo(frames, kPicturesPerSecond, 80);
}

engine::Image StickerBook::draw(const std::string& name, int size) const {
  const auto found = stickers_.find(name);
  if (found == stickers_.end()) throw base::NotFound("there is no sticker \"" + name + "\"");
  // {"plain": true, "make": [...]}: no border, for signs within buttons.
  const Value& form = found->second;
  const bool isPlain = form.isMap() && (form.find("plain") || form.find("texture"));
  const Value* sheet = form.isMap() ? form.find("sheet") : nullptr;
  // Reader's errors don't say which sticker they arose in, so its file and name are added here.
  try {
    if (!sheet) return draw(form.isMap() ? form["make"] : form, isPlain, size);
    engine::Image sheetImage(size * kSheetSide, size * kSheetSide);
    for (size_t i = 0; i < std::min<size_t>(sheet->size(), kSheetSide * kSheetSide); ++i) {
      const engine::Image sign = draw(sheet->asList()[i], isPlain, size);
      const int column = static_cast<int>(i) % kSheetSide, row = static_cast<int>(i) / kSheetSide;
      for (int y = 0; y < size; ++y) std::copy_n(sign.at(0, y), size * 4, sheetImage.at(column * size, row * size + y));
    }
    return sheetImage;
  } catch (const base::Error& error) {
    throw BadFormat(files_.placeOf({name}) + "sticker " + name + ": " + error.message());
  }
}

engine::Image StickerBook::draw(const Value& list, bool isPlain, int size) const {
  const std::vector<Piece> pieces = Reader(colors_, stickers_).read(list);
  engine::Image image(size, size);
  const vec3 rim = colors_.color("white"), cut = colors_.color("card_edge");
  // Inside pieces are clipped to others and can't widen the outline. An empty list leaves the
  // distance huge and the picture transparent.
  const auto outline = [&pieces](const vec2& p) {
    float nearest = 1e9f;
    for (const Piece& piece : pieces) {
      if (!piece.isInside) nearest = std::min(nearest, piece.distance(p));
    }
    return nearest;
  };
  // Plain pictures keep the whole field, so those of a texture sheet share one scale.
  const Window window = isPlain ? Window() : Window::around([&outline](const vec2& p) {
    return std::min(outline(p), outline(p - vec2(0, kCutSideWidth))) < kRimWidth;
  });
  const float scale = static_cast<float>(size) / window.side;
  // Gives a smooth edge one pixel wide. At 2 pixels per unit, a distance of 0 gives 0.5, a quarter
  // unit inside gives 1, and a quarter unit outside gives 0.
  const auto coverage = [scale](float distance) { return std::clamp(0.5f - distance * scale, 0.0f, 1.0f); };
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      const vec2 point = window.low + (vec2(static_cast<float>(x), static_cast<float>(y)) + 0.5f) / scale;
      vec3 colour = rim;
      float alpha = 0;
      const auto lay = [&](const vec3& paint, float part) {
        const float newAlpha = part + alpha * (1 - part);
        // The stored colour is not multiplied by alpha, hence the division: a half covering paint
        // on an empty pixel keeps its full colour at alpha 0.5.
        if (newAlpha > 0) colour = (paint * part + colour * alpha * (1 - part)) / newAlpha;
        alpha = newAlpha;
      };
      if (!isPlain) {
        // The cut side is the same outline moved down. The rim has to follow it, covering all but
        // the strip below.
        lay(cut, coverage(outline(point - vec2(0, kCutSideWidth)) - kRimWidth));
        lay(rim, coverage(outline(point) - kRimWidth));
      }
      // Starts at 0, so an inside piece with no other before it stays invisible.
      float frame = 0;
      for (const Piece& piece : pieces) {
        // With soft 10 the part grows from 0 at 5 units outside, through 0.5 on the rim, to 1 at 5
        // units inside.
        float part = piece.soft > 0 ? glm::smoothstep(piece.soft / 2, -piece.soft / 2, piece.distance(point))
                                    : coverage(piece.distance(point));
        if (piece.isInside)
          part = std::min(part, frame);
        else
          frame = part;
        lay(piece.paint, part);
      }
      uint8_t* pixel = image.at(x, y);
      for (int c = 0; c < 3; ++c) pixel[c] = static_cast<uint8_t>(std::lround(std::clamp(colour[c], 0.0f, 1.0f) * 255));
      pixel[3] = static_cast<uint8_t>(std::lround(alpha * 255));
    }
  }
  return image;
}

}  // namespace content
