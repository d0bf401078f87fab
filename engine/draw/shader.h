// The shaders that materials can use. The code behind a name is in the back end; this side knows how each shader is
// blended into the picture, which variants it has, and what to use for an unknown name.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace engine {

enum class Blend : uint8_t { Solid, Alpha, Added, Multiplied };

// Solid things are drawn first and grouped; the rest from far to near; an overlay in the order it was given.
enum class Pass : uint8_t { Background, Solid, Transparent, Overlay };

struct Shader {
  std::string_view name;
  Blend blend = Blend::Solid;
  Pass pass = Pass::Solid;
  bool depthTest = true, depthWrite = true;
  bool bothSides = false;
  bool shadows = false;     // throws them
  bool solidFirst = false;  // opaque parts are drawn before everything else, without blending
  bool single = false;      // reads more values per object than an instance holds, so each object is drawn alone
};

// The variants that a model can be switched to, as keywords of its material.
inline constexpr std::string_view kVariantKeywords[] = {
    "_VARIANT_UI",    "_VARIANT_FADE", "_VARIANT_BRIGHT",       "_VARIANT_TINTED",
    "_VARIANT_SHEEN", "_VARIANT_BEND", "_VARIANT_MERGE_TARGET", "_VARIANT_SUBDIVISION_BORDER"};
// The first two, as bits of `Material::variants()`.
inline constexpr uint32_t kInterfaceVariant = 1 << 0, kFadeVariant = 1 << 1;

const Shader* findShader(std::string_view name);  // null for an unknown name
const Shader& missingShader();

// Reports a missing item once per run, to the listener or else to stderr.
void reportMissing(std::string_view kind, std::string_view name);
void onMissing(std::function<void(const std::string& text)> listener);

}  // namespace engine
