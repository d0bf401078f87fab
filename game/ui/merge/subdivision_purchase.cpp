// New land: the sign tells what waits there, and opens it once the city has grown enough.
#include "game/city/land/land_subdivision_system.h"
#include "game/shell/model_root.h"
#include "game/ui/merge/show.h"
#include "game/ui/screens/screen.h"

namespace game {

class SubdivisionPurchaseViewModel final : public ScreenModel {
 public:
  // Set by ShowSubdivisionPurchase. Until then the getters fall back to empty texts and zeros.
  const ProtoSubdivision* land = nullptr;

  std::string TitleKey() const { return land ? land->SubdivisionId + "_name" : ""; }
  std::string DescKey() const { return land ? land->SubdivisionId + "_desc" : ""; }
  int32_t GetTiles() const { return land ? static_cast<int32_t>(land->Tiles.size()) : 0; }
  int32_t GetRequired() const { return land ? land->UnlockAmount : 0; }
  bool HasPrice() const { return GetRequired() > 0; }
  int32_t GetScore() const {
    const ModelRoot* root = ModelRoot::Current();
    return root && root->GameboardModel ? root->GameboardModel->CityScore.Value() : 0;
  }
  float GetShare() const {
    // A score of 30 with 120 required fills a quarter; a higher score stays at 1. Land without a
    // requirement counts as full, which also avoids dividing by zero.
    return GetRequired() > 0 ? std::min(1.0f, static_cast<float>(GetScore()) / static_cast<float>(GetRequired())) : 1;
  }
  bool CanUnlock() const { return GetScore() >= GetRequired(); }

  void Confirm() {
    // Land without a sign has no tile to unlock it by, so then the dialog just closes.
    if (land && land->SignCoordinate)
      ModelRoot::Instance().LandSubdivisionSystem->TryUnlockSubdivision(
          {land->SignCoordinate->X, land->SignCoordinate->Z});
    Close();
  }
};

// The dialog keeps a pointer to the land and its callbacks a reference, so the land must outlive
// the dialog.
void ShowSubdivisionPurchase(const ProtoSubdivision& land) {
  const auto look = [&land](bool entered) {  // its outline shows what one would get
    if (land.SignCoordinate)
      ModelRoot::Instance().LandSubdivisionSystem->OnInspect(land.SignCoordinate->ToTileCoordinates(), entered);
  };
  // The outline is switched on while the model is being filled; the callback in the options is its
  // counterpart and switches it off.
  ShowScreen<SubdivisionPurchaseViewModel, PanelController>(
      {"SubdivisionPurchaseDialog", GameController::MID, [look] { look(false); }}, [&land, look](auto& model) {
        model.land = &land;
        look(true);
      });
}

}  // namespace game

BINDABLE(SubdivisionPurchaseViewModel, ScreenModel, TitleKey, DescKey, GetTiles, HasPrice, GetRequired, GetScore, GetShare,
         CanUnlock, Confirm);

namespace game {
void registerSubdivisionPurchase() { engine::registerComponent<SubdivisionPurchaseViewModel>(); }
}  // namespace game
