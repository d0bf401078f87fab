// What a material can be drawn with. The code behind a name lives with the back end; this side knows how each shader is
// mixed into the picture, which looks it has, and what to show for a name that nobody knows.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

namespace engine {

enum class Blend : uint8_t { Solid, Mixed, Added, Multiplied };

// Solid things are drawn first and grouped; the rest from far to near; an overlay in the order it was given.
enum class Stage : uint8_t { Background, Solid, Mixed, Overlay };

struct Shader {
  std::string_view name;
  Blend blend = Blend::Solid;
  Stage stage = Stage::Solid;
  bool depthTest = true, depthWrite = true;
  bool bothSides = false;
  bool shadows = false;     // throws them
  bool solidFirst = false;  // what lets nothing through is drawn before all else, and unmixed
  bool single = false;      // reads more values of single objects than an instance has: such objects are drawn alone
};

// The looks that a model can be switched to, as keywords of its material.
inline constexpr std::string_view kLookKeywords[] = {
    "_VARIANT_UI",    "_VARIANT_FADE", "_VARIANT_BRIGHT",       "_VARIANT_TINTED",
    "_VARIANT_SHEEN", "_VARIANT_BEND", "_VARIANT_MERGE_TARGET", "_VARIANT_SUBDIVISION_BORDER"};

const Shader* findShader(std::string_view name);  // none for an unknown name
const Shader& missingShader();

// Names something that could not be found, once a run; the text goes to whoever listens, else to the error stream.
void reportMissing(std::string_view kind, std::string_view name);
void onMissing(std::function<void(const std::string& text)> listener);

}  // namespace engine
