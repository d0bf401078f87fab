#pragma once

#include "backend/front/backend.h"
#include "backend/players/players.h"
#include "sdk/core/result.h"
#include "sdk/services/identity/records.h"

namespace backend {

// Opens a session as this player, so that a developer can see the city and help. The error is a text for developers.
sdk::Result<sdk::AccountImpersonated, std::string> impersonate(Tokens& tokens, const Players& players, sdk::Pid player);

}  // namespace backend
