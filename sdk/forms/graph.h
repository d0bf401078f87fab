// A graph of names and their dependencies: parents, children, roots and lineages.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/data/ordered.h"

namespace sdk {

class IGraphable {
 public:
  virtual ~IGraphable() = default;
  virtual std::vector<std::string> GetContainers() = 0;  // the nodes to start from
  virtual std::vector<std::string> GetDependencies(const std::string& node) = 0;
};

class Graph {
 public:
  using Names = base::OrderedSet<std::string>;
  using Edges = base::OrderedMap<std::string, Names>;
  using Chain = std::vector<std::string>;
  using Chains = std::vector<Chain>;

  Graph() = default;
  explicit Graph(IGraphable& graphable) { Build(graphable); }
  explicit Graph(Edges nodesAndTheirDependencies);
  void Build(IGraphable& graphable);  // adds to the existing graph

  bool ContainsNode(const std::string& node) const { return children_.contains(node); }
  std::vector<std::string> Nodes() const { return children_.keys(); }
  size_t Count() const { return children_.size(); }
  const Names& operator[](const std::string& node) const { return children_.at(node); }
  const Names* ParentsOf(const std::string& child) const { return parents_.find(child); }  // null without parents
  Names FindRoots() const;

  // Every path up from a node, each listed from the far end to the node; empty without parents. The second goes
  // downwards.
  std::optional<Chains> FindRootsOf(const std::string& child) const { return chains(parents_, child); }
  std::optional<Chains> FindChildrenOf(const std::string& parent) const { return chains(children_, parent); }
  // Both combined, each from the deepest descendant to the root; `baseLineage` extends the paths upwards.
  std::optional<Chains> FindLineageFor(const std::string& candidate,
                                       const std::optional<Chains>& baseLineage = std::nullopt) const;

  // The same paths, separately; always true.
  bool FindLineageFor(const std::string& candidate, std::optional<Chains>& roots,
                      std::optional<Chains>& children) const {
    roots = FindRootsOf(candidate);
    children = FindChildrenOf(candidate);
    return true;
  }

  // The node's children in `reference` that cannot be reached from it here.
  Names MissingFor(const std::string& node, const Graph& reference) const;
  bool CheckNodeForConsistency(const std::string& node, const Graph& reference, Names& missingNodes) const {
    missingNodes = MissingFor(node, reference);
    return missingNodes.empty();
  }
  // True if no node lacks any; lists the missing ones by node.
  bool IsIsomorphicTo(const Graph& reference, Edges& nodesWithMissingDependencies) const;

 private:
  static std::optional<Chains> chains(const Edges& edges, const std::string& start);
  static void walk(const Edges& edges, const std::string& node, size_t chain, Chains& found);

  Edges children_, parents_;
};

}  // namespace sdk
