// The file calls that saving makes. Tests override them to make one fail, or to stop the program after it.
#pragma once

#include <string>
#include <string_view>

namespace game {

class SaveFiles {
 public:
  virtual ~SaveFiles() = default;
  virtual bool Exists(const std::string& path);
  virtual std::string Read(const std::string& path);
  // Overwrites the file from byte `start` on instead of making a new one. False if it reads back differently.
  virtual bool Write(const std::string& path, std::string_view bytes, size_t start = 0);
  // Replaces an old file in one step. The old file may survive under the name `from`, to be overwritten next time.
  virtual void Rename(const std::string& from, const std::string& to);
  virtual void Remove(const std::string& path);  // does nothing if it does not exist
};

}  // namespace game
