/*
 * Checks a graph that is built by following dependencies from a source's starting nodes, or
 * directly from a list of edges. The searches return chains of names, which a helper joins into
 * one line of text so that their order is compared as well.
 */
#include "sdk/forms/graph.h"

#include "base/text/text.h"

using namespace sdk;

namespace {

// Asking for a node without an entry makes an empty one, so leaves need not be listed.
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

TEST(Graph, FindsParentsChildrenAndRoots) {
  Source source;
  source.starts = {"A"};
  source.children = {{"A", {"B", "C"}}, {"B", {"C"}}};
  const Graph graph(source);
  EXPECT_EQ(graph.Nodes(), (std::vector<std::string>{"A", "B", "C"}));
  EXPECT_EQ(graph.FindRoots().items(), std::vector<std::string>{"A"});
  EXPECT_EQ(graph.ParentsOf("C")->items(), (std::vector<std::string>{"A", "B"}));
  // C appears once, below B, although A also names it directly. The search for roots further down
  // does list both ways.
  EXPECT_EQ(shown(graph.FindChildrenOf("A")), "C>B>A");
  EXPECT_EQ(shown(graph.FindRootsOf("A")), "none");
  EXPECT_EQ(shown(graph.FindRootsOf("C")), "A>C | A>B>C");

  source.children = {{"A", {"B"}}, {"B", {"A"}}};
  const Graph cycle(source);
  // Each node of the cycle has a parent, so there is no root, and the walk must stop when it meets
  // A again.
  EXPECT_TRUE(cycle.FindRoots().empty());
  EXPECT_EQ(shown(cycle.FindChildrenOf("A")), "B>A");

  source.children = {{"A", {"A", "B"}}};
  Graph again(source);
  // An edge from A to itself does not count as a parent.
  EXPECT_EQ(again.FindRoots().items(), std::vector<std::string>{"A"});
  source.children = {};  // B has become free
  // Building again keeps the nodes already known: B stays although the source no longer names it,
  // and without a parent it is a root.
  again.Build(source);
  EXPECT_EQ(again.FindRoots().items(), (std::vector<std::string>{"A", "B"}));

  source.starts = {"R"};
  source.children = {{"R", {"X"}}, {"X", {"L1"}}, {"L1", {"L2"}}};
  const Graph line(source);
  EXPECT_EQ(shown(line.FindLineageFor("R")), "L2>L1>X>R");
  EXPECT_EQ(shown(line.FindLineageFor("L2")), "L2>L1>X>R");
  EXPECT_EQ(shown(line.FindLineageFor("X")), "L1>L2>X>R");

  Graph::Edges missing;
  EXPECT_TRUE(line.IsIsomorphicTo(Graph({{"R", {"L2"}}}), missing));  // reached through others
  // R lies above X, not below it, and Y is unknown, so both are reported under X.
  EXPECT_FALSE(line.IsIsomorphicTo(Graph({{"X", {"R", "Y"}}}), missing));
  EXPECT_EQ(missing.at("X").items(), (std::vector<std::string>{"R", "Y"}));
  EXPECT_FALSE(Graph({{"R", {"X"}}}).IsIsomorphicTo(line, missing));  // X has no entry there
  EXPECT_EQ(missing.keys(), std::vector<std::string>{"X"});
}
