/*
 * Drives the picker that repaints a building or swaps the picture on a shop's sign. Show comes
 * first: it loads the palettes that suit the building and notes which one is in use. A tap on a
 * cell goes to the parent view model, which raises Deselect so that the cells redraw their
 * borders, then changes the building in the scene. The colour reaches the build mode model only
 * through SaveChoice, on closing, pausing or quitting.
 */
#include "game/play/inspect/paint_picker.h"

#include <numeric>

#include "engine/scene/safely.h"
#include "game/city/city_systems.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/hud/building_stat.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/view/animation/random_start.h"
#include "game/view/board/shown_board.h"
#include "game/view/colors/mesh_painter.h"
#include "game/view/colors/shown_palette.h"

namespace game {

bool InspectCakeViewModel::Show(const CityRoot& root, TileCoordinates tile) {
  root_ = &root;
  tile_ = tile;
  palettes_.clear();
  // None makes OnPaintTabPressed below count as a change, because open ignores the tab that is
  // already selected.
  tab_ = ContentState::None;
  const IProtoDatabase& db = *root.ProtoDB;
  const TilePtr tileData = root.GameboardModel->Get(tile);
  if (!tileData) return false;
  const ProtoBuilding& building = tileData->Building(db);
  // A building without zone data gets no palettes, and neither does a premium shop. Premium
  // buildings of other zone types can still be painted.
  const bool mayBePainted = building.ZoneData && !(building.ZoneData->Type == ZoneType::SHOP && building.IsPremium(db));
  if (mayBePainted) palettes_ = GetPalettesForBuilding(db, building.ZoneData->Type, building.ZoneData->SubType);
  // Both start out equal, so SaveChoice sends nothing until another colour is picked.
  savedPalette_ = palette_ = mayBePainted ? ShownPaletteId(db, *root.GameboardModel, *root.BuildModeModel, tile) : "";
  Initialize();
  OnPaintTabPressed();
  NotifyAllPropertiesChanged();
  return !palettes_.empty();
}

std::string InspectCakeViewModel::GetTitle() const {
  // With "red" picked over a saved "blue" the key is "red_name"; picking "blue" again brings back
  // "InspectPaint".
  return T("Dialogs", palette_ == savedPalette_ ? "InspectPaint" : palette_ + "_name");
}

// Place 0 means either the first palette or that none in the row matches.
int32_t InspectCakeViewModel::ChosenPlace() const {
  const auto chosen = std::ranges::find(palettes_, palette_);
  return chosen == palettes_.end() ? 0 : static_cast<int32_t>(chosen - palettes_.begin());
}

engine::SceneObject* InspectCakeViewModel::building() const {
  return root_ && root_->ShownBoard ? root_->ShownBoard->buildings.GetBuilding(tile_) : nullptr;
}

void InspectCakeViewModel::open(ContentState tab) {
  if (tab_ == tab) return;
  // No icon cell matches -1, as GetIcons counts from 0. It is set before Deselect, because the
  // cells compare themselves with it when that event reaches them. The chosen palette survives a
  // change of tab.
  icon_ = -1;
  Deselect.raise();
  tab_ = tab;
  NotifyPropertiesChanged({"SelectedTab", "GetPalettes", "GetIcons"});
}
void InspectCakeViewModel::OnPaintTabPressed() { open(ContentState::Paint); }
void InspectCakeViewModel::OnIconTabPressed() { open(ContentState::Icon); }

std::vector<std::string> InspectCakeViewModel::GetPalettes() const {
  return tab_ == ContentState::Paint ? palettes_ : std::vector<std::string>();
}

std::vector<int32_t> InspectCakeViewModel::GetIcons() const {
  // Icons are known by number alone: 0 to kShopIconCount - 1 on the icon tab, an empty list
  // elsewhere.
  std::vector<int32_t> icons(tab_ == ContentState::Icon ? kShopIconCount : 0);
  std::iota(icons.begin(), icons.end(), 0);
  return icons;
}

void InspectCakeViewModel::OnPaintSelect(const std::string& palette) {
  if (palette == palette_ || !root_) return;
  if (!_paintSwapSound.empty()) RaiseAudio(_paintSwapSound);
  // Empty while Deselect runs, so that the cell chosen before finds itself unselected and drops
  // its border. The new cell redraws its own border in InspectCell::OnSelect, after this method
  // returns.
  palette_.clear();
  Deselect.raise();
  palette_ = palette;
  NotifyPropertyChanged("GetTitle");
  if (engine::SceneObject* model = building()) PaintModel(*model, GetPaletteByProtoId(*root_->ProtoDB, palette));
  const TilePtr tileData = root_->GameboardModel->Get(tile_);  // null if the server has just replaced the save
  if (tileData) TrackBuildingUse(root_->Systems->Session, tileData->Id.value_or(""), "paint", palette);
}

void InspectCakeViewModel::OnIconSelect(int32_t icon) {
  if (icon == icon_) return;
  if (!_iconSwapSound.empty()) RaiseAudio(_iconSwapSound);
  icon_ = -1;
  Deselect.raise();
  icon_ = icon;
  if (engine::SceneObject* model = building()) ShowShopIcon(*model, icon);
}

void InspectCakeViewModel::SaveChoice() {
  if (!root_ || palette_.empty() || palette_ == savedPalette_) return;
  // Updated with the save, so that a pause followed by closing sends the same colour once.
  savedPalette_ = palette_;
  root_->BuildModeModel->ChangeBuildingPalette(tile_, palette_);
}

// Keeps the colour only once: another building may be there next time.
void InspectCakeViewModel::OnClose() {
  // Must come before the drop, since SaveChoice ignores an empty palette.
  SaveChoice();
  DropPaintChoice();
}

// ---- the choices

void InspectCell::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  // Comes first because picker() relies on Parent().
  ViewModelBase::Initialize(parent, models);
  if (auto* owner = picker())
    deselectSubscription_ = owner->Deselect.on(engine::safely([this] { NotifyPropertyChanged("BorderColor"); }));
  NotifyAllPropertiesChanged();
}

void InspectCell::OnSelect() {
  // Both versions of choose() use picker() without a test, so this check is their precondition.
  if (isChosen() || !picker()) return;
  choose();
  NotifyPropertyChanged("BorderColor");
}

void InspectPaintCell::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  // Set before the base call, which announces all properties, among them the colour and border
  // that depend on this id.
  if (const auto* id = models.empty() ? nullptr : models.front().as<std::string>()) palette_ = *id;
  InspectCell::Initialize(parent, models);
}

// Skips colours with zero alpha: for alphas 0, 0 and 255 the third colour is returned. The result
// is empty if there is no model root, database or palette, or if nothing in the palette is
// painted.
static std::optional<engine::Color32> firstColor(const std::string& palette) {
  const ModelRoot* root = ModelRoot::Current();
  const auto found =
      root && root->ProtoDB ? GetPaletteByProtoId(*root->ProtoDB, palette) : engine::Ref<BuildingColorPalette>();
  for (const BuildingColor& color : found ? found->Colors : std::vector<BuildingColor>()) {
    if (color.Color.a > 0) return color.Color;
  }
  return std::nullopt;
}

engine::Color32 InspectPaintCell::GetColor() const {
  return firstColor(palette_).value_or(engine::Color32{255, 255, 255, 255});
}
bool InspectPaintCell::IsOwn() const { return !firstColor(palette_); }

void InspectIconCell::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  if (const auto* index = models.empty() ? nullptr : models.front().as<int32_t>()) index_ = *index;
  InspectCell::Initialize(parent, models);
}

}  // namespace game
