#include "base/io/in_place.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

namespace base {
namespace {

class Descriptor {
 public:
  explicit Descriptor(int id) : id(id) {}
  Descriptor(const Descriptor&) = delete;
  ~Descriptor() {
    if (id >= 0) ::close(id);
  }
  const int id;
};

// A new name must survive a loss of power, too.
void flushName(const std::string& path) {
  const std::string folder(folderOf(path));
  const Descriptor holder(::open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (holder.id >= 0) ::fsync(holder.id);
}

}  // namespace

void overwriteFile(const std::string& path, std::string_view bytes, Flush flush, Access access) {
  const auto check = [&](bool done) {
    if (!done) throw IoError::fromErrno(errno, "Cannot write " + path);
  };
  const bool isNew = flush == Flush::Data && !fileExists(path);
  const Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, access == Access::Owner ? 0600 : 0644));
  check(file.id >= 0);
  const auto size = static_cast<off_t>(bytes.size());
  while (!bytes.empty()) {
    const ssize_t count = ::write(file.id, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR) continue;
    check(count >= 0);
    bytes.remove_prefix(static_cast<size_t>(count));
  }
  // To cut it to the length that it has would be written down by the disk all the same.
  if (::lseek(file.id, 0, SEEK_END) != size) check(::ftruncate(file.id, size) == 0);
  if (flush == Flush::Data) check(::fdatasync(file.id) == 0);
  if (isNew) flushName(path);
}

void exchangeFile(const std::string& from, const std::string& to) {
#ifdef RENAME_EXCHANGE
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_EXCHANGE) == 0) return;
#endif
  moveFile(from, to);
}

}  // namespace base
