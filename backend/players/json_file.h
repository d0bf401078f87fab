// Plain values in a file that guards itself: for what several players share.
#pragma once

#include "backend/players/stored_file.h"
#include "base/data/json.h"

namespace backend {

class JsonFile {
 public:
  JsonFile(const std::string& folder, const std::string& kind, const std::string& key);  // any text will do as a key
  base::Value read();  // null when there is none; throws IoError when it is damaged beyond help
  void write(const base::Value& value) { file_.write(base::writeJson(value)); }
  void remove() { file_.remove(); }

  // All of a kind. Damaged ones are told on the console and left as they are. Those that cannot be read now are waited
  // for, and then end it with an IoError: who took them for missing would write over them.
  static std::vector<base::Value> all(const std::string& folder, const std::string& kind);

 private:
  explicit JsonFile(base::WholeFile file) : file_(std::move(file)) {}
  base::Value readPatiently();
  static JsonFile named(const std::string& folder, const std::string& kind, const std::string& name);
  base::WholeFile file_;
};

}  // namespace backend
