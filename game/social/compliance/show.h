// The screens about what the player agrees to.
#pragma once

#include <cstdint>

namespace game {

enum class GdprState : int32_t;

void ShowTermsOfService();  // skipped if the terms were accepted meanwhile
void ShowDataProtection(GdprState state);
void ShowDataProtectionError();  // the page cannot be opened
void registerComplianceTypes();

}  // namespace game
