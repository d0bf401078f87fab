#pragma once

#include "backend/front/backend.h"
#include "backend/players/players.h"
#include "sdk/core/result.h"
#include "sdk/services/identity/records.h"

namespace backend {

// For developers, to see the city of a player who needs help. The error is a text for them.
sdk::Result<sdk::AccountImpersonated, std::string> impersonate(Tokens& tokens, const Players& players, sdk::Pid player);

}  // namespace backend
