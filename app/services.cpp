/*
 * Derives the options of the local services from those of the game and starts them, with null in
 * place of an error from the base library.
 */
#include "app/services.h"

#include <iostream>

#include "backend/services/table.h"
#include "base/io/files.h"

namespace app {

// The lock is declared before the backend, so it is taken first and released last. It also reads
// the folder before options is moved away.
Services::Services(backend::Options options)
    : lock(options.folder), backend(std::move(options), backend::allServices()) {}

std::unique_ptr<Services> startServices(const Options& game, const std::string& content) {
  try {
    backend::Options options;
    options.folder = game.services.empty() ? base::joinPath(game.dataFolder, "services") : game.services;
    // Definitions and packaged content come from the same folder, so they match each other.
    const std::string& release = game.release.empty() ? content : game.release;
    options.definitions = base::joinPath(release, "rules.protodb");
    options.content = base::joinPath(release, "packaged");
    options.experiments = game.experiments;
    options.restored = true;  // the files are the player's own, who may delete them or restore old ones
    return std::make_unique<Services>(std::move(options));
  } catch (const base::Error& error) {
    std::cerr << "The services of the game could not start, so you are playing offline: " << error.message() << "\n";
    return nullptr;
  }
}

}  // namespace app
