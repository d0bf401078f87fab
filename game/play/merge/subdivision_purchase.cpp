// New land: describes it, and opens it once the city's score is high enough.
#include "game/city/land/land_subdivision_system.h"
#include "game/play/hud/make_room.h"
#include "game/play/merge/show.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/screen.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

class SubdivisionPurchaseViewModel final : public ScreenModel {
 public:
  // Both pointers are borrowed and are set together when the screen opens; until then the keys are
  // empty and the numbers 0.
  const ModelRoot* root = nullptr;
  const ProtoSubdivision* land = nullptr;

  std::string TitleKey() const { return land ? land->SubdivisionId + "_name" : ""; }
  std::string DescKey() const { return land ? land->SubdivisionId + "_desc" : ""; }
  int32_t GetTiles() const { return land ? static_cast<int32_t>(land->Tiles.size()) : 0; }
  int32_t GetRequired() const { return land ? land->UnlockAmount : 0; }
  bool HasPrice() const { return GetRequired() > 0; }
  int32_t GetScore() const { return root ? root->GameboardModel->CityScore.Value() : 0; }
  // An equal score is enough, as with 500 of 500. The score is compared here, not spent.
  bool CanUnlock() const { return GetScore() >= GetRequired(); }

  void Confirm() {
    // Testing the land also covers root, since both are set together. The land is addressed by the
    // tile of its sign; without a sign nothing is unlocked and the sheet just closes.
    if (land && land->SignCoordinate)
      root->LandSubdivisionSystem->TryUnlockSubdivision({land->SignCoordinate->X, land->SignCoordinate->Z});
    Close();
  }
};

// The camera shows the land above the sheet.
static void lookAt(const ModelRoot& root, const ProtoSubdivision& land, bool begins) {
  constexpr float kCameraMoveSeconds = 0.5f, kHigherShare = 0.16f;  // a part of the screen
  if (land.SignCoordinate) root.LandSubdivisionSystem->OnInspect(land.SignCoordinate->ToTileCoordinates(), begins);
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  camera.SetCameraOffset({0, begins ? kHigherShare : 0}, kCameraMoveSeconds);
  // Closing takes back the offset but leaves the camera where it looks. The test for empty land
  // also keeps the division below from dividing by zero.
  if (!begins || land.Tiles.empty()) return;
  glm::vec2 middle(0);
  // The half leads to the centre of each tile: (4, 2) and (5, 2) add up to (10, 5), so the middle
  // is (5, 2.5).
  for (const ProtoTileCoordinate& tile : land.Tiles) middle += glm::vec2(tile.X, tile.Z) + 0.5f;
  camera.LookAtMe(middle / static_cast<float>(land.Tiles.size()), kCameraMoveSeconds);
}

// The land must outlive the screen: the callbacks hold a reference to it, and the closing one uses
// it last.
void ShowSubdivisionPurchase(const ProtoSubdivision& land) {
  const ModelRoot& root = ModelRoot::Instance();
  ShowScreen<SubdivisionPurchaseViewModel, PanelController>(
      {.id = "SubdivisionPurchaseDialog",
       .closed = [&root, &land] { lookAt(root, land, false); },
       .room = [] { return MakeRoom({.panel = "_", .pausesQuests = true}); }},
      [&root, &land](auto& model) {
        model.root = &root;
        model.land = &land;
        lookAt(root, land, true);
      });
}

}  // namespace game

BINDABLE(SubdivisionPurchaseViewModel, ScreenModel, TitleKey, DescKey, GetTiles, HasPrice, GetRequired, GetScore,
         CanUnlock, Confirm);

namespace game {
void RegisterSubdivisionPurchase() { engine::registerComponent<SubdivisionPurchaseViewModel>(); }
}  // namespace game
