// The fonts that letters are drawn with. A font is asked for by name; characters it lacks come from the next one that
// has them, so every script shows whatever font a designer chose.
#pragma once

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
  float ascent() const { return ascent_; }        // height above the baseline
  float descent() const { return descent_; }      // depth below the baseline, positive
  float capHeight() const { return capHeight_; }  // height of an H
  float xHeight() const { return xHeight_; }      // height of an x

  hb_font_t* shaper() const { return shaper_; }
  FT_FaceRec_* outlines() const { return outlines_; }

 private:
  std::string name_;
  hb_font_t* shaper_ = nullptr;
  FT_FaceRec_* outlines_ = nullptr;
  float ascent_ = 0, descent_ = 0, capHeight_ = 0, xHeight_ = 0;
};

// A face and its fallbacks. Lives as long as the program.
struct Font {
  const Face* main = nullptr;
  std::vector<const Face*> chain;
  const Face* faceFor(char32_t character) const;  // the main face if none has the character
  float scaleOf(const Face* face) const;          // so that its letters look as tall as the main ones
};

// Characters that our fonts lack come from the device's fonts. A worker searches these when the first such character is
// shown; until it has finished, a box is shown instead.
bool deviceFontsKnown();
void awaitDeviceFonts();  // for tools that draw a single picture

// By name; an unknown one is reported once and replaced by "Body".
const Font& fontNamed(std::string_view name);

}  // namespace engine
