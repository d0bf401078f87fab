/*
 * Feeds the citizen's card and the rows of actions on it. The card's view model holds the citizen
 * and the screen; each row finds its action by id and reaches the citizen through its parent card.
 * Pressing a row either sends the citizen off and closes the screen, or shows what the action
 * requires. Initialize must run before the card is used, as the database and the building lookup
 * go through the root stored there.
 */
#include "game/play/inspect/citizen_card.h"

#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/loot.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/citizens.h"

namespace game {

// Stores screen, root and citizen before announcing the properties, since the getters read them at
// once. Later changes to the errands announce everything again, because the list and the card's
// height depend on them.
void InspectCitizenViewModel::Initialize(InspectScreen& screen, const CityRoot& root, std::shared_ptr<Citizen> hero) {
  screen_ = std::static_pointer_cast<InspectScreen>(screen.shared_from_this());
  root_ = &root;
  hero_ = std::move(hero);
  listen(hero_->ErrandsChanged, [this] { NotifyAllPropertiesChanged(); });
  Initialize();
  NotifyAllPropertiesChanged();
}

const IProtoDatabase& InspectCitizenViewModel::Db() const { return *root_->ProtoDB; }

std::string InspectCitizenViewModel::GetTypeName() const {
  return hero_ ? Capitalized(T("Dialogs", hero_->Record().id + "_name")) : "";
}
// Falls back to the name of the citizen's type when the citizen has no name or an empty one.
std::string InspectCitizenViewModel::GetName() const {
  const std::string name = hero_ ? hero_->Data().Name.value_or("") : "";
  return name.empty() ? GetTypeName() : name;
}

bool InspectCitizenViewModel::HasBuilding(const ProtoCitizenAction& action) const {
  return hero_ && root_->CitySim->Heroes.GetCitizenActionTarget(*hero_, action).has_value();
}

// Needs a citizen and a building for the action; OnButtonPressed checks both through HasBuilding.
void InspectCitizenViewModel::ExecuteCitizenAction(const ProtoCitizenAction& action) {
  root_->CitySim->Heroes.ExecuteCitizenAction(*hero_, action);
  OnInspectClose();
}

void InspectCitizenViewModel::OnInspectClose() {
  if (const auto screen = screen_.lock()) screen->Close();
}

// ---- actions

void InspectCitizenActionCell::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  ViewModelBase::Initialize(parent, models);
  // Without a string id or a parent card no action is looked up. The getters then answer with
  // empty text or zero.
  if (const auto* id = models.empty() ? nullptr : models.front().as<std::string>(); id && card())
    action_ = card()->Db().GetDataByTypeAndId<ProtoCitizenAction>(*id);
  NotifyAllPropertiesChanged();
}

std::string InspectCitizenActionCell::GetName() const {
  return action_ ? Capitalized(T("Dialogs", action_->id + "_name")) : "";
}

std::string InspectCitizenActionCell::GetRewardIcon() const {
  const auto* item = action_ && card() ? card()->Db().GetDataByTypeAndId<ProtoCityItem>(action_->LootItem) : nullptr;
  return item ? item->Icon : "";
}

int32_t InspectCitizenActionCell::GetRewardAmount() const {
  // GetLevel counts from one for display, so subtracting one returns to the level as stored: a
  // card that shows level 3 asks for the loot of level 2.
  return action_ && card() ? LootAmount(*action_, card()->GetLevel() - 1).value_or(0) : 0;
}

std::string InspectCitizenActionCell::GetTypeRequirement() const {
  if (!action_) return "";
  if (action_->Type == CitizenActionType::SPECIFIC_BUILDING) return action_->TargetBuilding + "_name";
  return action_->Type == CitizenActionType::RANDOM_BUILDING ? GameboardModel::GetDeliveryTargetName(action_->TargetTag)
                                                             : "";
}

void InspectCitizenActionCell::OnButtonPressed() {
  // HasBuilding also proves that action_ and the card exist, so both can be used without another
  // check.
  if (HasBuilding()) return card()->ExecuteCitizenAction(*action_);
  SetProperty(showsRequirements_, !showsRequirements_, "ShouldShowRequirements");
}

}  // namespace game
