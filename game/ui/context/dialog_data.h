#pragma once

#include <string_view>

namespace engine {
class SceneObject;
}

namespace game {

struct ProtoPrefab;

// The record that names the template of a screen, a tooltip or a marker. Reports a fault and returns null if there is
// none.
const ProtoPrefab* GetDialogData(std::string_view id);
// Adds a copy of that template below `parent`; null if the record, the template or the parent is missing.
engine::SceneObject* SpawnFromRecord(std::string_view id, engine::SceneObject* parent);

}  // namespace game
