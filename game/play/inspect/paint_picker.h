// Repaints a building, or changes the picture on a shop's sign. Each choice shows at once; the last one is kept when
// the panel closes.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"
#include "game/ui/binding/view_model.h"
#include "game/view/colors/color_palette.h"

namespace game {

struct CityRoot;

class InspectCakeViewModel final : public ViewModelBase {
 public:
  enum class ContentState : int32_t { None, Paint, Icon };
  std::string _paintSwapSound, _iconSwapSound;
  base::Event<> Deselect;  // clears the marks before a new choice

  bool Show(const CityRoot& root, TileCoordinates tile);  // false: there is nothing to choose
  void DropPaintChoice() { palette_.clear(); }
  void SaveChoice();
  void OnClose();
  void onPaused(bool paused) override {  // the player may not return
    if (paused) SaveChoice();
  }
  void onQuitting() override { SaveChoice(); }

  ContentState SelectedTab() const { return tab_; }
  void OnPaintTabPressed();
  void OnIconTabPressed();
  bool ShouldShowPaintTab() const { return true; }
  bool ShouldShowIconTab() const { return false; }  // no action saves signs yet, so a choice would be lost
  bool ShouldShowTab3() const { return false; }

  std::vector<std::string> GetPalettes() const;
  const std::string& SelectedPalette() const { return palette_; }
  std::string GetTitle() const;  // names a newly chosen colour
  int32_t ChosenPlace() const;   // its place in the row
  void OnPaintSelect(const std::string& palette);

  std::vector<int32_t> GetIcons() const;
  int32_t SelectedIndex() const { return icon_; }
  void OnIconSelect(int32_t icon);

 private:
  engine::SceneObject* building() const;
  void open(ContentState tab);

  const CityRoot* root_ = nullptr;
  TileCoordinates tile_;
  ContentState tab_ = ContentState::None;
  std::vector<std::string> palettes_;
  std::string savedPalette_, palette_;  // as saved, and as shown; empty if no palette matches
  int32_t icon_ = -1;
};

// One choice; the selected one has a border.
class InspectCell : public ViewModelBase {
 public:
  engine::Color32 _selectedBorderColor{255, 255, 255, 255}, _unselectedBorderColor{255, 255, 255, 0};

  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  engine::Color32 BorderColor() const { return isChosen() ? _selectedBorderColor : _unselectedBorderColor; }
  bool IsLocked() const { return false; }
  void OnSelect();

 protected:
  InspectCakeViewModel* picker() const { return dynamic_cast<InspectCakeViewModel*>(Parent()); }
  virtual bool isChosen() const = 0;
  virtual void choose() = 0;

 private:
  base::Subscription deselectSubscription_;
};

class InspectPaintCell final : public InspectCell {
 public:
  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  std::string Palette() const { return palette_; }
  engine::Color32 GetColor() const;  // of the largest painted part
  bool IsOwn() const;                // the original colours, without paint

 protected:
  bool isChosen() const override { return picker() && picker()->SelectedPalette() == palette_; }
  void choose() override { picker()->OnPaintSelect(palette_); }

 private:
  std::string palette_;
};

class InspectIconCell final : public InspectCell {
 public:
  void Initialize(ViewModelBase* parent, std::span<const base::Any> models) override;
  int32_t Index() const { return index_; }

 protected:
  bool isChosen() const override { return picker() && picker()->SelectedIndex() == index_; }
  void choose() override { picker()->OnIconSelect(index_); }

 private:
  int32_t index_ = 0;
};

}  // namespace game

template <>
struct base::Names<game::InspectCakeViewModel::ContentState> {
  using E = game::InspectCakeViewModel::ContentState;
  static constexpr EnumName list[] = {{"None", E::None}, {"Paint", E::Paint}, {"Icon", E::Icon}};
};
BINDABLE(InspectCakeViewModel, ViewModelBase, _paintSwapSound, _iconSwapSound, SelectedTab, SelectedPalette, GetTitle,
         ChosenPlace, SelectedIndex, ShouldShowPaintTab, ShouldShowIconTab, ShouldShowTab3, GetPalettes, GetIcons,
         OnPaintTabPressed, OnIconTabPressed);
BINDABLE(InspectCell, ViewModelBase, _selectedBorderColor, _unselectedBorderColor, BorderColor, IsLocked, OnSelect);
BINDABLE(InspectPaintCell, InspectCell, Palette, GetColor, IsOwn);
BINDABLE(InspectIconCell, InspectCell, Index);
