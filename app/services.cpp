#include "app/services.h"

#include <iostream>

#include "backend/services/table.h"
#include "base/io/files.h"

namespace app {

Services::Services(backend::Options options)
    : lock(options.folder), backend(std::move(options), backend::allServices()) {}

std::unique_ptr<Services> startServices(const std::string& dataFolder, const std::string& content) {
  try {
    backend::Options options;
    options.folder = base::joinPath(dataFolder, "services");
    options.definitions = base::joinPath(content, "data/game.protodb");
    return std::make_unique<Services>(std::move(options));
  } catch (const base::Error& error) {
    std::cerr << "No services, playing offline: " << error.message() << "\n";
    return nullptr;
  }
}

}  // namespace app
