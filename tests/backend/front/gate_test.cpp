/*
 * Checks that a loop outlives a job that throws, and which requests a Gate lets through. The gate
 * takes the secret off the front of the path, opens a few paths to guests without it, and refuses
 * the other cases with 403 or 404.
 */
#include "backend/front/gate.h"

#include <gtest/gtest.h>

#include "backend/front/loop.h"
#include "backend/front/responses.h"

namespace backend {
namespace {

TEST(Loop, ContinuesAfterAFaultyJob) {
  Loop loop;
  loop.post([] { throw std::runtime_error("broken"); });
  bool hasRun = false;
  // The job waits behind the faulty one, and call returns after it has run, so a plain bool is
  // enough.
  loop.call([&] { hasRun = true; });
  EXPECT_TRUE(hasRun);
}

TEST(Gate, AdmitsOnlyLocalRequestsWithTheSecret) {
  const std::string secret = newSecret(), here = "127.0.0.1:4711";
  std::string almost = secret;
  // Differs in the last character alone, whatever that was.
  almost.back() = almost.back() == '0' ? '1' : '0';
  const Gate gate(secret);
  // A foreign Host or Origin gives 403 even with the right secret, and another port is foreign
  // too. A wrong secret gives 404, also when it is one character short or long.
  const struct {
    std::string path, host, origin;
    std::string outcome;  // the path that the services see, or the status
    bool isFromOwnUser = true;
  } cases[] = {{secret + "/track/events", here, "", "track/events"},
               {secret + "//track/events", "localhost:4711", "", "track/events"},
               {secret + "/", here, "http://" + here, ""},
               {secret + "/a", "evil.test", "", "403"},
               {secret + "/a", "evil.test", "http://evil.test", "403"},
               {secret + "/a", here, "http://evil.test", "403"},
               {secret + "/a", here, "http://127.0.0.1:80", "403"},
               {"track/events", here, "", "404"},
               {almost + "/track/events", here, "", "404"},
               {secret.substr(1) + "/a", here, "", "404"},
               {secret + "0/a", here, "", "404"},
               {"", here, "", "404"},
               {"help", here, "http://" + here, "guest: help"},
               {"help", here, "null", "403"},  // the form of another site
               {"portal", "evil.test", "", "403"},
               {"portal", here, "", "403", false},
               {secret + "/portal", here, "", "portal", false},
               {"portals", here, "", "404"}};
  for (const auto& testCase : cases) {
    Request head{.path = testCase.path, .headers = {{"Host", testCase.host}}, .isFromOwnUser = testCase.isFromOwnUser};
    if (!testCase.origin.empty()) head.headers.emplace_back("Origin", testCase.origin);
    std::string outcome;
    try {
      // admit shortens head.path in place, so the path is read only afterwards.
      outcome = gate.admit(head) ? "" : "guest: ";
      outcome += head.path;
    } catch (const Refusal& refusal) {
      outcome = std::to_string(refusal.response.status);
    }
    EXPECT_EQ(outcome, testCase.outcome) << testCase.path << " " << testCase.host << " " << testCase.origin;
  }
}

}  // namespace
}  // namespace backend
