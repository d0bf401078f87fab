/*
 * Plays a merge: the group's buildings come together on its first tile, then the board shows the
 * results, with floating texts for the price and the gains. PlayMerge captures the city in a Merge
 * and starts the routine play, which freezes the group's tiles, puts the held building down and
 * moves a Gathering frame by frame. When both the animation and the answer are done, play either
 * shows the results or restores the buildings. The order of the group matters throughout: the
 * first is the target, the last is the one the player lifted, and those between leap.
 */
#include "game/play/tools/merge_sequence.h"

#include <array>
#include <cmath>

#include "base/data/hold.h"
#include "base/data/random.h"
#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/planning/offered_houses.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/sound.h"
#include "game/data/save/player_blob.h"
#include "game/input/locks.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/into_view.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/animation/accents.h"
#include "game/view/board/frozen_tiles.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/buildings/roof_height.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {

constexpr float kFallSeconds = 0.2f, kHopHeight = 0.08f;
constexpr float kFirstLeapSeconds = 0.08f, kNextLeapSeconds = 0.05f, kLeapSeconds = 0.28f, kLeapHeight = 0.75f,
                kLeapSize = 0.55f;
// With a fall of 0.2 s, a single target ducks from 0.02 s to 0.12 s. The held building touches it
// at 0.12 s and sinks into it during the rest.
constexpr float kDuckShare = 0.1f, kTouchShare = 0.6f;       // parts of the fall
constexpr float kDuckedHeight = 0.45f, kDuckedWidth = 1.1f;  // of the target
constexpr glm::vec3 kHiddenSize{0.95f, 0.3f, 0.95f};         // size of the held building once the target hides it
constexpr float kUsualRoofHeight = 0.6f;
constexpr float kBreathSeconds = 0.1f, kBreathHeight = 0.7f;  // before several results; the target's height then
constexpr float kTidySeconds = 0.02f;                         // to remove the target's decorations
constexpr float kMelodySeconds = 0.2f;                        // until the last note of a merge's melody
// The rest of the city stays pale until the result is shown.
constexpr double kOneMergeSeconds = 0.75, kSeveralMergesSeconds = 0.95;

// A building of the group that jumps to the others.
struct Jumper {
  Ref<SceneObject> object;
  // Its local position before the leap, to which undo returns it.
  glm::vec3 place;
  // In seconds since the gathering began.
  float startsAt;
  // Keeps the landing's swell and note from repeating, as show goes on calling leap with a full
  // share after the landing.
  bool hasLanded = false;
};

void resize(const Ref<SceneObject>& object, const glm::vec3& size) {
  if (object) CombinedScale::Set(*object, CombinedScale::Cause::Merging, size);
}

// A share of 0 gives the painted look, 1 the full unpainted share.
void bleach(const Ref<SceneObject>& object, float share) {
  if (object) setValue(*object, "_Bare", PlacementAnimation::kUnpaintedShare * share);
}

// Lawn under the removed buildings, until the board shows what replaces them.
struct Lawns {
  // The list belongs to the routine, so the lawns are cleared at whichever exit it takes.
  std::vector<Ref<SceneObject>> all;
  ~Lawns() {
    constexpr float kUntilShownSeconds = 1;
    for (const auto& lawn : all) {
      if (lawn) engine::destroyLater(lawn.get(), kUntilShownSeconds);
    }
  }
};

// On the roof of the building that is there now.
SceneObject& anchorOver(const CityRoot& root, const glm::vec3& position) {
  SceneObject& anchor = engine::makeObject("flyoffAnchor", &root.ShownBoard->root);
  engine::destroyLater(&anchor, 3);
  const TileCoordinates tile = TileCoordinates::At(position.x, position.z);
  // The position can lie over any tile of a large building, but the lookup needs its origin tile.
  const SceneObject* object = root.ShownBoard->buildings.GetBuilding(root.GameboardModel->GetOriginTile(tile));
  const float roof = object ? HeightOfRoof(*object) : 0;
  // The higher of the two heights wins, so a tall result does not swallow the text. Without a
  // building, the given height is used.
  anchor.transform().setLocalPosition({position.x, std::max(position.y, roof), position.z});
  return anchor;
}

void showFlyoff(const CityRoot& root, const char* key, int32_t amount, const glm::vec3& position,
                const char* path = "ui/flyoff") {
  auto& words = SpawnFlyoff<FlyoffTextSimple>(path, anchorOver(root, position));
  words.waitsForEyes = true;
  words.Initialize(key, amount);
}

// Removes a building's decorations before the merge; `undo` restores them if it fails.
class HiddenDecorations {
 public:
  // All accents are despawned, but only those with DespawnData and a priority below the last are
  // remembered, so undo respawns just these.
  explicit HiddenDecorations(const Ref<SceneObject>& object) {
    if (!object) return;
    const auto accents = object->all<AccentPiece>();
    for (AccentPiece* piece : accents)
      if (piece->DespawnData && piece->Priority < AccentPiece::kLastPriority) pieces_.emplace_back(piece);
    AccentSpawner::DespawnAccents(accents, 0, {.delaySeconds = kTidySeconds, .isActiveBefore = true});
  }
  void undo() const {
    AccentSpawner::Pieces accents;
    for (const auto& piece : pieces_) accents.push_back(piece.get());
    AccentSpawner::SpawnAccents(accents, 0,
                                {.isActiveBefore = true, .isActiveAfter = true});  // some may still be disappearing
  }

 private:
  std::vector<Ref<AccentPiece>> pieces_;
};

// A tile that the merge frees, with the palette of its former house.
struct FreedTile {
  TileCoordinates tile;
  base::OptText palette;
};

// Results take the first tiles of the group and the rest become free: with three buildings and one
// result, those at index 1 and 2. The palettes have to be read before the merge, while the old
// houses are still in the model.
std::vector<FreedTile> freedBy(const std::vector<int32_t>& group, const MergeYield& yield, const BoardTiles& board) {
  std::vector<FreedTile> freed;
  for (size_t i = static_cast<size_t>(yield.results); i < group.size(); ++i) {
    const TilePtr tileData = board.Get(group[i]);
    freed.push_back({TileCoordinates(group[i]), tileData ? tileData->PaletteId : base::OptText()});
  }
  return freed;
}

// The fields are initialised in the order of their declaration, and later ones use earlier ones:
// held gives the group, the group gives the yield, and both give the freed tiles. Keep that order
// when adding a field. The group must not be empty, since its first tile gives the middle.
struct Merge {
  Merge(CityRoot& root, std::unique_ptr<HeldBuilding> heldBuilding, const Ref<SceneObject>& model,
        std::function<void()> onDone)
      : root(root), held(std::move(heldBuilding)), model(model), done(std::move(onDone)) {}

  CityRoot& root;
  const std::unique_ptr<HeldBuilding> held;
  const Ref<SceneObject> model;
  // Lives as long as the Merge, which the routine owns, so it is let go at whichever exit play
  // takes.
  const base::Hold done;

  // The city before the merge, as the save changes at once.
  const std::vector<int32_t> group = held->MergeTargets();
  const MergeYield yield = MergeYield::Of(static_cast<int32_t>(group.size()));
  const std::vector<FreedTile> freedTiles = freedBy(group, yield, *root.GameboardModel);
  const ProtoBuilding& building = held->Data().Building(*root.ProtoDB);
  // Null if the building has no next level; play then ends before it changes anything.
  const ProtoBuilding* const upgrade = building.GetUpgradeTo(*root.ProtoDB);
  const int32_t price = held->MergeCost();
  const bool isFirst = upgrade && !root.LocalPlayerInfo->Blob.DiscoveredIds.Contains(upgrade->id);
  const int32_t coinsPerHour = root.GameboardModel->GetAverageCurrencyPerHourObservable(kCoin).Value();
  const glm::vec3 middle = FootprintCentre(TileCoordinates(group.front()), building, held->Rotation());
};

// Advanced players are offered new houses for the free tiles, unless these would only take guests from better ones.
void offerPlots(const Merge& merge) {
  CityRoot& root = merge.root;
  const ZoneType zone = merge.building.ZoneData ? merge.building.ZoneData->Type : ZoneType::EMPTY;
  if (!IsHomeOrWorkplace(zone) || root.LocalPlayerInfo->Blob.GetFlag("premiums") <= 0) return;
  for (const auto& [tile, palette] : merge.freedTiles) {
    const ProtoBuilding* home = ProtoBuilding::GetCakeRandom(*root.ProtoDB, zone, 0, base::random().between(0, 65535));
    // Each tile is judged by itself, not together with the other offers. A gain of exactly 0 still
    // leads to an offer.
    if (home && root.CitySimFast->CoinsPerHourGained({{tile.index, home->id}}) >= 0)
      root.Systems->OfferedHouses->Offer(tile, *home, merge.held->Rotation(), palette, OfferExpiry::OneMinute);
  }
}

// Stars, a sound and a word greet the gifts as they land.
engine::Routine greetGift(const CityRoot& root, int32_t gifts, glm::vec3 position, float delaySeconds) {
  // The position is passed by value because the caller's variable is gone when the routine
  // resumes.
  co_yield engine::Seconds{delaySeconds};
  // The board can disappear during the wait, so it is checked again before use.
  if (!root.ShownBoard) co_return;
  root.ShownBoard->ShowEffect("effects/gift", position);
  RaiseAudio("MergeGift");
  showFlyoff(root, "CityMergeBonusFlyoff", gifts, position);
}

// The price and the gains, shown one after the other above the building.
struct MergeGains {
  int32_t price = 0, score = 0, coinsPerHourBefore = 0;
  std::string discovered;
  glm::vec3 over{0};
};
// The gains are taken by value: the caller passes a temporary, and the routine reads them long
// after that has ended. The pauses run even if a text is left out. The price comes at 0 s, the
// score at 0.8 s, a new name at 2.4 s, and the wait for the rate begins at 1.6 s without a name or
// 4.3 s with one.
engine::Routine showGains(const CityRoot& root, MergeGains gains) {
  const auto& [price, score, coinsPerHourBefore, discovered, over] = gains;
  const Flyoff::DialogDelay dialogDelay;  // also between two texts
  if (price > 0) showFlyoff(root, "CostFlyoff", price, over);
  co_yield engine::Seconds{0.8};  // the house swells
  if (score > 0 && root.ShownBoard) showFlyoff(root, "CityScoreFlyoff", score, over, "ui/flyoff_won");
  co_yield engine::Seconds{discovered.empty() ? 0.8f : 1.6f};  // leaves room for the new name
  if (!discovered.empty() && root.ShownBoard) {
    SpawnFlyoff<FlyoffTextLocToken>("ui/flyoff_found", anchorOver(root, over))
        .Initialize("DiscoveryFlyoff", TK("Dialogs", discovered + "_name"));
    co_yield engine::Seconds{1.9};
  }
  if (coinsPerHourBefore <= 0) co_return;  // the first rate comes from the whole city, not from this merge
  // The rates are being recalculated, which takes a while for a large city.
  constexpr double kLongestWaitSeconds = 12;
  const double until = engine::frameTime().now + kLongestWaitSeconds;
  const Observable<int32_t>& rate = root.GameboardModel->GetAverageCurrencyPerHourObservable(kCoin);
  // Ends as soon as the rate differs, the simulation has stopped or the time is up, so an
  // unchanged rate cannot hold the routine for ever.
  const engine::Wait calculated([&, before = coinsPerHourBefore] {
    return rate.Value() != before || !root.CitySimFast->Simulating() || engine::frameTime().now > until;
  });
  co_yield calculated;
  // A rate that fell or stayed the same gives no text.
  const int32_t gain = rate.Value() - coinsPerHourBefore;
  if (gain > 0 && root.ShownBoard) showFlyoff(root, "RateFlyoff", gain, over);
}

// The sound for the level of the merged building; empty if the content has none.
std::string mergeSound(const IProtoDatabase& db, const ProtoBuilding& merged) {
  // A sound set on the building itself wins. Next come the highest sounds if the result is the
  // last level, then the premium ones for premium buildings, then the basic ones.
  if (!merged.ConstructionData.UpgradeSound.empty()) return merged.ConstructionData.UpgradeSound;
  const auto soundsNamed = [&](const char* prefix) {
    std::vector<std::string> found;
    // Below ten, both spellings are accepted, such as a 3 or a 03 after the prefix. The search
    // stops at the first missing number, so sounds have to be numbered from 0 without gaps.
    for (int i = 0; i < 100; ++i) {
      const std::string number = std::to_string(i), two = i < 10 ? "0" + number : number;
      if (i < 10 && db.GetDataByTypeAndId<ProtoSound>(prefix + number)) {
        found.push_back(prefix + number);
      } else if (db.GetDataByTypeAndId<ProtoSound>(prefix + two)) {
        found.push_back(prefix + two);
      } else {
        break;
      }
    }
    return found;
  };
  const ProtoBuilding* upgrade = merged.GetUpgradeTo(db);
  const auto level = static_cast<size_t>(merged.Level(db));
  // The result itself has no further upgrade, so this merge reaches the top.
  if (upgrade && !upgrade->GetUpgradeTo(db)) {
    const std::vector<std::string> highest = soundsNamed("BuildingUpgradeHighest");
    if (!highest.empty()) return highest[base::random().index(highest.size())];
  }
  for (const char* prefix : {"BuildingUpgradePremium", "BuildingUpgradeBasic"}) {
    if (prefix == std::string_view("BuildingUpgradePremium") && !merged.IsPremium(db)) continue;
    const std::vector<std::string> sounds = soundsNamed(prefix);
    // Levels beyond the number of sounds start again from the front: level 7 with 5 sounds takes
    // index 2. If there are no premium sounds, the loop goes on to the basic ones.
    if (!sounds.empty()) return sounds[level % sounds.size()];
  }
  return "";
}

// The last note is heard when the group has come together, after `seconds`.
void playMergeSound(const IProtoDatabase& db, const ProtoBuilding& merged, float seconds) {
  const std::string id = mergeSound(db, merged);
  const auto* sound = db.GetDataByTypeAndId<ProtoSound>(id);
  const float step = sound ? base::random().between(sound->pitchMin, sound->pitchMax) : 0;
  // A single target gathers in 0.2 s, so the delay is 0 and the melody starts at once. With one
  // jumper the gathering lasts 0.46 s and the melody waits 0.26 s.
  const float delaySeconds = std::max(0.0f, seconds - kMelodySeconds);
  RaiseAudio({.id = id, .delaySeconds = delaySeconds, .pitch = ShiftAudioPitch(static_cast<int32_t>(step))});
  if (delaySeconds > 0) RaiseAudio("Move");  // so that the touch is heard at once
}

// The first result appears where the group has come together. The others leap from there to their places, the gifts
// last.
void scatterResults(const Merge& merge) {
  const MergeYield& yield = merge.yield;
  // With three results of which the last is a gift, index 1 leaps after 0.06 s and index 2 after
  // 0.12 + 0.28 = 0.4 s.
  const auto leapsAfter = [&](int32_t i) {
    return 0.06f * static_cast<float>(i) + (i >= yield.withoutBonus ? 0.28f : 0.0f);
  };
  const auto placeOf = [&](int32_t i) { return TileCoordinates(merge.group[static_cast<size_t>(i)]); };
  ShownBoard& shown = *merge.root.ShownBoard;
  for (int32_t i = 1; i < yield.results; ++i)
    shown.buildings.AnimateNext(placeOf(i), {.motion = PlacementAnimation::Motion::Leap,
                                             .from = merge.middle,
                                             .leapHeight = kLeapHeight,
                                             .delaySeconds = leapsAfter(i)});
  // Several gifts share one greeting, above the first of them and timed to the end of its flight.
  const int32_t gifts = yield.results - yield.withoutBonus;
  if (gifts < 1) return;
  const glm::vec3 overGift =
      FootprintCentre(placeOf(yield.withoutBonus), merge.building, merge.held->Rotation()) + glm::vec3(0, 1, 0);
  shown.root.start(
      greetGift(merge.root, gifts, overGift, leapsAfter(yield.withoutBonus) + PlacementAnimation::kFlightSeconds));
}

void showResults(const Merge& merge) {
  scatterResults(merge);
  offerPlots(merge);
  const ProtoBuilding& upgrade = *merge.upgrade;
  // The score is the difference between what appears and what goes: three buildings worth 10 that
  // become one worth 50 give 20. A discovery that has its own celebration gets no floating name.
  merge.root.ShownBoard->root.start(
      showGains(merge.root, {.price = merge.price,
                             .score = upgrade.CityScore * merge.yield.results -
                                      merge.building.CityScore * static_cast<int32_t>(merge.group.size()),
                             .coinsPerHourBefore = merge.coinsPerHour,
                             .discovered = merge.isFirst && !upgrade.ConstructionData.Celebrate ? upgrade.id : "",
                             .over = merge.middle + glm::vec3(0, 1, 0)}));
}

// How the buildings of the group come together where the first of them stands.
class Gathering {
 public:
  // `model`: of the building that the player has dropped.
  Gathering(ShownBoard& shown, const std::vector<int32_t>& group, const glm::vec3& middle, Ref<SceneObject> model)
      : middle_(middle),
        model_(std::move(model)),
        targetBuilding_(shown.buildings.GetBuilding(TileCoordinates(group.front()))),
        liftedBuilding_(shown.buildings.GetBuilding(TileCoordinates(group.back()))),
        hiddenDecorations_(targetBuilding_) {
    // Skips the first, which is the target, and the last, which the held model stands for. A group
    // of two therefore has no jumpers; in a group of four, two leap, at 0.08 s and 0.13 s. Start
    // times count the jumpers found, so a building without an object leaves no pause.
    for (size_t i = 1; i + 1 < group.size(); ++i) {
      SceneObject* object = shown.buildings.GetBuilding(TileCoordinates(group[i]));
      if (!object) continue;
      shown.merge.SetBend(TileCoordinates(group[i]), 0);
      jumpers_.push_back({object, object->transform().localPosition(),
                          kFirstLeapSeconds + kNextLeapSeconds * static_cast<float>(jumpers_.size())});
    }
    // Changing the parent keeps the model where it is on the screen; its local position, read
    // next, is then relative to the board.
    if (model_) model_->setParent(&shown.root, engine::Keep::World);
    from_ = model_ ? model_->transform().localPosition() : middle;
    // Without a roof anchor, the usual height stays in use.
    const SceneObject* ridge = RoofAnchor(targetBuilding_.get());
    if (ridge) roof_ = ridge->transform().position().y;
    resize(liftedBuilding_, glm::vec3(0));  // hidden, as the held model is shown instead
  }

  float roof() const { return roof_; }
  float length() const {  // seconds
    // Two jumpers take 0.13 + 0.28 + 0.1 = 0.51 s. Even one takes longer than the fall, so the
    // held building has always finished sinking by the end.
    return jumpers_.empty() ? kFallSeconds : jumpers_.back().startsAt + kLeapSeconds + kBreathSeconds;
  }

  // At the end, all of them are one lump of white cardboard, from which the result grows.
  void show(float elapsedSeconds) {
    const float fallen = std::min(elapsedSeconds / kFallSeconds, 1.0f);
    // Stays 0 until the touch, then rises to 1: at 0.16 s, 0.8 of the fall is over and half of the
    // sinking.
    const float sunk = std::clamp((fallen - kTouchShare) / (1 - kTouchShare), 0.0f, 1.0f);
    if (model_) fall(model_->transform(), fallen, sunk);
    // Runs before the target is resized, so a landing makes it swell in the same frame.
    for (Jumper& jumper : jumpers_)
      leap(jumper, std::clamp((elapsedSeconds - jumper.startsAt) / kLeapSeconds, 0.0f, 1.0f));
    // Stays 0 until the last 0.1 s and reaches 1 exactly at the end, when the last jumper has
    // landed.
    const float breath =
        jumpers_.empty() ? 0 : std::clamp((elapsedSeconds - length()) / kBreathSeconds + 1, 0.0f, 1.0f);
    // A single target ducks before it is touched.
    const float ducks =
        jumpers_.empty() ? std::clamp((fallen - kDuckShare) / (kTouchShare - kDuckShare), 0.0f, 1.0f) : 0;
    const float low = jumpers_.empty() ? kDuckedHeight : kBreathHeight;
    // The height goes from the swollen size to the low one. After two landings the target is 1.14
    // high and ends at 0.7, still 1.14 wide. A single target ends 0.45 high and 1.1 wide.
    const float size = swell_ + (low - swell_) * std::max(ducks, breath), wide = swell_ + (kDuckedWidth - 1) * ducks;
    resize(targetBuilding_, {wide, size, wide});
    bleach(model_, sunk);
    bleach(targetBuilding_, jumpers_.empty() ? sunk : breath);
  }

  // The held model is already destroyed by then, so the lifted building's own object becomes
  // visible again in its place. Jumpers need no repainting, as only the model and the target were
  // bleached.
  void undo() const {
    for (const Jumper& jumper : jumpers_) {
      if (!jumper.object) continue;
      jumper.object->transform().setLocalPosition(jumper.place);
      resize(jumper.object, glm::vec3(1));
    }
    resize(targetBuilding_, glm::vec3(1));
    bleach(targetBuilding_, 0);
    resize(liftedBuilding_, glm::vec3(1));
    hiddenDecorations_.undo();
  }

 private:
  // Until the touch, the model moves evenly sideways while the square makes the drop speed up,
  // after a small hop from the sine. From then on its height is the roof times the part not yet
  // sunk, so it ends on the ground. A single target has ducked by the touch, so a roof at 0.6 is
  // met at 0.27.
  void fall(engine::Transform& modelTransform, float fallen, float sunk) const {
    const float down = std::min(fallen / kTouchShare, 1.0f), roof = jumpers_.empty() ? roof_ * kDuckedHeight : roof_;
    modelTransform.setLocalPosition(
        {from_.x + (middle_.x - from_.x) * down,
         from_.y + kHopHeight * std::sin(down * 3.14f) + (roof - from_.y) * down * down - roof * sunk,
         from_.z + (middle_.z - from_.z) * down});
    modelTransform.setLocalScale(glm::vec3(1) + (kHiddenSize - 1.0f) * sunk);
  }
  void leap(Jumper& jumper, float share) {
    // A jumper whose turn has not come keeps its place and size.
    if (!jumper.object || share <= 0) return;
    const glm::vec3 now = jumper.place + (middle_ - jumper.place) * share;
    // The arc is highest halfway, where 4 * 0.5 * 0.5 = 1 gives the full leap height. The size
    // there is 0.775, and on landing it drops to 0 so that the jumper vanishes into the target.
    jumper.object->transform().setLocalPosition(now + glm::vec3(0, kLeapHeight * 4 * share * (1 - share), 0));
    resize(jumper.object, glm::vec3(share < 1 ? 1 + (kLeapSize - 1) * share : 0));
    // The exchange returns false only on the first frame at full share, so what follows happens
    // once for each jumper.
    if (share < 1 || std::exchange(jumper.hasLanded, true)) return;
    swell_ += 0.07f;
    RaiseAudio({.id = "TwinJoins", .pitch = ClimbingNote(joined_++)});
  }

  const glm::vec3 middle_;
  const Ref<SceneObject> model_, targetBuilding_, liftedBuilding_;
  // Declared after the target building, because it is built from it.
  const HiddenDecorations hiddenDecorations_;
  std::vector<Jumper> jumpers_;
  glm::vec3 from_{0};
  float roof_ = kUsualRoofHeight, swell_ = 1;
  int32_t joined_ = 0;
};

// The shared pointer is passed by value so that the routine keeps the Merge, and the references
// into it, alive across its waits.
engine::Routine play(std::shared_ptr<const Merge> merge) {
  if (!merge->upgrade) co_return;
  CityRoot& root = merge->root;
  HeldBuilding& held = *merge->held;
  ShownBoard& shown = *root.ShownBoard;
  const std::vector<int32_t>& group = merge->group;
  const TileCoordinates target(group.front());
  // Taken only for a first merge whose result is celebrated. It is held until the routine ends and
  // also decides below whether the camera moves.
  const base::Hold inputLock =
      merge->isFirst && merge->upgrade->ConstructionData.Celebrate ? InputDisablerSystem::GetHandle() : base::Hold();
  bool wasTouched = false;  // the player already reaches for the next building
  // Declared after the flag it writes to, so it is dropped before the flag goes.
  const base::Subscription touchSubscription =
      root.GameboardInputSystem->OnPressed.on([&wasTouched] { wasTouched = true; });
  Lawns lawns;
  for (const int32_t tileIndex : std::span(group).subspan(1))
    lawns.all.emplace_back(shown.buildings.CoverWithLawn(TileCoordinates(tileIndex)));

  // The save changes at once; the board shows the result when the group has come together.
  std::array frozenTiles{FrozenTiles::Freeze(shown.buildings.object(), group),
                         FrozenTiles::Freeze(shown.land.object(), group)};
  // Has to be created before the building is put down, while the old buildings can still be found
  // on the board.
  Gathering gathering(shown, group, merge->middle, merge->model);
  playMergeSound(*root.ProtoDB, merge->building, gathering.length());
  // Shared with the callback, because the answer may arrive after the routine has ended early with
  // the board.
  auto wasAnswered = std::make_shared<bool>(false);
  // If this returns false, no answer is awaited, and the content of the target tile decides as
  // usual.
  const bool hasBegun = held.PutDown([wasAnswered] { *wasAnswered = true; });
  constexpr float kMaxGrowthTiles = 0.5f;
  if (!inputLock)
    BringIntoView(root, target, gathering.roof() + kMaxGrowthTiles);  // celebrations control the camera themselves
  shown.ShowEffect("effects/gather", merge->middle, {held.Width(), 1, held.Depth()});
  for (float elapsedSeconds = 0; elapsedSeconds < gathering.length();) {
    co_yield engine::NextFrame{};
    if (!root.ShownBoard) co_return;
    // Capped at the length, so that the final pose is shown exactly, even after a long frame.
    elapsedSeconds = std::min(elapsedSeconds + engine::frameSeconds(), gathering.length());
    gathering.show(elapsedSeconds);
  }

  while (hasBegun && !*wasAnswered) co_yield engine::NextFrame{};
  if (!root.ShownBoard) co_return;
  engine::destroy(merge->model);
  // The layers held back the board's change during the gathering; from here on it can show the new
  // state.
  for (base::Hold& layer : frozenTiles) layer.release();
  const TilePtr result = root.GameboardModel->Get(target);
  if (!result || result->Id != merge->upgrade->id) {  // the merge was refused: restore everything
    gathering.undo();
    co_return;
  }
  showResults(*merge);
  const double staysPaleSeconds = merge->yield.results > 1 ? kSeveralMergesSeconds : kOneMergeSeconds;
  // A press at any time since the routine began counts, so a player who is already busy does not
  // wait here. Ending the routine lets go of the input lock and of the callback in the Merge.
  const engine::Wait moment([&wasTouched, until = engine::frameTime().now + staysPaleSeconds] {
    return wasTouched || engine::frameTime().now >= until;
  });
  co_yield moment;
}

}  // namespace

void PlayMerge(CityRoot& root, std::unique_ptr<HeldBuilding> held, const Ref<SceneObject>& model,
               std::function<void()> done) {
  // The markers have to be collected while the buildings are still there, and the group has to be
  // read before the held building is moved into the Merge.
  if (auto* markers = root.ShownBoard->root.below<BuildingMarkers>()) {
    for (const int32_t tileIndex : held->MergeTargets()) markers->CollectBeforeMove(TileCoordinates(tileIndex));
  }
  // The Merge is built before the routine runs, so it captures the city before the save changes.
  // It takes over the held building.
  root.ShownBoard->root.start(play(std::make_shared<const Merge>(root, std::move(held), model, std::move(done))));
}

}  // namespace game
