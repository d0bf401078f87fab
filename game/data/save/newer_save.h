// Thrown by `PlayerBlob::Deserialize`: the save was written by a newer game. Writing it again would lose what that game
// has added, so the files must stay as they are. This only works if `PlayerBlob::kVersion` rises with each new field.
#pragma once

#include "base/error/error.h"

namespace game {

class NewerSave : public base::Error {
 public:
  explicit NewerSave(int64_t version)
      : Error("The save needs a newer game: it has version " + std::to_string(version) + "."), Version(version) {}
  std::string_view name() const noexcept override { return "NewerSave"; }
  const int64_t Version;
};

}  // namespace game
