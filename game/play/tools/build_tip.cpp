/*
 * Chooses the line of advice shown over the city and fades it in and out. GetText works the text
 * out from the plan, the held building and the purse; a warning about the held building outranks
 * advice for the tool. Events only store the result in nextText_, and onUpdate moves it to
 * shownText_ once the old text is invisible. MergeOutlook judges whether a merge is possible,
 * which also decides whether the tip glows.
 */
#include "game/play/tools/build_tip.h"

#include <algorithm>
#include <map>

#include "base/text/format.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/city/board/road_access.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/tools/merge_gain.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/interface_points.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/planning_view_model.h"
#include "game/shell/model_root.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/ui/motion/motions.h"
#include "game/ui/pickups/purse.h"

namespace game {

static Purse purseOf(const CitySystems& systems) { return {systems.Session.LocalBlob, *systems.GameboardModel}; }

// Without a last building the defaults stay, so canMerge is false and nothing counts as hopeless.
// At the top level there is no upgrade to price: cost stays 0 and canAfford is true. With a cost
// of 500 and 300 coins, missing is 200; if the purse has room for only 150 more, isBeyondPurse is
// set too.
MergeOutlook::MergeOutlook(const CitySystems& systems) {
  const std::string& id = systems.BuildModeModel->LastTargetBuildingId;
  if (id.empty()) return;
  const IProtoDatabase& db = systems.Session.ProtoDB;
  building = &ProtoBuilding::Find(db, id);
  const ZoneType zone = building->ZoneData ? building->ZoneData->Type : ZoneType::EMPTY;
  canMerge = IsHomeOrWorkplace(zone);
  isMaxLevel = !building->GetUpgradeTo(db);
  hasNoTargets = systems.BuildModeModel->GetExactZoneCount(id) < 1;
  if (!isMaxLevel) cost = building->GetUpgradeCost(db, *systems.GameboardModel->Blob());
  const int32_t coins = systems.GameboardModel->GetInventoryObservable(kCoin).Value();
  missing = std::max(0, cost - coins);
  canAfford = missing == 0;
  isBeyondPurse = cost - coins > purseOf(systems).Room();
}

// The order matters: a building at its top level or without partners gets that reason even if
// coins are short as well. A purse that is too small comes before a lack of coins, because saving
// up would not help then.
std::string MergeOutlook::Text() const {
  if (!IsHopeless()) return "";
  if (isMaxLevel) return T("Dialogs", "MaxLevel");
  if (hasNoTargets) return T("Dialogs", "NoMergeTargets");
  if (isBeyondPurse) return T("Dialogs", "PurseTooSmall");
  return T("Dialogs", "CannotAffordMerge", {{"num", base::Any(base::format(PlayersCulture(), "{0:N0}", cost))}});
}

// Reaching the limit counts as full: 3 of 3 is full, 2 of 3 is not.
static bool isFull(const CitySystems& systems) {
  const ZoneType zone = systems.BuildModeModel->BuildZone.Value();
  return systems.BuildModeModel->GetZoneCount(zone) >= systems.GameboardModel->GetZoneLimit(zone);
}

// Goes by the current count, not by the limit, so a count of 0 or 1 gets the wording for one.
const char* TextKeyWhenFull(const CitySystems& systems) {
  const BuildModeModel& plan = *systems.BuildModeModel;
  return plan.GetZoneCount(plan.BuildZone.Value()) < 2 ? "AtZoneLimitOfOne" : "AtZoneLimit";
}

void BuildTipViewModel::onStarted() {
  const ModelRoot* root = ModelRoot::Current();
  systems_ = root ? root->Systems : nullptr;
  Initialize();
  if (!systems_) return;
  const auto refresh = [this] {  // keeps its text while it disappears
    const BuildModeModel& plan = *systems_->BuildModeModel;
    // Updated even when the text is kept, so the glow of a hopeless merge does not outlast the
    // merge tool. The outlook is only worked out in merge mode.
    isHopeless_ = plan.BuildMode.Value() == BuildModeType::MERGE && MergeOutlook(*systems_).IsHopeless();
    if (plan.BuildMode.Value() != BuildModeType::NONE || plan.IsBuildPanel.Value()) nextText_ = GetText();
  };
  listen(systems_->BuildModeModel->BuildMode.Changed, refresh);
  listen(systems_->BuildModeModel->BuildZone.Changed, [this, refresh] {
    if (systems_->BuildModeModel->BuildZone.Value() != ZoneType::EMPTY) refresh();  // else the tool is being put away
  });
  listen(systems_->BuildModeModel->TilesChanged, [this, refresh] {
    const BuildModeModel& plan = *systems_->BuildModeModel;
    if (plan.AnyPlanningChanges() || plan.BuildMode.Value() == BuildModeType::ERASE || !isFull(*systems_))
      refresh();  // a building that was just placed is not an error to report
  });
  nextText_ = GetText();
}

void BuildTipViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  // Lets the next onUpdate replace the text without fading the old one out first; that update
  // clears the flag again.
  isAppearing_ = true;
}

// Null without a HUD or a tip in it; the static methods then do nothing.
static BuildTipViewModel* currentTip() {
  const auto* hud = UIRootViewModel::Instance();
  return hud ? hud->object().below<BuildTipViewModel>(engine::Search::All) : nullptr;
}

void BuildTipViewModel::Refresh() {
  if (auto* tip = currentTip()) tip->nextText_ = tip->GetText();
}

void BuildTipViewModel::Highlight() {
  constexpr double kGlowSeconds = 4;
  auto* tip = currentTip();
  if (!tip) return;
  // Another call during the glow restarts the 4 seconds instead of adding to them.
  tip->glowsUntil_ = engine::frameTime().now + kGlowSeconds;
  tip->nextText_ = tip->GetText();
  if (auto* card = tip->object().get<Swells>()) card->Swell();
}

// Runs the change of text as a small cycle: while nextText_ differs, alpha falls; at 0 the texts
// become equal, so alpha rises again from the next frame on. A frame of 0.03 seconds moves alpha
// by 0.2, so each half of the cycle takes five such frames.
void BuildTipViewModel::onUpdate() {
  constexpr float kFadeSeconds = 0.15f;
  const float step = engine::frameSeconds() / kFadeSeconds;
  auto* group = object().get<engine::OpacityGroup>();
  const bool fadesOut = nextText_ != shownText_ && !isAppearing_;
  if (group) group->alpha = std::clamp(group->alpha + (fadesOut || coversHeldBuilding() ? -step : step), 0.0f, 1.0f);
  // Without an opacity group there is nothing to fade, so the text changes at once.
  if (!fadesOut || !group || group->alpha <= 0) SetProperty(shownText_, nextText_, "GetShownText");
  isAppearing_ = false;
  const bool glows = isHopeless_ || engine::frameTime().now < glowsUntil_;
  // The test of glow_ lets one more update through after the glow ends, which sets it back to 0.
  // After that the property is left alone.
  if (glows || glow_ > 0) SetProperty(glow_, glows ? GlowAt(engine::frameTime().now, GlowFrequency) : 0, "GetGlow");
  // An invisible tip claims no place among the overlays.
  if (!group || group->alpha <= 0) return;
  const auto corners = object().need<engine::Rect>().corners();
  overlayPlace_.Take(OverlayKind::Message, {glm::vec2(corners[0]), glm::vec2(corners[2])});
}

// Whether the held building would take the place of a road that joins others, which would then lose each other.
static bool cutsStreet(const CitySystems& systems, const HeldBuilding& held) {
  // The board as it would be without the tiles under the held building: they read as null, so a
  // search for roads cannot pass through them.
  struct Rest final : ITileGetter {
    using ITileGetter::Get;
    TilePtr Get(int32_t index) const override { return taken.contains(index) ? nullptr : board->Get(index); }
    const GameboardModel* board = nullptr;
    TileSet taken;
  } rest;
  rest.board = systems.GameboardModel.get();
  // Walks the footprint row by row: with a width of 2, i = 3 is the tile at offset (1, 1).
  for (int32_t i = 0; i < held.Width() * held.Depth(); ++i)
    rest.taken.add((held.Target() + TileCoordinates(i % held.Width(), i / held.Width())).index);
  // One search is enough. It starts at the first road beside the footprint, and a later neighbour
  // that it did not reach has been cut off. If the building covers b in a street a-b-c, the search
  // from a no longer reaches c. At the end of a street there is only one neighbour, so nothing is
  // cut.
  std::optional<TileSet> joined;
  for (const int32_t tileIndex : rest.taken) {
    for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
      const TileCoordinates neighbour = TileCoordinates(tileIndex) + step;
      // Asks the real board, since `rest` hides the covered roads. Only a covered road with a road
      // outside the footprint matters.
      if (!rest.board->IsRoad(tileIndex) || !rest.board->IsRoad(neighbour) || rest.taken.contains(neighbour.index))
        continue;
      if (!joined) joined = FindConnectedRoads(rest, systems.Session.ProtoDB, neighbour);
      if (!joined->contains(neighbour.index)) return true;
    }
  }
  return false;
}

// Counts by building id, so two equal houses and a shop give two entries: a counted phrase for the
// houses and the plain name for the shop. The map sorts by id, which keeps the order of names
// steady while the building moves.
std::string NamesOfReplaced(const IProtoDatabase& db, const HeldBuilding& held) {
  std::map<std::string, int32_t> counts;
  for (const TilePtr& replaced : held.Replaced()) {
    if (replaced->Id != held.Data().Id) ++counts[replaced->Building(db).id];  // not itself, just put down
  }
  std::string names;
  for (const auto& [id, count] : counts) {
    names += names.empty() ? "" : ", ";
    names += count == 1 ? T("Dialogs", id + "_name")
                        : T("Dialogs", "BuildModePlanned",
                            {{"num", base::Any(count)}, {"things", base::Any(TK("Dialogs", id + "_name", count))}});
  }
  return names;
}

// What the held building would replace, and whether guests could get there.
static std::string warningForHeld(const CitySystems& systems) {
  const IProtoDatabase& db = systems.Session.ProtoDB;
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  if (!handle || handle->IsMerging() || handle->Held().PutDownOutcome() == HeldBuilding::Outcome::Nothing) return "";
  const std::vector<TilePtr> replaced = handle->Held().Replaced();
  // The check for an empty list is needed because all_of is true for no elements. If anything but
  // road is replaced, the buildings are listed by name instead.
  const bool isOnlyRoad = !replaced.empty() && std::ranges::all_of(replaced, [&](const auto& tileData) {
    return tileData->ZoneType(db) == ZoneType::ROAD;
  });
  if (isOnlyRoad && cutsStreet(systems, handle->Held())) return T("Dialogs", "BuildModeTipCutsStreet");
  const HeldBuilding& held = handle->Held();
  const std::string names = NamesOfReplaced(db, held);
  const std::string text = names.empty() ? "" : T("Dialogs", "BuildModeTipReplaces", {{"what", base::Any(names)}});
  // The road does not matter for a building that can merge. Otherwise the missing road goes on a
  // second line below what is replaced, or stands alone if nothing is.
  if (held.CanMerge() || !IsCutOff(*systems.GameboardModel, held.Data().Building(db), held.Target(), held.Rotation()))
    return text;
  return text + (text.empty() ? "" : "\n") + T("Dialogs", "NoRoadYet");
}

// Whether the player is planning a factory beside homes.
static bool bothersHomes(const CitySystems& systems) {
  for (const auto& [tileIndex, tileData] : systems.BuildModeModel->Planned()) {
    // Only a negative HappinessRange reaches out here: -2 gives a range of 2, a square of 5 by 5
    // tiles. A positive one makes the range negative, so the loops do not run.
    const int32_t range = tileData ? -tileData->Building(systems.Session.ProtoDB).HappinessRange : 0;
    for (int32_t x = -range; x <= range; ++x) {
      for (int32_t y = -range; y <= range; ++y) {
        const TileCoordinates near = TileCoordinates(tileIndex) + TileCoordinates(x, y);
        if (systems.GameboardModel->happinessTargets.contains(near.index)) return true;
      }
    }
  }
  return false;
}

// Whether the plan connects streets that are apart on the board.
static bool joinsStreets(const CitySystems& systems, const TileSet& streets) {
  const GameboardModel& board = *systems.GameboardModel;
  const auto exists = [&](int32_t road) { return board.IsRoad(road); };
  // Compares two counts of roads that already exist. If the plan links a street of 5 tiles with
  // one of 3, `streets` holds 8 of them, but a search on the board alone finds 5 from the first,
  // so the plan joins them. Without any existing road the answer is false.
  const auto existing = std::ranges::find_if(streets, exists);
  return existing != streets.end() &&
         static_cast<std::ptrdiff_t>(
             FindConnectedRoads(board, systems.Session.ProtoDB, TileCoordinates(*existing)).size()) <
             std::ranges::count_if(streets, exists);
}

std::optional<TileCoordinates> FindSeparatePlannedRoad(const CitySystems& systems) {
  const BuildModeModel& plan = *systems.BuildModeModel;
  if (plan.EnabledTiles) return std::nullopt;  // a lesson says where to build
  // Collects the tiles of streets already examined, so that each connected street is searched
  // once, however many planned tiles it has.
  TileSet joined;
  for (const auto& [tileIndex, tileData] : plan.Planned()) {
    const bool isRoad = tileData && tileData->ZoneType(systems.Session.ProtoDB) == ZoneType::ROAD;
    if (!isRoad || joined.contains(tileIndex)) continue;
    const TileSet streets = FindConnectedRoads(plan, systems.Session.ProtoDB, TileCoordinates(tileIndex));
    for (const int32_t road : streets) joined.add(road);
    // A street is fine if it leads to town or links streets that were apart. The first one that
    // does neither is reported by the planned tile where its search began.
    if (!LeadToTown(*systems.GameboardModel, streets) && !joinsStreets(systems, streets))
      return TileCoordinates(tileIndex);
  }
  return std::nullopt;
}

// Hides when a tall held building is behind it, unless it lists what would be lost.
bool BuildTipViewModel::coversHeldBuilding() const {
  constexpr float kHalfBuildingWidth = 40;  // interface units
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  // The tip stays visible when it has something urgent to say: a hopeless merge or a warning about
  // the held building.
  if (!systems_ || !handle || handle->IsMerging() || isHopeless_ || !warningForHeld(*systems_).empty()) return false;
  const auto corners = object().need<engine::Rect>().corners();
  const glm::vec2 top(CityToInterface(handle->Top())), foot(CityToInterface(handle->transform().position()));
  // Tests whether the building's span from foot to top overlaps the tip. For a tip from x 200 to
  // 600 and y 100 to 160, a building at x 170 with its foot at 80 and its top at 130 is covered.
  return top.x > corners[0].x - kHalfBuildingWidth && top.x < corners[2].x + kHalfBuildingWidth &&
         top.y > corners[0].y && foot.y < corners[2].y;
}

// Empty if other buildings than shops and offices are planned, or none.
static std::string promiseOfShops(const CitySystems& systems) {
  GameboardModelWrapper::Changes changes;
  for (const auto& [tileIndex, tileData] : systems.BuildModeModel->Planned()) {
    if (tileData->IsEmptyPlot()) continue;
    const ZoneType zone = tileData->ZoneType(systems.Session.ProtoDB);
    // One planned building of another kind is enough to give up the forecast, since the text
    // speaks of shops and offices only.
    if (zone != ZoneType::SHOP && zone != ZoneType::OFFICE) return "";
    changes.set(tileIndex, tileData->Id.value_or(""));
  }
  if (changes.empty()) return "";
  const ShopAdvice advice = AdviseShops(systems.Session.ProtoDB, *systems.CitySimFast, changes);
  // A plan that never pays is reported as such whatever its gain. Otherwise the sign of the gain
  // picks the key, which is why the sum below is passed without its sign.
  const char* key = !advice.paysFromLevel ? "BuildModeTipNeverPays"
                    : advice.gain > 0     ? "BuildModeTipGain"
                    : advice.gain < 0     ? "BuildModeTipLoss"
                                          : "BuildModeTipNoGain";
  const std::string sum = base::toText(RoundNumber(std::abs(advice.gain)), "N0", PlayersCulture());
  return T("Dialogs", key, {{"gain", base::Any(sum)}, {"level", base::Any(advice.paysFromLevel.value_or(0))}});
}

// Called when the merge is not hopeless. A pending confirmation comes first, as the player has to
// answer it; then matching buildings that are too dear; then the general hint for merging or just
// moving.
static const char* mergeTipKey(const MergeOutlook& outlook) {
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  if (handle && handle->NeedsConfirmation()) return handle->IsCostly() ? "BuildModeTipCostly" : "BuildModeTipTick";
  const bool leavesTwins = handle && !handle->IsMerging() && !handle->Held().UnaffordableMatches().empty();
  if (leavesTwins) return "BuildModeTipTooDear";
  return outlook.canMerge ? "BuildModeTipMerge" : "BuildModeTipMove";
}

// Smoke near homes outranks the shop forecast, and that outranks the tool's usual hint. When the
// zone is full, the plan decides the wording: if it holds a building of this zone, the text says
// it is placed rather than that the limit is reached.
static std::string textForZoneTool(const CitySystems& systems) {
  if (bothersHomes(systems)) return T("Dialogs", "BuildModeTipSmoke");
  if (const std::string promise = promiseOfShops(systems); !promise.empty())
    return isFull(systems) ? promise + "\n" + T("Dialogs", "BuildModeTipPlaced") : promise;
  const BuildModeModel& plan = *systems.BuildModeModel;
  if (!isFull(systems)) return T("Dialogs", ToolTextKey(plan, "BuildModeTip"));
  const bool isPlaced = std::ranges::any_of(plan.Planned(), [&](const auto& entry) {
    return entry.second && entry.second->ZoneType(systems.Session.ProtoDB) == plan.BuildZone.Value();
  });
  return T("Dialogs", isPlaced ? "BuildModeTipPlaced" : TextKeyWhenFull(systems));
}

// Works from the current state and changes nothing, so it may be called at any time. Cases that
// end in `break` fall back to the tool's usual hint.
std::string BuildTipViewModel::GetText() const {
  if (!systems_) return " ";
  if (std::string text = warningForHeld(*systems_); !text.empty()) return text;
  const BuildModeModel& plan = *systems_->BuildModeModel;
  switch (plan.BuildMode.Value()) {
    case BuildModeType::MERGE: {
      const MergeOutlook outlook(*systems_);
      const std::string whyHopeless = outlook.Text();
      return whyHopeless.empty() ? T("Dialogs", mergeTipKey(outlook)) : whyHopeless;
    }
    case BuildModeType::ZONE:
      return textForZoneTool(*systems_);
    case BuildModeType::ROAD:
      if (FindSeparatePlannedRoad(*systems_)) return T("Dialogs", "BuildModeTipRoadApart");
      break;
    case BuildModeType::ERASE:  // what does not fit into the purse comes later than the panel promises
      // A negative planning cost is money coming back: with -500 and room for 300, 500 > 300 shows
      // the warning. The lower bound of 0 keeps an empty plan from warning when the room is
      // negative.
      if (-plan.GetPlanningCost() > std::max(0, purseOf(*systems_).RoomForGift()))
        return T("Dialogs", "BuildModeTipPurseFull");
      break;
    case BuildModeType::NONE:  // a building is held, or no tool is selected yet
      return T("Dialogs", MergeHandleViewModel::Active() ? "BuildModeTipStorage" : "BuildModeTipNone");
    default:
      break;
  }
  return T("Dialogs", ToolTextKey(plan, "BuildModeTip"));
}

}  // namespace game
