#include "sdk/net/service_utils.h"

#include <gtest/gtest.h>

#include "sdk/core/json.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

enum class Fault : int32_t { Unknown = -1, Internal = -2, Gone = -12, Busy = -13 };
template <>
struct base::Names<Fault> {
  static constexpr EnumName list[] = {
      {"Unknown", Fault::Unknown}, {"Internal", Fault::Internal}, {"Gone", Fault::Gone}, {"Busy", Fault::Busy}};
};

namespace sdk {
namespace {

const ServiceErrorTable<Fault> kTable = {
    {"store|no room", Fault::Busy}, {"store", Fault::Gone}, {"no room", Fault::Busy}};

WebResponsePtr makeResponse(const std::string& category, const std::string& message, const std::string& text = "") {
  WebHeaders headers;
  if (!category.empty()) headers.set("ERROR-CATEGORY", category);
  if (!message.empty()) headers.set("error-message", message);
  return std::make_shared<const BasicWebResponse>(400, text, headers);
}
StringResult failedResult(WebResponsePtr response, WebError web = WebError::Status,
                          TransportError error = TransportError::InternalError) {
  const WebResult inner(nullptr, response, false, web, "the cause");
  return {error, nullptr, std::move(response), "Web request error.", inner.ErrorInfo()};
}
StringResult goodResult(const std::string& text, WebResponsePtr response = makeResponse("", "")) {
  return {text, nullptr, std::move(response)};
}

int numberIn(const base::OptText& text) { return text == "7" ? 7 : throw base::BadFormat("no number"); }

struct Case {
  StringResult result;
  Fault fault;
  std::string message;
  bool inner;
};

TEST(ServiceUtils, MapsFailuresByHeadersAndTable) {
  const LogRecorder log;
  const Case cases[] = {
      {failedResult(makeResponse("store", "no room left")), Fault::Busy, "no room left", false},
      {failedResult(makeResponse("store", "closed")), Fault::Gone, "closed", false},
      {failedResult(makeResponse("other", "why")), Fault::Unknown, "Error unrecognized: other|why", true},
      {failedResult(makeResponse("other", "")), Fault::Unknown, "Error unrecognized: other|", true},
      {failedResult(makeResponse("", "")), Fault::Internal, "Error occured, but no error headers were provided.", true},
      {failedResult(nullptr), Fault::Internal, "No response.", true},
      {goodResult("x"), Fault::Unknown, "An exception occured while parsing the response.", false}};
  for (const Case& test : cases) {
    const auto mapped =
        ServiceUtils::ExtractResponse(base::finished(test.result), kTable, Fault::Unknown, Fault::Internal, numberIn)
            .value();
    EXPECT_EQ(mapped.ErrorValue(), test.fault) << test.message;
    EXPECT_EQ(mapped.ErrorInfo()->Message, test.message);
    EXPECT_EQ(mapped.ErrorInfo()->InnerError != nullptr, test.inner) << test.message;
  }
  EXPECT_EQ(ServiceUtils::ExtractResponse(base::finished(goodResult("7")), Fault::Unknown, Fault::Internal, numberIn)
                .value()
                .SuccessValue(),
            7);
  const auto cancelled =
      ServiceUtils::ExtractResponse(base::cancelled<StringResult>(), Fault::Unknown, Fault::Internal, numberIn).value();
  EXPECT_EQ(cancelled.ErrorInfo()->Message, "ExtractResponse antecedent was canceled.");
  const auto spoiled = ServiceUtils::CheckIfResponseSuccessful(
      base::finished(goodResult("", makeResponse("store", ""))), kTable, Fault::Unknown, Fault::Internal);
  EXPECT_EQ(spoiled.value().ErrorValue(), Fault::Gone);
  EXPECT_TRUE(
      ServiceUtils::CheckIfResponseSuccessful(base::finished(goodResult("")), kTable, Fault::Unknown, Fault::Internal)
          .value()
          .IsSuccessful());
}

TEST(ServiceUtils, DistinguishesNetworkErrorsFromServiceErrors) {
  LogRecorder log;
  const struct {
    StringResult result;
    std::string outcome, line;
  } cases[] = {
      {goodResult("7"), "7", "TRACE Returning"},
      {failedResult(makeResponse("", ""), WebError::NoInternet), "Internal Web request error.",
       "INFO Network connection problem"},
      {failedResult(makeResponse("", ""), WebError::ConnectionLost), "Internal Web request error.",
       "ERROR Some other transport error"},
      {failedResult(makeResponse("odd {0}", "why")), "Unknown why", "ERROR Service reported some kind of error"},
      {failedResult(makeResponse("store {0}", "why")), "Gone why", "ERROR error store {0}|why contains error."},
      {failedResult(nullptr, WebError::Timeout, TransportError::Timeout), "Internal No response.",
       "TRACE Timeout: null response."},
      {failedResult(nullptr), "Internal No response.", "ERROR Null response."}};
  for (const auto& test : cases) {
    log.take();
    const std::string outcome = ServiceUtils::ExtractResponse(
        test.result, kTable, Fault::Unknown, Fault::Internal,
        [](const base::OptText& text) { return std::to_string(numberIn(text)); },
        [](const ErrorInfo<Fault>& error) { return base::nameOf(error.Error) + " " + error.Message; });
    EXPECT_EQ(outcome, test.outcome);
    bool told = false;
    for (const auto& line : log.take()) told |= line.starts_with(test.line);
    EXPECT_TRUE(told) << test.line;
  }
}

TEST(ServiceUtils, ReadsTheStatusOfAnAnswer) {
  const LogRecorder log;
  const struct {
    std::string json, outcome;
  } cases[] = {{R"({"status":0})", "success"},
               {R"({"status_code":0})", "success"},
               {R"({"other":0})", "Internal Unable to parse status/status_code from response data."},
               {R"({"status":1,"error":{"code":12,"message":"gone"}})", "Gone gone"},
               {R"({"status":1,"error_data":{"code":-12,"message":"gone"}})", "Gone gone"},
               {R"({"status":1,"error":{"code":99,"message":"new"}})", "Unknown [Unknown Error Code: -99] new"},
               {R"({"status":1})", "Internal Unable to parse error info"}};
  for (const auto& test : cases) {
    const JsonResult result(Json::Deserialize(test.json), nullptr, nullptr);
    const auto checked =
        ServiceUtils::CheckIfResponseSuccessful(base::finished(result), Fault::Unknown, Fault::Internal).value();
    EXPECT_EQ(
        checked.IsSuccessful() ? "success" : base::nameOf(checked.ErrorValue()) + " " + checked.ErrorInfo()->Message,
        test.outcome);
  }
  const auto lost = ServiceUtils::CheckIfResponseSuccessful(base::finished(JsonResult(failedResult(nullptr))),
                                                            Fault::Unknown, Fault::Internal);
  EXPECT_EQ(lost.value().ErrorInfo()->Message, "Web request error.");
}

TEST(ServiceUtils, ShowsUnknownMembersButNoSecrets) {
  LogRecorder log;
  JsonReader reader(R"({"http_code":200,"accessToken":"s3cr3t","note":"later"})");
  ServiceEnvelope::Read(reader);
  EXPECT_EQ(log.take(), (std::vector<std::string>{
                            "INFO Unknown key 'accessToken' in parsing QorvaneServiceResponse with value '***'",
                            "INFO Unknown key 'note' in parsing QorvaneServiceResponse with value 'later'"}));
}

TEST(ServiceUtils, OpensEnvelopes) {
  const LogRecorder log;
  const auto text = [](JsonReader* reader) {
    return reader ? "data " + reader->ReadString()->ToString() : std::string("nothing");
  };
  const auto code = [](JsonReader* reader) { return reader ? reader->ReadInt().value_or(0) : -1; };
  const struct {
    std::string json, outcome;
  } cases[] = {{R"({"success":false,"http_code":200,"status_code":7,"data":"a"})", "data a"},
               {R"({"data":"a","http_code":299,"more":[1,2]})", "data a"},
               {R"({"http_code":200})", "nothing"},
               {R"({"http_code":300,"data":"a","error_data":5})", "5"},
               {R"({"http_code":null,"data":"a"})", "-1"},
               {"null", "none"},
               {"[]", "thrown"},
               {R"({"http_code":"x"})", "thrown"}};
  for (const auto& test : cases) {
    std::string outcome = "thrown";
    try {
      const auto envelope = ServiceUtils::ParseQsr(failedResult(makeResponse("", "", test.json)), text, code);
      outcome = "none";
      if (envelope) {
        const int* error = std::get_if<int>(&envelope->Result);
        outcome = error ? std::to_string(*error) : std::get<std::string>(envelope->Result);
      }
    } catch (const base::Error&) {
    }
    EXPECT_EQ(outcome, test.outcome) << test.json;
  }
  EXPECT_THROW(ServiceUtils::ParseQsr(failedResult(nullptr), text, code), base::NoObject);
}

}  // namespace
}  // namespace sdk
