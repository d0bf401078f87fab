#include "game/play/inspect/paint_picker.h"

#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/hud/building_stat.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/view/mesh_painter.h"
#include "game/view/shown_board.h"

namespace game {

bool InspectCakeViewModel::Show(ModelRoot& root, TileCoordinates tile) {
  root_ = &root;
  tile_ = tile;
  offered_.clear();
  const TilePtr held = root.GameboardModel->Get(tile);
  if (!held) return false;
  const ProtoBuilding& building = ProtoBuilding::Find(*root.ProtoDB, held->Id.value_or(""));
  const bool painted =
      building.ZoneData && !(building.ZoneData->Type == ZoneType::SHOP && building.IsPremium(*root.ProtoDB));
  if (painted) offered_ = GetPalettesForBuilding(*root.ProtoDB, building.ZoneData->Type, building.ZoneData->SubType);
  selected_ = held->PaletteId.value_or("");
  Initialize();
  NotifyAllPropertiesChanged();
  return !offered_.empty();
}

void InspectCakeViewModel::OnPaintSelect(const std::string& palette) {
  if (palette == selected_ || !root_) return;
  selected_ = palette;
  if (!_paintSwapSound.empty()) RaiseAudio(_paintSwapSound);
  engine::SceneObject* building = root_->ShownBoard ? root_->ShownBoard->city.GetBuilding(tile_) : nullptr;
  if (building) PaintModel(*building, GetPaletteByProtoId(*root_->ProtoDB, palette));
  const TilePtr held = root_->GameboardModel->Get(tile_);  // none, if a save from the server has come meanwhile
  if (held) CountOnBuilding(*root_, held->Id.value_or(""), "paint", palette);
  NotifyPropertyChanged("GetPalettes");
}

void InspectCakeViewModel::Keep() {
  if (root_ && !selected_.empty()) root_->BuildModeModel->ChangeBuildingPalette(tile_, selected_);
}

// Only once: by the next look another building may stand there.
void InspectCakeViewModel::OnClose() {
  Keep();
  Forget();
}

void InspectPaintCell::Initialize(ViewModelBase* parent, std::span<const base::Any> models) {
  if (const auto* id = models.empty() ? nullptr : models.front().as<std::string>()) id_ = *id;
  ViewModelBase::Initialize(parent, models);
  NotifyAllPropertiesChanged();
}

engine::Color32 InspectPaintCell::GetColor() const {
  const ModelRoot* root = ModelRoot::Current();
  const auto palette =
      root && root->ProtoDB ? GetPaletteByProtoId(*root->ProtoDB, id_) : engine::Ref<BuildingColorPalette>();
  for (const BuildingColor& one : palette ? palette->Colors : std::vector<BuildingColor>()) {
    if (one.Color.a > 0) return one.Color;
  }
  return {255, 255, 255, 255};
}

bool InspectPaintCell::IsSelected() const { return picker() && picker()->Selected() == id_; }

void InspectPaintCell::OnSelect() {
  if (auto* paints = picker()) paints->OnPaintSelect(id_);
}

}  // namespace game
