#include <gtest/gtest.h>

#include "backend/services/experiments.h"
#include "backend/services/table.h"
#include "base/io/files.h"
#include "sdk/services/csreport/csreport_client.h"
#include "sdk/services/experiments/experiments_client.h"
#include "tests/kit/connection/connection.h"

namespace sdk {
namespace {

class Asked : public testing::Test {
 protected:
  Asked() {
    base::writeFile(folder_.file("experiments.json"),
                    R"({"roads":{"variants":["A","B"],"variables":{"A":{"price":7},"B":{"price":8}}}})");
    backend_.emplace(backend::Options{.experiments = folder_.file("experiments.json")}, backend::allServices());
    backend_->loop().call([&] { backend_->tokens().allow("mine", anna_.ToString()); });
    line_.emplace(backend_->url());
    line_->login("mine", anna_);
  }
  const Pid anna_{int64_t{20000000001}};
  const base::TempFolder folder_;
  std::optional<backend::Backend> backend_;
  std::optional<kit::Connection> line_;
};

TEST_F(Asked, ExperimentsAreAssignedAndToldOf) {
  AbexService service(line_->client);
  const auto assigned =
      line_->wait(service.Assignments({"roads", "", "unknown"}, {}, {}, AbexEnvironment::Production, false, ""));
  const auto& all = assigned.SuccessValue();
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all.at("unknown").ErrorValue(), AssignmentError::ExperimentDoesNotExist);
  const AbexAssignment roads = all.at("roads").SuccessValue();
  EXPECT_EQ(roads.Variables.at("price"), roads.Variant == "A" ? "7" : "8");
  base::OptText gameWide;
  backend_->loop().call([&] { gameWide = backend_->find<backend::Experiments>()->VariantsOf(anna_.ToString()); });
  EXPECT_EQ(*gameWide, R"({"roads":")" + roads.Variant + R"("})") << "the game server says the same";

  const auto logged = line_->wait(
      service.LogEvents({{"roads", AbexEventType::View, *roads.Payload}, {"other", AbexEventType::Result, "forged"}},
                        {}, AbexEnvironment::Production, ""));
  EXPECT_TRUE(logged.SuccessValue().at("roads").IsSuccessful());
  EXPECT_EQ(logged.SuccessValue().at("other").ErrorValue(), LogEventError::InvalidEventPayloadMac);
  EXPECT_FALSE(
      line_->wait(service.Assignments({"roads"}, {}, Qid(int64_t{20000000002}), AbexEnvironment::Production, false, ""))
          .IsSuccessful());
}

TEST_F(Asked, ComplaintsReachSupport) {
  CsReportService service(line_->client);
  const PlayerReport report{Qid(int64_t{20000000002}), {CategoryCode::Spam}, "chat", "always the same"};
  EXPECT_FALSE(line_->wait(service.Create(report)).SuccessValue().empty());
  EXPECT_EQ(backend_->received("reports").at(0)["categoryCodes"], base::Value::list({5}));
  EXPECT_TRUE(line_->wait(service.Create(imageReport(report.QidToReport, {}, "http://x/y"))).IsSuccessful());
  PlayerReport blind = report;
  blind.Service = PlayerReport::Image;
  EXPECT_EQ(line_->wait(service.Create(blind)).ErrorValue(), CreateError::PreconditionFailure);
}

}  // namespace
}  // namespace sdk
