/*
 * Passes the calls of `SaveFiles` on to the real file system.
 */
#include "game/transactions/saving/save_files.h"

#include "base/io/files.h"
#include "base/io/in_place.h"

namespace game {

bool SaveFiles::Exists(const std::string& path) { return base::fileExists(path); }
std::string SaveFiles::Read(const std::string& path) { return base::readFile(path); }
bool SaveFiles::Write(const std::string& path, std::string_view bytes, size_t start) {
  // The result comes from reading the file again, so callers can refuse to rename a temporary file
  // that was written badly.
  return base::InPlaceWrite(path, bytes, start).readsBack();
}
void SaveFiles::Rename(const std::string& from, const std::string& to) { base::exchangeFile(from, to); }
void SaveFiles::Remove(const std::string& path) { base::removeFile(path); }

}  // namespace game
