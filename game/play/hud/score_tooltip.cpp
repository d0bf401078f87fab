// Explains the city score, and what it opens next.
#include "base/text/number.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/city.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/ui/widgets/tooltip.h"

namespace game {

// Builds its text from the current score and the next area of land on each call, and stores
// nothing.
class ScoreTooltipViewModel final : public TooltipViewModel {
 public:
  std::string GetWords() const {
    const ModelRoot& root = ModelRoot::Instance();
    const ProtoSubdivision* land = root.LandSubdivisionSystem->NextArea();
    if (!land) return T("Dialogs", "CityScoreTip_All");
    const int32_t score = root.GameboardModel->CityScore.Value();
    // Premium land needs more than its amount, other land just the amount: at 500, a score of 500
    // opens ordinary land, but premium land needs 501.
    const bool opens = land->LandType == SubdivisionType::Premium ? score > land->UnlockAmount  // as its sign
                                                                  : score >= land->UnlockAmount;
    const bool hasSign = root.LandSubdivisionSystem->HasSign(*land);
    // All three texts get the same values: the land's name and the score it needs, not the score
    // reached. The last two differ by whether the land has its sign yet.
    return T("Dialogs",
             !opens    ? "CityScoreTip"
             : hasSign ? "CityScoreTip_Ready"
                       : "CityScoreTip_Later",
             {{"land", base::Any(T("Dialogs", land->SubdivisionId + "_name"))},
              {"score", base::Any(base::toText(int64_t{land->UnlockAmount}, "N0", PlayersCulture()))}});
  }
};

}  // namespace game

BINDABLE(ScoreTooltipViewModel, TooltipViewModel, GetWords);

namespace game {

void RegisterScoreTooltip() { engine::registerComponent<ScoreTooltipViewModel>(); }

}  // namespace game
