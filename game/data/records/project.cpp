/*
 * Lists the stored fields of projects, advisors and project books, each with its text name and
 * wire number, and works out the model shown for a project's reward. A book holds pages, a page
 * names its projects by id, and a project holds its rewards and description icons. Fields that
 * carry the id of another record are marked with the kind of record they refer to.
 */
#include "game/data/records/project.h"

#include "game/data/records/agents.h"
#include "game/data/records/buff.h"
#include "game/data/records/building.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"

CITY_TABLE(ProtoAdvisor, field<&T::Name>("Name").wire(1), field<&T::UIVisual>("UIVisual").wire(6),
           field<&T::HUDCardVisual>("HUDCardVisual").wire(7));

CITY_TABLE(ProtoProjectDescriptionIcon, field<&T::Icon>("Icon").wire(1),
           field<&T::CarId>("CarId").wire(2).about(&kRefersTo<ProtoCar>),
           field<&T::BuildingId>("BuildingId").wire(3).about(&kRefersTo<ProtoBuilding>),
           field<&T::CritterId>("CritterId").wire(4).about(&kRefersTo<ProtoCritter>),
           field<&T::CityItemId>("CityItemId").wire(6).about(&kRefersTo<ProtoCityItem>));

// The building and currency rewards are stored inside the project, while the buff is only an id of
// a ProtoBuff. ProjectIndex and ProjectScheduleId are left out because the book sets them after
// loading.
CITY_TABLE(ProtoProject, field<&T::GoldCost>("GoldCost").wire(2), field<&T::Icon>("Icon").wire(3),
           field<&T::BuildingReward>("BuildingReward").wire(6), field<&T::CurrencyReward>("CurrencyReward").wire(7),
           field<&T::BuffReward>("BuffReward").wire(8).about(&kRefersTo<ProtoBuff>),
           field<&T::OnComplete>("OnComplete").wire(10), field<&T::DescriptionIcons>("DescriptionIcons").wire(13),
           field<&T::UsePrefabIcon>("UsePrefabIcon").wire(14), field<&T::PrefabIconScale>("PrefabIconScale").wire(15));

CITY_TABLE(ProtoProjectChoice, field<&T::Points>("Points").wire(1),
           field<&T::Project1>("Project1").wire(2).about(&kRefersTo<ProtoProject>),
           field<&T::Project2>("Project2").wire(3).about(&kRefersTo<ProtoProject>),
           field<&T::ChoiceLocKey>("ChoiceLocKey").wire(4));

// A book is unlocked through a project, not through another book: UnlockRequirement holds a
// ProtoProject id.
CITY_TABLE(ProtoProjectSchedule, field<&T::ItemId>("ItemId").wire(1).about(&kRefersTo<ProtoCityItem>),
           field<&T::Advisor>("Advisor").wire(3).about(&kRefersTo<ProtoAdvisor>),
           field<&T::UnlockRequirement>("UnlockRequirement").wire(4).about(&kRefersTo<ProtoProject>),
           field<&T::ProjectChoices>("ProjectChoices").wire(5), field<&T::UISortIndex>("UISortIndex").wire(8));

namespace game {

// Tries the sources in a fixed order, so a project that both gives a building and sends a balloon
// shows the building.
std::string ProtoProject::RewardModel() const {
  // The optional is tested before it is read; a reward that is present but has an empty BuildingId
  // falls through to the next source.
  if (BuildingReward && !BuildingReward->BuildingId.empty()) return BuildingReward->BuildingId;
  if (OnComplete == ProtoProjectCompleteAction::SendBalloon) return "hotairballoon_medium";
  // Icon counts as a model only with UsePrefabIcon set; otherwise the result is empty even if Icon
  // has a text.
  return UsePrefabIcon ? Icon : "";
}

}  // namespace game
