// Plain values in a damage-proof file, for data that several players share.
#pragma once

#include "backend/players/stored_file.h"
#include "base/data/json.h"

namespace backend {

class JsonFile {
 public:
  JsonFile(const std::string& folder, const std::string& kind, const std::string& key);  // any text will do as a key
  base::Value read();  // null if there is no file; throws IoError if it cannot be restored
  void write(const base::Value& value, base::Flush flush = base::Flush::Now) {
    file_.write(base::writeJson(value), flush);
  }
  void remove() { file_.remove(); }

  // Reads all files of a kind. Damaged ones are reported on the console and left as they are. Unreadable ones are tried
  // again for a while, then throw an IoError: if they counted as missing, they would be overwritten.
  static std::vector<base::Value> all(const std::string& folder, const std::string& kind);

 private:
  explicit JsonFile(base::SealedFile file) : file_(std::move(file)) {}
  base::Value readPatiently();
  static JsonFile named(const std::string& folder, const std::string& kind, const std::string& name);
  base::SealedFile file_;
};

}  // namespace backend
