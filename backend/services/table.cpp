#include "backend/services/table.h"

namespace backend {

// Each stands in the file of its name.
std::unique_ptr<Service> makeLogs(Backend& backend);
std::unique_ptr<Service> makeTracking(Backend& backend);

const std::vector<Backend::Make>& allServices() {
  static const std::vector<Backend::Make> list = {
      makeLogs,
      makeTracking,
  };
  return list;
}

}  // namespace backend
