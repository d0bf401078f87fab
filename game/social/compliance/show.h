// The screens about what the player agrees to.
#pragma once

#include <cstdint>

namespace game {

enum class GdprState : int32_t;

void ShowTermsOfService();  // unless he has accepted these terms by the time it is their turn
void ShowDataProtection(GdprState state);
void ShowDataProtectionError();  // his page cannot be opened
void registerComplianceTypes();

}  // namespace game
