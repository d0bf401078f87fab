/*
 * Sends complaints about a player through the report service, compares what the backend received
 * with what was given, and checks that an image report without an image is refused.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "sdk/services/csreport/csreport_client.h"
#include "tests/kit/connection/player.h"

namespace sdk {
namespace {

TEST(Complaints, ReachSupport) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player anna(backend, 20000000001);
  CsReportService service(anna.connection.client);
  const PlayerReport report{Qid(int64_t{20000000002}), {CategoryCode::Spam}, "chat", "always the same"};
  EXPECT_FALSE(anna.wait(service.Create(report)).SuccessValue().empty());
  // The category Spam travels as the number 5, inside a list.
  EXPECT_EQ(backend.received("reports").at(0)["categoryCodes"], base::Value::list({5}));
  EXPECT_TRUE(anna.wait(service.Create(MakeImageReport(report.QidToReport, {}, "http://x/y"))).IsSuccessful());
  EXPECT_FALSE(backend.received("reports").at(1)["otherInfo"]["image"].isNull());
  PlayerReport blind = report;
  // The copy claims to be an image report but has no image, which is refused as a precondition.
  blind.Service = PlayerReport::Image;
  EXPECT_EQ(anna.wait(service.Create(blind)).ErrorValue(), CreateError::PreconditionFailure);
}

}  // namespace
}  // namespace sdk
