// New land: describes it, and opens it once the city's score is high enough.
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/play/hud/hud_room.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/screen.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// The sheet's data. ShowSubdivisionPurchase sets both pointers together; until then the getters
// give empty texts and zeros.
class SubdivisionPurchaseViewModel final : public ScreenModel {
 public:
  const CitySystems* systems = nullptr;
  const ProtoSubdivision* land = nullptr;

  std::string TitleKey() const { return land ? land->SubdivisionId + "_name" : ""; }
  std::string DescKey() const { return land ? land->SubdivisionId + "_desc" : ""; }
  int32_t GetTiles() const { return land ? static_cast<int32_t>(land->Tiles.size()) : 0; }
  int32_t GetRequired() const { return land ? land->UnlockAmount : 0; }
  bool HasPrice() const { return GetRequired() > 0; }
  int32_t GetScore() const { return systems ? systems->GameboardModel->CityScore.Value() : 0; }
  // Reaching the score exactly is enough: 500 of 500 opens the land. Without land this is true
  // too, as 0 is compared with 0, so Confirm tests the land itself.
  bool CanUnlock() const { return GetScore() >= GetRequired(); }

  void Confirm() {
    // The score isn't compared here; TryUnlockSubdivision gets the sign's tile and the sheet
    // closes whatever comes of it. Land without a sign just closes the sheet.
    if (land && land->SignCoordinate)
      systems->LandSubdivisionSystem->TryUnlockSubdivision({land->SignCoordinate->X, land->SignCoordinate->Z});
    Close();
  }
};

static constexpr float kMoveToLandSeconds = 0.5f;  // for the camera, and as long back

// The camera shows the land above the sheet.
static void lookAtLand(const CityRoot& root, const ProtoSubdivision& land) {
  constexpr float kHigherShare = 0.16f;  // a part of the screen
  // Has to be matched by the call with false in stopLookingAtLand.
  if (land.SignCoordinate) root.LandSubdivisionSystem->OnInspect(land.SignCoordinate->ToTileCoordinates(), true);
  GameboardCameraSystem& camera = *root.GameboardCameraSystem;
  camera.SetCameraOffset({0, kHigherShare}, kMoveToLandSeconds);
  // Without tiles there is no middle, and the division below would be by zero. The offset is set
  // by then, and closing takes it back.
  if (land.Tiles.empty()) return;
  glm::vec2 middle(0);
  // Averages the tile centres: (2, 4) and (3, 4) give (3, 4.5).
  for (const ProtoTileCoordinate& tile : land.Tiles) middle += glm::vec2(tile.X, tile.Z) + 0.5f;
  camera.LookAtMe(middle / static_cast<float>(land.Tiles.size()), kMoveToLandSeconds);
}

// Undoes the inspection and the offset. The camera isn't sent back to where it looked before.
static void stopLookingAtLand(const CityRoot& root, const ProtoSubdivision& land) {
  if (land.SignCoordinate) root.LandSubdivisionSystem->OnInspect(land.SignCoordinate->ToTileCoordinates(), false);
  root.GameboardCameraSystem->SetCameraOffset({0, 0}, kMoveToLandSeconds);
}

void ShowSubdivisionPurchase(const ProtoSubdivision& land) {
  const ModelRoot& root = ModelRoot::Instance();
  // Both callbacks keep references to the land and the root, so these have to live until the sheet
  // is closed, not just until this call returns.
  ShowScreen<SubdivisionPurchaseViewModel, PanelController>(
      {.id = "SubdivisionPurchaseDialog",
       .onClosed = [&root, &land] { stopLookingAtLand(root, land); },
       .makeRoom = [] { return HoldRoom({.panel = pieces::kNoPanel, .pausesQuests = true}); }},
      [&root, &land](auto& model) {
        model.systems = root.Systems;
        model.land = &land;
        lookAtLand(root, land);
      });
}

}  // namespace game

BINDABLE(SubdivisionPurchaseViewModel, ScreenModel, TitleKey, DescKey, GetTiles, HasPrice, GetRequired, GetScore,
         CanUnlock, Confirm);

namespace game {
void RegisterSubdivisionPurchase() { engine::registerComponent<SubdivisionPurchaseViewModel>(); }
}  // namespace game
