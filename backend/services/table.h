// Every service of the backend.
#pragma once

#include "backend/front/backend.h"

namespace backend {

const std::vector<Backend::MakeService>& allServices();

}  // namespace backend
