#include "engine/ui/text/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include <hb-ot.h>
#include <hb.h>

#include <algorithm>
#include <map>

#include "base/error/error.h"
#include "engine/draw/shader.h"
#include "engine/ui/text/bundled.h"

namespace engine {

namespace {

FT_Library freetype() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    if (FT_Init_FreeType(&made)) throw base::BadOperation("the font library does not start");
    return made;
  }();
  return library;
}

struct Fonts {
  std::vector<std::unique_ptr<Face>> faces;
  std::map<std::string, Font, std::less<>> named;

  Fonts() {
    for (const BundledFont& font : bundledFonts()) faces.push_back(std::make_unique<Face>(font.name, font.file));
    for (const auto& main : faces) {
      Font& font = named[main->name()];
      font.main = main.get();
      font.chain.push_back(main.get());
      for (const auto& other : faces) {
        // The two display faces do not help each other out: a sentence would change its voice in the middle.
        if (other != main && other->name() != "Title" && other->name() != "Body") font.chain.push_back(other.get());
      }
    }
  }
};

}  // namespace

Face::Face(std::string_view name, std::string_view file) : name_(name) {
  const auto* bytes = reinterpret_cast<const FT_Byte*>(file.data());
  if (FT_New_Memory_Face(freetype(), bytes, static_cast<FT_Long>(file.size()), 0, &outlines_)) {
    throw base::BadFormat("the font " + name_ + " cannot be read");
  }
  hb_blob_t* blob =
      hb_blob_create(file.data(), static_cast<unsigned>(file.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  hb_face_t* face = hb_face_create(blob, 0);
  hb_blob_destroy(blob);
  shaper_ = hb_font_create(face);
  hb_face_destroy(face);

  const float em = outlines_->units_per_EM;
  ascent_ = static_cast<float>(outlines_->ascender) / em;
  descent_ = static_cast<float>(-outlines_->descender) / em;
  const auto height = [this](char32_t letter) {
    hb_codepoint_t glyph = 0;
    hb_glyph_extents_t box{};
    const bool known =
        hb_font_get_nominal_glyph(shaper_, letter, &glyph) && hb_font_get_glyph_extents(shaper_, glyph, &box);
    return known ? static_cast<float>(box.y_bearing) / static_cast<float>(outlines_->units_per_EM) : 0;
  };
  capitals_ = height('H');
  small_ = height('x');
}

Face::~Face() {
  hb_font_destroy(shaper_);
  FT_Done_Face(outlines_);
}

bool Face::has(char32_t character) const {
  hb_codepoint_t glyph = 0;
  return hb_font_get_nominal_glyph(shaper_, character, &glyph) != 0;
}

const Face* Font::faceFor(char32_t character) const {
  for (const Face* face : chain) {
    if (face->has(character)) return face;
  }
  return main;
}

float Font::scaleOf(const Face* face) const {
  return face == main || face->small() <= 0 || main->small() <= 0
             ? 1
             : std::clamp(main->small() / face->small(), 0.8f, 1.1f);
}

const Font& fontNamed(std::string_view name) {
  static const Fonts* fonts = new Fonts();  // labels may die after static objects
  const auto found = fonts->named.find(name);
  if (found != fonts->named.end()) return found->second;
  reportMissing("Font", name);
  return fonts->named.find("Body")->second;
}

}  // namespace engine
