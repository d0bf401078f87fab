// The panel at the lower edge while the player inspects something: what it is, and what can be done with it. All
// inspect screens share it; each fills it when it opens.
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/play/inspect/paint_picker.h"
#include "game/ui/binding/view_model.h"

namespace game {

class Car;
struct CityRoot;
class InspectScreen;
struct ProtoSubdivision;

class InspectPanelViewModel final : public ViewModelBase {
 public:
  // What the panel shows.
  enum class Content : int32_t { WORDS, PAINT, HAPPINESS };

  void ShowBuilding(InspectScreen& screen, const CityRoot& root, TileCoordinates tile);
  void ShowCar(InspectScreen& screen, const CityRoot& root, std::shared_ptr<Car> car);
  void ShowHappiness(InspectScreen& screen, const CityRoot& root);
  void DropPaintChoice();  // drops the chosen colour, as its building is gone
  // If set, replaces what the button for all happiness does.
  std::function<void()> ViewAllHappiness;

  Content GetContent() const { return content_; }
  TilePtr Tile() const;                                          // the inspected building
  const std::shared_ptr<Car>& ShownCar() const { return car_; }  // the inspected car, or the building's car
  std::string GetWords() const;            // the car's destination, or else a description of the building
  int32_t GetHappy() const;                // homes that a park reaches
  int32_t GetGloomy() const;               // homes out of reach of parks, or polluted by a factory
  bool HasCar() const { return hasCar_; }  // a car worth following; false if it arrives soon
  bool ShouldShowFollowCar() const { return car_ && !tile_; }         // the car itself is inspected
  bool ShouldShowFindCar() const { return car_ && sendsCars(); }      // a car is out for this building
  bool ShouldNotShowFindCar() const { return !car_ && sendsCars(); }  // no car is out for this building
  bool HasDeeds() const { return HasCar() || ShouldShowRotate() || ShouldShowHappiness() || IsLocked(); }
  bool ShouldShowRotate() const;
  bool ShouldShowHappiness() const;

  // ---- locked land ----
  bool IsLocked() const;
  const ProtoSubdivision* Land() const;                // null where it is open
  bool HasPrice() const { return GetRequired() > 0; }  // otherwise it is free
  int32_t GetScore() const;
  int32_t GetRequired() const;
  int32_t GetTiles() const;

  bool ShouldShowLike() const { return false; }  // the visit has its own button for this

  void OnCloseClick();
  void OnLikeClick();  // tells the host of the visited city
  void OnRotateButton();
  void OnViewHappinessClick();
  void FollowCar();

  void onUpdate() override { updateHasCar(); }
  void onDisabled() override;

 private:
  void showContent(InspectScreen& screen, const CityRoot& root, Content content);
  void setCar(std::shared_ptr<Car> car);
  void updateHasCar();
  std::string carWords() const;     // where it is going
  const char* obstacleKey() const;  // why this land is locked, or what the building lacks; null if nothing is wrong
  bool sendsCars() const;
  InspectCakeViewModel* picker() const;

  std::weak_ptr<InspectScreen> screen_;
  const CityRoot* root_ = nullptr;
  Content content_ = Content::WORDS;
  std::optional<TileCoordinates> tile_;
  std::shared_ptr<Car> car_;
  bool hasCar_ = false;
  base::Subscriptions subscriptions_;
  base::Subscription nextCarSubscription_;  // the next car that leaves the building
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
