/*
 * Fills and drives the shared panel for a building, a car or the happiness of the whole town. Each
 * Show method first passes through showContent, which drops the previous tile, car and
 * subscriptions, and then adds its own state and notifies the view. From then on, events and the
 * frame update refresh it: a new car leaving the building, a change in the car, a car that is gone
 * or about to arrive. The texts and button conditions are computed on demand from tile_, car_ and
 * root_; a set tile_ implies a set root_.
 */
#include "game/play/inspect/inspect_panel.h"

#include "engine/scene/safely.h"
#include "game/city/agents/car.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/play/inspect/inspect_screen.h"
#include "game/play/inspect/rotation.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

void InspectPanelViewModel::showContent(InspectScreen& screen, const CityRoot& root, Content content) {
  // Held weakly, so the panel does not keep a finished screen alive.
  screen_ = std::static_pointer_cast<InspectScreen>(screen.shared_from_this());
  root_ = &root;
  content_ = content;
  tile_.reset();
  nextCarSubscription_.end();
  // A screen that wants its own action must set it after the Show call, which clears it here.
  ViewAllHappiness = {};
  setCar(nullptr);
  if (auto* paints = picker()) paints->OnClose();  // keeps the colour chosen for the previous building
  Initialize();
}

void InspectPanelViewModel::DropPaintChoice() {
  if (auto* paints = picker()) paints->DropPaintChoice();
}

void InspectPanelViewModel::ShowBuilding(InspectScreen& screen, const CityRoot& root, TileCoordinates tile) {
  showContent(screen, root, Content::WORDS);
  tile_ = tile;
  const bool isOwned = !root.GameboardModel->IsVisiting() && root.LandSubdivisionSystem->IsUnlocked(tile.index);
  auto* paints = picker();
  // The paints appear only if this is the player's own open land, the paint buff is above 0 and
  // the picker accepts the tile; otherwise the content stays WORDS.
  if (isOwned && paints && BuffHelper::Apply(*root.ProtoDB, root.LocalPlayerInfo->Blob, BuffType::PAINT, 0) > 0 &&
      paints->Show(root, tile))
    content_ = Content::PAINT;
  if (sendsCars()) {
    setCar(std::dynamic_pointer_cast<Car>(root.CitySim->FindAgentByHomeCoord(tile.index)));
    // Follow each new car that leaves the building.
    nextCarSubscription_ = root.CitySim->OnAgentCreated.on(engine::safely([this](Agent& agent) {
      const GameboardModel& board = *root_->GameboardModel;
      // Compares origin tiles, so an agent whose home coordinate is another tile of the same
      // building also counts.
      if (board.GetOriginTile(TileCoordinates(agent.HomeCoord())) != board.GetOriginTile(*tile_)) return;
      setCar(std::dynamic_pointer_cast<Car>(agent.shared_from_this()));
      NotifyAllPropertiesChanged();
    }));
  }
  NotifyAllPropertiesChanged();
}

void InspectPanelViewModel::ShowCar(InspectScreen& screen, const CityRoot& root, std::shared_ptr<Car> car) {
  showContent(screen, root, Content::WORDS);
  setCar(std::move(car));
  NotifyAllPropertiesChanged();
}

void InspectPanelViewModel::ShowHappiness(InspectScreen& screen, const CityRoot& root) {
  showContent(screen, root, Content::HAPPINESS);
  // Has to come after showContent, whose setCar(nullptr) ends everything in subscriptions_.
  subscriptions_ += root.HappinessSystem->OnHappinessChanged.on(engine::safely([this](int32_t, int32_t) {
    NotifyPropertiesChanged({"GetHappy", "GetGloomy"});
  }));
  NotifyAllPropertiesChanged();
}

int32_t InspectPanelViewModel::GetHappy() const {
  const auto isHappy = [this](int32_t tileIndex) { return root_->HappinessSystem->GetHappiness(tileIndex) > 0; };
  return root_ ? static_cast<int32_t>(std::ranges::count_if(root_->GameboardModel->happinessTargets, isHappy)) : 0;
}
// With 5 homes of which 3 have happiness above 0, this gives 2; a happiness of exactly 0 counts as
// gloomy.
int32_t InspectPanelViewModel::GetGloomy() const {
  return root_ ? static_cast<int32_t>(root_->GameboardModel->happinessTargets.size()) - GetHappy() : 0;
}

void InspectPanelViewModel::setCar(std::shared_ptr<Car> car) {
  // These subscriptions belong to the previous content or car, so they end before car_ changes.
  subscriptions_.end();
  car_ = std::move(car);
  // Runs before the early return, so that losing the car also clears hasCar_.
  updateHasCar();
  if (!car_) return;
  subscriptions_ += car_->Changed.on(engine::safely([this] { NotifyPropertyChanged("GetWords"); }));
  subscriptions_ += root_->CitySim->OnAgentGone.on(engine::safely([this](const Agent& agent) {
    if (&agent != car_.get()) return;
    if (tile_) setCar(nullptr);  // for an inspected car, keep its text after it is gone
    NotifyAllPropertiesChanged();
  }));
}

bool InspectPanelViewModel::sendsCars() const {
  const TilePtr tileData = Tile();
  return tileData && !root_->GameboardModel->IsVisiting() && !IsLocked() &&
         tileData->Building(*root_->ProtoDB).RoutingData.has_value();
}

InspectCakeViewModel* InspectPanelViewModel::picker() const {
  return object().below<InspectCakeViewModel>(engine::Search::All);
}

TilePtr InspectPanelViewModel::Tile() const { return tile_ ? root_->GameboardModel->Get(*tile_) : nullptr; }

std::string InspectPanelViewModel::carWords() const {
  const auto placeName = [](const std::string& id, bool isAnother) {
    const auto name = TK("Dialogs", id + "_name", 1);
    return base::Any(T("Dialogs", isAnother ? "CarPlaceToo" : "CarPlace", {{"name", base::Any(name)}}));
  };
  const Car::Job& job = car_->CurrentJob();
  const std::string itsCar = "Car_" + job.key;  // phrased for the building that sent it
  // Twins are two different places with the same building id. If a car whose home is a bakery at
  // tile 5 visits a bakery at tile 9, "to" gets the CarPlaceToo wording on the way out and "from"
  // gets it on the way home, so the car's own home keeps the plain wording.
  const bool areTwins = job.from != job.to && job.fromId == job.toId;
  const bool isWayHome = job.to == car_->HomeCoord();
  return T(
      "Dialogs", tile_ && LocKeyExists("Dialogs", itsCar) ? itsCar : job.key,
      {{"from", placeName(job.fromId, areTwins && isWayHome)}, {"to", placeName(job.toId, areTwins && !isWayHome)}});
}

const char* InspectPanelViewModel::obstacleKey() const {
  // The order decides which reason wins: the kind of locked land, then the score, then the roads,
  // then a missing car. With a requirement of 100, a score of 120 gives the waiting text and 80
  // the locked one.
  const ProtoSubdivision* land = Land();
  if (land && land->LandType == SubdivisionType::Premium) return "LockedPremiumSubdivision_desc";
  if (land && land->LandType == SubdivisionType::LockedFTUE) return "LockedQuestSubdivision_desc";
  if (IsLocked())
    return HasPrice() && GetScore() >= GetRequired() ? "WaitingSubdivision_desc" : "LockedSubdivision_desc";
  const IProtoDatabase& db = *root_->ProtoDB;
  const GameboardModel& board = *root_->GameboardModel;
  const bool isOwn = tile_ && !board.IsVisiting();
  if (isOwn && IsCutOff(db, board, *tile_)) return "Complaint_Roads";
  if (isOwn && IsOnSeparateStreet(db, board, *tile_)) return "StreetApart";
  return ShouldNotShowFindCar() ? "Car_None" : nullptr;
}

std::string InspectPanelViewModel::GetWords() const {
  // A car whose job has no key falls through to the obstacle or the description.
  if (car_ && !car_->CurrentJob().key.empty()) return carWords();
  if (!root_) return "";
  if (const char* key = obstacleKey()) return T("Dialogs", key);
  const TilePtr tileData = Tile();
  return tileData ? T("Dialogs", tileData->Id.value_or("") + "_desc") : "";
}

bool InspectPanelViewModel::IsLocked() const {
  // During a visit nothing counts as locked, so Land is null and the required score and tile count
  // are 0.
  return tile_ && !root_->GameboardModel->IsVisiting() && !root_->LandSubdivisionSystem->IsUnlocked(tile_->index);
}

const ProtoSubdivision* InspectPanelViewModel::Land() const {
  return IsLocked() ? root_->LandSubdivisionSystem->GetSubdivision(tile_->index) : nullptr;
}
int32_t InspectPanelViewModel::GetScore() const { return root_ ? root_->GameboardModel->CityScore.Value() : 0; }
int32_t InspectPanelViewModel::GetRequired() const { return Land() ? Land()->UnlockAmount : 0; }
int32_t InspectPanelViewModel::GetTiles() const { return Land() ? static_cast<int32_t>(Land()->Tiles.size()) : 0; }

bool InspectPanelViewModel::ShouldShowRotate() const {
  return tile_ && !root_->GameboardModel->IsVisiting() && !IsLocked();
}

bool InspectPanelViewModel::ShouldShowHappiness() const {
  const TilePtr tileData = Tile();
  if (!tileData || root_->GameboardModel->IsVisiting() || !ViewAllHappiness) return false;
  const ProtoBuilding& building = tileData->Building(*root_->ProtoDB);
  return building.AffectedByHappiness() || building.HappinessRange != 0;
}

void InspectPanelViewModel::OnCloseClick() {
  if (const auto screen = screen_.lock()) screen->Close();
}

void InspectPanelViewModel::OnLikeClick() {
  if (tile_ && root_->GameboardModel->SendLike) root_->GameboardModel->SendLike(*tile_, "like");
}

void InspectPanelViewModel::OnRotateButton() {
  if (!ShouldShowRotate()) return;
  if (auto* paints = picker()) paints->SaveChoice();  // turning rebuilds it
  RotateBuilding(*root_->Systems, *tile_);
}

void InspectPanelViewModel::OnViewHappinessClick() {
  // Calls a copy, because the action may show other content, and showContent would clear the
  // member while it runs.
  if (const auto view = ViewAllHappiness) view();
}

// Notifies both at once, so that the sheet shrinks as the button disappears.
void InspectPanelViewModel::updateHasCar() {
  constexpr float kMinTripSeconds = 3;  // enough to find it and see it arrive
  // A trip of 10 seconds still counts after 6, with 4 left, but not after 8, with 2 left.
  const bool isOnItsWay = car_ && car_->PlannedTrip().Seconds() - car_->SecondsUnderWay() > kMinTripSeconds;
  // Called on each update, so it notifies only when the answer changes.
  if (std::exchange(hasCar_, isOnItsWay) == isOnItsWay) return;
  NotifyPropertiesChanged({"HasCar", "HasDeeds"});
}

// Closes the panel; the camera follows the car, close enough to see it.
void InspectPanelViewModel::FollowCar() {
  const QuestStory* story = root_ ? root_->QuestStory : nullptr;
  // Looked up before closing, as disabling the panel drops car_. Without a view, the panel still
  // closes but the camera is not sent anywhere.
  engine::SceneObject* carView = car_ && story && story->ViewOfAgent ? story->ViewOfAgent(*car_) : nullptr;
  OnCloseClick();
  if (carView) root_->GameboardCameraSystem->ShowCloseUp(*carView);
}

// Keeps the last chosen colour.
void InspectPanelViewModel::onDisabled() {
  // Ends first, so that no new car can be set once the current one is cleared.
  nextCarSubscription_.end();
  setCar(nullptr);
  if (auto* paints = picker()) paints->OnClose();
  ViewModelBase::onDisabled();
}

}  // namespace game
