/*
 * Runs an in-process backend on a small experiments file and asks it for variants as a logged-in
 * player. The first test follows one assignment from the client's answer, through the backend's
 * own view of it, to the event that reports it. The second asks the backend directly how a hundred
 * players are spread over two experiments. The file has to be written before the backend is made,
 * which gets its path as an option.
 */
#include <gtest/gtest.h>

#include <set>

#include "backend/services/experiments.h"
#include "backend/services/table.h"
#include "base/io/files.h"
#include "sdk/services/experiments/experiments_client.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(Experiments, AreAssignedAndReported) {
  const base::TempFolder folder;
  base::writeFile(folder.file("experiments.json"),
                  R"({"roads":{"variants":["A","B"],"variables":{"A":{"price":7},"B":{"price":8}}}})");
  backend::Backend backend({.experiments = folder.file("experiments.json")}, backend::allServices());
  const kit::Player anna(backend, 20000000001);
  AbexService service(anna.connection.client);
  // The empty name gets no entry, so two of the three remain, and the unknown one carries its own
  // error without failing the whole call.
  const auto assigned =
      anna.wait(service.Assignments({"roads", "", "unknown"}, {}, {}, AbexEnvironment::Production, false, ""));
  const auto& assignments = assigned.SuccessValue();
  ASSERT_EQ(assignments.size(), 2u);
  EXPECT_EQ(assignments.at("unknown").ErrorValue(), AssignmentError::ExperimentDoesNotExist);
  const AbexAssignment roads = assignments.at("roads").SuccessValue();
  // Variables arrive as text although the file holds numbers: 7 is read as "7".
  EXPECT_EQ(roads.Variables.at("price"), roads.Variant == "A" ? "7" : "8");
  EXPECT_EQ(roads.Experiment, "roads");
  base::OptText gameWide;
  backend.loop().call([&] { gameWide = backend.find<backend::Experiments>()->variantsOf(anna.pid.ToString()); });
  EXPECT_EQ(*gameWide, R"({"roads":")" + roads.Variant + R"("})") << "the game server must use the same variant";

  // The payload has to be the one that came with the assignment. A made-up one fails its own
  // event, while the call and the other event succeed.
  const auto logged = anna.wait(
      service.LogEvents({{"roads", AbexEventType::View, *roads.Payload}, {"other", AbexEventType::Result, "forged"}},
                        {}, AbexEnvironment::Production, ""));
  EXPECT_TRUE(logged.SuccessValue().at("roads").IsSuccessful());
  EXPECT_EQ(logged.SuccessValue().at("other").ErrorValue(), LogEventError::InvalidEventPayloadMac);
  // Anna's token does not let her ask for the variants of another player.
  EXPECT_FALSE(
      anna.wait(service.Assignments({"roads"}, {}, Qid(int64_t{20000000002}), AbexEnvironment::Production, false, ""))
          .IsSuccessful());
}

// Otherwise the first group would always be the same players, and the results could not be told apart.
TEST(Experiments, EachAssignsThePlayersIndependently) {
  const base::TempFolder folder;
  base::writeFile(folder.file("experiments.json"),
                  R"({"roads":{"variants":["A","B"]},"prices":{"variants":["A","B"]}})");
  backend::Backend backend({.experiments = folder.file("experiments.json")}, backend::allServices());
  std::set<std::string> groups;
  backend.loop().call([&] {
    for (int i = 0; i < 100; ++i)
      groups.insert(backend.find<backend::Experiments>()->variantsOf(std::to_string(20000000001 + i)).value());
  });
  // Two experiments of two variants give four combinations. If the choice hung on the player
  // alone, there would be just two groups, such as A with A and B with B.
  EXPECT_EQ(groups.size(), 4u);
}

}  // namespace
}  // namespace sdk
