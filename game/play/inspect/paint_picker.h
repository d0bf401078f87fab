// The colours that a building can have. Each choice shows at once; the last one is kept when the panel closes.
#pragma once

#include "game/data/records/tile_coordinates.h"
#include "game/ui/binding/view_model.h"
#include "game/view/color_palette.h"

namespace game {

struct ModelRoot;

class InspectCakeViewModel final : public ViewModelBase {
 public:
  std::string _paintSwapSound;

  bool Show(ModelRoot& root, TileCoordinates tile);  // false: there is nothing to choose
  void Forget() { selected_.clear(); }
  void Keep();  // what is chosen now
  void OnClose();

  std::vector<std::string> GetPalettes() const { return offered_; }
  const std::string& Selected() const { return selected_; }
  void OnPaintSelect(const std::string& palette);

 private:
  ModelRoot* root_ = nullptr;
  TileCoordinates tile_;
  std::vector<std::string> offered_;
  std::string selected_;  // none: as it was built
};

class InspectPaintCell final : public ViewModelBase {
 public:
  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  engine::Color32 GetColor() const;  // of the largest part that it paints
  bool IsSelected() const;
  void OnSelect();

 private:
  InspectCakeViewModel* picker() const { return dynamic_cast<InspectCakeViewModel*>(Parent()); }
  std::string id_;
};

}  // namespace game

BINDABLE(InspectCakeViewModel, ViewModelBase, _paintSwapSound, GetPalettes);
BINDABLE(InspectPaintCell, ViewModelBase, GetColor, IsSelected, OnSelect);
