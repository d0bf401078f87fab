/*
 * Keeps a number of the player's heroes walking through the city and lets some of them offer
 * errands. `CheckSoon` sets a flag that the next `Update` turns into new trips: a hero's number
 * waits in `queued_` while the trip is planned, moves to `wandering_` in `OnSetOut` and leaves it
 * in `OnReturned`. Apart from this, a chain of timeline entries begun by `Reset` hands out offers.
 * Those that find no hero at once are counted in `pendingOffers_` until another one sets out.
 */
#include "game/city/agents/heroes.h"

#include <cmath>

#include "base/tasks/clock.h"
#include "game/city/agents/agent_context.h"
#include "game/city/agents/citizen.h"
#include "game/data/records/setting.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr int32_t kMaxErrands = 2;  // in one offer
constexpr float kFirstOfferSeconds = 30;
// The fallback if `heroCitizenPickDuration` is missing or holds no number.
constexpr int32_t kUsualOfferSeconds = 10;  // between two offers

int32_t valueAt(const std::vector<int32_t>& table, int32_t index) {
  // A negative index becomes a huge unsigned one, so this single comparison rejects both ends: for
  // a table of 5, -1 and 5 both give 0.
  const auto slot = static_cast<size_t>(index);  // another player's save may hold any value
  return slot < table.size() ? table[slot] : 0;
}
std::vector<int32_t> numbersInSetting(const IProtoDatabase& db, const char* setting) {
  const ProtoSetting* found = db.GetSetting(setting);
  return found ? found->ParseIntArray() : std::vector<int32_t>();
}
}  // namespace

void Heroes::Reset() {
  queued_.clear();
  wandering_.clear();
  pendingOffers_ = 0;
  checksSoon_ = false;
  // Each round of offers inserts the next one, so this entry starts the whole chain. The number of
  // first offers is drawn when the entry runs, not here.
  context_.Trips.Timeline.Insert(kFirstOfferSeconds, "CitizenPickAction",
                                 [this] { makeOffers(randomFromSetting("heroCitizenPickInitial", 1, 0)); });
}

void Heroes::Update() {
  if (!std::exchange(checksSoon_, false)) return;
  const IProtoDatabase& db = context_.Session.ProtoDB;
  const float perBuilding = db.SettingAsFloat("heroCitizenPerBuilding");
  // The upper limit is applied last, so it wins if the two limits contradict each other.
  const float wantedCount = std::min(std::max(perBuilding * static_cast<float>(context_.Board.GetBuildingCount()),
                                              static_cast<float>(db.SettingAsInt("heroCitizenMin"))),
                                     static_cast<float>(db.SettingAsInt("heroCitizenMax")));
  // A fraction counts as one more hero: for 2.5 wanted and none out, this runs for 0, 1 and 2. The
  // count also rises when `spawn` finds no hero or route, so a failure cannot keep the loop going.
  for (auto heroCount = static_cast<float>(wandering_.size() + queued_.size()); heroCount < wantedCount; ++heroCount)
    spawn();
}

void Heroes::spawn() {
  const Choice hero = chooseHero();
  if (!hero.data) return;
  const std::vector<int32_t> sources = sourceBuildings(*hero.record).items();
  if (sources.empty()) return;
  const int32_t home = sources[static_cast<size_t>(context_.Random(static_cast<int32_t>(sources.size())))];
  const std::vector<int32_t> targets = context_.Board.GetDeliveryTargets(hero.record->TargetTag).items();
  context_.Trips.TryFromEachTile(home, [&](int32_t start) {
    const RouteMapPtr routes = context_.Trips.Routing.Route(start);
    const RoutingCoord* target =
        RoutingSystem::SelectTarget(*routes, targets, context_.Random(RoutingSystem::kRandomRange));
    if (!target) return false;
    // The result is not used here, but planning the way home needs the routes from this tile.
    context_.Trips.Routing.Route(target->coord);
    const int32_t number = hero.data->Number;
    // Must come before `BuildTrip`, which may call back at once. From here on the number blocks a
    // second choice of this hero, until `OnSetOut` or one of the two callbacks removes it.
    queued_.add(number);
    context_.Trips.BuildTrip(
        {start, {target->coord}, RoutingType::ENTER, 0}, context_.Trips.CityToken(),
        [this, hero](Route route) {
          context_.Earnings.Earn({route.data.front().index}, "CitizenSent", 1);
          if (!Citizen::Make(context_, *this, hero.data, std::move(route), hero.index))
            queued_.remove(hero.data->Number);
        },
        [this, number] { queued_.remove(number); });
    return true;
  });
}

// Weighted by level and rarity. Heroes at the end of the list have been out more recently.
Heroes::Choice Heroes::chooseHero() const {
  const IProtoDatabase& db = context_.Session.ProtoDB;
  const std::vector<int32_t> levels = numbersInSetting(db, "heroCitizenWanderWeightsLevel"),
                             rarities = numbersInSetting(db, "heroCitizenWanderWeightsRarity");
  // Heroes on an errand for the player are in the save and must not also go for a walk.
  TileSet busy;
  for (const auto& errand : context_.Session.LocalBlob.CitizenActions) busy.add(errand->Number);
  std::vector<std::pair<Choice, int32_t>> eligible;
  int32_t total = 0, index = -1;
  for (const auto& citizen : context_.Board.Citizens) {
    // Counts skipped heroes too, as it is the position in the player's list and is handed on to
    // `Citizen::Make`.
    ++index;
    const int32_t number = citizen->Number;
    const auto* record = db.GetDataByTypeAndId<ProtoCitizen>(citizen->Id.value_or(""));
    if (!record || wandering_.contains(number) || queued_.contains(number) || busy.contains(number)) continue;
    const auto* rarity = db.GetDataByTypeAndId<ProtoCitizenRarity>(record->RarityId);
    // The factor 1000 keeps the integer division from losing small weights. With 2 for the level
    // and 3 for the rarity, the first hero gets 6000 / 3 = 2000 and the tenth 6000 / 12 = 500. A
    // missing rarity or a level outside the table gives 0.
    const int32_t weight =
        valueAt(levels, citizen->Level) * (rarity ? valueAt(rarities, rarity->Order) : 0) * 1000 / (index + 3);
    eligible.push_back({{citizen, record, index}, weight});
    total += weight;
  }
  int32_t left = context_.Random(total);
  for (const auto& [choice, weight] : eligible) {
    // Walks through the weights until the drawn number is used up. If 0 is drawn, the first
    // eligible hero is taken, even with a weight of 0.
    if ((left -= weight) < 1) return choice;
  }
  // Without `data`, which tells `spawn` that nobody can go.
  return {};
}

// The hero's own building comes first, then any of the record's zone type, then any home. The
// result may be empty.
TileSet Heroes::sourceBuildings(const ProtoCitizen& record) const {
  const TileSet* main = record.MainBuilding.empty() ? nullptr : context_.Board.GetTilesById(record.MainBuilding);
  if (main && !main->empty()) return *main;
  if (record.ZoneType != ZoneType::EMPTY) {
    TileSet zone = context_.Board.GetTilesByType(record.ZoneType);
    // An empty set of homes is returned as well, since the last line would only look for the same
    // again.
    if (!zone.empty() || record.ZoneType == ZoneType::HOME) return zone;
  }
  return context_.Board.GetTilesByType(ZoneType::HOME);
}

void Heroes::OnSetOut(std::shared_ptr<Citizen> hero) {
  const int32_t number = hero->Number();
  queued_.remove(number);
  // Comes before `makeOffer`, so that the new hero can be picked for the offer.
  wandering_.set(number, std::move(hero));
  if (pendingOffers_ <= 0 && !PickAllCitizens) return;
  // Takes one waiting offer off the count. If `makeOffer` cannot place it, it adds it again, so
  // none gets lost.
  pendingOffers_ = std::max(0, pendingOffers_ - 1);
  makeOffer();
}

void Heroes::OnReturned(const Citizen& returned) {
  const int32_t number = returned.Number();
  const auto* found = wandering_.find(number);
  // Copied before the removal, which may drop the map's own pointer: the hero must live until its
  // errands are cleared.
  const std::shared_ptr<Citizen> hero = found ? *found : nullptr;
  wandering_.remove(number);
  CheckSoon();
  if (!hero || !hero->OffersErrands()) return;
  // The hero is already out of `wandering_`, so `makeOffer` cannot choose it again.
  hero->SetErrands({});
  makeOffer();  // by another hero instead
}

// Lets a wandering hero offer errands, or else the next one to set out.
void Heroes::makeOffer() {
  const std::vector<int32_t> numbers = wandering_.keys();
  // Starts at a random hero and wraps around: with 3 heroes and a start of 2, the order is 2, 0,
  // 1.
  const auto count = static_cast<int32_t>(numbers.size()), start = context_.Random(count);
  for (int32_t i = 0; i < count; ++i) {
    Citizen& hero = *wandering_.at(numbers[static_cast<size_t>((start + i) % count)]);
    if (hero.OffersErrands()) continue;
    std::vector<std::string> errands = drawErrands(hero);
    if (!errands.empty()) return hero.SetErrands(std::move(errands));
    // Only the first hero without an offer is tried. If no errand fits that one, the offer waits
    // for the next to set out.
    break;
  }
  ++pendingOffers_;
}

std::vector<std::string> Heroes::drawErrands(const Citizen& hero) const {
  std::vector<std::pair<std::string, int32_t>> fitting;
  int32_t total = 0;
  for (const ProtoCitizenAction& errand : context_.Session.ProtoDB.GetDataByType<ProtoCitizenAction>()) {
    // A negative position means that the errand does not fit the hero's level.
    if (errand.CitizenId != hero.Data().Id || LevelPosition(errand, hero.Data().Level) < 0) continue;
    fitting.emplace_back(errand.id, EquallyWeightCitizenActions ? 1 : errand.Weight);
    total += fitting.back().second;
  }
  std::vector<std::string> drawn;
  for (int32_t i = 0; i < kMaxErrands && total > 0; ++i) {
    int32_t left = context_.Random(total);
    // With weights 3 and 1, the numbers 0 to 2 draw the first errand and 3 the second. A weight of
    // 0 is never drawn.
    const auto next = std::ranges::find_if(fitting, [&](const auto& errand) { return (left -= errand.second) < 0; });
    if (next == fitting.end()) break;
    drawn.push_back(next->first);
    // Taking out the drawn errand and its weight keeps the two errands of an offer different.
    total -= next->second;
    fitting.erase(next);
  }
  return drawn;
}

// A single number from the setting, or a random one between two.
int32_t Heroes::randomFromSetting(const char* setting, int32_t scale, int32_t otherwise) const {
  const std::vector<int32_t> limits = numbersInSetting(context_.Session.ProtoDB, setting);
  if (limits.empty()) return otherwise * scale;
  // `scale` gives finer steps than whole numbers. Limits of 5 and 8 with a scale of 100 give 500
  // to 799, as the upper limit itself is not drawn.
  return limits[0] * scale + (limits.size() > 1 ? context_.Random((limits[1] - limits[0]) * scale) : 0);
}

void Heroes::makeOffers(int32_t count) {
  CheckSoon();  // heroes may have found no route before
  const int32_t maxOffers = context_.Session.ProtoDB.SettingAsInt("heroCitizenPickMax");
  for (; count > 0; --count) {
    int32_t offers = pendingOffers_;
    // Waiting offers count like those already shown, so the sum stays within the setting and
    // within the number of wandering heroes. It is added up anew each time because `makeOffer`
    // changes it.
    for (const auto& [number, hero] : wandering_) offers += hero->OffersErrands();
    if (offers < maxOffers && offers < static_cast<int32_t>(wandering_.size())) makeOffer();
  }
  const auto seconds = static_cast<float>(randomFromSetting("heroCitizenPickDuration", 100, kUsualOfferSeconds)) / 100;
  // Drawn in hundredths of a second. The minimum of one second keeps a setting of 0 from starting
  // rounds without a pause.
  context_.Trips.Timeline.Insert(std::max(seconds, 1.0f), "CitizenPickAction", [this] { makeOffers(1); });
}

std::optional<int32_t> Heroes::GetCitizenActionTarget(const Citizen& hero, const ProtoCitizenAction& errand) {
  // Searches begin where the hero is now, not at the hero's home.
  const int32_t tileIndex = TileUnder(hero.Sample().position).index;
  if (errand.Type == CitizenActionType::SELF) return tileIndex;
  const RouteMapPtr routes = context_.Trips.Routing.Route(tileIndex);
  if (errand.Type == CitizenActionType::RANDOM_BUILDING) {
    const std::vector<int32_t> targets = context_.Board.GetDeliveryTargets(errand.TargetTag).items();
    const RoutingCoord* target =
        RoutingSystem::SelectTarget(*routes, targets, context_.Random(RoutingSystem::kRandomRange));
    return target ? std::optional(target->coord) : std::nullopt;
  }
  const TileSet* buildings = errand.Type == CitizenActionType::SPECIFIC_BUILDING
                                 ? context_.Board.GetTilesById(errand.TargetBuilding)
                                 : nullptr;
  if (!buildings) return std::nullopt;
  const std::vector<int32_t> tiles = buildings->items();
  // Takes the first reachable building from a random start, so that the same one is not always
  // preferred.
  const auto count = static_cast<int32_t>(tiles.size()), start = context_.Random(count);
  for (int32_t i = 0; i < count; ++i) {
    const int32_t target = tiles[static_cast<size_t>((start + i) % count)];
    if (routes->contains(target)) return target;
  }
  return std::nullopt;
}

// The hero leaves the current trip and runs to the target.
bool Heroes::ExecuteCitizenAction(Citizen& hero, const ProtoCitizenAction& errand) {
  // Asked just once, since another call may draw a different target: the action and the way must
  // agree.
  const std::optional<int32_t> target = GetCitizenActionTarget(hero, errand);
  if (!target) return false;
  // `game::` is needed, as this method hides the action of the same name.
  context_.Commit(std::make_shared<game::ExecuteCitizenAction>(errand.id, hero.Number(), *target, base::offsetNow()));
  hero.SetErrands({});
  const RoutingCoord* route = context_.Trips.Routing.Route(TileUnder(hero.Sample().position).index)->find(*target);
  // Without a route the hero stays on the current trip, but the errand is committed and the result
  // is still true.
  if (route) hero.Reroute({route->Walk(), {}, {}});
  return true;
}

// Also works during a visit, as the hero belongs to the player.
void Heroes::Collect(int32_t errandNumber, std::function<void()> onEnd) {
  // Needs only the errand's number and leaves `wandering_` and the offers as they are.
  CommitDetached(context_.Session.Processor, std::make_shared<CollectCitizenAction>(errandNumber, base::offsetNow()),
                 std::move(onEnd));
}

}  // namespace game
