// Compares a picture with an approved one in tests/golden. A few pixels may differ a little, as machines round
// differently. A failure leaves the new picture and the difference in build/pictures.
//
// `CITY_GOLDEN=write ./test -R draw` approves what is drawn now.
#pragma once

#include <string>
#include <string_view>

#include "engine/draw/texture.h"

namespace tests {

// Empty when the pictures match, else what is wrong and where to look.
std::string differenceFromGolden(const engine::Image& picture, std::string_view name);

}  // namespace tests
