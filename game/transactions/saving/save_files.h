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
  virtual std::string ReadFrom(const std::string& path, size_t start);
  virtual void Write(const std::string& path, std::string_view bytes);
  virtual void Extend(const std::string& path, size_t length, std::string_view bytes);  // behind that many bytes
  virtual void Rename(const std::string& from, const std::string& to);                  // over an old file, in one step
  virtual void Remove(const std::string& path);                                         // if it is there
};

}  // namespace game
