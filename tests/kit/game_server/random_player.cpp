/*
 * Makes one random player action at a time from a fixed table of small functions. anyAction
 * bundles the save, the records, the time and the random source, picks a table entry and lets it
 * draw its own values, and picks again when making the action throws BadArgument. Actions are only
 * made here, not run. Many arguments come from what the save holds and others are invented, so the
 * game has both sensible and senseless requests to judge. actionsToChoose reads the class names
 * from the same table, so an entry added there shows up in both.
 */
#include "tests/kit/game_server/random_player.h"

#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/loot.h"
#include "game/data/records/project.h"
#include "game/data/records/tutorial.h"
#include "game/transactions/actions/accept_terms_of_service.h"
#include "game/transactions/actions/acknowledge_contest.h"
#include "game/transactions/actions/acknowledge_minigame_result.h"
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/actions/advance_population.h"
#include "game/transactions/actions/app_rating.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/buy_inventory_item.h"
#include "game/transactions/actions/change_player_locale.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/actions/chest_claim.h"
#include "game/transactions/actions/collect_bank.h"
#include "game/transactions/actions/collect_citizen_action.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/collect_critter.h"
#include "game/transactions/actions/collect_tap_to_collect_currency.h"
#include "game/transactions/actions/complete_daily_task.h"
#include "game/transactions/actions/complete_dynamic_quest.h"
#include "game/transactions/actions/complete_ftue.h"
#include "game/transactions/actions/complete_project.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/emit_population.h"
#include "game/transactions/actions/ensure_ftue_flags_set.h"
#include "game/transactions/actions/execute_citizen_action.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/actions/merge_tiles.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/refresh_daily_tasks.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/set_last_seen_rank.h"
#include "game/transactions/actions/set_minigame_result.h"
#include "game/transactions/actions/start_dynamic_quest.h"
#include "game/transactions/actions/train_citizen.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/actions/upgrade_building.h"
#include "game/transactions/actions/upgrade_caps.h"
#include "game/transactions/actions/view_project.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/wander_citizen.h"

namespace kit {

using namespace game;

namespace {

// The one city that the makers act on. World::createPlayer makes it under the same id.
constexpr const char* kCity = "0";

// The data that an action is made from.
struct RandomArguments {
  // These are references, so the bundle must not outlive the call that builds it. anyAction keeps
  // it on its stack.
  base::Random& random;
  const PlayerBlob& blob;
  const IProtoDatabase& db;
  const base::OffsetDate& now;
  const CityData& cityData;

  // The upper end is excluded: a count of 3 gives 0, 1 or 2. A count of 0 or less is raised to 1
  // and gives 0, so a caller that indexes with the result must still check for an empty list
  // itself.
  int32_t randomBelow(int32_t count) const { return random.between(0, std::max(count, 1)); }
  template <class T>
  std::string id() const {
    // Every record of the type is equally likely. Without records the id is "none", which still
    // makes an action, just one that names nothing real.
    const auto records = db.GetDataByType<T>();
    return records.empty() ? "none"
                           : records[static_cast<size_t>(randomBelow(static_cast<int32_t>(records.size())))].id;
  }
  // Most tiles are empty, so it looks several times for a building.
  int32_t tile() const {
    // Keys are drawn with replacement, so this improves the odds but promises nothing. If nine
    // tiles in ten are empty, all eight looks miss with a chance of 0.9^8, about 43 percent, and
    // the last empty tile is returned. A city without tiles gives the starting value of found.
    const auto keys = cityData.TileDict.Keys();
    int32_t found = 32896;
    for (int i = 0; i < 8 && !keys.empty(); ++i) {
      found = keys[static_cast<size_t>(randomBelow(static_cast<int32_t>(keys.size())))];
      if (cityData.TileDict[found]->Id != TileData::kEmptyPlotId) break;
    }
    return found;
  }
  TileCoordinates randomPlace() const { return TileCoordinates(tile()); }
  int32_t citizen() const {
    // Number is what the actions expect, not the position in the list. A save without citizens
    // gives 0.
    return blob.Citizens.Count() ? blob.Citizens[randomBelow(blob.Citizens.Count())]->Number : 0;
  }
  const char* currency() const {
    static constexpr const char* all[] = {"Coin", "EPYellow", "EPGreen", "EPViolet", "EPPink", "EPWhite"};
    // The 6 must match the length of the list above; a currency added there is not drawn until the
    // number grows too.
    return all[randomBelow(6)];
  }
  // None, as in older versions, or up to two hours ago.
  base::OffsetDate paidUntil() const {
    // Two draws in three give a time. Dividing by 7.0 makes fractions of a second: a draw of 100
    // lies about 14.29 seconds back, and the largest, 7199, about 1028 seconds. The third case is
    // a default date, which stands for none.
    return randomBelow(3) ? now.plusSeconds(-randomBelow(7200) / 7.0) : base::OffsetDate();
  }
  // Amounts run from -20 to 179. One in ten is negative, so actions also meet payloads that no
  // honest game would send.
  std::vector<CurrencyPair> randomPayload() const { return {{currency(), randomBelow(200) - 20}}; }

  // Several tiles that hold the same building, so that merges succeed now and then.
  std::pair<std::string, std::vector<int32_t>> randomTwins() const {
    // Both parts of the result belong together: the id, and tiles that held it when the save was
    // read. The list may have a single tile, too few for a merge.
    std::string id;
    // Each try calls tile(), which itself looks up to eight times. If all 20 fail, id stays empty
    // or the id of an empty plot, and the loop below collects tiles with that id instead.
    for (int i = 0; i < 20 && (id.empty() || id == TileData::kEmptyPlotId); ++i)
      id = cityData.TileDict[tile()]->Id.value_or("");
    std::vector<int32_t> found;
    for (const auto& [index, held] : cityData.TileDict) {
      // The limit is drawn anew for each matching tile. The first two always fit, since it is at
      // least 2; with five found, a sixth needs a draw of 4, one chance in five; a seventh never
      // fits. A tile that is turned down does not end the search, so later matches get their own
      // draw.
      if (held->Id == id && found.size() < static_cast<size_t>(2 + randomBelow(5))) found.push_back(index);
    }
    return {id, found};
  }
};

template <class T, class... A>
std::shared_ptr<T> makeAction(A&&... arguments) {
  // Returning a pointer to the exact class, not to the base class, is what lets ActionMaker read
  // the class from the function's return type.
  return std::make_shared<T>(std::forward<A>(arguments)...);
}

// From a function that returns one class of action.
struct ActionMaker {
  // Takes a lambda for its type alone; the value is ignored and a new one is made with Make() at
  // each call. That works only for lambdas without captures, so a maker must get everything from
  // its arguments. The constructor is not explicit, so that the table can list bare lambdas.
  template <class Make>
  constexpr ActionMaker(Make)
      : type(&base::typeOf<typename std::invoke_result_t<Make, const RandomArguments&>::element_type>),
        make([](const RandomArguments& args) -> TransactionPtr { return Make()(args); }) {}

  // A function and not a reference, so the type is looked up when someone asks and not while the
  // table is built.
  const base::Type& (*type)();
  TransactionPtr (*make)(const RandomArguments& args);
};
// Each entry has the same chance to be picked. VisitCity stands here twice, once plain and once
// with a visitor's actions, and so comes up twice as often as a class with one entry. A new action
// needs only a new lambda that returns makeAction of its class.
constexpr ActionMaker kMakers[] = {
    [](const RandomArguments&) { return makeAction<AcceptTermsOfService>(); },
    [](const RandomArguments& args) {
      // The current contest or one of the two before it: if the current number is 10, this gives
      // 10, 9 or 8.
      return makeAction<AcknowledgeContest>(AcknowledgeContest::GetContestNum(args.now) - args.randomBelow(3),
                                            args.randomBelow(20), args.now);
    },
    [](const RandomArguments& args) { return makeAction<AcknowledgeMinigameResult>(kCity, "Pachinko", args.now); },
    [](const RandomArguments& args) { return makeAction<AcknowledgeVisit>(kCity, args.randomPlace(), 20000000002); },
    [](const RandomArguments& args) {
      return makeAction<AddMilestoneStatFlag>("Milestone" + std::to_string(args.randomBelow(5)));
    },
    [](const RandomArguments&) { return makeAction<AdvancePopulation>(kCity); },
    [](const RandomArguments& args) { return makeAction<AppRating>("Android", "1.0", args.now); },
    [](const RandomArguments& args) {
      // Drawn once and kept, because x and y must come from the same tile. Two calls would mix the
      // coordinates of two places.
      const TileCoordinates tile = args.randomPlace();
      // One draw decides both the payload and IsReward: a reward has an empty payload, anything
      // else a random one.
      const bool leavesSurplus = args.randomBelow(2) == 1;
      const auto action = makeAction<BankTapToCollectCurrency>(
          kCity,
          std::vector{ModifyTapToCollectBankAction{tile.x, tile.y,
                                                   leavesSurplus ? std::vector<CurrencyPair>() : args.randomPayload()}},
          BankTapToCollectCurrency::CollectReason::NORMAL, args.now);
      action->IsReward = leavesSurplus;
      action->PaidUntil = args.paidUntil();
      return action;
    },
    [](const RandomArguments& args) {
      // The amount runs from 0 to 3, so buying nothing is tried too.
      return makeAction<BuyInventoryItem>(args.id<ProtoInventoryItem>(), args.randomBelow(4));
    },
    [](const RandomArguments& args) { return makeAction<ChangePlayerLocale>(args.randomBelow(2) ? "en_US" : "de_DE"); },
    [](const RandomArguments& args) {
      // Three names in four are Mina0 to Mina8; the fourth is a name with a space and no digit.
      return makeAction<ChangePlayerName>(
          args.randomBelow(4) ? "Mina" + std::to_string(args.randomBelow(9)) : "the mayor", "en");
    },
    [](const RandomArguments& args) {
      // Takes the first granted chest. Without one, or with a null entry, it claims "none".
      return makeAction<ChestClaim>(
          args.blob.GrantedChests.Count() ? args.blob.GrantedChests[0].value_or("none") : "none", args.now);
    },
    [](const RandomArguments& args) { return makeAction<CollectBank>(kCity, args.now); },
    [](const RandomArguments& args) { return makeAction<CollectCitizenAction>(args.randomBelow(10), args.now); },
    [](const RandomArguments& args) {
      // The draw of 0, 1 or 2 is cast straight to the reason, so it follows the numbering of the
      // enum.
      const auto action = makeAction<CollectCityCurrency>(
          kCity, CollectCityCurrency::CollectReason(args.randomBelow(3)), args.randomPayload(), args.now);
      action->PaidUntil = args.paidUntil();
      return action;
    },
    [](const RandomArguments& args) {
      const TileCoordinates tile = args.randomPlace();
      return makeAction<CollectCritter>(kCity, tile.x, tile.y, args.id<ProtoCritter>(), args.randomBelow(2) == 1);
    },
    [](const RandomArguments& args) {
      return makeAction<CollectTapToCollectCurrency>(kCity, args.randomPlace(), args.now);
    },
    [](const RandomArguments& args) { return makeAction<CompleteDailyTask>(args.randomBelow(4) - 1, args.now); },
    [](const RandomArguments& args) { return makeAction<CompleteDynamicQuest>(args.blob, args.now); },
    [](const RandomArguments& args) { return makeAction<CompleteFTUE>(args.id<ProtoFTUE>()); },
    [](const RandomArguments& args) {
      return makeAction<CompleteProject>(args.id<ProtoProjectSchedule>(), args.id<ProtoProject>(), args.now);
    },
    [](const RandomArguments& args) {
      return makeAction<ConsumeCityVisits>(kCity, args.cityData.Salt, args.randomBelow(100), args.now);
    },
    [](const RandomArguments& args) {
      // One to five people and two tiles, drawn separately, so both may be the same tile.
      return makeAction<EmitPopulation>(kCity, 1 + args.randomBelow(5), std::vector<int32_t>{args.tile(), args.tile()});
    },
    [](const RandomArguments&) { return makeAction<EnsureFTUEFlagsSet>(); },
    [](const RandomArguments& args) {
      return makeAction<ExecuteCitizenAction>(args.id<ProtoCitizenAction>(), args.citizen(), args.tile(), args.now);
    },
    [](const RandomArguments& args) {
      // Only nine purchase names exist, so ten of these actions are sure to repeat one, and a
      // purchase arrives a second time.
      return makeAction<GrantPurchasedGoods>("purchase" + std::to_string(args.randomBelow(9)),
                                             args.id<ProtoInAppPurchase>(), "web", args.now);
    },
    [](const RandomArguments& args) { return makeAction<IncrementSessionCount>(args.now); },
    [](const RandomArguments& args) {
      const auto [id, tiles] = args.randomTwins();
      return makeAction<MergeTiles>(kCity, id, tiles);
    },
    [](const RandomArguments& args) {
      ModifyCityAction action;
      const TileCoordinates tile = args.randomPlace();
      // The y of the tile coordinates is the Z of the action. X, Z and the index in the data all
      // come from one draw and name the same place.
      action.X = tile.x, action.Z = tile.y;
      // Two in three are the basic home, the rest any building record. As tile() prefers built
      // tiles, many of these land where something already stands.
      action.Data = std::make_shared<TileData>(args.randomBelow(3) ? "BuildingHomeBasic_0" : args.id<ProtoBuilding>(),
                                               tile.index);
      return makeAction<ModifyCity>(kCity, std::vector{action});
    },
    [](const RandomArguments& args) { return makeAction<NewCity>(kCity, args.now); },
    [](const RandomArguments&) { return makeAction<NewPlayer>(true); },
    [](const RandomArguments& args) {
      const TileCoordinates tile = args.randomPlace();
      return makeAction<PaintBuilding>(kCity, tile.x, tile.y, "palette_shop_sunny");
    },
    [](const RandomArguments& args) { return makeAction<RefreshDailyTasks>(args.now); },
    [](const RandomArguments& args) {
      return makeAction<SetBlobFlag>("Flag" + std::to_string(args.randomBelow(9)), args.randomBelow(3));
    },
    [](const RandomArguments& args) {
      return makeAction<SetCityCurrencyPerHour>(kCity, args.randomPayload(), args.now);
    },
    [](const RandomArguments& args) {
      return makeAction<SetLastSeenRank>(AcknowledgeContest::GetContestNum(args.now), args.randomBelow(20));
    },
    [](const RandomArguments& args) {
      // Either 0 or the id of a player other than World's own, whose id is 20000000001.
      return makeAction<SetMinigameResult>(args.randomBelow(2) ? 0 : 20000000002, kCity, "Pachinko",
                                           std::vector<MinigameResult>{{args.currency(), args.randomBelow(9)}});
    },
    [](const RandomArguments& args) { return makeAction<StartDynamicQuest>(args.db, args.blob); },
    [](const RandomArguments& args) {
      // The two may be the same citizen, and both are 0 when the save has none.
      return makeAction<TrainCitizen>(std::vector<int32_t>{args.citizen(), args.citizen()});
    },
    [](const RandomArguments& args) {
      const auto* cityRecord = args.db.GetDataByTypeAndId<ProtoCity>(CityData::GetCityProtoDataIdFromCityId(kCity));
      const auto& land = cityRecord->Subdivisions;
      // Four in five name real land, the rest "sea". The check for empty land must stay:
      // randomBelow(0) gives 0, and land[0] would not exist.
      const bool any = !land.empty() && args.randomBelow(5) > 0;
      const std::string id =
          any ? land[static_cast<size_t>(args.randomBelow(static_cast<int32_t>(land.size())))].SubdivisionId : "sea";
      return makeAction<UnlockLandSubdivision>(kCity, id);
    },
    [](const RandomArguments& args) {
      const TileCoordinates tile = args.randomPlace();
      return makeAction<UpgradeBuilding>(kCity, tile.x, tile.y);
    },
    [](const RandomArguments&) { return makeAction<UpgradeCaps>(kCity); },
    [](const RandomArguments& args) { return makeAction<ViewProject>(args.id<ProtoProjectSchedule>()); },
    [](const RandomArguments& args) { return makeAction<VisitCity>(20000000002, kCity, args.now); },
    [](const RandomArguments& args) {
      const TileCoordinates tile = args.randomPlace();
      // VisitNum comes from the save, so the visit follows on from what the player has done so
      // far.
      return makeAction<VisitCity>(20000000002, kCity, 7, std::vector<VisitCityAction>{{tile.x, tile.y, "like"}},
                                   args.blob.VisitNum, args.now);
    },
    [](const RandomArguments& args) { return makeAction<WanderCitizen>(args.citizen(), args.tile()); },
};

}  // namespace

TransactionPtr anyAction(base::Random& random, const PlayerBlob& blob, const IProtoDatabase& db,
                         const base::OffsetDate& now) {
  // The save must already hold city "0", since the reference to its data is taken before anything
  // is drawn.
  const RandomArguments randomArguments{random, blob, db, now, *blob.Cities[kCity]};
  while (true) {
    try {
      // A rejected draw starts over with a new entry as well as new arguments, so a maker that
      // cannot work at the moment does not block the others. Exceptions other than BadArgument
      // reach the caller.
      return kMakers[random.between(0, static_cast<int32_t>(std::size(kMakers)))].make(randomArguments);
    } catch (const base::BadArgument&) {
      // The game does not offer this action now.
    }
  }
}

std::set<std::string_view> actionsToChoose() {
  std::set<std::string_view> names;
  // The set merges the two VisitCity entries into one name. It holds views, not copies, so it
  // relies on the type objects to keep their names.
  for (const ActionMaker& maker : kMakers) names.insert(maker.type().shortName());
  return names;
}

}  // namespace kit
