// The fonts that letters are drawn with. A font is asked for by name; characters it lacks come from the next one that
// has them, so every script shows whatever font a designer chose.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct hb_font_t;
struct FT_FaceRec_;

namespace engine {

// One font file. Everything is measured in ems: multiply by the size of the text.
class Face {
 public:
  Face(std::string_view name, std::string_view file);  // the bytes must stay; throws BadFormat
  ~Face();
  Face(const Face&) = delete;

  const std::string& name() const { return name_; }
  bool has(char32_t character) const;
  float ascent() const { return ascent_; }      // of a line, above its foot
  float descent() const { return descent_; }    // below, positive
  float capitals() const { return capitals_; }  // height of an H
  float small() const { return small_; }        // height of an x

  hb_font_t* shaper() const { return shaper_; }
  FT_FaceRec_* outlines() const { return outlines_; }

 private:
  std::string name_;
  hb_font_t* shaper_ = nullptr;
  FT_FaceRec_* outlines_ = nullptr;
  float ascent_ = 0, descent_ = 0, capitals_ = 0, small_ = 0;
};

// A face first, then those that help out. Lives as long as the program.
struct Font {
  const Face* main = nullptr;
  std::vector<const Face*> chain;
  const Face* faceFor(char32_t character) const;  // the main one when nobody has the character
  float scaleOf(const Face* face) const;          // so that its letters look as tall as the main ones
};

// Letters that our fonts lack come from those of the device. These are looked through on a worker when the first such
// letter is to be shown; until they are known, a box stands in its place.
bool deviceFontsKnown();
void awaitDeviceFonts();  // for whoever draws a single picture

// By name; an unknown one is reported once and "Body" stands in.
const Font& fontNamed(std::string_view name);

}  // namespace engine
