// Opens a celebration when something new is discovered, or when the city has grown.
#include <set>

#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/quests/quest_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/transactions/processor/save_replaced.h"

namespace game {

// Keeps its own copy of the discovered ids and celebrates an addition only if the copy lacked that
// id.
class Announcer final : public engine::Component {
 public:
  void onStarted() override {
    const ModelRoot* root = ModelRoot::Current();
    if (!root || !root->Systems || !root->LocalPlayerInfo) return;
    listen(root->ScreenRequests->MilestoneReached, [] { ShowAnnouncement(AnnouncementType::CityPopulationMilestone); });
    const auto& discovered = root->LocalPlayerInfo->Blob.DiscoveredIds;
    const auto readDiscovered = [this, &discovered] {
      known_.clear();
      for (const base::OptText& id : discovered) known_.insert(id.value_or(""));
    };
    // The copy is filled before the listeners are added, so ids known at the start are not
    // celebrated.
    readDiscovered();
    // Each of these events rebuilds the copy from scratch, which also drops ids the save no longer
    // holds.
    for (base::Event<>* event : SaveReplacedEvents(*root->TransactionProcessor)) listen(*event, readDiscovered);
    listen(discovered.CollectionModified, [this, root](const auto& change) {
      if (change.Modification != HashSetModification::Add) return;
      const std::string id = change.SingleItem.value_or("");
      // The insert comes first, so an id that arrives while actions are rerun is still remembered.
      // It is not celebrated then, and not later either if it is reported again.
      if (!known_.insert(id).second || root->TransactionProcessor->IsRerunningActions()) return;
      const auto* item = root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>(id);
      if (item && item->Celebrate) ShowAnnouncement(AnnouncementType::EPDiscovered, id);
      // The id may be of another kind altogether; if neither lookup finds it, nothing opens.
      if (root->ProtoDB->GetDataByTypeAndId<ProtoCritter>(id))
        ShowAnnouncement(AnnouncementType::CritterDiscovered, id);
    });
  }

 private:
  // A save from the server reports everything again; what only that one knows was celebrated on another device.
  std::set<std::string> known_;
};

}  // namespace game

AUTHORED(Announcer);

namespace game {

void RegisterAnnouncer() { engine::registerComponents<Announcer>(); }

}  // namespace game
