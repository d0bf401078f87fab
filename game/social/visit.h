// A visit to a neighbour's city. It is loaded behind a loading screen, replaces the player's own city on the board, and
// can be liked, but not changed. Going home restores the player's city at once. Clouds hide both changes.
#pragma once

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "game/city/board/gameboard_model.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/visit_city.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

class EmojiHandleViewModel;
struct ModelRoot;

class VisitController final : public GameController {
 public:
  VisitController(const ModelRoot& root, int64_t host, std::string cityId, std::string minigameId,
                  VisitBegunBy begunBy);
  ~VisitController() override;

  std::string Name() const override { return screens::kVisit; }
  int32_t GetPriority() const override { return MID; }
  State CheckState() override;
  void Enter() override;
  void Resume() override;
  void Exit() override;
  bool OnBackButton() override;  // goes home; ignored on the way there
  const InputLimits::Roots* EnabledUI() const override { return hasArrived() ? nullptr : &enabledUI_; }

  int64_t Host() const { return host_.Value(); }
  int32_t GetTeamGameCooldown() const;
  bool IsTeamGameCooldown() const { return GetTeamGameCooldown() > 0; }
  void SendLike(TileCoordinates tile, std::string data) const;
  std::optional<TileCoordinates> PickMinigameBuilding() const;  // on the board
  // Shows the bubble over the stadium that invites to play, and moves the camera there.
  void ShowMinigamePick(float cameraSeconds = 0.01f);
  void PlayMinigame();

 private:
  enum class Phase : uint8_t { Loading, Loaded, Failed, Arrived };

  bool isFinished() const;  // whether the game that the player had left was ended on another phone
  bool hasArrived() const { return phase_ == Phase::Arrived; }
  base::Task<> fetch();
  void giveUp(bool isGone);  // `isGone`: the city no longer exists
  void showLoadingScreen();  // while clouds cover the city
  engine::Routine load();
  void showHostCity();
  void begin();  // after the arrival
  void makeRoom();
  void goHome();
  void removePick();

  const ModelRoot& root_;
  const sdk::Pid host_;
  const std::string cityId_, minigameId_;
  const VisitBegunBy begunBy_;
  const base::Date begunAt_;
  const Observable<std::string>& hostName_;
  std::string plannedMinigame_;  // empty: no game
  bool continuesGame_ = false, hasEntered_ = false;
  Phase phase_ = Phase::Loading;
  std::shared_ptr<PlayerBlob> hostBlob_;
  Observable<float> progress_{0};
  InputLimits::Roots enabledUI_;
  engine::Ref<engine::SceneObject> loadingScreen_, minigamePick_;
  base::Hold waitingMusic_;  // while the city behind that screen is not ready
  engine::Ref<EmojiHandleViewModel> emoji_;
  std::function<void()> restoreView_;  // for the player's own city
  engine::RoutineRef loadRoutine_;
  base::Subscription homeSubscription_;
  base::Life life_;
};

}  // namespace game
