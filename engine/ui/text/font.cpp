#include "engine/ui/text/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include <hb-ot.h>
#include <hb.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <deque>
#include <filesystem>
#include <map>

#include "base/error/error.h"
#include "base/io/files.h"
#include "engine/draw/shader.h"
#include "engine/ui/text/bundled.h"
#include "engine/ui/text/colour_letter.h"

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

// Letters that none of our fonts has come from the device's own. Those of one part of Unicode mostly stand in one font;
// it is looked for when such a letter is first shown.
class DeviceFonts {
 public:
  const Face* faceFor(char32_t character) {
    const auto code = static_cast<UChar32>(character);
    if (!u_isgraph(code) || u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return nullptr;
    Block& block = byBlock_[ublock_getCode(code)];
    for (const Face* face : block.faces) {
      if (face->has(character)) return face;
    }
    if (block.searchedInVain) return nullptr;  // a look into hundreds of files: not for every letter
    const Face* found = search(character);
    found ? block.faces.push_back(found) : void(block.searchedInVain = true);
    return found;
  }

 private:
  struct Block {
    std::vector<const Face*> faces;
    bool searchedInVain = false;
  };

  const Face* search(char32_t character) {
    for (const auto& face : opened_) {
      if (face->has(character)) return face.get();
    }
    if (files_.empty()) list();
    for (const std::string& file : files_) {
      FT_Face probe = nullptr;
      if (FT_New_Face(freetype(), file.c_str(), 0, &probe)) continue;
      const bool fits = (FT_IS_SCALABLE(probe) || FT_HAS_COLOR(probe)) && FT_Get_Char_Index(probe, character);
      FT_Done_Face(probe);
      if (!fits) continue;
      try {
        const std::string& bytes = bytes_.emplace_back(base::readFile(file));
        return opened_.emplace_back(std::make_unique<Face>(file, bytes)).get();
      } catch (const base::Error&) {  // the next one may be sound
      }
    }
    return nullptr;
  }

  // Coloured ones first, then bold and plain ones: they sit well among ours.
  void list() {
    std::error_code error;
    for (const char* folder : {"/system/fonts", "/usr/share/fonts", "/usr/local/share/fonts"}) {
      for (std::filesystem::recursive_directory_iterator at(folder, error), end; !error && at != end;
           at.increment(error)) {
        const std::string kind = at->path().extension().string();
        if (kind == ".ttf" || kind == ".otf" || kind == ".ttc") files_.push_back(at->path().string());
      }
    }
    const auto rank = [](const std::string& file) {
      const auto says = [&](const char* word) { return file.find(word) != std::string::npos; };
      return (says("Emoji") ? -4 : 0) + (says("Bold") ? 0 : 1) +
             (says("Italic") || says("Oblique") || says("Mono") || says("Serif") ? 2 : 0);
    };
    std::ranges::sort(files_, [&](const std::string& a, const std::string& b) {
      return std::pair(rank(a), a) < std::pair(rank(b), b);
    });
  }

  std::vector<std::string> files_;
  std::deque<std::string> bytes_;
  std::vector<std::unique_ptr<Face>> opened_;
  std::map<int, Block> byBlock_;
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

  const bool coloured = isColoured(*this);
  const auto em = static_cast<float>(hb_face_get_upem(hb_font_get_face(shaper_)));
  hb_font_extents_t line{};
  hb_font_get_h_extents(shaper_, &line);
  ascent_ = static_cast<float>(coloured ? line.ascender : outlines_->ascender) / em;
  descent_ = static_cast<float>(coloured ? -line.descender : -outlines_->descender) / em;
  const auto height = [&](char32_t letter) {
    hb_codepoint_t glyph = 0;
    hb_glyph_extents_t box{};
    const bool known =
        hb_font_get_nominal_glyph(shaper_, letter, &glyph) && hb_font_get_glyph_extents(shaper_, glyph, &box);
    return known ? static_cast<float>(box.y_bearing) / em : 0;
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
  static auto* device = new DeviceFonts();  // labels may die after static objects
  const Face* own = device->faceFor(character);
  return own ? own : main;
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
