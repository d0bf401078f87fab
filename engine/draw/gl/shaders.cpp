/*
 * Puts together the GLSL text of a program from a shader name, variant bits, a target and a shape.
 * shaderSource writes the version line and the defines first, then the shared vertex inputs, then
 * helper functions, and last the main function that calls them; GLSL needs this order because
 * names must be declared before use. The vertex inputs depend on the locations set in
 * graphics_memory.cpp. Uniforms need no list elsewhere, because Program asks the driver for them
 * by name.
 */
#include "engine/draw/gl/shaders.h"

#include "engine/draw/shader.h"

namespace engine::gl {

namespace {

// Locations 0 to 3 change with each vertex, 4 to 13 with each instance. The three rows form a
// matrix whose last column is the position: with iRow0 = (1, 0, 0, 5), a point at x = 2 is placed
// at x = 7. `turned` leaves that column out, because a direction does not move, and its result may
// have any length until the fragment shader normalizes it. The sky's vertex shader gets these
// lines too but takes only aPosition from them.
constexpr std::string_view kVertexInputs = R"(
precision highp float;
layout(location = 0) in vec3 aPosition;
layout(location = 1) in vec3 aNormal;
layout(location = 2) in vec4 aColor;
layout(location = 3) in vec4 aUv;
layout(location = 4) in vec4 iRow0;
layout(location = 5) in vec4 iRow1;
layout(location = 6) in vec4 iRow2;
layout(location = 7) in vec4 iColor;
layout(location = 8) in vec4 iAmounts;
layout(location = 9) in vec4 iFlash;
layout(location = 10) in uvec4 iPaletteA;
layout(location = 11) in uvec4 iPaletteB;
layout(location = 12) in vec4 iClip;
layout(location = 13) in vec4 iMore;
uniform mat4 _ViewProjection;
vec3 placed(vec3 p) { vec4 q = vec4(p, 1.0); return vec3(dot(iRow0, q), dot(iRow1, q), dot(iRow2, q)); }
vec3 turned(vec3 n) { return vec3(dot(iRow0.xyz, n), dot(iRow1.xyz, n), dot(iRow2.xyz, n)); }
)";

// A burst balloon: its pieces fly outwards and fall.
constexpr std::string_view kBurst = R"(
#ifdef BALLOON
uniform float _DissolveAmount;
vec3 burst(vec3 p) {
  float share = _DissolveAmount, way = share * (2.0 - share);
  return p + (p - vec3(0.0, 1.05, 0.0)) * (0.9 * way) - vec3(0.0, 0.5 * share * share, 0.0);
}
#else
vec3 burst(vec3 p) { return p; }
#endif
)";

// Buildings lean away from one that is dragged over them; their lawns stay.
constexpr std::string_view kBendAway = R"(
uniform vec4 _BendParams;
vec3 bent(vec3 p) {
  if (iMore.w != 0.0) {
    vec2 away = vec2(iRow0.w, iRow2.w) - _BendParams.xy;
    float high = clamp(p.y / max(iMore.z, 0.3), 0.0, 1.5);
    p.xz += away / max(length(away), 0.01) * (iMore.w * 0.35 * high * high);
  }
  return p;
}
)";

// What has driven into a gate is pressed flat behind it, so that it does not come out of a thin wall. Positive: the
// part from `amount - 1` on ahead is behind the gate; negative: the part behind `amount + 1`.
constexpr std::string_view kPressInGate = R"(
vec3 passed(vec3 p) {
  float gate = iAmounts.w;
  if (gate > 0.0) p.z = min(p.z, gate - 1.0);
  if (gate < 0.0) p.z = max(p.z, gate + 1.0);
  return p;
}
)";

// Bursting and pressing work in the model's own space and so come before `placed`; bending
// compares positions in the world and comes after. A vertex's dye number picks its paint: 0 keeps
// aColor, 1 mixes in iColor, and 1 to 8 take a palette entry if its alpha is above 0, so 6 reads
// iPaletteB[1]. The lowest byte of an entry is red: 0xFF0000FF is opaque red. Colours pass through
// `light` because the fragment shader adds up linear light. vLocal keeps the undeformed position,
// so patterns and the paint line stay fixed to the model.
constexpr std::string_view kModelVertex = R"(
out vec3 vWorld;
out vec3 vNormal;
out vec3 vPaint;
out vec3 vCard;
out vec4 vMore;      // corner light, own shine, opacity, bare
flat out vec4 vFlash;
flat out vec4 vAmounts;
flat out vec4 vClip;
flat out vec4 vExtra;
out vec4 vLocal;     // within the model; whether a pattern covers it
#ifdef _VARIANT_SUBDIVISION_BORDER
flat out vec3 vBorder;
#endif

vec3 light(vec3 shown) { return pow(shown, vec3(2.2)); }
vec4 unpacked(uint c) { return vec4(float(c & 255u), float(c >> 8 & 255u), float(c >> 16 & 255u), float(c >> 24)) / 255.0; }

void main() {
  vec3 world = bent(placed(passed(burst(aPosition))));
  vec3 paint = aColor.rgb;
  int dye = int(aUv.x + 0.5);
  if (dye > 0) {
    float tone = 1.0 - aUv.w;  // a dyed place keeps its own shade
    if (dye == 1) paint = mix(paint, iColor.rgb * tone, iAmounts.x);
    vec4 own = unpacked(dye <= 4 ? iPaletteA[dye - 1] : iPaletteB[min(dye, 8) - 5]);
    if (own.a > 0.0) paint = own.rgb * tone;
  }
  // Unpainted, everything is white card; what was dark stays readable as blue pencil.
  float tone = dot(paint, vec3(0.35, 0.5, 0.15));
  vec3 card = mix(vec3(0.55, 0.58, 0.90), vec3(0.84, 0.87, 0.985), smoothstep(0.12, 0.8, tone));
  vPaint = light(paint);
  vCard = light(card);
  vMore = vec4(aColor.a, aUv.y, 1.0 - aUv.z, iAmounts.z);
  vWorld = world;
  vNormal = turned(aNormal);
  vFlash = iFlash;
  vAmounts = iAmounts;
  vClip = iClip;
  vExtra = iMore;
  vLocal = vec4(aPosition, dye == 8 ? 1.0 : 0.0);
#ifdef _VARIANT_SUBDIVISION_BORDER
  vBorder = light(iColor.rgb);
#endif
  gl_Position = _ViewProjection * vec4(world, 1.0);
}
)";

// Chooses the paint first, then bares or pales it, lights it, adds the variants' effects and
// converts it with `softened` and `shown`. Haze is mixed in after that, so its colours are those
// seen on screen. `softened` leaves values up to 0.72 alone and bends the rest towards 1: an input
// of 1 gives about 0.896. Spotlight sides of 3 by 4 arrive as 3 + 1 / 5 = 3.2; floor gives 3, and
// 1 / 0.2 - 1 gives 4. For a tile's border, the field in row 2, column 1 is bit 2 * 4 + 1 = 9 of
// the marks.
constexpr std::string_view kModelFragment = R"(
#if !defined(_VARIANT_UI) && !defined(_VARIANT_BRIGHT) && !defined(_VARIANT_TINTED) && \
    !defined(_VARIANT_BEND) && !defined(_VARIANT_MERGE_TARGET)
#define PALES
#endif
precision highp float;
precision highp sampler2DShadow;
in vec3 vWorld;
in vec3 vNormal;
in vec3 vPaint;
in vec3 vCard;
in vec4 vMore;
flat in vec4 vFlash;
flat in vec4 vAmounts;
flat in vec4 vClip;
flat in vec4 vExtra;
in vec4 vLocal;
#ifdef _VARIANT_SUBDIVISION_BORDER
flat in vec3 vBorder;
#endif
uniform float _GridFade;
#ifdef BALLOON
uniform vec4 _BalloonProperties, _ColorProperties, _BalloonColors[8];
uniform float _DissolveAmount;
#endif
#ifdef SHEET
uniform vec4 _Picture, _SheetRows;
uniform sampler2D _MainTex;
#endif
uniform vec4 _Eye;
uniform vec4 _LightDir, _LightColor, _AmbientColor, _ShadowColor, _RimColor, _Exposure;
uniform vec4 _HazeNear, _HazeFar, _HazeRange;
uniform vec4 _SpotLight, _TintColor, _ClipStorage;
uniform float _MergeFade, _MergeGlow, _BehindScreen, _Time;
uniform mat4 _ShadowMatrix;
uniform vec4 _ShadowTexel;   // size of a texel, strength
uniform sampler2DShadow _ShadowMap;
out vec4 oColor;

float sunlit(vec3 n) {
  if (_ShadowTexel.y <= 0.0) return 1.0;
  // The flatter the light, the farther from the surface it is asked for.
  float lift = _ShadowTexel.z * (0.6 + 1.6 * clamp(1.0 - dot(n, _LightDir.xyz), 0.0, 1.0));
  vec3 p = (_ShadowMatrix * vec4(vWorld + n * lift, 1.0)).xyz * 0.5 + 0.5;
  if (any(lessThan(p, vec3(0.0))) || any(greaterThan(p, vec3(1.0)))) return 1.0;
  float t = _ShadowTexel.x * 0.75, lit = 0.0;
  lit += texture(_ShadowMap, p + vec3(-t, -t * 0.4, 0.0));
  lit += texture(_ShadowMap, p + vec3(t, t * 0.4, 0.0));
  lit += texture(_ShadowMap, p + vec3(-t * 0.4, t, 0.0));
  lit += texture(_ShadowMap, p + vec3(t * 0.4, -t, 0.0));
  return mix(1.0, lit * 0.25, _ShadowTexel.y);
}

// No exp or pow for each pixel: fractions and roots come within 3 of 255.
vec3 softened(vec3 c) {
  vec3 x = max(c - 0.72, 0.0) / 0.28;
  return min(c, 0.72) + 0.28 * (1.0 - 1.0 / (1.0 + x * (1.0 + x * (0.5 + x * 0.2))));
}
vec3 shown(vec3 c) {
  vec3 root = sqrt(max(c, 0.0)), fourth = sqrt(root), eighth = sqrt(fourth);
  return max(0.662002687 * root + 0.684122060 * fourth - 0.323583601 * eighth - 0.0225411470 * c, 0.0);
}

#ifdef BALLOON
// Upright stripes and rings, each a step further in the table of colours.
vec3 pattern() {
  float stripes = _BalloonProperties.x, rings = _BalloonProperties.y, rows = max(_ColorProperties.x, 1.0);
  float around = atan(vLocal.x, vLocal.z) / 6.2831853 + 0.5, high = clamp((vLocal.y - 0.46) / 1.34, 0.0, 0.999);
  float turn = _BalloonProperties.z > 0.5 ? floor(high * max(rings, 1.0)) * 0.5 : 0.0;
  float step = floor(fract(around) * stripes * 2.0 + turn) + (_BalloonProperties.z > 0.5 ? 0.0 : floor(high * rings));
  int index = int(mod(mod(step, rows) + _ColorProperties.y, 8.0));
  return pow(_BalloonColors[index].rgb, vec3(2.2));
}
#endif

#ifdef SHEET
// Both sides show it the right way round.
vec4 picture() {
  vec2 at = clamp((vLocal.xy - _Picture.xy) / _Picture.zw, 0.0, 1.0);
  if (vLocal.z > 0.0) at.x = 1.0 - at.x;
  float index = floor(vExtra.x + 0.5), rows = _SheetRows.x > 0.5 ? _SheetRows.x : 4.0;
  return texture(_MainTex, (vec2(mod(index, rows), rows - 1.0 - floor(index / rows)) + at) / rows);
}
#endif

void main() {
#ifdef _VARIANT_UI  // only there: where a shader can drop pixels, phones cannot skip what is hidden
  if (any(lessThan(vWorld.xy, vClip.xy)) || any(greaterThan(vWorld.xy, vClip.zw))) discard;
#endif
  vec3 n = normalize(gl_FrontFacing ? vNormal : -vNormal);
  vec3 toEye = normalize(_Eye.xyz - vWorld * _Eye.w);
  vec3 toSun = _LightDir.xyz;
  float alpha = vMore.z;
#ifdef _VARIANT_UI
  if (_ClipStorage.z > _ClipStorage.x &&
      (any(lessThan(vWorld.xy, _ClipStorage.xy)) || any(greaterThan(vWorld.xy, _ClipStorage.zw)))) discard;
  toSun = normalize(vec3(-0.5, 0.75, -0.6));
  float sun = 1.0;
#else
  float sun = sunlit(n);
#endif
  float facing = max(0.0, 0.92 * dot(n, toSun) + 0.08);
#ifdef _VARIANT_UI
  facing = 0.28 + 0.6 * facing;  // no side is completely dark
#endif
  vec3 ambient = mix(_ShadowColor.rgb, _AmbientColor.rgb, n.y * 0.5 + 0.5) * _Exposure.x;
  vec3 direct = _LightColor.rgb * _Exposure.y;
  vec3 paint = vPaint;
#ifdef SHEET
  if (vLocal.w > 0.5) {
    vec4 drawn = picture();
    paint = mix(paint, pow(drawn.rgb, vec3(2.2)), drawn.a);
  }
#endif
  float shine = vMore.y, wet = 0.0;
  if (vMore.w < 0.0) {  // a negative value fades the whole building to card, including its lawn
    paint = mix(paint, vCard, -vMore.w);
    shine *= 1.0 + vMore.w;
  }
  if (vMore.w > 0.0) {
    // Paint rises from the foot to the top while the value falls from 1 to 0. A building stands on a lawn that has its
    // colour from the start.
    bool lawn = vExtra.z > 0.2 && vLocal.y < 0.04, begun = vMore.w < 0.995;  // on its way here a 1 may lose a little
    float line = (1.0 - vMore.w) * (vExtra.z + 0.1) - 0.05;
    float bare = !begun ? 1.0 : lawn ? 0.0 : smoothstep(line - 0.01, line + 0.01, vLocal.y);
    paint = mix(paint, vCard, bare);
    shine *= 1.0 - bare;
    wet = begun && !lawn ? 1.0 - smoothstep(0.0, 0.05, abs(vLocal.y - line)) : 0.0;
  }
#ifdef BALLOON
  if (vLocal.w > 0.5 && _BalloonColors[0].a > 0.0) paint = pattern();
#endif
#ifdef PALES
  // Anything unimportant at the moment loses its colour: while a building is being moved, behind a character who
  // speaks, and outside the spotlight. The sides of the lit ground are packed into one number, x + 1 / (z + 1).
  float pale = max(1.0 - _MergeFade, 0.8 * _BehindScreen), lit = 0.0;
  if (_SpotLight.w > 0.0) {
    vec2 sides = vec2(floor(_SpotLight.z), 1.0 / max(fract(_SpotLight.z), 0.001) - 1.0);
    vec2 beside = abs(vWorld.xz - _SpotLight.xy) - 0.5 * sides;
    float dark = smoothstep(0.0, 0.25, length(max(beside, 0.0)));
    // Around a person, the street's own colour would look like a stain: the ground is lit instead.
    bool ground = sides.x < 0.5 && sides.y > 0.01 && vWorld.y < 0.04;
    pale = max(pale, _SpotLight.w * (ground ? 1.0 : dark));
    if (ground) lit = 0.5 * _SpotLight.w * (1.0 - dark);
  }
  paint = mix(mix(paint, vCard, 0.62 * pale), vec3(1.0, 0.9, 0.68), lit);
  shine *= 1.0 - 0.62 * pale;
#endif
  vec3 c = paint * (ambient * vMore.x + direct * facing * sun);
  float away = 1.0 - max(0.0, dot(n, toEye)), rim = away * away * away;
  c += _RimColor.rgb * rim * (0.4 + 0.6 * sun) * vMore.x;
  c = mix(c, paint * 1.12, shine) + vec3(1.0, 0.72, 0.25) * wet;

#ifdef _VARIANT_BRIGHT
  c = c * 1.25 + paint * 0.12;
#endif
#ifdef _VARIANT_TINTED
  c = mix(c, c * _TintColor.rgb + _TintColor.rgb * 0.15, _TintColor.a);
#endif
#ifdef _VARIANT_SHEEN
  float band = fract(dot(vWorld, vec3(0.35, 0.5, 0.35)) - _Time * 0.7);
  c += vec3(1.0, 0.85, 0.55) * 0.5 * smoothstep(0.42, 0.5, band) * (1.0 - smoothstep(0.5, 0.58, band));
#endif
#ifdef _VARIANT_MERGE_TARGET
  c = mix(c, vec3(1.0, 0.76, 0.2), _MergeGlow * (0.09 + 0.07 * sin(_Time * 5.0)));
  c += _MergeGlow * vec3(1.0, 0.7, 0.2) * rim * 0.8;
#endif
#ifdef _VARIANT_SUBDIVISION_BORDER
  // A tile has sixteen fields. If those in the middle of a side are marked, that whole edge is drawn; if only one in a
  // corner is marked, just the corner.
  vec2 onTile = 1.0 - fract(vWorld.xz);
  int marks = int(vExtra.x), row = int(onTile.y * 4.0), column = int(onTile.x * 4.0);
  vec2 toEdge = 0.5 - abs(onTile - 0.5), lines = 1.0 - smoothstep(vec2(0.045), vec2(0.06), toEdge);
  float line = max(lines.y * float(marks >> (row * 4 + 1) & 1), lines.x * float(marks >> (4 + column) & 1));
  line = max(line, min(lines.x, lines.y) * float(marks >> (row * 4 + column) & 1));
  c = mix(c, vBorder, line * 0.9 * max(_GridFade, vExtra.y));
  c = mix(c, vBorder, vExtra.y * (0.12 + 0.5 * (1.0 - smoothstep(0.012, 0.022, min(toEdge.x, toEdge.y)))));
#endif
#ifdef GROUND
  if (_GridFade * vExtra.y > 0.0) {  // a frame on each tile that the tool in hand may use
    vec2 grid = abs(fract(vWorld.xz) - 0.5);
    float frame = smoothstep(0.455, 0.465, max(grid.x, grid.y));
    c = mix(c, vec3(1.0, 0.95, 0.85), _GridFade * vExtra.y * (0.34 + 0.56 * frame));
  }
#endif
  c = mix(c, vec3(1.0, 0.96, 0.86), clamp(vFlash.w, 0.0, 1.0) * 0.8);
#ifdef BALLOON
  if (_DissolveAmount > 0.0) {
    // Square pieces of card, which shrink to nothing one after the other.
    vec2 piece = vec2((atan(vLocal.x, vLocal.z) / 6.2831853 + 0.5) * 12.0, vLocal.y * 4.5);
    vec2 beside = abs(fract(piece) - 0.5);
    float luck = fract(sin(dot(floor(piece), vec2(12.9898, 78.233))) * 43758.5453);
    float left = 1.0 - _DissolveAmount * _DissolveAmount * (1.0 + luck);
    if (2.0 * max(beside.x, beside.y) > 0.94 * left) discard;
  }
#endif

  c = shown(softened(c * _Exposure.w));
#ifndef _VARIANT_UI
  float far = length(_Eye.xyz - vWorld * _Eye.w);
  float haze = clamp((far - _HazeRange.x) / (_HazeRange.y - _HazeRange.x), 0.0, 1.0);
  c = mix(c, mix(_HazeNear.rgb, _HazeFar.rgb, haze * haze * haze), _HazeRange.z * smoothstep(0.0, 1.0, haze));
#endif
#ifdef _VARIANT_FADE
  alpha *= vAmounts.y;
#endif
  oColor = vec4(c, alpha);
}
)";

// Uses the same `placed` and `bent` as the model's vertex shader, so that the shadow of a leaning
// building leans with it. aUv.z is transparency and aUv.y shine: 0.3 and 0.5 give a vClear of 0.3,
// while a shine of 0.9 adds 1 and rules the shadow out.
constexpr std::string_view kShadowVertex = R"(
out float vClear;
void main() {
  vClear = aUv.z + step(0.8, aUv.y);  // glowing parts cast no shadow
  gl_Position = _ViewProjection * vec4(bent(placed(aPosition)), 1.0);
}
)";
// Only depth matters here, so there is no colour output. Parts less than half opaque are left out
// of the map.
constexpr std::string_view kShadowFragment = R"(
precision highp float;
in float vClear;
void main() { if (vClear > 0.5) discard; }
)";

// The normal's three bytes carry numbers instead of a direction: a stored 12 arrives as 12 / 127
// and becomes 12 again. They are a corner radius, the number of the shape, and a length whose
// meaning depends on the shape. No byte can exceed 127, which limits radius and length. vAt is
// compared with the clip rectangle, so both must use the same coordinates.
constexpr std::string_view kFlatVertex = R"(
out vec4 vColor;
out vec4 vUv;
out vec2 vAt;
flat out vec3 vForm;
flat out vec4 vClip;
void main() {
  vec3 world = placed(aPosition);
  vColor = aColor * iColor;
#ifdef _VARIANT_FADE
  vColor.a *= iAmounts.y;
#endif
  vUv = aUv;
  vAt = world.xy;
  vForm = aNormal * 127.0;
  vClip = iClip;
  gl_Position = _ViewProjection * vec4(world, 1.0);
}
)";
// The shape number selects letters (1), a filled box (2), plain colour (3), the strip below a box
// (4) or the area around it (5); any other number draws the picture. `outside` gives the distance
// to the outline, negative inside: for half sizes 50 and 20 with radius 8, the point (50, 0) gives
// q = (8, -12) and a distance of 0, which `box` turns into a coverage of 0.5. The radius is cut to
// half the shorter side. The dFdx and dFdy terms measure a screen pixel, so edges stay one pixel
// soft at any scale.
constexpr std::string_view kFlatFragment = R"(
precision highp float;
in vec4 vColor;
in vec4 vUv;
in vec2 vAt;
flat in vec3 vForm;
flat in vec4 vClip;
uniform sampler2D _MainTex;
uniform sampler2D _Letters;
out vec4 oColor;

// Letters come as the distance to their outline; vUv.z says which distance is the edge, vUv.w how soft it is.
float letter() {
  vec2 texel = vUv.xy * vec2(textureSize(_Letters, 0));
  float pixel = max(length(vec2(dFdx(texel.x), dFdy(texel.x))), 1e-4);  // texels a pixel
  float steep = 18.0 / (pixel + vUv.w * 18.0);
  return clamp((texture(_Letters, vUv.xy).a - vUv.z) * steep + 0.5, 0.0, 1.0);
}

// A rectangle with round corners: vUv.xy counts from its middle, vUv.zw is half its size.
float outside(vec2 at) {
  float radius = min(vForm.x, min(vUv.z, vUv.w));
  vec2 q = abs(at) - vUv.zw + radius;
  return min(max(q.x, q.y), 0.0) + length(max(q, 0.0)) - radius;
}
float box() {
  float d = outside(vUv.xy), soft = vForm.z;
  if (soft > 0.0) return smoothstep(soft, -soft, d);
  float pixel = max(length(vec2(dFdx(vUv.x), dFdy(vUv.x))), 1e-4);
  return clamp(0.5 - d / pixel, 0.0, 1.0);
}
// The part that is visible below an equal shape vForm.z higher. They overlap by half a pixel, to leave no gap.
float rest() {
  float pixel = max(length(vec2(dFdx(vUv.x), dFdy(vUv.x))), 1e-4);
  float own = clamp(0.5 - outside(vUv.xy) / pixel, 0.0, 1.0);
  return own * clamp(1.0 + outside(vUv.xy - vec2(0.0, vForm.z)) / pixel, 0.0, 1.0);
}
// The area around the rectangle: vForm.z wide, or unlimited if that is 0.
float around() {
  float pixel = max(length(vec2(dFdx(vUv.x), dFdy(vUv.x))), 1e-4), d = outside(vUv.xy);
  return clamp(0.5 + d / pixel, 0.0, 1.0) * (vForm.z > 0.0 ? clamp(0.5 - (d - vForm.z) / pixel, 0.0, 1.0) : 1.0);
}

void main() {
  if (any(lessThan(vAt, vClip.xy)) || any(greaterThan(vAt, vClip.zw))) discard;
#ifdef FORM
  const int shape = FORM;
#else
  int shape = int(vForm.y + 0.5);
#endif
  if (shape == 1) oColor = vec4(vColor.rgb, vColor.a * letter());
  else if (shape == 2) oColor = vec4(vColor.rgb, vColor.a * box());
  else if (shape == 3) oColor = vColor;
  else if (shape == 4) oColor = vec4(vColor.rgb, vColor.a * rest());
  else if (shape == 5) oColor = vec4(vColor.rgb, vColor.a * around());
  else oColor = vColor * texture(_MainTex, vUv.xy);
}
)";

// Expects a square from -0.5 to 0.5, which doubling stretches over the whole screen whatever the
// camera does. _ViewBack leads from the screen back into the world; dividing by w gives the point
// on the far plane that the fragment shader looks towards. The depth of 0.99999 lies just in front
// of a buffer cleared to 1, so the sky passes a less-than test there but stays behind nearly
// everything else.
constexpr std::string_view kSkyVertex = R"(
out vec2 vAt;
uniform mat4 _ViewBack;
out vec3 vFar;
void main() {
  vAt = aPosition.xy * 2.0;
  vec4 far = _ViewBack * vec4(vAt, 1.0, 1.0);
  vFar = far.xyz / far.w;
  gl_Position = vec4(vAt, 0.99999, 1.0);
}
)";
// The height h is the angle above the horizon in radians, from asin of the view direction, so
// _SkyHeights must be in radians too, and rising for smoothstep to work. The upper colour sets in
// at 0.8 of the middle height, before the lower blend is finished: with a middle of 0.5 it starts
// at 0.4. The grain adds at most half a step of 1 / 255 either way.
constexpr std::string_view kSkyFragment = R"(
precision highp float;
in vec3 vFar;
uniform vec4 _Eye, _SkyLow, _SkyMiddle, _SkyHigh, _SkyHeights;
out vec4 oColor;
void main() {
  vec3 d = normalize(vFar - _Eye.xyz);
  float h = asin(clamp(d.y, -1.0, 1.0));
  vec3 c = mix(_SkyLow.rgb, _SkyMiddle.rgb, smoothstep(_SkyHeights.x, _SkyHeights.y, h));
  c = mix(c, _SkyHigh.rgb, smoothstep(_SkyHeights.y * 0.8, _SkyHeights.z, h));
  // A grain too small to see keeps the gradient from showing steps.
  float grain = fract(sin(dot(gl_FragCoord.xy, vec2(12.9898, 78.233))) * 43758.5453) - 0.5;
  oColor = vec4(c + grain / 255.0, 1.0);
}
)";

// Runs behind kSkyVertex, whose vAt goes from -1 to 1; halving and adding 0.5 turns that into
// texture coordinates from 0 to 1. The picture's own alpha is ignored.
constexpr std::string_view kBackdropFragment = R"(
precision highp float;
in vec2 vAt;
uniform sampler2D _MainTex;
out vec4 oColor;
void main() { oColor = vec4(texture(_MainTex, vAt * 0.5 + 0.5).rgb, 1.0); }
)";

// Draws squares of 8 screen pixels in magenta and white: pixel (0, 0) has check 0 and is magenta,
// pixel (8, 0) has check 1 and is white. It reads no uniforms or textures, so it works without any
// values. Its inputs must remain among the outputs of kFlatVertex, or the two do not link.
constexpr std::string_view kMissingFragment = R"(
precision highp float;
in vec4 vColor;
in vec4 vUv;
in vec2 vAt;
flat in vec4 vClip;
out vec4 oColor;
void main() {
  float check = mod(floor(gl_FragCoord.x / 8.0) + floor(gl_FragCoord.y / 8.0), 2.0);
  oColor = vec4(1.0, check, 1.0, 1.0);
}
)";

std::string joined(std::initializer_list<std::string_view> pieces) {
  std::string out;
  for (const std::string_view piece : pieces) out += piece;
  return out;
}

}  // namespace

// Returns the vertex and fragment text for one program. Both get the same head, so a define always
// reaches both sides; this matters where a keyword adds a varying, such as vBorder, that has to
// exist in both.
Source shaderSource(std::string_view shader, uint32_t variants, Target target, int shape) {
  // The version has to be the very first line of the text. The pieces begin with a line break, so
  // none of them could stand before it.
  std::string head = "#version 300 es\n";
  // A fixed shape makes `shape` a constant in kFlatFragment, so the compiler can drop the other
  // branches. With kAnyShape, each vertex brings its own number in vForm.y, and one draw can mix
  // shapes.
  if (shape != kAnyShape) head += "#define FORM " + std::to_string(shape) + "\n";
  for (size_t i = 0; i < std::size(kVariantKeywords); ++i) {
    // Bit i stands for entry i of kVariantKeywords, so 5 defines entries 0 and 2. Reordering that
    // table changes the meaning of all stored bits.
    if (variants >> i & 1) head += "#define " + std::string(kVariantKeywords[i]) + "\n";
  }
  // Returns before the shader's name is looked at: everything that casts a shadow uses the same
  // text, whatever its colours or pattern.
  if (target == Target::ShadowMap)
    return {joined({head, kVertexInputs, kBendAway, kShadowVertex}), joined({head, kShadowFragment})};
  // Turns on the bursting in the vertex shader and the matching loss of pieces in the fragment
  // shader, both driven by _DissolveAmount, as well as the table of colours.
  if (shader == "Balloon") head += "#define BALLOON\n";
  // Adds the grid of usable tiles, which shows only where both _GridFade and the instance's
  // iMore.y are above 0.
  if (shader == "Ground") head += "#define GROUND\n";
  // Lays a picture from a square atlas over places with dye 8. iMore.x is its index, counted from
  // the top left: with 4 rows, index 5 is column 1 and, as texture rows count from the bottom, row
  // 4 - 1 - 1 = 2.
  if (shader == "Sheet") head += "#define SHEET\n";
  // These four share one pair of shaders and differ only by the defines above. The three helpers
  // must come before kModelVertex, which calls them, and after the inputs they read.
  if (shader == "Model" || shader == "Ground" || shader == "Balloon" || shader == "Sheet")
    return {joined({head, kVertexInputs, kBurst, kBendAway, kPressInGate, kModelVertex}),
            joined({head, kModelFragment})};
  if (shader == "Sky") return {joined({head, kVertexInputs, kSkyVertex}), joined({head, kSkyFragment})};
  if (shader == "Backdrop") return {joined({head, kVertexInputs, kSkyVertex}), joined({head, kBackdropFragment})};
  // Any name not handled above ends up here with the flat shader. "Missing" swaps only the
  // fragment part, so its shapes still stand where the vertices put them.
  return {joined({head, kVertexInputs, kFlatVertex}),
          joined({head, shader == "Missing" ? kMissingFragment : kFlatFragment})};
}

}  // namespace engine::gl
