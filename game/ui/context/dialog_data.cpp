#include "game/ui/context/dialog_data.h"

#include "game/data/definitions/proto_database.h"
#include "game/data/records/presentation.h"
#include "game/shell/model_root.h"

namespace game {

const ProtoPrefab* GetDialogData(std::string_view id) {
  const ModelRoot* root = ModelRoot::Current();
  return root && root->ProtoDB ? root->ProtoDB->GetDataByTypeAndId<ProtoPrefab>(id) : nullptr;
}

}  // namespace game
