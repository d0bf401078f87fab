/*
 * Plays the game by itself, one act() at a time. Decisions are read straight from the model
 * (board, player blob, definitions), but changes are made through runSteps(), as taps, drags and
 * waits on the screen. act() first closes open screens, then tries its actions in a fixed order
 * until one reports success. attempts_ is shared by these actions: its keys name an action and its
 * target, so that a target that does not respond is given up and the player moves on.
 */
#include "app/rehearsal/auto_player.h"

#include <algorithm>
#include <sstream>

#include "base/error/error.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/quest.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"

namespace app {

using namespace game;

// ---- what the player sees -------------------------------------------------------------------------------------------

namespace {

constexpr TileCoordinates kVillageCentre(-4, 1);
constexpr ZoneType kZones[] = {ZoneType::HOME, ZoneType::SHOP, ZoneType::OFFICE, ZoneType::FACTORY};

GameboardModel& board() { return *ModelRoot::Instance().GameboardModel; }
PlayerBlob& blob() { return ModelRoot::Instance().LocalPlayerInfo->Blob; }
const IProtoDatabase& db() { return *ModelRoot::Instance().ProtoDB; }
int32_t coins() { return board().GetInventoryObservable("Coin").Value(); }

std::string tileText(TileCoordinates tile) { return "@" + std::to_string(tile.x) + "," + std::to_string(tile.y); }
std::string tileText(int32_t tile) { return tileText(TileCoordinates(tile)); }

// A text on the screen, in the player's language.
std::string dialogText(const char* key) { return "\"" + T("Dialogs", key) + "\""; }

// Counts steps along the grid, not the straight line: from (-4,1) to (-2,4) it is 2 + 3 = 5.
int stepsBetween(TileCoordinates from, TileCoordinates to) { return std::abs(from.x - to.x) + std::abs(from.y - to.y); }

bool isFree(int32_t tile) {
  return board().empty.contains(tile) && ModelRoot::Instance().LandSubdivisionSystem->IsUnlocked(tile);
}
bool isNearRoad(int32_t tile) {
  return std::ranges::any_of(TileCoordinates::CardinalNeighbors,
                             [&](TileCoordinates step) { return board().IsRoad(TileCoordinates(tile) + step); });
}

// Where a road would open the most land.
std::optional<int32_t> nextRoadPlot() {
  std::optional<int32_t> best;
  // Starting at 0 with a strict comparison below means that a plot that opens no land is never
  // chosen; then there is no result.
  int32_t mostLand = 0;
  for (const int32_t plot : board().empty) {
    if (!isFree(plot) || !isNearRoad(plot)) continue;
    int32_t land = 0;
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {
      const int32_t next = (TileCoordinates(plot) + step).index;
      // Counts neighbours that are free but have no road yet. Beside a straight street, the
      // neighbours to the left and right touch the street already, so only the plot behind counts
      // and the sum is 1.
      land += isFree(next) && !isNearRoad(next);
    }
    if (land <= mostLand) continue;
    best = plot;
    mostLand = land;
  }
  return best;
}

std::string toolOf(ZoneType zone) {
  const std::string name = base::nameOf(zone);
  // Keeps the first letter and lowers the rest: the name HOME gives "Tools/Home".
  return "Tools/" + name.substr(0, 1) + base::lowerInvariant(name.substr(1));
}

}  // namespace

std::string AutoPlayer::currentQuest() {
  const ProtoQuest* now = QuestHelper::GetQuest(blob(), db());
  return now ? now->id : "";
}

bool AutoPlayer::hasReached(const std::string& quest) {
  const auto quests = db().GetDataByType<ProtoQuest>();
  const std::string now = currentQuest();
  // Comes before the lookup, because this value stands for the end of the story and need not be a
  // quest.
  if (quest == kEndOfStory) return now.empty();
  const ProtoQuest* candidate = quests.find(quest);
  // An unknown name throws instead of counting as not reached, or a caller could wait for it
  // forever.
  if (!candidate) throw base::BadFormat("there is no quest " + quest);
  while (candidate && candidate->id != now) candidate = quests.find(candidate->nextQuestId);
  // The loop walks forward from the wanted quest. With A, B, C in a row and C current, asking for
  // A finds C, so A is reached; with A current, asking for C runs off the end, so it is not.
  // Without a current quest, all of them are behind the player.
  return candidate || now.empty();
}

// The plot beside a road that is closest to the middle of the village. Keeps the way to new land free, and skips plots
// that could not be reached before.
std::optional<int32_t> AutoPlayer::nextBuildingPlot() const {
  const auto distance = [](int32_t tile) { return stepsBetween(kVillageCentre, TileCoordinates(tile)); };
  const std::optional<int32_t> roadPlot = nextRoadPlot();
  std::optional<int32_t> best;
  for (const int32_t plot : board().empty) {
    // One failed attempt, noted by buildInZone(), rules a plot out. The test is for the key and
    // not its count, so "plot" keys must not be read with [], which would add them.
    if (!isFree(plot) || !isNearRoad(plot) || plot == roadPlot || attempts_.contains("plot " + tileText(plot)))
      continue;
    if (!best || distance(plot) < distance(*best)) best = plot;
  }
  return best;
}

// ---- what the player does -------------------------------------------------------------------------------------------

bool AutoPlayer::runSteps(const std::string& steps) {
  std::istringstream stream(steps);
  for (std::string step; std::getline(stream, step, ';');) {
    try {
      // A failing step ends the sequence, but the steps before it have taken effect. Callers get
      // false for a missing or refused target, while other exceptions pass through.
      runStep_(readStep(step));
    } catch (const base::BadOperation&) {
      return false;
    } catch (const base::NotFound&) {
      return false;
    }
  }
  return true;
}

bool AutoPlayer::act() {
  leaveScreens();
  // The order is the priority: each action runs only if those before it returned false, and at
  // most one succeeds in a call.
  if (collect() || openLand() || placeGift() || openBook(Books::Ready) || followQuest()) return true;
  const auto builds = [this](ZoneType zone) { return buildInZone(zone); };
  const auto merges = [this](ZoneType zone) { return mergePair(zone); };
  if (std::ranges::any_of(kZones, builds) || std::ranges::any_of(kZones, merges)) return true;
  // Nothing could be done, so time passes for construction and income before the caller tries
  // again.
  runSteps("wait 21s");
  return false;
}

void AutoPlayer::leaveScreens() {
  // At most six rounds, so a screen that will not close cannot hold the player here.
  for (int i = 0; i < 6 && ToDoList::Busy(); ++i) {
    // A tool without this button can still be closed with the back key.
    if (!runSteps(AreToolsOnTop()     ? "tap Tools/Leave; wait 1s; try tap " + dialogText("ExitBuildModeConfirm")
                  : IsAskingForName() ? "tap NameField; type \"Lind\"; tap TakeName"
                                      : "back"))
      runSteps("back");
    runSteps("wait 1s");
  }
}

// Unwraps gifts, and collects coins from the roofs, and the points that the quest asks for.
bool AutoPlayer::collect() {
  for (const int32_t site : board().constructing.items()) {
    const TilePtr tile = board().Get(site);
    const bool isFinished = tile && tile->ConstructionTime <= base::offsetNow();
    // The loop ends as soon as steps are run, because they may change the set it walks over. The
    // second way is tried once useAttempt() refuses the first.
    if (isFinished && useAttempt("unwrap " + tileText(site), 2)) return runSteps("tap " + tileText(site) + "; wait 2s");
    // Behind a taller house, only the gift marker above the building can be touched.
    if (isFinished && useAttempt("gift " + tileText(site), 6))
      return runSteps("look " + tileText(site) + "; tap WrappedGuitarPick; wait 2s");
  }
  // Only the richest roof: it has a coin bubble, while a tap on a roof without one may open the building's panel.
  constexpr int32_t kMinCoins = 10, kMaxInARow = 5;  // limits, or a large town would leave time for nothing else
  const ProtoQuest* quest = QuestHelper::GetQuest(blob(), db());
  const auto uncollectedAt = [quest](int32_t tile) {
    int32_t sum = 0;
    const auto* income = board().City()->TapToCollect.find(tile);
    if (!income) return sum;
    // Points that the quest asks for get a bonus of 10, so that 3 of them count as 13 and pass the
    // limit, while 3 coins do not.
    for (const auto& [id, amount] : (*income)->Payload)
      sum += amount + (quest && QuestHelper::AsksForPoints(*quest) && quest->goalItemId == id ? kMinCoins : 0);
    return sum;
  };
  std::optional<int32_t> richest;
  for (const auto& [tile, income] : board().City()->TapToCollect) {
    // The first roof must exceed 10, so 11 is fetched and 10 is left; after that, only a richer
    // roof replaces it.
    if (attempts_["fetch " + tileText(tile)] < 3 &&
        uncollectedAt(tile) > (richest ? uncollectedAt(*richest) : kMinCoins))
      richest = tile;
  }
  // After five calls in a row that fetched, the sixth returns false and resets the count, which
  // gives the other actions of act() a turn.
  if (!richest || collectedInARow_ >= kMaxInARow) {
    collectedInARow_ = 0;
    return false;
  }
  ++collectedInARow_;
  const int32_t before = uncollectedAt(*richest);
  const bool hasSucceeded = runSteps("tap " + tileText(*richest) + "; wait 1s");
  // Only a fetch that changed nothing counts against the roof, so a good one can be visited any
  // number of times. After three such failures it is passed over.
  if (uncollectedAt(*richest) >= before)
    ++attempts_["fetch " + tileText(*richest)];  // nothing collected: a taller house covers it
  return hasSucceeded;
}

// When the town has enough score, unlocks the next piece of the map.
bool AutoPlayer::openLand() {
  for (const ProtoSubdivision* part : ModelRoot::Instance().LandSubdivisionSystem->GetActiveSignSubdivisions()) {
    // Parts without a sign cannot be tapped, and a score equal to the amount is enough.
    if (!part->SignCoordinate || board().CityScore.Value() < part->UnlockAmount) continue;
    const TileCoordinates sign(part->SignCoordinate->X, part->SignCoordinate->Z);
    if (useAttempt("open " + part->SubdivisionId, 3)) return runSteps("tap " + tileText(sign) + "; wait 5s");
  }
  return false;
}

// Accepts the place that the game offers, also one where something must make room.
bool AutoPlayer::placeGift() {
  for (const auto& [id, owned] : blob().Storage.Items()) {
    // Skips kinds of which all owned pieces are on the map already: with 2 owned and 2 placed,
    // nothing is left to place.
    if (board().City()->Placed.Items().valueOr(id, 0) >= owned || !useAttempt("place " + id, 6)) continue;
    return runSteps("tap Build; wait 1s; tap Tools/Storage; wait 1s; tap stored_01; wait 2s; tap Confirm; wait 2s") &&
           (!ToDoList::Busy() || runSteps("try tap " + dialogText("ReplaceConfirmYes") + "; wait 2s"));
  }
  return false;
}

bool AutoPlayer::openBook(Books choice) {
  if (blob().GetFlag("jobs") < 1) return false;
  for (const char* color : {"Yellow", "Green", "Pink", "Violet", "White"}) {
    const auto* book = ModelRoot::Instance().ProjectMonitoringSystem->GetProgress(std::string("Schedule") + color);
    if (!book || book->State == ProjectScheduleState::LOCKED || book->State == ProjectScheduleState::ALL_COMPLETE)
      continue;
    const bool isReady = book->Current >= book->Max && book->MeetsGoldRequirement;
    const std::string card = std::string("Cards/") + color;
    // The key includes the book's maximum, so a book whose maximum changes gets fresh attempts.
    // With Books::Any, a book that is not ready is opened as well.
    if ((isReady || choice == Books::Any) && useAttempt(card + " " + std::to_string(book->Max), 3))
      return runSteps("tap " + card + "; wait 1.5s; try tap Buy; wait 3s");
  }
  return false;
}

bool AutoPlayer::playBall() {
  const auto stadium = board().TryFindBuilding("BuildingStadiumSoccer");
  if (!stadium || !runSteps("look " + tileText(*stadium) + "; tap MinigameGuitarPick; wait 1s; tap " +
                            dialogText("Play") + "; wait 2s"))
    return false;
  // Ends when "Evening" is gone from the scene or the attempts are used up. The result of the
  // steps is ignored, since which of these buttons appears depends on how the round went.
  while (engine::World::current().find("Evening") && useAttempt("ball", 99))
    runSteps("try tap Evening; wait 13s; try tap " + dialogText("Minigame_Again_Button") + "; try tap " +
             dialogText("Minigame_Open") + "; wait 2s; try tap " + dialogText("CollectOffline_Button") + "; wait 2s");
  return true;
}

bool AutoPlayer::layRoad(int32_t pieces) {
  if (!nextRoadPlot()) return moveHouseAside();
  for (int32_t i = 0; i < pieces; ++i) {
    // Looked up again for each piece, because the road just laid changes which plot opens the most
    // land.
    const auto roadPlot = nextRoadPlot();
    if (!roadPlot ||
        !runSteps("tap Build; tap Tools/Road; tap " + tileText(*roadPlot) + "; tap Tools/Apply; wait 1.5s"))
      return i > 0;
    if (AreToolsOnTop()) runSteps("tap Tools/Apply; wait 1.5s");  // a street with a gap is only built at the second tap
  }
  return true;
}

bool AutoPlayer::layMarkedRoad(const ProtoQuest& quest) {
  std::string taps;
  // Marks all hinted tiles before the single Apply: hints at (1,2) and (1,3) give "tap @1,2; tap
  // @1,3; ".
  for (const ProtoQuestHintCoord& tile : quest.MakeZoneHints) taps += "tap " + tileText({tile.X, tile.Z}) + "; ";
  return runSteps("tap Build; tap Tools/Road; " + taps + "tap Tools/Apply; wait 1.5s");
}

// If houses block the way to free land, moves one of them aside.
bool AutoPlayer::moveHouseAside() {
  for (const int32_t street : board().roads) {
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {
      const TileCoordinates house = TileCoordinates(street) + step, behind = house + step;
      // Swapping x and y turns the step sideways. With a street at (0,0) and a step of (1,0), the
      // house is at (1,0), behind it is (2,0), and it goes to (2,1). That leaves (1,0) and (2,0)
      // open for a road.
      const TileCoordinates aside = behind + TileCoordinates(step.y, step.x);
      const TilePtr tile = board().Get(house);
      if (!tile || !IsBuilt(*tile) || tile->ZoneType(db()) != ZoneType::HOME) continue;
      if (isFree(behind.index) && isFree(aside.index) && useAttempt("move " + tileText(house), 3))
        return runSteps("carry " + tileText(house) + " " + tileText(aside) + "; wait 2s");
    }
  }
  return false;
}

bool AutoPlayer::buildInZone(Zone zone) {
  const bool hasRoom = board().GetZoneLimit(zone) > board().GetZoneCount(zone);
  // Having exactly the price is enough.
  if (!hasRoom || ProtoBuilding::GetCake2(db(), zone, 0)->GetCost(db(), blob()) > coins()) return false;
  const std::optional<int32_t> plot = nextBuildingPlot();
  // With no plot beside a road, lays road instead, so that a later call finds one. The result is
  // then that of the road.
  if (!plot) return layRoad(2);
  const bool isBuilt =
      runSteps("tap Build; wait 0.5s; tap " + toolOf(zone) + "; tap " + tileText(*plot) + "; tap Tools/Apply; wait 2s");
  // Bars the plot for good, or the next call would choose the same closest plot again.
  if (!isBuilt) attempts_["plot " + tileText(*plot)] = 1;
  return isBuilt;
}

// Merges the two closest matching buildings.
bool AutoPlayer::mergePair(Zone zone) {
  if (board().MergeCap() < 2) return false;
  std::string best;
  // Also a limit: pairs 99 or more steps apart are not merged.
  int shortestDistance = 99;
  for (const ProtoBuilding& kind : db().GetDataByType<ProtoBuilding>()) {
    const bool canMerge = kind.ZoneData && kind.ZoneData->Type == zone && !kind.ConstructionData.UpgradeTo.empty();
    const TileSet* matching = canMerge ? board().GetTilesById(kind.id) : nullptr;
    // A kind too expensive to upgrade is left out before its pairs are compared, so an affordable
    // one can still win.
    if (!matching || kind.GetUpgradeCost(db(), blob()) > coins()) continue;
    for (const int32_t tile : *matching) {
      for (const int32_t other : *matching) {
        const int distance = stepsBetween(TileCoordinates(tile), TileCoordinates(other));
        if (tile == other || distance >= shortestDistance || !IsBuilt(*board().Get(tile)) ||
            !IsBuilt(*board().Get(other)))
          continue;
        const std::string carry = "carry " + tileText(tile) + " " + tileText(other);
        // Each pair is seen in both directions, and each direction has its own key. When carrying
        // one way has failed three times, the other way can still be chosen.
        if (attempts_[carry] > 2) continue;
        best = carry;
        shortestDistance = distance;
      }
    }
  }
  // Zooms out so that both buildings are more likely to fit on the screen. The later pinch undoes
  // it: 0.6 times 1.67 is about 1.
  if (best.empty() || !useAttempt(best, 3) || !runSteps("pinch 0.6; " + best + "; wait 1s")) return false;
  return (!IsMergeScreenOnTop() || runSteps("try tap Confirm")) &&
         runSteps("wait 3s; pinch 1.67");  // a costly merge waits for a second tap
}

bool AutoPlayer::followQuest() {
  const ProtoQuest* quest = QuestHelper::GetQuest(blob(), db());
  if (!quest) return false;
  switch (quest->goalType) {
    case QuestGoalType::BUILD: {
      const ProtoBuilding& goalBuilding = ProtoBuilding::Find(db(), quest->goalTileId);
      const ZoneType zone = goalBuilding.ZoneData ? goalBuilding.ZoneData->Type : ZoneType::EMPTY;
      if (std::ranges::any_of(board().constructing.items(),
                              [&](int32_t site) { return board().Get(site)->Id == goalBuilding.id; }))
        return goalBuilding.ConstructionData.ConstructionSeconds < 100 && runSteps("wait 21s");
      if (zone == ZoneType::ROAD && !quest->MakeZoneHints.empty()) return layMarkedRoad(*quest);
      if (zone == ZoneType::ROAD) return layRoad(quest->goalAmount);
      if (std::ranges::find(kZones, zone) == std::end(kZones)) return false;  // gifts cannot be built
      // A building that comes from an upgrade is first sought by merging; if no pair can be
      // merged, a new basic building provides one for later.
      return (!goalBuilding.ConstructionData.UpgradeFrom.empty() && mergePair(zone)) || buildInZone(zone);
    }
    case QuestGoalType::MERGE_ZONE:
      // Without a pair to merge, builds in the same zone, so that a later call may find one.
      return mergePair(quest->GoalZoneType) || buildInZone(quest->GoalZoneType);
    case QuestGoalType::PROJECT_VIEW:
      return openBook(Books::Any);
    case QuestGoalType::MINIGAME:
      return playBall();
    default:
      return false;  // reached by itself in time
  }
}

}  // namespace app
