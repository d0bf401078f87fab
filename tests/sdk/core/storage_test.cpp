// Preferences, file systems, graphs and the answers of native plugins.
#include <sstream>

#include "base/error/error.h"
#include "base/io/files.h"
#include "sdk/core/file_system.h"
#include "sdk/core/json.h"
#include "sdk/core/plugin_callbacks.h"
#include "sdk/core/preferences.h"
#include "sdk/core/qorvane_util.h"
#include "sdk/forms/graph.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

TEST(Preferences, KeepKindsApart) {
  InMemoryPreferences prefs;
  prefs.SetInt("a", 2);
  EXPECT_TRUE(prefs.IsChanged());
  prefs.Save();
  EXPECT_FALSE(prefs.IsChanged());
  EXPECT_EQ(prefs.GetInt("a"), 2);
  EXPECT_EQ(prefs.GetLong("a", 7), 7);
  prefs.SetString("a", "x");
  EXPECT_EQ(prefs.GetInt("a", 5), 5);
  EXPECT_EQ(prefs.GetString("a"), "x");
  prefs.DeleteKey("a");
  EXPECT_FALSE(prefs.HasKey("a"));

  struct Plain : InMemoryPreferences {
    bool GetBool(std::string_view key, bool otherwise) override { return PreferencesBase::GetBool(key, otherwise); }
  } plain;
  LogRecorder log;
  plain.SetInt("b", 2);
  EXPECT_TRUE(plain.GetBool("b", false));
  EXPECT_EQ(log.take().size(), 1u);
}

// The same steps on the device and in memory.
TEST(FileSystems, KeepFilesThroughMovesAndFailures) {
  base::TempFolder temp;
  const auto device = deviceFileSystem();
  FileSystemInMemory memory;
  for (IFileSystem* files : {static_cast<IFileSystem*>(device.get()), static_cast<IFileSystem*>(&memory)}) {
    const std::string root = files == &memory ? "/root" : temp.path();
    const auto kindOf = [](const std::function<void()>& call) {
      try {
        call();
      } catch (const base::IoError& e) {
        return e.kind();
      }
      return base::IoKind::Closed;
    };
    files->Directory().CreateDirectory(root + "//a/b/");
    files->File().WriteAllText(root + "/a/b/one", "né");
    EXPECT_EQ(files->File().ReadAllBytes(root + "/a/b/one"), "n\xC3\xA9");
    EXPECT_EQ(files->Directory().GetFiles(root + "/a/b"), std::vector<std::string>{root + "/a/b/one"});
    EXPECT_EQ(files->Directory().GetDirectories(root + "/a"), std::vector<std::string>{root + "/a/b"});
    EXPECT_NE(kindOf([&] { files->Directory().Delete(root + "/a"); }), base::IoKind::Closed);
    EXPECT_EQ(kindOf([&] { files->File().WriteAllText(root + "/none/x", ""); }), base::IoKind::NotFound);
    EXPECT_EQ(kindOf([&] { files->File().Move(root + "/a/b/one", root + "/none/one"); }), base::IoKind::NotFound);
    EXPECT_TRUE(files->File().Exists(root + "/a/b/one"));  // a move that fails loses nothing
    EXPECT_NE(kindOf([&] { files->Directory().Move(root + "/a", root + "/a/b/c"); }), base::IoKind::Closed);
    EXPECT_TRUE(files->File().Exists(root + "/a/b/one"));
    files->Directory().Move(root + "/a/b", root + "/c");
    EXPECT_TRUE(files->File().Exists(root + "/c/one"));
    {
      const auto stream = files->File().FileStream(root + "/c/two", FileMode::Create);
      *stream << "written";
    }
    EXPECT_EQ(files->File().ReadAllText(root + "/c/two"), "written");
    files->File().Delete(root + "/c/none");
    files->Directory().Delete(root + "/c", true);
    EXPECT_FALSE(files->Directory().Exists(root + "/c"));
  }
}

TEST(FileSystems, RecurseOverMatchingFiles) {
  base::TempFolder temp;
  base::makeFolder(temp.file("a/b"));
  for (const char* name : {"x.txt", "a/y.txt", "a/b/z.md"}) base::writeFile(temp.file(name), "");
  std::string seen;
  const auto see = [&](const std::string& path) { seen += std::string(base::fileName(path)) + " "; };
  EXPECT_TRUE(FileUtil::RecurseFiles(temp.path(), "txt$", see).IsSuccessful());
  EXPECT_EQ(seen, "x.txt y.txt ");
  EXPECT_EQ(FileUtil::RecurseFiles(temp.file("none"), {}, see).ErrorValue(), "Could not recurse files.");
}

namespace {

struct Source : IGraphable {
  std::vector<std::string> starts;
  std::map<std::string, std::vector<std::string>> children;
  std::vector<std::string> GetContainers() override { return starts; }
  std::vector<std::string> GetDependencies(const std::string& node) override { return children[node]; }
};

// "C>B>A | ..."
std::string shown(const std::optional<Graph::Chains>& chains) {
  if (!chains) return "none";
  std::string text;
  for (const auto& chain : *chains) text += (text.empty() ? "" : " | ") + base::join(chain, ">");
  return text;
}

}  // namespace

TEST(Graph, FollowsLinesOfDescent) {
  Source source;
  source.starts = {"A"};
  source.children = {{"A", {"B", "C"}}, {"B", {"C"}}};
  const Graph graph(source);
  EXPECT_EQ(graph.Nodes(), (std::vector<std::string>{"A", "B", "C"}));
  EXPECT_EQ(graph.FindRoots().items(), std::vector<std::string>{"A"});
  EXPECT_EQ(graph.ParentsOf("C")->items(), (std::vector<std::string>{"A", "B"}));
  EXPECT_EQ(shown(graph.FindChildrenOf("A")), "C>B>A");
  EXPECT_EQ(shown(graph.FindRootsOf("A")), "none");
  EXPECT_EQ(shown(graph.FindRootsOf("C")), "A>C | A>B>C");

  source.children = {{"A", {"B"}}, {"B", {"A"}}};
  const Graph cycle(source);
  EXPECT_TRUE(cycle.FindRoots().empty());
  EXPECT_EQ(shown(cycle.FindChildrenOf("A")), "B>A");

  source.starts = {"R"};
  source.children = {{"R", {"X"}}, {"X", {"L1"}}, {"L1", {"L2"}}};
  const Graph line(source);
  EXPECT_EQ(shown(line.FindLineageFor("R")), "L2>L1>X>R");
  EXPECT_EQ(shown(line.FindLineageFor("L2")), "L2>L1>X>R");
  EXPECT_EQ(shown(line.FindLineageFor("X")), "L1>L2>X>R");

  Graph::Edges missing;
  EXPECT_TRUE(line.IsIsomorphicTo(Graph({{"R", {"L2"}}}), missing));  // reached through others
  EXPECT_FALSE(line.IsIsomorphicTo(Graph({{"X", {"R", "Y"}}}), missing));
  EXPECT_EQ(missing.at("X").items(), (std::vector<std::string>{"R", "Y"}));
}

TEST(PluginCallbacks, AnswersReachTheirCallbackOnce) {
  LogRecorder log(LogLevel::Warn);
  PluginCallbacks bridge;
  std::string heard;
  const auto hear = [&](const PluginCallbackResult& result) {
    heard += result.CallbackId() + result.Data().value_or("-") + (result.HasError() ? "!" : "");
    bridge.RegisterPluginCallback([](const PluginCallbackResult&) {}, false);  // from inside
  };
  EXPECT_EQ(bridge.RegisterPluginCallback(hear, false), "1");
  EXPECT_EQ(bridge.RegisterPluginCallback(hear, true), "2");
  bridge.InvokeCallback(R"({"callbackId":"1","data":"x"})");
  bridge.InvokeCallback(R"({"callbackId":2,"data":{"a":1},"error":{}})");
  bridge.InvokeCallback(R"({"callbackId":2,"data":"y"})");
  EXPECT_EQ(heard, "1x2-!2y");
  EXPECT_TRUE(log.take().empty());
  for (const char* broken : {R"({"callbackId":"1"})", "{\"data\":1}", "[", "{\"a\":1-2}"})
    bridge.InvokeCallback(broken);
  EXPECT_EQ(log.take().size(), 4u);
  for (int i = 0; i < 1100; ++i) EXPECT_FALSE(bridge.RegisterPluginCallback(hear, true).empty());
  EXPECT_GT(log.take().size(), 70u);

  const PluginCallbackResult result("7", Json::Deserialize("{}"), {});
  EXPECT_EQ(result.AsJsonString(), R"({"callbackId":"7","data":null,"error":null})");
}

TEST(QorvaneUtil, ReadsEmptyListsAsEmptyMaps) {
  const base::Value dict =
      Json::Deserialize(R"({"none":[],"list":[1],"map":{},"null":null,"n":2.5,"mixed":[1,"2","x"]})");
  EXPECT_TRUE(QorvaneUtil::GetDictionary(dict, "none").isMap());
  EXPECT_TRUE(QorvaneUtil::GetList(dict, "map").isList());
  EXPECT_TRUE(QorvaneUtil::GetDictionary(dict, "missing").isNull());
  EXPECT_THROW(QorvaneUtil::GetDictionary(dict, "list"), base::WrongType);
  EXPECT_EQ(QorvaneUtil::GetList<int>(dict, "mixed"), (std::vector{1, 2}));
  EXPECT_EQ(QorvaneUtil::GetOrDefault<int32_t>(dict, "n"), 2);
  EXPECT_TRUE(QorvaneUtil::GetOrThrow(dict, "null", base::Kind::Text).isNull());
  EXPECT_THROW(QorvaneUtil::GetOrThrow(dict, "n", base::Kind::Text), base::WrongType);
  const auto at = [](double seconds) { return QorvaneUtil::ToUnixTime(base::Date::fromUnixSeconds(seconds)); };
  EXPECT_EQ(at(0.5), 0);
  EXPECT_EQ(at(1.5), 2);
  EXPECT_EQ(QorvaneUtil::GetMd5Hash("a"), "0cc175b9c0f1b6a831c399e269772661");
}
