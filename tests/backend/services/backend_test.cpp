/*
 * Runs a whole backend in the test process and talks to it over HTTP, checking the answers of its
 * services and the records they keep. The fixture starts a Backend with all services for each of
 * its tests and turns a method, path and body into a call. Faults are set through backend.fault or
 * a POST to control/fault and spoil a later call. The last tests start backends with other options
 * or with a service of their own.
 */
#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "base/data/compress.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "base/io/http_stream.h"
#include "tests/kit/content_faults.h"
#include "tests/kit/fetch.h"

namespace backend {
namespace {

class Services : public testing::Test {
 protected:
  kit::Response send(const std::string& method, const std::string& path, std::string body,
                     base::HttpHeaders headers = {}) {
    base::HttpCall call;
    call.method = method;
    call.url = backend.url() + path;
    call.headers = std::move(headers);
    call.body = std::move(body);
    call.timeoutSeconds = 5;
    return kit::fetch(std::move(call));
  }
  kit::Response post(const std::string& path, std::string body) { return send("POST", path, std::move(body)); }

  Backend backend{Options{.faults = true}, allServices()};
  const std::string eventBatch =
      R"({"batches":[{"batchUuid":"u","records":[{"qtrackEvent":"start","index":0},{"qtrackEvent":"end","index":1}]}]})";
};

TEST_F(Services, AcceptEventsAndLogs) {
  EXPECT_EQ(post("track/events", eventBatch).text, R"({"batches":1})");
  EXPECT_EQ(post("track/events", eventBatch).text, R"({"batches":1})");  // repeated, so already known
  // The new batch id v makes the same records count again: 2 from u, 0 from its repetition and 2
  // from v give the 4 checked below.
  const auto packed =
      send("POST", "/track/events", base::pack(base::replaceAll(eventBatch, "\"u\"", "\"v\""), base::Packing::Gzip),
           {{"Content-Encoding", "gzip"}});
  EXPECT_EQ(packed.text, R"({"batches":1})");
  ASSERT_EQ(backend.received("tracking").size(), 4u);
  EXPECT_EQ(backend.received("tracking")[3]["qtrackEvent"].asText(), "end");

  EXPECT_EQ(post("log/v1/app/7/levels", R"({"data":[{"a":"b","level":"error"},{"level":"info"}]})").text,
            R"({"data":[{"status_code":0},{"status_code":0}]})");
  EXPECT_EQ(post("log/v1/app/7/level/warn", R"({"a":"c"})").text, "{}");
  // Entries 0 and 1 came from the levels call; this third one had no level in its body and got it
  // from the path.
  EXPECT_EQ(backend.received("logs")[2]["level"].asText(), "warn");
}

TEST_F(Services, RefuseWhatTheyCannotRead) {
  EXPECT_EQ(post("track/events", "{broken").status, 400);
  EXPECT_EQ(post("track/events", R"({"batches":5})").status, 400);
  EXPECT_EQ(send("GET", "track/events", "").status, 405);
  EXPECT_EQ(post("nowhere", "{}").status, 404);
  EXPECT_EQ(send("POST", "track/events", "no gzip", {{"Content-Encoding", "gzip"}}).status, 400);
  // The same body is accepted without these headers, so they alone lead to 403; a page on
  // localhost is refused as well.
  EXPECT_EQ(send("POST", "track/events", eventBatch, {{"Host", "evil.test"}}).status, 403);
  EXPECT_EQ(send("POST", "track/events", eventBatch, {{"Origin", "http://evil.test"}}).status, 403);
  EXPECT_EQ(send("POST", "track/events", eventBatch, {{"Origin", "http://localhost:4000"}}).status, 403);
  // 20 << 20 gives 20,971,520 spaces. The body is still valid JSON, so only its size can be the
  // reason for the refusal.
  const auto large = post("track/events", "[" + std::string(20 << 20, ' ') + "]");
  EXPECT_EQ(large.status, 413) << large.error;  // the answer arrives although the client is still sending
  EXPECT_TRUE(backend.received("tracking").empty());
}

TEST_F(Services, FailAsOftenAsATestAsks) {
  // A cut answer keeps its status 200, since that was sent before the connection broke; only the
  // error text tells it from a success.
  const struct {
    std::string fault;
    int64_t status;
    std::string error;
  } cases[] = {{"503", 503, "HTTP/1.1 503 Service Unavailable"},
               {"expired", 403, "HTTP/1.1 403 Forbidden"},
               {"cut", 200, "-1005,The network connection was lost."}};
  for (const auto& test : cases) {
    EXPECT_EQ(post("control/fault", R"({"service":"tracking","fault":")" + test.fault + "\"}").status, 200);
    const auto spoiled = post("track/events", eventBatch);
    EXPECT_EQ(spoiled.status, test.status);
    EXPECT_EQ(spoiled.error, test.error);
    EXPECT_EQ(post("track/events", eventBatch).error, "");
  }
  // The last 1 selects the record: the answer names index 1, the end event, as refused.
  backend.fault("tracking", "refuseRecord", 1, 1);
  const base::Value spoiled = base::parseJson(post("track/events", eventBatch).text);
  EXPECT_EQ(spoiled["batchResults"].asList()[0]["records"].asList()[0]["index"].asInt(), 1);
  EXPECT_EQ(post("control/fault", R"({"service":"tracking","fault":"unheard of"})").status, 400);
  EXPECT_THROW(backend.fault("none", "503"), base::NotFound);
}

TEST(FaultControl, IsClosedUnlessATestOpensIt) {
  Backend backend({}, allServices());
  base::HttpCall call;
  call.method = "POST";
  call.url = backend.url() + "control/fault";
  call.body = R"({"fault":"refuse","detail":5})";
  EXPECT_EQ(kit::fetch(call).status, 404);
}

TEST(ContentHost, ServesItsFolderAndNothingElse) {
  const base::TempFolder folder;
  std::string bytes;
  // This makes 10 + 180 + 2,700 + 16,000 = 18,890 digits. Since the numbers count up, a part read
  // from the wrong offset does not match.
  for (int i = 0; i < 5000; ++i) bytes += std::to_string(i);
  base::makeFolder(folder.file("released/ab"));
  base::writeFile(folder.file("released/ab/file"), bytes);
  base::writeFile(folder.file("secret"), "not for players");
  Backend backend(Options{.content = folder.file("released")}, allServices());
  const std::string contentUrl = backend.url() + "content/1.2/android/";
  base::HttpStream stream(contentUrl + "ab/file");
  stream.seek(1000);
  EXPECT_EQ(base::readAll(stream), bytes.substr(1000));
  // A server that ignores the range sends the file from its start, so seek has to fail instead of
  // passing those bytes off as byte 1000 onwards.
  kit::ignoreNextRange(backend);
  EXPECT_THROW(stream.seek(1000), base::SeekFailed);
  kit::cutNextFile(backend, 300);
  stream.seek(1000);
  EXPECT_THROW(base::readAll(stream), base::HttpFailure);
  // The file secret lies next to the released folder, and the encoded dots try to reach it; ab is
  // a folder, not a file. Opening already fails, in the constructor.
  for (const std::string outside : {"..%2Fsecret", "%2e%2e/secret", "ab", "ab//file", "none"}) {
    EXPECT_THROW(base::HttpStream(contentUrl + outside), base::HttpFailure) << outside;
  }
}

// A service as another team would add it.
class Blobs : public Service {
 public:
  explicit Blobs(Backend& backend) : Service("blobs") {
    backend.tokens().allow("t", "20000000001");
    on("GET", "app/{app}/blob/{name}",
       [](const Call& call) { return envelopeResponse(call.player() + std::string(call["name"])); });
    on("GET", "fault", [this](const Call&) { return plainResponse(fault_); });
    on("GET", "{rest}", [](const Call&) -> Response { throw Refusal(envelopeError(404, 1, "a.b", "gone")); });
  }
  bool setFault(const std::string& name, const base::Value&) override {
    if (name != "accountNotFound") return false;
    fault_ = name;
    return true;
  }

 private:
  std::string fault_;
};

TEST(Service, KnowsThePlayerByTheTokenAlone) {
  Backend backend({}, {[](Backend& b) -> std::unique_ptr<Service> { return std::make_unique<Blobs>(b); }});
  const auto get = [&](const std::string& path, const std::string& token) {
    base::HttpCall call;
    call.url = backend.url() + path;
    if (!token.empty()) call.headers = {{"Authorization", "token " + token}};
    const kit::Response answer = kit::fetch(call);
    return std::to_string(answer.status) + answer.text;
  };
  // The %2F does not split the path: the name arrives as a/b, and the number put before it comes
  // from the token, as the path holds none.
  EXPECT_EQ(get("app/7/blob/a%2Fb", "t"),
            R"(200{"success":true,"http_code":200,"status_code":0,"data":"20000000001a/b"})");
  EXPECT_EQ(get("app/7/blob/x", "other").substr(0, 3), "403");
  EXPECT_EQ(get("app/7/blob/x", "").substr(0, 3), "403");
  backend.fault("blobs", "accountNotFound");  // a known fault, but this service handles it itself
  EXPECT_EQ(get("fault", ""), "200\"accountNotFound\"");
  // The refusal travels in the envelope: the HTTP status stays 200 and the 404 is in http_code.
  EXPECT_EQ(get("1.2/android/manifest.zip", ""),
            R"(200{"success":false,"http_code":404,"error_data":{"code":1,"category":"a.b","message":"gone"}})");
}

}  // namespace
}  // namespace backend
