/*
 * Puts a copy of the matching sign on locked land and, unless the land is premium, builds its
 * price from one model per digit or mark. Without an area the ordinary sign appears with no price,
 * and without a template there is no sign and the result is null.
 */
#include "game/view/board/land_sign.h"

#include "base/text/number.h"
#include "engine/draw/models_below.h"
#include "engine/scene/world.h"
#include "game/shell/translate.h"
#include "game/view/animation/faces_eye.h"

namespace game {

using engine::SceneObject;

// Writes the score that unlocks the area, formatted like the counters. Long numbers are made smaller.
static void writePrice(SceneObject& sign, int32_t price, const BoardLook& look) {
  constexpr glm::vec3 kPriceAt{0.16f, 0.725f, -0.04f};  // centre of the plate
  constexpr float kDigitWidth = 0.185f, kMarkWidth = 0.08f, kGapWidth = 0.035f, kMaxWidth = 0.66f, kDigitHeight = 0.25f;
  constexpr std::string_view kDigitsAndMarks = "0123456789,.";
  const std::string text = base::toText(int64_t{std::max(0, price)}, "N0", PlayersCulture());
  const auto step = [](char letter) { return letter >= '0' && letter <= '9' ? kDigitWidth : kMarkWidth; };
  // Starts below zero because the last letter needs no gap after it. "1,000" has steps of 4 *
  // 0.185 + 0.08 = 0.82, so its width is 0.785 and its size 0.66 / 0.785, about 0.84.
  float width = -kGapWidth;
  for (const char letter : text) width += step(letter);
  const float size = std::min(1.0f, kMaxWidth / width);
  float x = kPriceAt.x - size * (width + kGapWidth) / 2;
  for (const char letter : text) {
    const float half = size * step(letter) / 2;
    x += half;
    const size_t number = kDigitsAndMarks.find(letter);  // other separators become a gap
    if (number < look.Digits.size() && look.Digits[number]) {
      SceneObject& digit = engine::copy(*look.Digits[number], &sign);
      // Raises smaller digits by half the height that they lose: 0.025 at a size of 0.8.
      digit.transform().setLocalPosition({x, kPriceAt.y + (1 - size) * kDigitHeight / 2, kPriceAt.z});
      digit.transform().setLocalScale(glm::vec3(size));
      disableShadows(digit);
    }
    x += half;
  }
}

SceneObject* AddLandSign(SceneObject& land, const ProtoSubdivision* area, const BoardLook& look) {
  const bool isPremium = area && area->LandType == SubdivisionType::Premium;
  const auto& original = isPremium ? look.EmptyLockedPremiumSign : look.EmptyLockedSign;
  if (!original) return nullptr;
  SceneObject& sign = engine::copy(*original, &land);
  sign.transform().setLocalEuler({0, 60, 0});  // until `FacesEye` turns it to the camera
  sign.add<FacesEye>();
  if (!isPremium && area) writePrice(sign, area->UnlockAmount, look);
  // Comes after the price, so that the digits are already below the sign.
  sign.setLayers(land.layer());
  return &sign;
}

}  // namespace game
