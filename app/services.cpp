#include "app/services.h"

#include <iostream>

#include "backend/services/table.h"
#include "base/io/files.h"

namespace app {

std::unique_ptr<backend::Backend> startServices(const std::string& dataFolder, const std::string& content) {
  try {
    backend::Options options;
    options.folder = base::joinPath(dataFolder, "services");
    options.definitions = base::joinPath(content, "data/game.protodb");
    return std::make_unique<backend::Backend>(std::move(options), backend::allServices());
  } catch (const base::Error& error) {
    std::cerr << "No services, playing offline: " << error.message() << "\n";
    return nullptr;
  }
}

}  // namespace app
