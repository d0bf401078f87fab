#include "backend/players/stored_file.h"

#include <cstdio>

namespace backend {

std::optional<std::string> readMending(base::WholeFile& file) {
  auto stored = file.read();
  if (const std::string trouble = file.trouble(); !trouble.empty()) {
    try {
      file.write(stored->content);
      std::fprintf(stderr, "backend: %s The other copy was taken.\n", trouble.c_str());
    } catch (const base::IoError&) {  // a later read or write will do it; on a full disk, each read comes here
    }
  }
  return stored ? std::optional(std::move(stored->content)) : std::nullopt;
}

void removeDamagedIn(const std::string& folder) {
  for (const std::string& name : base::listFiles(folder)) {
    if (name.ends_with(".damaged")) base::removeFile(base::joinPath(folder, name));
  }
}

}  // namespace backend
