// The file calls that saving makes. Tests take its place to refuse one of them, or to stop the program behind it.
#pragma once

#include <string>
#include <string_view>

namespace game {

class SaveFiles {
 public:
  virtual ~SaveFiles() = default;
  virtual bool Exists(const std::string& path);
  virtual std::string Read(const std::string& path);
  // Over what is there, behind its first `start` bytes: no new file each time. False: it reads back as something else.
  virtual bool Write(const std::string& path, std::string_view bytes, size_t start = 0);
  // Over an old file, in one step. That may live on in the place of the new one, to be written over the next time.
  virtual void Rename(const std::string& from, const std::string& to);
  virtual void Remove(const std::string& path);  // if it is there
};

}  // namespace game
