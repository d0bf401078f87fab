/*
 * Checks and logs calls to a socket that belongs to a web page, and turns the plugin's answers
 * into typed events. Connect registers one callback, and its results arrive in onPluginResult,
 * which reads a dictionary with an event type and the fields for that type. The registration, held
 * in `reference_`, ties the two halves together: it is renewed by Connect and given up by Dispose
 * or the destructor. The outgoing calls themselves end in an error entry in the log.
 */
#include "base/data/hash.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/preconditions.h"
#include "sdk/net/log_text.h"
#include "sdk/net/web_socket.h"

namespace sdk {
namespace {

using BrowserLog = Log<WebSocketBrowser>;

// The browser's side exists only in a web page.
void logOutsideBrowser(std::string_view function) {
  BrowserLog::Error("{0}: this stub was executed outside the browser build.", function);
}

}  // namespace

void WebSocketBrowser::Connect(const base::OptText& url, std::vector<std::string>) {
  if (!Preconditions::NotNull(url, "url")) return;
  BrowserLog::Trace("Connect url {0}", ForLog(*url));
  // Without this the old registration would stay behind, as its reference is overwritten next, and
  // events could arrive twice.
  if (!reference_.empty()) callbacks_.UnregisterCallback(reference_);  // it was connected before
  reference_ =
      callbacks_.RegisterPluginCallback([this](const PluginCallbackResult& result) { onPluginResult(result); }, true);
  logOutsideBrowser("create");
}

void WebSocketBrowser::Send(const base::OptText& text) {
  if (!Preconditions::NotNull(text, "data")) return;
  BrowserLog::Trace("Send string length {0}", base::utf16Length(*text));
  logOutsideBrowser("send text");
}

void WebSocketBrowser::SendBytes(const base::OptText& bytes) {
  if (!Preconditions::NotNull(bytes, "data")) return;
  BrowserLog::Trace("Sending byte[] length {0}", bytes->size());
  logOutsideBrowser("send bytes");
}

void WebSocketBrowser::Close(uint16_t code, std::string reason) {
  BrowserLog::Trace("Close {0}, {1}", code, reason);
  logOutsideBrowser("close");
}

ReadyState WebSocketBrowser::ReadyState() const {
  // Each query writes an error to the log, so polling the state fills it. The answer is fixed and
  // does not follow the events.
  logOutsideBrowser("state");
  return sdk::ReadyState::Connecting;
}

void WebSocketBrowser::Dispose() {
  Close(1000, "");
  // The exchange empties `reference_`, so the destructor does not unregister the same callback
  // again.
  callbacks_.UnregisterCallback(std::exchange(reference_, {}));
}

void WebSocketBrowser::onPluginResult(const PluginCallbackResult& result) {
  if (result.HasError()) return BrowserLog::Error("PluginCallback error: {0}", result.Error());
  const base::Value data = result.DataAsDictionary();
  if (data.isNull()) return BrowserLog::Error("PluginCallback null data: {0}", result.AsJsonString());
  // The numbers are those expected in "eventType" and also index `names`, so the two lists must
  // keep the same order.
  enum EventType { Unknown, Open, Message, Close, Error };
  static constexpr std::string_view names[] = {"", "Open", "Message", "Close", "Error"};
  const int type = CollectionsUtil::GetInt(data, "eventType");
  // The number comes from outside: 7, for instance, would read past the end of `names`.
  if (type >= Open && type <= Error) {
    BrowserLog::Trace("HandleEventType{0} {1}", names[type], ForLog([&] { return Json::Serialize(data); }));
  }
  try {
    if (type == Open) {
      OnOpen.raise();
    } else if (type == Message) {
      const std::string kind = CollectionsUtil::GetStringOrThrow(data, "type");
      const std::string text = CollectionsUtil::GetStringOrThrow(data, "data");
      if (kind != "string" && kind != "byte[]") throw base::BadFormat("Unexpected message data type " + kind);
      // Bytes travel as base64: type "byte[]" with data "AQI=" gives the two bytes 1 and 2 and
      // sets IsBinary.
      OnMessage.raise({kind == "string" ? text : base::fromBase64(text), kind != "string"});
    } else if (type == Close) {
      const int code = CollectionsUtil::GetIntOrThrow(data, "code");
      // Checked before the cast, which would silently turn 65536 into 0.
      if (code < 0 || code > 0xFFFF) throw base::Overflow("There is no close code " + std::to_string(code) + ".");
      std::string reason = CollectionsUtil::GetStringOrThrow(data, "reason");
      // All three fields are read before the event is raised, so a message lacking one of them
      // raises nothing and is logged below.
      OnClose.raise(
          {static_cast<uint16_t>(code), std::move(reason), CollectionsUtil::GetBoolOrThrow(data, "wasClean")});
    } else if (type == Error) {
      OnError.raise();
    } else {
      BrowserLog::Error("PluginCallback unknown event type: {0}", type);
    }
  } catch (const base::Error& error) {
    // Only the branches for types 1 to 4 read fields or raise events, so `names[type]` stays in
    // range here.
    BrowserLog::Error(error, "HandleEventType{0} error parsing {1}", names[type],
                      ForLog([&] { return Json::Serialize(data); }));
  }
}

}  // namespace sdk
