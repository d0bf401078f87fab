/*
 * Opens fonts and decides which face draws a character. Each face is opened twice over the same
 * bytes: by FreeType for outlines and by HarfBuzz for shaping and measures. `fontNamed` builds the
 * bundled fonts on first use, and `Font::faceFor` walks the font's chain before it turns to the
 * device's fonts. Those are listed by a worker, which fills `files_` and then sets `isKnown_`;
 * until then no lookup reads the list. After that, a device font is opened only when a character
 * needs it.
 */
#include "engine/ui/text/font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MODULE_H
#include <hb-ot.h>
#include <hb.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <unordered_map>

#include "base/error/error.h"
#include "base/tasks/pool.h"
#include "engine/draw/shader.h"
#include "engine/ui/text/bundled.h"
#include "engine/ui/text/colour_letter.h"

namespace engine {

namespace {

FT_Library freetype() {
  // A static initialiser runs once even if several threads arrive together. If it throws, the next
  // call tries again.
  static const FT_Library library = [] {
    FT_Library handle = nullptr;
    if (FT_Init_FreeType(&handle)) throw base::BadOperation("the font library could not be started");
    return handle;
  }();
  return library;
}

struct Fonts {
  std::vector<std::unique_ptr<Face>> faces;
  std::map<std::string, Font, std::less<>> named;

  Fonts() {
    for (const BundledFont& font : bundledFonts()) faces.push_back(std::make_unique<Face>(font.name, font.file));
    // Runs after all faces exist, so each chain can hold the others too. The main face goes in
    // first, because `faceFor` takes the first match. The pointers stay valid since the faces are
    // allocated one by one.
    for (const auto& main : faces) {
      Font& font = named[main->name()];
      font.main = main.get();
      font.chain.push_back(main.get());
      for (const auto& other : faces) {
        // The two display fonts are not fallbacks for each other: the style would change in mid-sentence.
        if (other != main && other->name() != "Title" && other->name() != "Body") font.chain.push_back(other.get());
      }
    }
  }
};

struct CloseBlob {
  void operator()(hb_blob_t* blob) const { hb_blob_destroy(blob); }
};
using Blob = std::unique_ptr<hb_blob_t, CloseBlob>;

std::string_view bytesOf(const Blob& blob) {
  unsigned length = 0;
  const char* bytes = hb_blob_get_data(blob.get(), &length);
  return {bytes, length};
}

// Characters missing from our fonts come from the device's fonts. When the first one is needed, the pool finds out
// which font has which characters; there may be thousands of fonts.
class DeviceFonts {
 public:
  bool known() const { return isKnown_; }
  void await() const {
    // Waits only if a listing was started; otherwise no character has needed a device font and
    // there is nothing to wait for.
    if (hasListingStarted_ && !isKnown_) base::Pool::waitUntilIdle();
  }

  const Face* faceFor(char32_t character) {
    const auto code = static_cast<UChar32>(character);
    // Spaces, control characters and invisible ones such as joiners draw nothing, so they must not
    // set off the search through the device's fonts.
    if (!u_isgraph(code) || u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return nullptr;
    if (!isKnown_) {
      listInBackground();
      // This answer is not stored in `faces_`, so the same character is looked up properly once
      // the list is known.
      return nullptr;
    }
    // Remembers failures as well: a character that no font has stays null and is searched for only
    // once.
    const auto [found, isNew] = faces_.try_emplace(character, nullptr);
    if (isNew) found->second = search(character);
    return found->second;
  }

 private:
  struct File {
    std::string path;
    hb_set_t* letters;
    std::unique_ptr<Face> face;
    Blob bytes;  // memory-mapped
    bool isDamaged = false;
  };

  void listInBackground() {
    // `exchange` returns the old value, so only the first call posts the task.
    if (std::exchange(hasListingStarted_, true)) return;
    base::Pool::post([this] {
      list();
      // Must come after `list`: the atomic store is what makes the finished `files_` visible to
      // the thread that reads `isKnown_`.
      isKnown_ = true;
    });
  }

  const Face* search(char32_t character) {
    for (File& file : files_) {
      if (file.isDamaged || !hb_set_has(file.letters, character)) continue;
      if (file.face) return file.face.get();
      try {
        file.bytes.reset(hb_blob_create_from_file(file.path.c_str()));
        // The face reads from these bytes for as long as it exists, so the blob is kept beside it
        // in `File`.
        file.face = std::make_unique<Face>(file.path, bytesOf(file.bytes));
        return file.face.get();
      } catch (const base::Error&) {  // skip it and try the next one
        // The mark is permanent, so a broken font is not opened again for the next character.
        file.isDamaged = true;
      }
    }
    return nullptr;
  }

  // Coloured fonts first, then bold and regular ones, which match ours best.
  void list() {
    std::vector<std::string> paths;
    std::error_code error;
    const char* home = std::getenv("HOME");
    const std::string userFonts = home && *home ? std::string(home) + "/.local/share/fonts" : std::string();
    for (const std::string& folder : {std::string("/system/fonts"), std::string("/usr/share/fonts"),
                                      std::string("/usr/local/share/fonts"), userFonts}) {
      constexpr auto kSkipDenied = std::filesystem::directory_options::skip_permission_denied;
      // A folder that does not exist sets `error`, which ends its loop at once; the next folder
      // starts with a fresh result.
      for (std::filesystem::recursive_directory_iterator it(folder, kSkipDenied, error), end; !error && it != end;
           it.increment(error)) {
        const std::string kind = it->path().extension().string();
        if (kind == ".ttf" || kind == ".otf" || kind == ".ttc") paths.push_back(it->path().string());
      }
    }
    // Lower ranks come first: "Emoji.ttf" gets -3, "Sans-Bold.ttf" 0, "Sans-Regular.ttf" 1 and
    // "Sans-BoldItalic.ttf" 2. The whole path is searched, so folder names count too.
    const auto rank = [](const std::string& file) {
      const auto contains = [&](const char* word) { return file.find(word) != std::string::npos; };
      return (contains("Emoji") ? -4 : 0) + (contains("Bold") ? 0 : 1) +
             (contains("Italic") || contains("Oblique") || contains("Mono") || contains("Serif") ? 2 : 0);
    };
    std::ranges::sort(paths, [&](const std::string& a, const std::string& b) {
      // The path breaks ties, so the order does not depend on how the file system lists its
      // folders.
      return std::pair(rank(a), a) < std::pair(rank(b), b);
    });
    for (std::string& path : paths) {
      if (hb_set_t* letters = lettersOf(path)) files_.push_back({std::move(path), letters, nullptr, nullptr});
    }
  }

  // Null for files that are not fonts, or contain only small bitmap letters.
  static hb_set_t* lettersOf(const std::string& path) {
    const Blob bytes(hb_blob_create_from_file(path.c_str()));
    hb_face_t* face = hb_face_create(bytes.get(), 0);
    const auto has = [face](const char* table) {
      const Blob found(hb_face_reference_table(face, hb_tag_from_string(table, -1)));
      return hb_blob_get_length(found.get()) > 0;
    };
    hb_set_t* letters = nullptr;
    // The first three tables hold outlines, the last two coloured bitmaps. A file with none of
    // them gets no set and is left out of the list.
    if (has("glyf") || has("CFF ") || has("CFF2") || has("CBDT") || has("sbix")) {
      letters = hb_set_create();
      hb_face_collect_unicodes(face, letters);
    }
    hb_face_destroy(face);
    return letters;
  }

  std::atomic<bool> isKnown_ = false;  // once set, the list no longer changes
  bool hasListingStarted_ = false;
  std::vector<File> files_;
  std::unordered_map<char32_t, const Face*> faces_;
};

DeviceFonts& deviceFonts() {
  static auto* fonts = new DeviceFonts();  // never destroyed: labels may outlive static objects
  return *fonts;
}

}  // namespace

Face::Face(std::string_view name, std::string_view file) : name_(name) {
  const auto* bytes = reinterpret_cast<const FT_Byte*>(file.data());
  // FreeType does not copy the bytes, and neither does the read-only blob below, so the caller
  // must keep them alive.
  if (FT_New_Memory_Face(freetype(), bytes, static_cast<FT_Long>(file.size()), 0, &outlines_)) {
    throw base::BadFormat("the font " + name_ + " cannot be read");
  }
  hb_blob_t* blob =
      hb_blob_create(file.data(), static_cast<unsigned>(file.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr);
  hb_face_t* face = hb_face_create(blob, 0);
  // The face holds its own reference to the blob, and the font one to the face. Releasing ours
  // here leaves `shaper_` as the sole owner, so destroying it frees all three.
  hb_blob_destroy(blob);
  shaper_ = hb_font_create(face);
  hb_face_destroy(face);

  const bool hasColour = isColoured(*this);
  const auto em = static_cast<float>(hb_face_get_upem(hb_font_get_face(shaper_)));
  hb_font_extents_t line{};
  hb_font_get_h_extents(shaper_, &line);
  // FreeType's values are meaningful only for scalable faces, so coloured bitmap fonts use
  // HarfBuzz's. Both give the descender as negative below the baseline: -200 in an em of 1000
  // becomes 0.2.
  ascent_ = static_cast<float>(hasColour ? line.ascender : outlines_->ascender) / em;
  descent_ = static_cast<float>(hasColour ? -line.descender : -outlines_->descender) / em;
  const auto height = [&](char32_t letter) {
    hb_codepoint_t glyph = 0;
    hb_glyph_extents_t box{};
    const bool isKnown =
        hb_font_get_nominal_glyph(shaper_, letter, &glyph) && hb_font_get_glyph_extents(shaper_, glyph, &box);
    // A letter the font lacks gives 0, which `scaleOf` takes as unknown.
    return isKnown ? static_cast<float>(box.y_bearing) / em : 0;
  };
  capHeight_ = height('H');
  xHeight_ = height('x');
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
  const Face* deviceFace = deviceFonts().faceFor(character);
  // With no face found, or the list not ready yet, the main face is returned although it lacks the
  // character.
  return deviceFace ? deviceFace : main;
}

bool deviceFontsKnown() { return deviceFonts().known(); }
void awaitDeviceFonts() { deviceFonts().await(); }

float Font::scaleOf(const Face* face) const {
  // A main x-height of 0.5 against 0.4 would give 1.25 and is held to 1.1. Unknown heights give 1,
  // which also avoids dividing by zero.
  return face == main || face->xHeight() <= 0 || main->xHeight() <= 0
             ? 1
             : std::clamp(main->xHeight() / face->xHeight(), 0.8f, 1.1f);
}

const Font& fontNamed(std::string_view name) {
  static const Fonts* fonts = new Fonts();  // never destroyed: labels may outlive static objects
  const auto found = fonts->named.find(name);
  if (found != fonts->named.end()) return found->second;
  reportMissing("Font", name);
  // The bundled fonts must include one named "Body", since every unknown name ends here.
  return fonts->named.find("Body")->second;
}

}  // namespace engine
