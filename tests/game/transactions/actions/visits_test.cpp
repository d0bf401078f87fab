/*
 * Follows a like from the visitor to the host. VisitCity adds an entry to the host's text for the
 * current week, ConsumeCityVisits reads that text from a stored offset and turns entries into
 * marks on tiles, and AcknowledgeVisit takes a mark away again. Several tests skip the first step
 * and put ready entries into the text storage. The offset counts characters and is kept in the
 * city together with a week, so the tests check both against repeated, shortened and unreadable
 * texts.
 */
#include "game/transactions/actions/acknowledge_visit.h"
#include "game/transactions/actions/consume_city_visits.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "tests/game/transactions/actions/action_town.h"

namespace game {
namespace {

using enum TransactionResultType;

struct Visits : ActionTown {
  // Zero is the week of kNoon, 1 the week before it and -1 the week after it, since the number is
  // subtracted.
  sdk::BlobId text(int32_t weeksAgo = 0) const {
    return {player.Value(), VisitText::BlobName("0", VisitText::Week(kNoon) - weeksAgo)};
  }
  // A tile is printed even if its list of visits is empty, so an empty result proves that the tile
  // itself has left the map.
  std::string marks() const {
    std::string text;
    for (const auto& [index, visits] : cityData->VisitData) {
      text += std::to_string(index) + ":";
      for (const TileVisit& visit : *visits)
        text += " " + std::to_string(visit.Visitor) + " " + visit.Data.value_or("-");
      text += ", ";
    }
    return text;
  }
};

TEST(Visits, AVisitorsLikeBecomesAMarkForTheHost) {
  Visits town;  // the player visits their own city, so that both sides share one storage
  town.blob.VisitNum = 2;
  town.blob.VisitWeek = VisitText::Week(kNoon);
  VisitCity visit(42, "0", 7, {{4, -2, "like"}}, 0, kNoon);
  EXPECT_EQ(town.run(visit)->ResultType, Success);
  // This entry is 19 characters long, and that length is the end offset given to ConsumeCityVisits
  // below.
  EXPECT_EQ(town.services.texts.at(town.text()), "~1|7|1|42|4,-2,like");
  EXPECT_EQ(town.blob.VisitNum, 3);
  EXPECT_EQ(town.run(visit)->ResultType, Success);
  EXPECT_EQ(town.services.texts.at(town.text()).size(), 19u) << "the same visit must be written only once";

  EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 19, kNoon)), Success);
  // The tile numbers here fit (first + 128) * 256 + (second + 128): (4, -2) gives 132 * 256 + 126
  // = 33918, and (0, 0) gives 32896.
  EXPECT_EQ(town.marks(), "33918: 42 like, ");
  EXPECT_EQ(town.cityData->VisitIndex, 19);
  EXPECT_EQ(town.code(AcknowledgeVisit("0", TileCoordinates(4, -2), 41)), Success);
  EXPECT_EQ(town.marks(), "33918: 42 like, ");
  EXPECT_EQ(town.code(AcknowledgeVisit("0", TileCoordinates(4, -2), 42)), Success);
  EXPECT_EQ(town.marks(), "");

  EXPECT_THROW(VisitCity(42, "0", 7, {{0, 0, "a|b"}}, 0, kNoon), base::BadArgument);
  // Assigning the field goes round the constructor's check, so the run has to test the data again,
  // and it reports a result instead of throwing.
  visit.Actions[0].Data = "a~b";
  EXPECT_EQ(town.run(visit)->ResultType, InvalidVisitAction) << "the invalid text may also arrive over the network";
}

TEST(Visits, AreReadOnceUpToWhereTheCallerHasSeenThem) {
  Visits town;
  const auto consume = [&](int32_t index) { EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, index, kNoon)), Success); };
  town.services.texts.set(town.text(1), "~1|7|1|1|0,0,old");
  // Apart from the two likes of visitor 2, one mark below counts: 0,0,e of visitor 4. Entries are
  // dropped for a first field other than 1, a second other than 7, or visitor 0. A single mark is
  // dropped for a bad coordinate, a surplus comma or an absent text, while its neighbours still
  // count.
  town.services.texts.set(town.text(),
                          "~1|7|1|2|0,0,a~1|7|1|2|0,0,a~1|6|1|3|0,0,salt~2|7|1|3|0,0,version~~1|7|x|4|1,x,b|0,0,c,d|0,"
                          "0,e|0,0,~1|7|1|0|0,0,nobody");
  // Fourteen characters are exactly the first entry of this week. Last week's text is read as
  // well, and its mark comes first.
  consume(14);
  EXPECT_EQ(town.marks(), "32896: 1 old 2 a, ");
  EXPECT_EQ(town.cityData->VisitIndex, 14);
  consume(10);
  EXPECT_EQ(town.cityData->VisitIndex, 14) << "an index that was already read must not take anything";
  consume(1000);
  // An end beyond the text is harmless. The second, equal like of visitor 2 counts here because
  // the first was taken by an earlier call; within one call two equal entries become one.
  EXPECT_EQ(town.marks(), "32896: 1 old 2 a 2 a 4 e, ");
  consume(1000);
  EXPECT_EQ(town.marks(), "32896: 1 old 2 a 2 a 4 e, ");

  town.services.texts.set(town.text(-1), "~1|7|1|5|0,0,new");
  EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1000, kNoon.plusSeconds(604800))), Success);
  EXPECT_EQ(town.marks(), "32896: 1 old 2 a 2 a 4 e 5 new, ") << "last week's visits must not be applied again";
}

TEST(Visits, MarksOfAnotherWeekStayUnlessTheClockWasAhead) {
  constexpr int32_t kFuture = 1'000'000;
  const struct {
    int32_t readUntil;
    const char* marks;
  } rows[] = {{VisitText::Week(kNoon) + 1, ""}, {kFuture, "32896: 2 a, "}};
  for (const auto& row : rows) {
    Visits town;
    town.services.texts.set(town.text(), "~1|7|1|2|0,0,a");
    // A stored week that is one ahead is believed, so this week's text is left alone. A value as
    // far off as kFuture is not, and the text is read after all.
    town.cityData->VisitWeek = row.readUntil;
    EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1000, kNoon)), Success);
    EXPECT_EQ(town.marks(), row.marks) << row.readUntil;
  }
}

TEST(Visits, CountOnceAndAreLookedAtOneByOne) {
  Visits town;
  const std::string likes = "~1|7|1|2|0,0,a";
  town.services.texts.set(town.text(), likes + likes + "~1|7|1|3|0,0,b~1|7|1|4|0,0,c");
  EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1000, kNoon)), Success);
  EXPECT_EQ(town.marks(), "32896: 2 a 3 b 4 c, ") << "a visit that was sent twice is one";
  EXPECT_EQ(town.code(AcknowledgeVisit("0", TileCoordinates(0, 0), 3)), Success);
  EXPECT_EQ(town.marks(), "32896: 2 a 4 c, ");
}

// So many have come that the server has dropped the oldest visits.
TEST(Visits, AreReadAgainFromAListThatBecameShorter) {
  Visits town;
  const auto consume = [&] { EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1000, kNoon)), Success); };
  town.services.texts.set(town.text(), "~1|7|1|2|0,0,a~1|7|1|3|0,0,b");
  consume();
  // Two entries have moved the offset to 28, but this text has 14 characters. An offset beyond the
  // end means that reading starts again from the beginning.
  town.services.texts.set(town.text(), "~1|7|1|4|0,0,c");
  consume();
  EXPECT_EQ(town.marks(), "32896: 2 a 3 b 4 c, ");
  town.services.texts.set(town.text(), "");
  consume();
  EXPECT_EQ(town.cityData->VisitIndex, 14) << "the list is only unreadable at the moment";
}

// Or the save would grow until the server takes nothing more.
TEST(Visits, StrangersCannotFillTheSave) {
  Visits town;
  const auto visit = [](int visitor, int marks, const std::string& mark) {
    std::string entry = "~1|7|1|" + std::to_string(visitor);
    for (int i = 0; i < marks; ++i) entry += "|" + std::to_string(i % 10) + ",0," + mark;
    return entry;
  };
  // Modest visitors stand at the very beginning and end, with ten strangers of 1000 marks apiece
  // between them. Visitor 2 must not lose out by coming last.
  std::string text = visit(1, 3, "first") + visit(9, 5, std::string(100, 'x'));
  for (int stranger = 100; stranger < 110; ++stranger) text += visit(stranger, 1000, "a");
  town.services.texts.set(town.text(), text + visit(2, 3, "last"));
  EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1'000'000, kNoon)), Success);
  std::map<int64_t, int> count;
  for (const auto& [tile, visits] : town.cityData->VisitData) {
    for (const TileVisit& entry : *visits) ++count[entry.Visitor];
  }
  EXPECT_EQ(count[1], 3);
  EXPECT_EQ(count[2], 3);
  EXPECT_EQ(count[9], 0);
  EXPECT_GT(count[105], 100);
  EXPECT_LT(count[105], 301);
}

// A visitor could name any number of other places, and fill the host's save with them.
TEST(Visits, CountOnlyOnTilesOfTheBoard) {
  Visits town;
  // Both coordinates run from -128 to 127. Beyond that the numbers would collide: (0, -129) would
  // give 32767, the same as (-1, 127).
  town.services.texts.set(town.text(), "~1|7|1|5|127,-128,like|128,0,like|0,-129,like|2000000000,5,like");
  EXPECT_EQ(town.code(ConsumeCityVisits("0", 7, 1000, kNoon)), Success);
  EXPECT_EQ(town.cityData->VisitData.Count(), 1);
}

// The connection breaks as the visitor leaves: the likes wait on the device, and the server writes them.
TEST(Visits, KeepTheirLikesWhereTheHostsTextCannotBeRead) {
  Visits town;
  town.services.silent = true;
  const VisitCity visit(42, "0", 7, {{4, -2, "like"}}, 0, kNoon);
  EXPECT_EQ(town.code(visit), Success);
  EXPECT_EQ(town.blob.VisitNum, 1);
  EXPECT_TRUE(town.services.texts.empty()) << "a device that retries would write it twice";
  const TransactionContext server{{.ClientServer = ClientServerType::Server,
                                   .PrimaryPid = &town.player,
                                   .DeviceId = &town.device,
                                   .ProtoDB = &town.db,
                                   .ServiceLocator = &town.services}};
  OperationLog log;
  OperationContext operation(log, server);
  VisitCity arrived = visit;
  EXPECT_THROW(ActionTown::fetch(arrived, operation).value(), base::Error) << "on the server it would be written twice";
  EXPECT_THROW(town.run(ConsumeCityVisits("0", 7, 19, kNoon)), base::Error) << "the likes would be lost";
}

TEST(Visits, HostsStayRememberedForAWeek) {
  Visits town;
  const auto visit = [&](int64_t host, double seconds) {
    EXPECT_EQ(town.code(VisitCity(host, "0", 7, {{0, 0, "like"}}, 0, kNoon.plusSeconds(seconds))), Success);
  };
  visit(1, 0);
  visit(2, 1);
  visit(3, 604800);
  EXPECT_EQ(town.blob.LastVisitTimes.keys(), (std::vector<int64_t>{1, 2, 3}));
  // Host 1 was visited 604801 seconds ago and is forgotten, while host 2 is exactly one week back
  // and stays.
  visit(4, 604801);
  EXPECT_FALSE(town.blob.LastVisitTimes.contains(1));
  EXPECT_TRUE(town.blob.LastVisitTimes.contains(2));
  visit(4, 300000);  // another device reports an earlier one
  EXPECT_EQ(town.blob.LastVisitTimes.at(4), kNoon.plusSeconds(604801)) << "the player could like it again too early";
}

}  // namespace
}  // namespace game
