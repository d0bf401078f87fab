// The panel at the lower edge while the player looks at something: what it is, and what he can do with it. All looks
// share it; each says anew what it is about.
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/play/inspect/paint_picker.h"
#include "game/ui/binding/view_model.h"

namespace game {

class Car;
class InspectScreen;
struct ProtoSubdivision;
struct ModelRoot;

class InspectPanelViewModel final : public ViewModelBase {
 public:
  // Which of its faces the panel shows.
  enum class Content : int32_t { WORDS, PAINT, HAPPINESS };

  void ShowBuilding(InspectScreen& screen, ModelRoot& root, TileCoordinates tile);
  void ShowCar(InspectScreen& screen, ModelRoot& root, std::shared_ptr<Car> car);
  void ShowHappiness(InspectScreen& screen, ModelRoot& root);
  void Forget();  // the colour that was chosen: its building is gone
  // Instead of its button for the view of all happiness.
  std::function<void()> ViewAllHappiness;

  Content GetContent() const { return content_; }
  TilePtr Tile() const;                                          // the building that is looked at
  const std::shared_ptr<Car>& ShownCar() const { return car_; }  // the one that is looked at, or that delivers for it
  std::string GetWords() const;            // where the car is going, else what the building is like
  int32_t GetHappy() const;                // homes that a park reaches
  int32_t GetGloomy() const;               // homes that none reaches, or that a factory spoils
  bool HasCar() const { return hasCar_; }  // that the eye could follow; not one that is home at once
  bool ShouldShowFollowCar() const { return car_ && !coord_; }       // it is what he looks at
  bool ShouldShowFindCar() const { return car_ && delivers(); }      // one is on its way for this building
  bool ShouldNotShowFindCar() const { return !car_ && delivers(); }  // none is
  bool HasDeeds() const { return HasCar() || ShouldShowRotate() || ShouldShowHappiness() || IsLocked(); }
  bool ShouldShowRotate() const;
  bool ShouldShowHappiness() const;

  // ---- land that waits for a greater city ----
  bool IsLocked() const;
  const ProtoSubdivision* Land() const;                // null where it is open
  bool HasPrice() const { return GetRequired() > 0; }  // else it is a gift
  int32_t GetScore() const;
  int32_t GetRequired() const;
  int32_t GetTiles() const;

  bool ShouldShowLike() const { return false; }  // the smile of the visit does it

  void OnCloseClick();
  void OnLikeClick();  // a host hears of it
  void OnRotateButton();
  void OnViewHappinessClick();
  void FollowCar();

  void onUpdate() override { lookForCar(); }
  void onDisabled() override;

 private:
  void show(InspectScreen& screen, ModelRoot& root, Content content);
  void take(std::shared_ptr<Car> car);
  void lookForCar();
  bool delivers() const;
  InspectCakeViewModel* picker() const;

  std::weak_ptr<InspectScreen> screen_;
  ModelRoot* root_ = nullptr;
  Content content_ = Content::WORDS;
  std::optional<TileCoordinates> coord_;
  std::shared_ptr<Car> car_;
  bool hasCar_ = false;
  base::Subscriptions following_;
  base::Subscription next_;  // car that sets out from the building
};

}  // namespace game

template <>
struct base::Names<game::InspectPanelViewModel::Content> {
  using E = game::InspectPanelViewModel::Content;
  static constexpr EnumName list[] = {{"WORDS", E::WORDS}, {"PAINT", E::PAINT}, {"HAPPINESS", E::HAPPINESS}};
};
BINDABLE(InspectPanelViewModel, ViewModelBase, GetContent, GetWords, GetHappy, GetGloomy, ShouldShowRotate,
         ShouldShowHappiness, HasCar, HasDeeds, ShouldShowFollowCar, ShouldShowFindCar, ShouldNotShowFindCar,
         ShouldShowLike, IsLocked, HasPrice, GetScore, GetRequired, GetTiles, OnCloseClick, OnLikeClick, OnRotateButton,
         OnViewHappinessClick, FollowCar);
