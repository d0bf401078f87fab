/*
 * Reads a sealed file, writing the good content back when one copy was damaged, and clears a
 * folder of the copies set aside.
 */
#include "backend/players/stored_file.h"

#include "backend/front/report.h"

namespace backend {

std::optional<std::string> readAndRepair(base::SealedFile& file) {
  auto stored = file.read();
  // With both copies damaged, read has already thrown, so stored has a value here.
  if (!file.problem().empty()) {
    report(file.problem() + " The other copy was taken.");
    try {
      file.write(stored->content);
    } catch (const base::IoError&) {  // the next write will do it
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
