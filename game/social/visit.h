// A visit to a neighbour's city: it is fetched behind a loading screen, takes the place of the player's own on the
// board, and can be liked, but not changed. Going home brings the own city back at once, and with it go the likes; the
// player sees neither change, as clouds pass before it.
#pragma once

#include "base/data/hold.h"
#include "base/tasks/life.h"
#include "game/city/board/gameboard_model.h"
#include "game/transactions/actions/visit_city.h"
#include "game/ui/screens/attention.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

class EmojiHandleViewModel;
struct ModelRoot;

class VisitController final : public GameController {
 public:
  VisitController(const ModelRoot& root, int64_t host, std::string cityId, std::string minigameId);
  ~VisitController() override;

  std::string Name() const override { return screens::kVisit; }
  int32_t GetPriority() const override { return MID; }
  void Enter() override;
  void Exit() override;
  bool OnBackButton() override;  // leads home; on the way there it waits
  const InputLimits::Roots* EnabledUI() const override { return there_ ? nullptr : &enabledUI_; }

  int64_t Host() const { return host_.Value(); }
  int32_t GetTeamGameCooldown() const;
  bool IsTeamGameCooldown() const { return GetTeamGameCooldown() > 0; }
  void SendLike(TileCoordinates tile, std::string data);
  std::optional<TileCoordinates> PickMinigameBuilding() const;  // on the board
  void ShowMinigamePick();                                      // over it one is asked to play
  void PlayMinigame();

 private:
  base::Task<> fetch();
  engine::Routine load();
  void arrive();
  void begin();  // he is there
  void makeRoom(std::string panel);
  void goHome();
  void removePick();
  void commitLikes();

  const ModelRoot& root_;
  const sdk::Pid host_;
  const std::string cityId_, minigameId_;
  const Observable<std::string>& hostName_;
  std::string playMinigame_;  // empty: there is nothing to play
  bool forcePlay_ = false, loading_ = true, failed_ = false, there_ = false, entered_ = false;
  std::shared_ptr<PlayerBlob> hostBlob_;
  Observable<float> progress_{0};
  InputLimits::Roots enabledUI_;
  std::vector<VisitCityAction> likes_;
  engine::Ref<engine::SceneObject> loadingScreen_, pick_;
  base::Hold waiting_;  // for the city behind that screen
  engine::Ref<EmojiHandleViewModel> emoji_;
  std::function<void()> lookBack_;  // at home, as he did before
  engine::RoutineRef loop_;
  base::Subscription leaves_;
  base::Life life_;
};

}  // namespace game
