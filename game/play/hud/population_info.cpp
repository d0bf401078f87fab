// Shows the population and what the next milestone needs.
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/play/hud/city_titles.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/screen.h"

namespace game {

class PopulationInfoDialogViewModel final : public ScreenModel {
 public:
  int32_t Population = 0, next = 0;
  std::string NextPopulation;  // empty after the last milestone
  int32_t Since = 0;           // people at the last milestone
  base::OptText CurrentCityTitleLocKey;
  std::string CityName;
  std::string GetTextKey() const { return next > 0 ? "PopulationInfo_Text" : "PopulationInfo_Last"; }
  float FillPercent() const {
    return next > 0 ? std::min(1.0f, static_cast<float>(Population) / static_cast<float>(next)) : 1;
  }
  // Fills from the last title on, as the bar below the counter does.
  float GetWay() const {
    const UIRootViewModel* hud = UIRootViewModel::Instance();
    return hud && next > 0 ? hud->PopulationMilestoneRatio() : FillPercent();
  }
};

}  // namespace game

BINDABLE(PopulationInfoDialogViewModel, ScreenModel, Population, NextPopulation, GetTextKey, CurrentCityTitleLocKey,
         FillPercent, GetWay, Since, next, CityName);

namespace game {

void ShowPopulationInfo() {
  // Above the tools and the project books, beside which the counter takes taps.
  const ScreenOptions screen{.id = "PopulationInfoDialog", .priority = GameController::INSPECT};
  ShowScreen<PopulationInfoDialogViewModel>(screen, [&root = ModelRoot::Instance()](auto& model) {
    model.CityName = GetValidPlayerName(&root.LocalPlayerInfo->Blob);
    model.Population = root.GameboardModel->Population.Value();
    const CityTitles titles = CityTitlesOf(*root.ProtoDB, root.LocalPlayerInfo->Blob);
    if (titles.current) {
      model.CurrentCityTitleLocKey = titles.current->CityTitleLocKey();
      // A new release may ask for more people than live here, but no town loses its title.
      model.Since = std::min(titles.current->Population, model.Population);
    }
    if (!titles.next) return;
    model.next = titles.next->Population;
    model.NextPopulation = std::to_string(model.next);
  });
}

void RegisterPopulationInfo() { engine::registerComponent<PopulationInfoDialogViewModel>(); }

}  // namespace game
