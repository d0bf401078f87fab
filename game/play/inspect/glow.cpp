/*
 * Turns the strength of happiness on the tiles into a list of lights with a delay and a level.
 * Strength falls with the distance from a park, so the delay is the gap to the strongest tile, in
 * steps of a quarter second. GlowSequence collects the lights: startFrom has to run first, because
 * the other delays need the maximum it finds, and take comes last. One entry point shows a single
 * park at full level; the other combines the parks and sets the level by how many reach a tile.
 */
#include "game/play/inspect/glow.h"

#include <cmath>
#include <map>

#include "game/city/board/board_tiles.h"

namespace game {

namespace {

constexpr float kSecondsPerTile = 0.25f;
constexpr int32_t kFullGlow = 5;  // the brightest
constexpr int32_t kMinGlow = 2;   // the light ends at this strength

using Strengths = base::OrderedMap<int32_t, int32_t>;

class GlowSequence {
 public:
  explicit GlowSequence(const BoardTiles& board) : board_(board) {}

  // Call first: notes the strongest light, and adds the dark ends of the lit streets.
  void startFrom(const Strengths& strengths) {
    for (const auto& [tileIndex, strength] : strengths) {
      maxStrength_ = std::max(maxStrength_, strength);
      // These roads start at level 0 with no delay, so the end of the light is dark from the
      // beginning.
      if (strength == kMinGlow && isRoad(tileIndex))
        lights_.push_back({.kind = Glow::Kind::Road, .at = TileCoordinates(tileIndex)});
    }
  }

  // `level` is asked about the road itself, `endLevel` about the brighter neighbour that lights an
  // end tile.
  template <class Level, class EndLevel>
  void addRoad(const Strengths& strengths, int32_t tileIndex, int32_t strength, Level level, EndLevel endLevel) {
    const TileCoordinates here(tileIndex);
    if (strength < kMinGlow || !isRoad(tileIndex)) return;
    if (strength > kMinGlow) {
      // With a maximum of 6, a road of strength 6 lights at once and one of strength 4 after 2
      // steps, 0.5 s.
      lights_.push_back({.kind = Glow::Kind::Road,
                         .delaySeconds = delay(maxStrength_ - strength),
                         .at = here,
                         .level = level(tileIndex)});
      return;
    }
    Strongest strongest;
    for (const TileCoordinates step : TileCoordinates::CardinalNeighbors)
      strongest.add(strengths, here + step, 2, isRoad((here + step).index));
    // An end tile gets no full light, only arms towards its strongest road neighbours, one step
    // after those light up. With a maximum of 6 and a neighbour of 3, the road lights after 3
    // steps and the arm after 4, which is 1 s.
    for (const int32_t next : strongest.tiles)
      lights_.push_back({.kind = Glow::Kind::Arm,
                         .delaySeconds = delay(maxStrength_ + 1 - strongest.strength),
                         .at = here,
                         .towards = TileCoordinates(next),
                         .level = endLevel(next)});
  }

  // Returns when the light reaches this building; empty if no lit street leads there.
  template <class Level>
  std::optional<float> addArms(const Strengths& strengths, int32_t tileIndex, Level level) {
    const TileCoordinates here(tileIndex);
    const bool isSource = board_.happinessSources.contains(tileIndex),
               isTarget = board_.happinessTargets.contains(tileIndex);
    Strongest roads, sources;
    const auto addNeighbours = [&](const auto& steps, int32_t leastRoad) {
      for (const TileCoordinates step : steps) {
        const TileCoordinates next = here + step;
        roads.add(strengths, next, leastRoad, isRoad(next.index));
        sources.add(strengths, next, 2, board_.happinessSources.contains(next.index));
      }
    };
    addNeighbours(TileCoordinates::CardinalNeighbors, 2);
    // Corners count only for a park, or if no lit road touches a side. There even strength 1 is
    // enough.
    if (roads.tiles.empty() || isSource) addNeighbours(TileCoordinates::CornerNeighbors, 1);
    // A building right beside a park is lit by the park instead of the street. A park itself is
    // joined to its roads only.
    const Strongest& origins = !sources.tiles.empty() && !isSource ? sources : roads;
    if (origins.tiles.empty()) return std::nullopt;
    // A target lights one step after its road, a park one step before. With a maximum of 6 and a
    // road of 4 that is 3 steps (0.75 s) or 1 step (0.25 s); delay() keeps the result from going
    // below zero.
    const float delaySeconds = delay((isTarget ? maxStrength_ + 1 : maxStrength_ - 1) - origins.strength);
    // `level` gets the number of arms, so the light can be divided between them.
    for (const int32_t from : origins.tiles)
      lights_.push_back(
          {Glow::Kind::Arm, delaySeconds, TileCoordinates(from), here, isSource, level(origins.tiles.size())});
    return delaySeconds;
  }

  void addBuilding(int32_t tileIndex, float delaySeconds) {
    lights_.push_back({.kind = Glow::Kind::Building, .delaySeconds = delaySeconds, .at = TileCoordinates(tileIndex)});
  }
  bool isBuilding(int32_t tileIndex) const {
    return board_.happinessSources.contains(tileIndex) || board_.happinessTargets.contains(tileIndex);
  }
  float delay(int32_t steps) const { return std::max(0.0f, static_cast<float>(steps) * kSecondsPerTile); }
  int32_t maxStrength() const { return maxStrength_; }
  // Moves the list out, so this must be the last call.
  std::vector<Glow> take() { return std::move(lights_); }

 private:
  // The neighbours with the strongest light; several if equal.
  struct Strongest {
    std::vector<int32_t> tiles;
    int32_t strength = 0;
    void add(const Strengths& strengths, TileCoordinates tile, int32_t least, bool counts) {
      const int32_t tileStrength = strengths.valueOr(tile.index, 0);
      // Equal strengths are kept together and a stronger one replaces them: 3, 5, 5 leaves the two
      // tiles of 5.
      if (!counts || tileStrength < least || tileStrength < strength) return;
      if (tileStrength > strength) tiles.clear();
      strength = tileStrength;
      tiles.push_back(tile.index);
    }
  };
  // Checks that the tile exists before asking for its zone.
  bool isRoad(int32_t tileIndex) const { return board_.Get(tileIndex) && board_.ZoneAt(tileIndex) == ZoneType::ROAD; }

  const BoardTiles& board_;
  int32_t maxStrength_ = 0;
  std::vector<Glow> lights_;
};

}  // namespace

// `park` has to be the origin tile of the park, because its own tiles are recognized by comparing
// with it.
std::vector<Glow> GlowOfPark(const BoardTiles& board, const HappinessSystem& happiness, TileCoordinates park) {
  const Strengths strengths = happiness.GetCoords(park);
  GlowSequence sequence(board);
  sequence.startFrom(strengths);
  const auto full = [](auto) { return kFullGlow; };
  for (const auto& [tileIndex, strength] : strengths) {
    if (!board.Get(tileIndex)) continue;
    if (!sequence.isBuilding(tileIndex)) {
      sequence.addRoad(strengths, tileIndex, strength, full, full);
    } else {
      const auto delaySeconds = sequence.addArms(strengths, tileIndex, full);
      if (board.GetOriginTile(TileCoordinates(tileIndex)) == park) continue;  // the park has a bubble of its own
      // A building that no arm reaches still lights up, timed by its own strength like a road.
      sequence.addBuilding(tileIndex, delaySeconds.value_or(sequence.delay(sequence.maxStrength() - strength)));
    }
  }
  return sequence.take();
}

std::vector<Glow> GlowOfAllParks(const BoardTiles& board, const HappinessSystem& happiness) {
  const Strengths strengths = happiness.GetAllCoords();
  GlowSequence sequence(board);
  sequence.startFrom(strengths);
  // Each park counts once for a tile, and half where its light ends.
  std::map<int32_t, std::map<int32_t, float>> byPark;
  // Sum over the parks for each tile. It must be complete before the first road is added, as the
  // levels are measured against the heaviest tile.
  std::map<int32_t, float> weights;
  float heaviest = 0;
  for (const int32_t source : board.happinessSources) {
    const int32_t park = board.GetOriginTile(TileCoordinates(source)).index;
    for (const auto& [tileIndex, strength] : happiness.GetCoords(TileCoordinates(source))) {
      const float weight = strength < kMinGlow ? 0 : strength == kMinGlow ? 0.5f : 1;
      float& knownWeight = byPark[tileIndex][park];
      if (weight <= knownWeight) continue;
      // Several sources can belong to one park, so only the gain over that park's earlier weight
      // is added. A tile that gets 0.5 from one source and 1 from another of the same park ends at
      // 1, not 1.5; a second park at full weight makes it 2.
      heaviest = std::max(heaviest, weights[tileIndex] += weight - std::exchange(knownWeight, weight));
    }
  }
  const auto share = [&](int32_t tileIndex, int32_t maximum) {
    // With a heaviest tile of 2, a road of weight 1 gets floor(1 * 4 / 2) + 1 = 3, and one of
    // weight 2 gets 5. The added one keeps a lit road from going dark.
    return heaviest > 0 ? static_cast<int32_t>(std::floor(weights[tileIndex] * static_cast<float>(maximum) / heaviest))
                        : 0;
  };
  for (const auto& [tileIndex, strength] : strengths) {
    if (board.Get(tileIndex) && !sequence.isBuilding(tileIndex))
      sequence.addRoad(
          strengths, tileIndex, strength, [&](int32_t road) { return share(road, kFullGlow - 1) + 1; },
          [&](int32_t road) { return share(road, kFullGlow); });
  }
  const auto ofBuilding = [&](size_t ways) {
    // Arms are added once for each source, so each gets only a part of the full glow. A heaviest
    // weight of 2 gives level 2 for one way and 1 for two; the fraction is cut off, so 3 with two
    // ways gives 0.
    return heaviest > 0 ? static_cast<int32_t>(static_cast<float>(kFullGlow) / (heaviest * static_cast<float>(ways)))
                        : 1;
  };
  std::vector<std::pair<int32_t, float>> buildings;  // each once, at its latest light
  for (const int32_t source : board.happinessSources) {
    const Strengths parkStrengths = happiness.GetCoords(TileCoordinates(source));
    for (const auto& [tileIndex, strength] : parkStrengths) {
      if (!board.Get(tileIndex) || !sequence.isBuilding(tileIndex)) continue;
      // Uses this source's strengths alone, but the delay still counts from the maximum of all
      // parks, so the arms keep time with the streets.
      const auto delaySeconds = sequence.addArms(parkStrengths, tileIndex, ofBuilding);
      // Only targets that an arm reaches get a building light; parks get their arms and nothing
      // more.
      if (!delaySeconds || !board.happinessTargets.contains(tileIndex)) continue;
      const auto found = std::ranges::find(buildings, tileIndex, &std::pair<int32_t, float>::first);
      if (found == buildings.end()) {
        buildings.emplace_back(tileIndex, *delaySeconds);
      } else {
        // Waits for the last park to arrive: with 0.5 s and 1.25 s, the building lights at 1.25 s.
        found->second = std::max(found->second, *delaySeconds);
      }
    }
  }
  for (const auto& [tileIndex, delaySeconds] : buildings) sequence.addBuilding(tileIndex, delaySeconds);
  return sequence.take();
}

}  // namespace game
