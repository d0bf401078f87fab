#pragma once

#include <memory>
#include <string>

#include "app/options.h"
#include "backend/front/backend.h"
#include "base/io/folder_lock.h"

namespace app {

// The local services, run beside the game on a free port, with the same content.
struct Services {
  explicit Services(backend::Options options);
  base::FolderLock lock;  // keeps a separately started backend from using the same folder
  backend::Backend backend;
};

// Null if that fails: the game then plays offline.
std::unique_ptr<Services> startServices(const Options& options, const std::string& content);

}  // namespace app
