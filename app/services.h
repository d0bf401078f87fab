#pragma once

#include <memory>
#include <string>

#include "app/options.h"
#include "backend/front/backend.h"
#include "base/io/folder_lock.h"

namespace app {

// The services that the game talks to, run beside it on the player's own machine, on a free port, by the same content.
struct Services {
  explicit Services(backend::Options options);
  base::FolderLock lock;  // against a backend that somebody has started by itself
  backend::Backend backend;
};

// None when that fails: the game then plays offline.
std::unique_ptr<Services> startServices(const Options& options, const std::string& content);

}  // namespace app
