// Preferences and the answers of native plugins.
#include "base/error/error.h"
#include "sdk/core/json.h"
#include "sdk/core/plugin_callbacks.h"
#include "sdk/core/preferences.h"
#include "sdk/core/qorvane_util.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

TEST(Preferences, KeepKindsApart) {
  InMemoryPreferences prefs;
  prefs.SetInt("a", 2);
  EXPECT_TRUE(prefs.IsChanged());
  prefs.Save();
  EXPECT_FALSE(prefs.IsChanged());
  EXPECT_EQ(prefs.GetInt("a"), 2);
  // A number saved as an int isn't found as a long, so the fallback comes back.
  EXPECT_EQ(prefs.GetLong("a", 7), 7);
  // A key holds one value of one kind: the text replaces the int, and GetInt() then gives its
  // fallback.
  prefs.SetString("a", "x");
  EXPECT_EQ(prefs.GetInt("a", 5), 5);
  EXPECT_EQ(prefs.GetString("a"), "x");
  prefs.DeleteKey("a");
  EXPECT_FALSE(prefs.HasKey("a"));

  // Calls the base class directly, past the version in InMemoryPreferences. There the stored int 2
  // reads as true, at the price of one logged line.
  struct Plain : InMemoryPreferences {
    bool GetBool(std::string_view key, bool otherwise) override { return PreferencesBase::GetBool(key, otherwise); }
  } plain;
  LogRecorder log;
  plain.SetInt("b", 2);
  EXPECT_TRUE(plain.GetBool("b", false));
  EXPECT_EQ(log.take().size(), 1u);
}

TEST(PluginCallbacks, AnswersReachTheirCallbackOnce) {
  LogRecorder log(LogLevel::Warn);
  PluginCallbacks bridge;
  std::string answers;
  // Writes down the id, the text or "-", and "!" for an error. It also registers a new callback,
  // so the bridge must cope with its collection changing while an answer is being delivered.
  const auto hear = [&](const PluginCallbackResult& result) {
    answers += result.CallbackId() + result.Data().value_or("-") + (result.HasError() ? "!" : "");
    bridge.RegisterPluginCallback([](const PluginCallbackResult&) {}, false);  // during a callback
  };
  EXPECT_EQ(bridge.RegisterPluginCallback(hear, false), "1");
  // True keeps the callback after its first answer, so id 2 is heard twice below; id 1 is gone
  // after one.
  EXPECT_EQ(bridge.RegisterPluginCallback(hear, true), "2");
  bridge.InvokeCallback(R"({"callbackId":"1","data":"x"})");
  // The id may also be a number. Data that isn't text arrives as none, hence "2-!".
  bridge.InvokeCallback(R"({"callbackId":2,"data":{"a":1},"error":{}})");
  bridge.InvokeCallback(R"({"callbackId":2,"data":"y"})");
  EXPECT_EQ(answers, "1x2-!2y");
  EXPECT_TRUE(log.take().empty());
  // An id already used up, a missing id, JSON that is cut off and a malformed number: each costs
  // one warning and no exception.
  for (const char* broken : {R"({"callbackId":"1"})", "{\"data\":1}", "[", "{\"a\":1-2}"})
    bridge.InvokeCallback(broken);
  EXPECT_EQ(log.take().size(), 4u);
  // Callbacks that are kept pile up. Each still gets its id, but the log starts to complain.
  for (int i = 0; i < 1100; ++i) EXPECT_FALSE(bridge.RegisterPluginCallback(hear, true).empty());
  EXPECT_GT(log.take().size(), 70u);

  const PluginCallbackResult result("7", Json::Deserialize("{}"), {});
  EXPECT_EQ(result.AsJsonString(), R"({"callbackId":"7","data":null,"error":null})");
}

TEST(QorvaneUtil, ReadsEmptyListsAsEmptyMaps) {
  const base::Value dict =
      Json::Deserialize(R"({"none":[],"list":[1],"map":{},"null":null,"n":2.5,"mixed":[1,"2","x"]})");
  // An empty list and an empty map stand for each other, but a list with entries is refused as a
  // map.
  EXPECT_TRUE(QorvaneUtil::GetDictionary(dict, "none").isMap());
  EXPECT_TRUE(QorvaneUtil::GetList(dict, "map").isList());
  EXPECT_TRUE(QorvaneUtil::GetDictionary(dict, "missing").isNull());
  EXPECT_THROW(QorvaneUtil::GetDictionary(dict, "list"), base::WrongType);
  EXPECT_EQ(QorvaneUtil::GetList<int>(dict, "mixed"), (std::vector{1, 2}));
  // Only maps and nulls survive in this form of GetList().
  EXPECT_EQ(QorvaneUtil::GetList(Json::Deserialize(R"({"a":[1,{"b":2},"x",null,[3]]})"), "a"),
            Json::Deserialize(R"([{"b":2},null])"));
  EXPECT_EQ(QorvaneUtil::GetOrDefault<int32_t>(dict, "n"), 2);
  // Null passes whatever kind is asked for; a number isn't taken for text.
  EXPECT_TRUE(QorvaneUtil::GetOrThrow(dict, "null", base::Kind::Text).isNull());
  EXPECT_THROW(QorvaneUtil::GetOrThrow(dict, "n", base::Kind::Text), base::WrongType);
  const auto toUnixTime = [](double seconds) { return QorvaneUtil::ToUnixTime(base::Date::fromUnixSeconds(seconds)); };
  EXPECT_EQ(toUnixTime(0.5), 0);
  // Halves go to the even second: 0.5 gives 0 and 1.5 gives 2.
  EXPECT_EQ(toUnixTime(1.5), 2);
  EXPECT_EQ(QorvaneUtil::GetMd5Hash("a"), "0cc175b9c0f1b6a831c399e269772661");
}
