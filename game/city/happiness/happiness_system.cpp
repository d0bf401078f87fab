/*
 * Turns the reach of parks and blighting buildings into a happiness value for each tile and a
 * total for the city. Each source tile owns an influence; stepping it calls back into
 * `setReached`, which records the source for the tile, recomputes the tile's happiness and raises
 * the events. `spreadingSources_` holds the influences that still have steps to run: one
 * `FloodHappiness` empties it at once, the other leaves that to a routine. The total is kept by
 * adding differences, so a home that is finished or removed needs `FloodHappiness` for its tile.
 */
#include "game/city/happiness/happiness_system.h"

#include "base/data/random.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/happiness/influences.h"

namespace game {

HappinessSystem::HappinessSystem(const CitySession& session, GameboardModel& board)
    : session_(session), board_(board) {}

HappinessSystem::~HappinessSystem() { floodRoutine_.stop(); }

// A running flood is not stopped here. It finds no sources left, takes at most one empty step and
// ends by itself.
void HappinessSystem::Reset() {
  parksByTile_.clear();
  factoriesByTile_.clear();
  reportedHappiness_.clear();
  influences_.clear();
  spreadingSources_.clear();
  countedHappiness_.clear();
  total_ = 0;
  board_.HappinessTotal.SetValue(0);
}

void HappinessSystem::startInfluence(int32_t tileIndex) {
  const bool isFactory = board_.blightSources.contains(tileIndex), isPark = board_.happinessSources.contains(tileIndex);
  // An influence that is already there stays, even if another kind of building now stands on the
  // tile: it must first withdraw its own effect. `spreadOneStep` then starts the new one.
  if ((isFactory || isPark) && !influences_.contains(tileIndex)) {
    const auto report = [this, tileIndex, &sources = isFactory ? factoriesByTile_ : parksByTile_](
                            int32_t other, bool isReached) { setReached(sources, tileIndex, other, isReached); };
    const TileCoordinates source(tileIndex);
    std::unique_ptr<HappinessInfluence> influence;
    if (isFactory)
      influence = std::make_unique<FactoryInfluence>(source, session_.ProtoDB, board_, report);
    else
      influence = std::make_unique<ParkInfluence>(source, session_.ProtoDB, board_, report);
    influences_.set(tileIndex, std::move(influence));
  }
  // Also true for a source that has just been demolished, whose influence needs further steps to
  // withdraw.
  if (influences_.contains(tileIndex)) spreadingSources_.add(tileIndex);
}

void HappinessSystem::FloodHappiness() {
  for (const int32_t tileIndex : board_.blightSources.items()) startInfluence(tileIndex);
  for (const int32_t tileIndex : board_.happinessSources.items()) startInfluence(tileIndex);
  suppressesOutings_ = true;
  while (!spreadingSources_.empty()) spreadOneStep();
  suppressesOutings_ = false;
}

void HappinessSystem::FloodHappiness(TileCoordinates changed) {
  // Needed even if no influence changes: a home that has just been completed keeps its happiness,
  // but only now counts towards the total.
  countHome(changed.index);
  startInfluence(changed.index);
  for (const auto& [source, influence] : influences_) {
    const TileCoordinates offset = influence->source - changed;
    // The larger of the two offsets counts, so the area is a square. With a reach of 8, a change
    // at offset (8, 8) wakes the source, one at (9, 0) does not.
    if (std::max(std::abs(offset.x), std::abs(offset.y)) <= influence->Reach()) spreadingSources_.add(source);
  }
  // The order matters: the flag may only be set if there is something to spread, because only the
  // routine clears it.
  if (spreadingSources_.empty() || std::exchange(isFlooding_, true)) return;  // the running flood includes them
  floodRoutine_ = session_.StartRoutine(flood());
}

engine::Routine HappinessSystem::flood() {
  const double delaySeconds = session_.ProtoDB.SettingAsFloat("happinessDelaySeconds");
  const double tilesPerSecond = session_.ProtoDB.SettingAsFloat("happinessTilesPerSecond");
  const double pauseSeconds = tilesPerSecond > 0 ? 1 / tilesPerSecond : 0;  // without a setting, one step per frame
  // The loop pauses before its first step too, so that pause is taken off here. With a delay of 2
  // seconds and 4 tiles per second, 1.75 + 0.25 gives the first step after exactly 2.
  co_yield engine::Seconds{delaySeconds - pauseSeconds};
  while (!spreadingSources_.empty()) {
    co_yield engine::Seconds{pauseSeconds};
    spreadOneStep();
  }
  isFlooding_ = false;
}

void HappinessSystem::spreadOneStep() {
  for (const int32_t tileIndex : spreadingSources_.items()) {  // a copy, as an influence may add others
    const auto* influence = influences_.find(tileIndex);
    if (influence && board_.Has(tileIndex) && (*influence)->Update()) continue;
    spreadingSources_.remove(tileIndex);
    // Looked up again, because `Update` reports tiles and so raises events, whose handlers may
    // have changed the map.
    const auto* stopped = influences_.find(tileIndex);
    if (!stopped || !(*stopped)->IsObsolete()) continue;
    // Read before the removal destroys the influence. An obsolete influence whose source still
    // exists, such as a park without a range, must not be restarted: it would become obsolete
    // again in each step, and the flood would never end.
    const bool wasReplaced = !(*stopped)->SourceExists();
    influences_.remove(tileIndex);
    if (wasReplaced) startInfluence(tileIndex);  // start the influence of the new building
  }
  board_.HappinessTotal.SetValue(total_);
}

// Homes that are still being built do not count yet.
void HappinessSystem::countHome(int32_t tileIndex) {
  const bool counts = board_.happinessTargets.contains(tileIndex) && !board_.constructing.contains(tileIndex);
  const int32_t now = counts ? GetHappiness(tileIndex) : 0;
  // Adds only the difference from what this home last contributed. A home that goes from 2 to 3
  // adds 1; if it is then demolished, `now` is 0 and 3 is taken off.
  total_ += now - std::exchange(countedHappiness_[tileIndex], now);
}

void HappinessSystem::RecalculateTotalHappiness(const TileSet& homes) const {
  int32_t total = 0;
  for (const int32_t home : homes) {
    const TilePtr tileData = board_.Get(home);
    if (tileData && IsBuilt(*tileData)) total += GetHappiness(home);
  }
  // `total_` is not changed, so the next step of a flood replaces this value.
  board_.HappinessTotal.SetValue(total);
}

int32_t HappinessSystem::GetHappiness(int32_t tileIndex) const {
  const auto found = reportedHappiness_.find(tileIndex);
  return found == reportedHappiness_.end() ? 0 : found->second;
}

int32_t HappinessSystem::GetHappinessWithout(const TileSet& buildings, int32_t tileIndex) const {
  // Sources are recorded by tile, so `buildings` must hold all tiles of a building; a park still
  // counts through a tile that is left out.
  return buildings.empty() ? GetHappiness(tileIndex) : computeHappiness(tileIndex, buildings);
}

const TileSet* HappinessSystem::GetHappinessSet(int32_t tileIndex) const {
  const auto found = parksByTile_.find(tileIndex);
  return found == parksByTile_.end() ? nullptr : &found->second;
}

int32_t HappinessSystem::GetParkEffectiveness(TileCoordinates park) const {
  const auto* influence = influences_.find(park.index);
  return influence ? (*influence)->GetEffectiveness() : 0;
}

base::OrderedMap<int32_t, int32_t> HappinessSystem::GetCoords(TileCoordinates source) const {
  const auto* influence = influences_.find(source.index);
  return influence ? (*influence)->GetCoords() : base::OrderedMap<int32_t, int32_t>();
}

base::OrderedMap<int32_t, int32_t> HappinessSystem::GetAllCoords() const {
  base::OrderedMap<int32_t, int32_t> strongest;
  for (const auto& [source, influence] : influences_) {
    // Skips factories, and parks that are gone but still withdrawing.
    if (!board_.happinessSources.contains(source)) continue;
    for (const auto& [tileIndex, strength] : influence->GetCoords()) {
      if (strength > strongest.valueOr(tileIndex, 0)) strongest.set(tileIndex, strength);
    }
  }
  return strongest;
}

// Each park counts once, however many of its tiles reach this one. A removed park counts until the last of its tiles
// has withdrawn its effect.
int32_t HappinessSystem::computeHappiness(int32_t tileIndex, const TileSet& without) const {
  const auto sources = parksByTile_.find(tileIndex), blights = factoriesByTile_.find(tileIndex);
  const auto remains = [&](int32_t source) { return !without.contains(source); };
  if (sources == parksByTile_.end()) return 0;
  if (blights != factoriesByTile_.end() && std::ranges::any_of(blights->second, remains)) return 0;
  TileSet parks;
  for (const int32_t source : sources->second) {
    if (!remains(source)) continue;
    const auto* influence = influences_.find(source);
    // The influence still knows its park's first tile after the demolition, when the board can no
    // longer tell. If three tiles of one park and one of another reach this tile, the result is 2,
    // not 4.
    const auto* park = influence ? dynamic_cast<const ParkInfluence*>(influence->get()) : nullptr;
    parks.add((park ? park->Park() : board_.GetOriginTile(TileCoordinates(source))).index);
  }
  return static_cast<int32_t>(parks.size());
}

void HappinessSystem::setReached(SourcesByTile& sources, int32_t source, int32_t tileIndex, bool isReached) {
  if (isReached) {
    sources[tileIndex].add(source);
  } else if (const auto found = sources.find(tileIndex); found != sources.end()) {
    found->second.remove(source);
    // No empty set may stay behind, as `IsBlighted` and `GetHappinessSet` go by whether there is
    // an entry.
    if (found->second.empty()) sources.erase(found);
  }
  updateHappiness(tileIndex);
}

void HappinessSystem::updateHappiness(int32_t tileIndex) {
  const int32_t now = computeHappiness(tileIndex);
  const bool isFirst = !reportedHappiness_.contains(tileIndex);
  const int32_t change = now - GetHappiness(tileIndex);
  if (change == 0) {
    // A tile that is reached for the first time but stays at 0 is announced once, whether or not
    // it is a home.
    if (isFirst && now == 0) {
      reportedHappiness_[tileIndex] = 0;
      OnHappinessChanged.raise(tileIndex, 0);
    }
    return;
  }
  // Stored first, because `countHome` and any handler of the events read it through
  // `GetHappiness`.
  reportedHappiness_[tileIndex] = now;
  countHome(tileIndex);
  if (!board_.happinessTargets.contains(tileIndex)) return;
  OnHappinessChanged.raise(tileIndex, now);
  HeartBlip.raise(tileIndex, change > 0);
  if (change < 0 || suppressesOutings_) return;
  // In young cities, happy residents sometimes set out on an outing.
  if (board_.CityScore.Value() >= session_.ProtoDB.SettingAsInt("happinessTrggersOutingCityScoreThreshold")) return;
  if (base::random().unit() <= session_.ProtoDB.SettingAsFloat("happinessTriggerOutingChance"))
    board_.TryTriggerOuting(TileCoordinates(tileIndex));
}

}  // namespace game
