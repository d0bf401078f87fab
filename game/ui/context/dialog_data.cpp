/*
 * Turns a record id into its ProtoPrefab from the current root's database and, when spawning, into
 * a scene object below the parent; a failed step yields null.
 */
#include "game/ui/context/dialog_data.h"

#include "base/error/error.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/presentation.h"
#include "game/shell/model_root.h"

namespace game {

const ProtoPrefab* GetDialogData(std::string_view id) {
  const ModelRoot* root = ModelRoot::Current();
  // These cases give null silently; only an id that the database lacks is reported.
  if (!root || !root->ProtoDB || id.empty()) return nullptr;
  const auto* data = root->ProtoDB->GetDataByTypeAndId<ProtoPrefab>(id);
  if (!data) {
    // The exception is built but not thrown, so control goes on to return null.
    engine::reportFault("Interface", std::make_exception_ptr(base::NotFound("There is no \"" + std::string(id) +
                                                                            "\" in content/records/interface.json.")));
  }
  return data;
}

engine::SceneObject* SpawnFromRecord(std::string_view id, engine::SceneObject* parent) {
  // Testing the parent first means that a null parent causes no lookup and no fault report.
  const ProtoPrefab* data = parent ? GetDialogData(id) : nullptr;
  return data ? engine::spawn(data->prefabPath, parent) : nullptr;
}

}  // namespace game
