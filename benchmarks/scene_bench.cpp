// Scene objects beside plain C++ that does the same by hand, without hooks, references or searches.
#include <unordered_map>

#include "benchmarks/bench.h"
#include "tests/kit/scene/stage.h"

namespace {

using bench::Comparison;
using bench::keep;

// Has a number, a text and a reference, so that a copy has to deal with different kinds of fields.
class Mover : public engine::Component {
 public:
  float speed = 1, way = 0;
  std::string label = "home";
  engine::Ref<engine::SceneObject> target;
  void onUpdate() override { way += speed; }
};

// A tree of 50 objects with a component each, like a building with its parts.
struct World {
  // Comes first, so that the stage exists before the template is made and is still there when the
  // destructor deletes it.
  kit::Stage stage;
  bool full = false;
  engine::SceneObject* building = &engine::World::makeTemplate("Building");
  // One building, 7 parts and 7 * 6 windows make 50. The plain tree below must keep the same
  // shape, or the comparison is no longer fair.
  World() {
    fill(*building);
    for (int i = 0; i < 7; ++i) {
      engine::SceneObject& part = engine::World::makeTemplate("Part", building);
      fill(part);
      for (int j = 0; j < 6; ++j) fill(engine::World::makeTemplate("Window", &part));
    }
  }
  ~World() { engine::World::deleteTemplate(*building); }
  // Every component refers to the root, so the copied tree has 50 references to it.
  void fill(engine::SceneObject& object) { object.add<Mover>().target = *building; }
};

// Both calls are virtual, because a tree by hand would not know the types of its parts either.
struct PlainPart {
  virtual ~PlainPart() = default;
  virtual std::unique_ptr<PlainPart> clone() const = 0;
  virtual void update() = 0;
};
struct PlainMover final : PlainPart {
  float speed = 1, way = 0;
  std::string label = "home";
  void* target = nullptr;
  std::unique_ptr<PlainPart> clone() const override { return std::make_unique<PlainMover>(*this); }
  void update() override { way += speed; }
};
struct PlainNode {
  std::string name;
  float pose[10] = {}, matrix[16] = {};
  std::vector<std::unique_ptr<PlainPart>> parts;
  std::vector<std::unique_ptr<PlainNode>> children;
  // Copies depth first: name, pose, then a clone of each part and a copy of each child. The matrix
  // is not copied and stays zero in the new node.
  std::unique_ptr<PlainNode> copy() const {
    auto node = std::make_unique<PlainNode>();
    node->name = name;
    std::copy(std::begin(pose), std::end(pose), node->pose);
    for (const auto& part : parts) node->parts.push_back(part->clone());
    for (const auto& child : children) node->children.push_back(child->copy());
    return node;
  }
};
std::unique_ptr<PlainNode> plainNode(std::string name) {
  auto node = std::make_unique<PlainNode>();
  node->name = std::move(name);
  node->parts.push_back(std::make_unique<PlainMover>());
  return node;
}
// Built in the first run and then kept, so that the comparison times copy() and not the building
// of the original.
const PlainNode& plainBuilding() {
  static const auto building = [] {
    auto node = plainNode("Building");
    for (int i = 0; i < 7; ++i) {
      node->children.push_back(plainNode("Part"));
      // back() is the part that was added just before, so each part gets its own 6 windows.
      for (int j = 0; j < 6; ++j) node->children.back()->children.push_back(plainNode("Window"));
    }
    return node;
  }();
  return *building;
}

// One game for all figures, filled with what the later ones need.
World& world() {
  static World world;
  return world;
}
void fillOnce() {
  // Sets the flag and returns its old value in one step, so the objects are made once, and later
  // runs pay only for this check.
  if (std::exchange(world().full, true)) return;
  for (int i = 0; i < 2000; ++i) engine::makeObject("Tile " + std::to_string(i)).add<Mover>();
  // One frame passes here, so that whatever the new objects do in their first one is not part of a
  // figure.
  world().stage.frame();
}

// The figures run sorted by name, and "copy" comes before "find" and "update". So this one still
// has a world without the 2,000 tiles; another name could change that.
const Comparison copying(
    "scene: copy a template of 50 objects and end it", "a tree by hand", 5,
    [] {
      engine::SceneObject& building = engine::copy(*world().building);
      engine::destroy(building);
      // Takes the ended objects out of the world within the run. Otherwise they would pile up, and
      // each run would find a fuller world than the last.
      engine::World::current().removeDestroyed();
    },
    [] { keep(plainBuilding().copy()); });

const Comparison ticking(
    "scene: update 2,000 components", "virtual calls", 5,
    [] {
      fillOnce();
      engine::World::current().update();
    },
    [] {
      static const auto movers = [] {
        std::vector<std::unique_ptr<PlainPart>> parts;
        // Each mover is an allocation of its own behind a pointer to its base, so the loop pays
        // for a virtual call and a jump in memory, not just for an addition.
        for (int i = 0; i < 2000; ++i) parts.push_back(std::make_unique<PlainMover>());
        return parts;
      }();
      for (const auto& mover : movers) mover->update();
    });

const Comparison finding(
    "scene: find an object by name among 2,000", "unordered_map", 2,
    [] {
      fillOnce();
      // The names go from "Tile 0" to "Tile 1999", so both sides search for one that exists.
      keep(engine::World::current().find("Tile 1234"));
    },
    [] {
      static const auto names = [] {
        std::unordered_map<std::string, int> entries;
        for (int i = 0; i < 2000; ++i) entries["Tile " + std::to_string(i)] = i;
        return entries;
      }();
      keep(names.find("Tile 1234"));
    });

}  // namespace

template <>
struct base::Fields<Mover> {
  // The value that onUpdate adds up is not listed, only the three fields that describe the
  // component.
  static constexpr Entry list[] = {field<&Mover::speed>("speed"), field<&Mover::label>("label"),
                                   field<&Mover::target>("target")};
};
