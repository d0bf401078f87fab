// The player inspects happiness: the parks, the streets that spread it, and the homes it reaches.
#include "game/data/definitions/proto_database.h"
#include "game/play/inspect/glow_lights.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/inspect_screens.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/colors/ground_colors.h"

namespace game {

namespace {
constexpr float kFartherZoom = 0.3f, kFarthestZoom = -0.15f;
constexpr float kRoomAroundTown = 0.75f;  // in wide windows, which would show more forest than town

// Green where parks spread happiness, soot where factories pollute.
GroundColors::Colors happinessColors(const BoardTiles& board, const HappinessSystem& happiness) {
  constexpr engine::Color32 kBlightColor{104, 84, 150, 190};
  constexpr int32_t kMinOpacity = 70, kMaxOpacity = 170;  // of 255
  GroundColors::Colors colors;
  const auto joy = happiness.GetAllCoords();
  // Starting at 1 keeps the division below valid when no tile has any strength.
  int32_t maxStrength = 1;
  for (const auto& [tileIndex, strength] : joy) maxStrength = std::max(maxStrength, strength);
  // Opacity grows with strength relative to the strongest tile: with a maximum of 4, a strength of
  // 1 gives 70 + 100 * 1 / 4 = 95 and a strength of 4 gives 170.
  for (const auto& [tileIndex, strength] : joy) {
    if (board.Get(TileCoordinates(tileIndex)))
      colors[tileIndex] = {142, 203, 84,
                           static_cast<uint8_t>(kMinOpacity + (kMaxOpacity - kMinOpacity) * strength / maxStrength)};
  }
  // Runs after the green pass, so a tile that is both happy and blighted ends up in the blight
  // colour.
  if (const BoardTiles::Tiles* tiles = board.AllTiles()) {
    for (const auto& [tileIndex, tileData] : *tiles)
      if (happiness.IsBlighted(tileIndex)) colors[tileIndex] = kBlightColor;
  }
  return colors;
}
}  // namespace

class HappinessInspectController final : public InspectScreen {
 public:
  explicit HappinessInspectController(CityRoot& root)
      : InspectScreen(root, "HappinessInspect", {pieces::kTopBar}), lights_(root, *this) {}

 private:
  void Open() override {
    if (InspectPanelViewModel* panel = Panel()) panel->ShowHappiness(*this, root_);
    const GameboardModel& board = *root_.GameboardModel;
    // Brightens only those homes and sources that happiness covers. InspectScreen::Exit restores
    // the materials, so Leave does not have to.
    for (const auto& [tileIndex, strength] : root_.HappinessSystem->GetAllCoords()) {
      if (board.happinessTargets.contains(tileIndex) || board.happinessSources.contains(tileIndex))
        root_.ShownBoard->buildings.SwapMaterials(TileCoordinates(tileIndex), MaterialMapType::BRIGHT);
    }
    ground_.Show(root_.ShownBoard->root, happinessColors(board, *root_.HappinessSystem));
    lights_.Begin(lights());
    lookAtHomes();
    GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
    const float zoom = camera.Zoom.Value(), maxZoom = root_.ProtoDB->SettingAsFloat("viewAllHappinessTargetZoom");
    // A lower zoom is farther away. From a zoom of 0.5 without extra zoom, the target is 0.2, or
    // the setting if that is lower; from 0.1 it would be -0.2 and is raised to -0.15.
    const float target =
        std::clamp(std::min(zoom + camera.ExtraZoom.Value() - kFartherZoom, maxZoom), kFarthestZoom, 1.0f);
    camera.SetExtraZoom(ExtraZoomFor(target, kRoomAroundTown), kCameraMoveSeconds);
  }

  // Lights run along the streets to the happy homes. All other homes show at once what is wrong.
  std::vector<Glow> lights() const {
    const GameboardModel& board = *root_.GameboardModel;
    std::vector<Glow> glows = GlowOfAllParks(board, *root_.HappinessSystem);
    for (const int32_t home : board.happinessTargets) {
      const auto lightsHome = [home](const Glow& glow) {
        return glow.kind == Glow::Kind::Building && glow.at.index == home;
      };
      // GlowOfAllParks may already light this home, and a second building glow would put two faces
      // on it.
      if (std::ranges::none_of(glows, lightsHome))
        glows.push_back({.kind = Glow::Kind::Building, .at = TileCoordinates(home)});
    }
    return glows;
  }

  void lookAtHomes() {
    glm::vec2 middle(0);
    float homes = 0;
    for (const int32_t home : root_.GameboardModel->happinessTargets) {
      const TileCoordinates tile(home);
      // Running mean of the tile centres: for homes at (0, 0) and (2, 0), x becomes 0.5 and then
      // 0.5 + (2.5 - 0.5) / 2 = 1.5.
      middle += (glm::vec2(tile.x, tile.y) + 0.5f - middle) / ++homes;
    }
    // Uses LookAtMe rather than MoveCamera, so the base class has no shown place and does not fly
    // back on exit. Without homes the camera keeps its place.
    if (homes > 0) root_.GameboardCameraSystem->LookAtMe(middle, kCameraMoveSeconds);
  }

  void Leave() override {
    lights_.End();
    ground_.Hide();
    // The camera stays; it only zooms back into its normal range.
    root_.GameboardCameraSystem->KeepExtraZoom(kCameraMoveSeconds);
  }

  Light LitArea() override { return {{0, 0}, {0, 0.001f}}; }  // no ground light: only the glowing parts are bright
  // Dragging and pinching must not end this view, so that the player can look around the town; a
  // click on the board or the back button does.
  bool DragCloses() const override { return false; }

  GlowLights lights_;
  GroundColors ground_;
};

// Enter calls shared_from_this, so the controller has to be owned by a shared pointer.
void ShowHappinessInspect() {
  ToDoList::Instance().Add(std::make_shared<HappinessInspectController>(ModelRoot::Instance()));
}

}  // namespace game
