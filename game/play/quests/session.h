// Short names for what the quests ask of the running session.
#pragma once

#include <string>

#include "game/data/save/player_blob.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/words.h"

namespace game {

inline const ModelRoot& Model() { return ModelRoot::Instance(); }
inline PlayerBlob& Blob() { return Model().LocalPlayerInfo->Blob; }

// Whether the texts of the projects have this key.
inline bool HasProjectText(const std::string& key) {
  return Localization() && Localization()->Translator().Exists("Enhancements", key);
}

}  // namespace game
