/*
 * Creates the Players service on the folder set in the backend's options.
 */
#include "backend/players/players.h"

#include "backend/front/backend.h"

namespace backend {

std::unique_ptr<Service> makePlayers(Backend& backend) { return std::make_unique<Players>(backend.options().folder); }

}  // namespace backend
