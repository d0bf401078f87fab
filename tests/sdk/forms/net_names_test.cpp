/*
 * Checks that the older networking names give the same results as the types they stand on:
 * responses, results, event arguments, settings and clients. Requests stay off the network, either
 * through a client that does nothing or through a proxy that writes down its calls. The last test
 * decides between IPv4 and IPv6 from made-up network interfaces, so the machine's own do not
 * matter.
 */
#include "sdk/forms/net_names.h"

#include <gtest/gtest.h>

#include "sdk/forms/event_args.h"
#include "sdk/forms/net_utils.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

TEST(OldNetNames, StillGiveTheSameResults) {
  EXPECT_EQ(forms::BasicWebResponse(200, "abc", std::nullopt).Bytes(), "abc");
  EXPECT_EQ(forms::TransportReadResult(std::string("abc")).BytesRead(), 3);
  // Its response is used again below, and the event arguments take the address of this result, so
  // it has to outlive them.
  const WebResult answered(nullptr, std::make_shared<const BasicWebResponse>(204, std::nullopt, std::nullopt));
  EXPECT_EQ(forms::WebRequestEventArgs({nullptr, &answered}).Response(), answered.Response);
  // Arguments without a result give a null response.
  EXPECT_EQ(forms::WebRequestEventArgs(sdk::WebRequestEventArgs()).Response(), nullptr);
  // Holds an error and a response together. The older result is built from its parts and must keep
  // the message and the retry flag.
  const StringResult late(TransportError::Timeout, nullptr, answered.Response, "too late");
  const forms::ServiceClientResult<base::Value> later(late.ErrorInfo(), nullptr, late.Response, true);
  EXPECT_EQ(later.ErrorInfo()->Message + (later.IsRetryable ? "!" : ""), "too late!");
  base::MemoryStream target;
  // The stream is not kept past this statement, and the whole packed text must be in the target
  // when the next one unpacks it.
  forms::ServiceUtils::CreateGzipCompressionStream(target)->write("abc");
  EXPECT_EQ(base::unpack(target.bytes(), base::Packing::Gzip, 10), "abc");
  // A numeric address comes back as itself. The answer may arrive later, hence the loop below.
  const auto addresses = forms::DnsResolver().GetHostAddressesAsync("127.0.0.1");
  while (!addresses.ended()) std::this_thread::yield();
  EXPECT_EQ(addresses.value().at(0).text, "127.0.0.1");

  LogRecorder lines;
  const forms::ServicesSettings good("city", "https://h/", 2.5f, 9u);
  EXPECT_EQ(*good.QorvaneAppId + good.QorvaneServiceUrl, "cityhttps://h/");
  EXPECT_EQ(good.ServiceTimeout() + static_cast<float>(*good.MinimumCompressionLength), 11.5f);
  // Taking the lines also empties the recorder, so each later count covers one case.
  EXPECT_TRUE(lines.take().empty());
  // A negative timeout makes the constructor drop the other values too: there is no id or address,
  // and the length is 512 instead of the 9 that was passed.
  const forms::ServicesSettings bad("city", "https://h/", -1, 9u);
  EXPECT_EQ(bad.QorvaneAppId.value_or("none") + bad.QorvaneServiceUrl, "none");
  EXPECT_EQ(bad.MinimumCompressionLength, 512u);
  EXPECT_EQ(lines.take().size(), 1u);
  // Here the builder already holds good settings. The negative timeout is logged as well, but the
  // address stays.
  forms::ServicesSettings::Builder odd(good);
  odd.ServiceTimeoutTimeSpan = base::TimeSpan::exactSeconds(-1);
  EXPECT_EQ(odd.Build()->QorvaneServiceUrl, "https://h/");
  EXPECT_EQ(lines.take().size(), 1u);
  forms::NetSettings::Builder patient;
  patient.MaxInternalErrorRetries = 9;
  // Going from builder to settings and back must lose nothing, including the changed number of
  // retries.
  EXPECT_EQ(*forms::NetSettings::Builder(*patient.Build()).Build(), patient);

  const auto web = std::make_shared<WebClientNoOp>();
  std::string sent;
  // This client gives no successful answer, so what would have been sent is caught when the
  // request starts.
  const auto started = web->Events().OnRequestStarted.on(
      [&](const WebRequestEventArgs& args) { sent = args.Request->Call.Url + " " + *args.Request->Call.Bytes; });
  const auto client = std::make_shared<ServiceClient>(web, good.Build());
  EXPECT_FALSE(forms::RequestJsonWithString(*client, "call", WebMethod::Post, "{}").value().IsSuccessful());
  EXPECT_EQ(sent, "https://h/call {}");
}

TEST(OldNetNames, TellATransportItsCallPieceByPiece) {
  // Notes each call in the order it comes, so one text shows both the order and the values. It is
  // done from the start, so the request does not have to wait.
  struct Paper final : forms::IKilnWebRequestProxy {
    // The text belongs to the test, because the proxy is handed over to the client and may be gone
    // before the text is read.
    explicit Paper(std::string* written) : written(written) {}
    void InitializeKilnWebRequestProxy(std::string url, std::string method) override { *written = method + " " + url; }
    void SetRequestHeader(std::string name, std::string value) override { *written += " " + name + "=" + value; }
    void Send() override { *written += " " + uploadHandler.value_or("nothing") + " " + std::to_string(timeout); }
    bool isDone() const override { return true; }
    bool IsTimedOut() const override { return false; }
    int64_t responseCode() const override { return 200; }
    std::string error() const override { return {}; }
    base::HttpHeaders GetResponseHeaders() const override { return {}; }
    std::string bytes() const override { return "answer"; }
    float uploadProgress() const override { return 1; }
    float downloadProgress() const override { return 1; }
    std::string* written;
  };
  std::string written;
  KilnWebClient client(std::make_shared<const NetSettings>(), std::make_shared<FrameThreadDispatcher>());
  client.CreateKilnWebRequestProxy = forms::Proxies([&] { return std::make_unique<Paper>(&written); });
  const auto request = client.CreateRequest(WebMethod::Put, "http://city/call", "body");
  // Set after the request was made but before Send, and it must still reach the proxy.
  request->Call.Headers.set("kind", "old");
  const auto sent = request->Send();
  EXPECT_EQ(sent.value().Response->Text, "answer");
  // The last number is the proxy's timeout, which the client has filled in.
  EXPECT_EQ(written, "PUT http://city/call kind=old body 15");
}

TEST(NetUtils, LooksForAnInterfaceWithoutIpv4) {
  // The parsed address is used without a check, so the texts given here must be valid addresses.
  const auto interface = [](std::vector<const char*> addresses) {
    base::NetworkInterface one{.name = "eth0", .up = true};
    for (const char* address : addresses) one.addresses.push_back(*base::parseAddress(address));
    return one;
  };
  const base::NetworkInterface both = interface({"fd00::1", "10.0.0.1"}), v6 = interface({"fd00::2"}),
                               local = interface({"169.254.0.1"}), idle = interface({"fe80::1"});
  base::NetworkInterface air = v6, down = v6;
  air.wireless = true;
  down.up = false;
  // For Android, one interface in use with just an IPv6 address is enough for a no, wireless or
  // not. The other check passes over the wireless one and also accepts 169.254.0.1. Interfaces
  // that are down or have just fe80::1 do not spoil a yes. With no interfaces, Android gets a yes
  // and the other check a no.
  const struct {
    const char* name;
    NetUtils::Interfaces interfaces;
    bool android, other;
  } cases[] = {{"not to be read", {}, true, false},
               {"none in use", {down}, false, false},
               {"both kinds", {both}, true, true},
               {"the new kind alone", {v6}, false, false},
               {"one of each", {both, v6}, false, false},
               {"the new one without a wire", {both, air}, false, true},
               {"the new one down", {both, down}, true, true},
               {"the new one without an address", {both, idle}, true, true},
               {"an address that it gave itself", {local}, false, true}};
  const LogRecorder quiet;
  for (const auto& [name, interfaces, android, other] : cases) {
    SCOPED_TRACE(name);
    EXPECT_EQ(NetUtils::IsIPv4AvailableForAndroid(interfaces), android);
    EXPECT_EQ(NetUtils::IsIPv4Available(interfaces), other);
  }
  EXPECT_EQ(NetUtils::GetAddressFamilyFromHost("city.example", {v6}), AddressFamily::InterNetworkV6);
  EXPECT_EQ(NetUtils::GetAddressFamilyFromHost("::1", {v6}), AddressFamily::InterNetwork);
}
