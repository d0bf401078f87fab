// The screens about what the player agrees to.
#pragma once

#include <cstdint>

#include "base/data/hold.h"

namespace game {

enum class GdprState : int32_t;

void ShowTermsOfService();                 // skipped if the terms were accepted meanwhile
void ShowDataProtection(GdprState state);  // `Clear` closes it
void ShowDataProtectionError();            // the page cannot be opened
base::Hold HoldRoomForCompliance();        // only the city stays visible behind these screens

}  // namespace game
