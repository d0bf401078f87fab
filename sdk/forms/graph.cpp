/*
 * Keeps named nodes and their dependencies as two maps, from node to children and from child to
 * parents, filled from given edges or by asking an IGraphable. Chains of names grow in a
 * depth-first walk over one such map and come back reversed, with the start last. Lineages pair up
 * chains from several sources. The comparison with a reference graph asks what can be reached, not
 * whether the edges are the same.
 */
#include "sdk/forms/graph.h"

#include <algorithm>
#include <deque>
#include <map>

namespace sdk {
namespace {

bool contains(const Graph::Chain& chain, const std::string& name) {
  return std::find(chain.begin(), chain.end(), name) != chain.end();
}

// The names of `a`, then those that only `b` has, in reverse order.
Graph::Chain joined(Graph::Chain a, const Graph::Chain& b) {
  // X, Y joined with Y, Z gives Z, Y, X: a shared name is kept once.
  for (const std::string& name : b) {
    if (!contains(a, name)) a.push_back(name);
  }
  std::reverse(a.begin(), a.end());
  return a;
}

Graph::Chains eachWithEach(const Graph::Chains& outer, const Graph::Chains& inner, bool innerFirst) {
  Graph::Chains all;
  for (const auto& a : outer) {
    for (const auto& b : inner) all.push_back(innerFirst ? joined(b, a) : joined(a, b));
  }
  return all;
}

}  // namespace

Graph::Graph(Edges nodesAndTheirDependencies) : children_(std::move(nodesAndTheirDependencies)) {
  for (const auto& [node, children] : children_) {
    for (const std::string& child : children) parents_[child].add(node);
  }
}

void Graph::Build(IGraphable& graphable) {
  Names visited;
  for (const std::string& start : graphable.GetContainers()) {
    std::deque<std::string> open{start};
    while (!open.empty()) {
      const std::string node = std::move(open.front());
      open.pop_front();
      Names children;
      for (const std::string& child : graphable.GetDependencies(node)) {
        if (!children.add(child)) continue;
        // Starts are not marked as visited, so one that is also a child is read again and its
        // children are replaced. A name is queued as a child only once, which ends cycles, but the
        // parent below is recorded even for a child seen before.
        if (visited.add(child)) open.push_back(child);
        parents_[child].add(node);
      }
      // Stored even when empty, so that a node without dependencies is known to the graph.
      children_.set(node, std::move(children));
    }
  }
}

Graph::Names Graph::FindRoots() const {
  std::map<std::string_view, int> parents;  // counted again, as a later `Build` may have removed children
  for (const auto& [node, children] : children_) {
    for (const std::string& child : children) ++parents[child];
  }
  Names roots;
  for (const auto& [node, children] : children_) {
    // A node that lists itself is not ruled out by that: A with children A and B is a root, B is
    // not.
    if (parents[node] == static_cast<int>(children.contains(node))) roots.add(node);
  }
  return roots;
}

void Graph::walk(const Edges& edges, const std::string& node, size_t chain, Chains& found) {
  found[chain].push_back(node);
  const Names* neighbours = edges.find(node);
  if (!neighbours) return;
  // Later branches start from this copy, since found[chain] has grown by then: A with children B
  // and C gives A, B and A, C. The chain is passed as an index because push_back can move the
  // chains.
  const Chain soFar = found[chain];
  bool first = true;
  for (const std::string& next : *neighbours) {
    // The chain checked includes what the previous neighbour added: if A has B and C, and B has C,
    // the result is A, B, C without a separate A, C.
    if (contains(found[chain], next)) continue;  // also ends cycles
    if (!std::exchange(first, false)) {
      chain = found.size();
      found.push_back(soFar);
    }
    walk(edges, next, chain, found);
  }
}

std::optional<Graph::Chains> Graph::chains(const Edges& edges, const std::string& start) {
  if (!edges.contains(start)) return std::nullopt;
  Chains found(1);
  walk(edges, start, 0, found);
  for (Chain& chain : found) std::reverse(chain.begin(), chain.end());
  return found;
}

std::optional<Graph::Chains> Graph::FindLineageFor(const std::string& candidate,
                                                   const std::optional<Chains>& baseLineage) const {
  const auto roots = FindRootsOf(candidate), children = FindChildrenOf(candidate);
  const std::optional<Chains> lineage = !roots         ? baseLineage
                                        : !baseLineage ? roots
                                                       : eachWithEach(*baseLineage, *roots, true);
  if (!lineage) return children;
  // One empty chain stands in for missing children; with no chain at all the pairing would give
  // nothing.
  return eachWithEach(*lineage, children ? *children : Chains(1), false);
}

Graph::Names Graph::MissingFor(const std::string& node, const Graph& reference) const {
  Names missing;
  const Names* expected = reference.children_.find(node);
  if (!expected) return missing;
  Names reached;
  std::vector<std::string> open{node};
  while (!open.empty()) {
    const Names* children = children_.find(open.back());
    open.pop_back();
    if (!children) continue;
    for (const std::string& child : *children) {
      // A child reached at any depth counts: if the reference has A to C, then A to B to C here is
      // enough.
      if (reached.add(child)) open.push_back(child);
    }
  }
  for (const std::string& child : *expected) {
    if (!reached.contains(child)) missing.add(child);
  }
  return missing;
}

bool Graph::IsIsomorphicTo(const Graph& reference, Edges& nodesWithMissingDependencies) const {
  nodesWithMissingDependencies.clear();
  Names all;
  for (const auto& [node, children] : children_) {
    all.add(node);
    for (const std::string& child : children) all.add(child);  // may have no entry of its own
  }
  // Nodes found only in the reference are not asked about, and extra edges here do not count as a
  // difference.
  for (const std::string& node : all) {
    Names missing = MissingFor(node, reference);
    if (!missing.empty()) nodesWithMissingDependencies.set(node, std::move(missing));
  }
  return nodesWithMissingDependencies.empty();
}

}  // namespace sdk
