/*
 * Checks scene objects on a running stage: rotation and parenting, copies, searches, error
 * messages, events and calls by name. A test builds its objects with makeObject in the world of
 * its own stage and reads the results back. The Counter types supply components to find, copy and
 * call, and their base::Fields tables name the fields and methods that can be reached from
 * outside. Where delays or the end of an object matter, the test moves time on with stage.frame.
 */
#include "engine/scene/object.h"

#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "engine/scene/faults.h"
#include "tests/kit/scene/stage.h"

namespace engine {
namespace {

// Allows a thousandth per axis, since rotations and scales leave rounding errors that an exact
// comparison would reject.
void expectNear(const glm::vec3& actual, const glm::vec3& expected) {
  for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(actual[axis], expected[axis], 1e-3f) << "axis " << axis;
}

// Not derived from Component, so finding a Counter through it proves that a search also works by
// interface.
struct Listener {
  virtual ~Listener() = default;
};
class Counter : public Component, public Listener {
 public:
  int count = 0;
  std::string text;
  Ref<SceneObject> next;
  void Add(int amount) { count += amount; }
  void Say(std::string words) { text = std::move(words); }
  void Reset() { count = 0; }
};
class GoldCounter : public Counter {};
class PlainCounter : public Counter {};  // without a field table of its own

}  // namespace
}  // namespace engine

// Lists two fields and three callable methods. The field text is not listed.
template <>
struct base::Fields<engine::Counter> {
  using C = engine::Counter;
  static constexpr Entry list[] = {field<&C::count>("count"), field<&C::next>("next"), call<&C::Add>("Add"),
                                   call<&C::Say>("Say"), call<&C::Reset>("Reset")};
};
// Base links to the table of Counter, which is how Add and Say also work on a GoldCounter. The
// name "Clear" is bound to the inherited Reset, so a name here may differ from that of the method.
template <>
struct base::Fields<engine::GoldCounter> {
  using Base = engine::Counter;
  static constexpr Entry list[] = {call<&engine::GoldCounter::Reset>("Clear")};
};

namespace engine {
namespace {

class Objects : public testing::Test {
 protected:
  kit::Stage stage;
};

TEST_F(Objects, RotateByTheLeftHandRule) {
  SceneObject& object = makeObject("object");
  Transform& transform = object.transform();
  // A quarter turn about y takes forward from +z to +x.
  transform.setLocalEuler({0, 90, 0});
  expectNear(transform.forward(), {1, 0, 0});
  transform.setLocalEuler({-90, 0, 0});
  expectNear(transform.forward(), {0, 1, 0});
  transform.setLocalEuler({0, 0, 90});
  expectNear(transform.right(), {0, 1, 0});
  transform.setEuler({30, 270, -90});
  // Angles are read back from 0 upwards, so the -90 set above returns as 270.
  expectNear(transform.euler(), {30, 270, 270});
  transform.setLocalRotation(transform.localRotation());
  // Compares what the rotations do to a vector, because different Euler angles can describe the
  // same rotation.
  expectNear(fromEuler(transform.localEuler()) * glm::vec3(1, 2, 3), transform.localRotation() * glm::vec3(1, 2, 3));
  // Straight up and straight down are the hard cases, as they leave no sideways direction to
  // derive from the up axis. The lengths differ to show that the direction need not be normalized.
  for (const glm::vec3& direction : {glm::vec3(1, 2, 3), {0, 1, 0}, {0, -4, 0}, {0, 0, -1}}) {
    expectNear(lookRotation(direction) * glm::vec3(0, 0, 1), glm::normalize(direction));
  }
}

TEST_F(Objects, MayKeepTheirPositionUnderANewParent) {
  SceneObject& house = makeObject("house");
  house.transform().setPosition({10, 0, 0});
  house.transform().setLocalEuler({0, 90, 0});
  house.transform().setLocalScale({2, 2, 2});
  SceneObject& lamp = makeObject("lamp");
  lamp.transform().setPosition({10, 0, 4});
  lamp.transform().setEuler({0, 45, 0});
  lamp.setParent(&house, Keep::World);
  expectNear(lamp.transform().position(), {10, 0, 4});
  // The lamp is 4 along z from the house, whose turn makes its right axis point to -z. That is -4
  // along right, and the scale of 2 halves it to -2.
  expectNear(lamp.transform().localPosition(), {-2, 0, 0});
  // 45 in the world minus the 90 of the house is -45, read back as 315.
  expectNear(lamp.transform().localEuler(), {0, 315, 0});
  expectNear(lamp.transform().scale(), {1, 1, 1});
  house.transform().setPosition({0, 0, 0});
  expectNear(lamp.transform().position(), {0, 0, 4});
  expectNear(lamp.transform().toLocal({0, 0, 4}), {0, 0, 0});
  // Without Keep::World the local position stays, so -2 becomes the position in the world.
  lamp.setParent(nullptr);
  expectNear(lamp.transform().position(), {-2, 0, 0});
  EXPECT_THROW(house.setParent(&house), base::BadArgument);
}

TEST_F(Objects, AFreshCopyBelongsToTheLayerAndPlaceOfItsParent) {
  SceneObject &board = makeObject("Board"), &house = makeObject("House");
  board.setLayer(17);
  house.transform().setPosition({1, 2, 3});
  makeObject("Roof", &house);
  makeObject("Held", &house).setLayer(18);
  // Fresh takes the layer of the new parent and puts the copy at its origin. Roof shares the layer
  // of House and goes along to 17. The plain copy keeps layer 0 and the local position.
  const SceneObject &fresh = copy(house, &board, Attach::Fresh), &same = copy(house, &board);
  EXPECT_EQ(fresh.layer(), 17);
  EXPECT_EQ(fresh.child("Roof").layer(), 17);
  EXPECT_EQ(fresh.child("Held").layer(), 18) << "it has a layer of its own";
  EXPECT_EQ(fresh.transform().localPosition(), glm::vec3(0));
  EXPECT_EQ(same.layer(), 0);
  EXPECT_EQ(same.transform().localPosition(), glm::vec3(1, 2, 3));
}

TEST_F(Objects, KeepAFinitePositionBelowAParentOfSizeZero) {
  SceneObject& popUp = makeObject("popUp");
  SceneObject& child = makeObject("child", &popUp);
  child.transform().setLocalPosition({4, 5, 6});
  popUp.transform().setLocalScale(glm::vec3(0));
  // No local position can give this one while the parent has size zero, and dividing by that scale
  // would give infinity or NaN. The call therefore leaves the local position at 4, 5, 6, which
  // shows once the parent has size 1 again.
  child.transform().setPosition({1, 2, 3});
  SceneObject& late = makeObject("late");
  late.transform().setLocalScale({2, 2, 2});
  late.setParent(&popUp, Keep::World);
  popUp.transform().setLocalScale(glm::vec3(1));
  expectNear(child.transform().position(), {4, 5, 6});
  expectNear(late.transform().scale(), {2, 2, 2});
}

TEST_F(Objects, AreFoundByNamePathAndType) {
  SceneObject& panel = makeObject("Panel");
  SceneObject& row = makeObject("Row", &panel);
  SceneObject& icon = makeObject("Icon", &row);
  SceneObject& other = makeObject("Icon", &panel);
  const GoldCounter& gold = other.add<GoldCounter>();
  World& world = World::current();
  // The world goes down into Row before it reaches the second child of Panel, so the deeper icon
  // is found first.
  EXPECT_EQ(world.find("Icon"), &icon);
  EXPECT_EQ(world.find("Panel/Icon"), &other);
  EXPECT_EQ(panel.find("Row/Icon"), &icon);
  EXPECT_EQ(panel.find("Icon"), &other) << "direct children come first";
  EXPECT_EQ(panel.below<Counter>(), &gold) << "subclasses are found as well";
  EXPECT_EQ(static_cast<const Listener*>(world.first<Listener>()), &gold) << "interfaces are found as well";
  // The search upwards begins at the object itself, which holds gold.
  EXPECT_EQ(other.above<Component>(), &gold);

  other.setSiblingIndex(0);
  EXPECT_EQ(panel.children()[0], &other);
  other.setActive(false);
  // A search from the world skips inactive objects. That is also why "Icon" is not found further
  // down, after the only active one is renamed.
  EXPECT_EQ(world.find("Panel/Icon"), nullptr);
  EXPECT_EQ(panel.find("Icon"), &other) << "a search below an object includes inactive ones";
  EXPECT_FALSE(panel.below<Counter>());
  EXPECT_TRUE(panel.below<Counter>(Search::All));
  icon.rename("Coin");
  EXPECT_EQ(world.find("Coin"), &icon);
  EXPECT_EQ(world.find("Icon"), nullptr);
  destroy(other);
  EXPECT_FALSE(panel.find("Icon")) << "objects being destroyed are not found";
  EXPECT_EQ(panel.children().size(), 2u) << "but stay in the list of children";
}

// A renamed node must never end the game: the message says what to fix.
TEST_F(Objects, SayWhatIsMissingWhereItIsUsed) {
  SceneObject& shop = makeObject("Shop", &makeObject("Street"));
  makeObject("Body", &shop);
  const struct {
    // A failed search must not throw yet; the error comes when its result is used. The message
    // gives the path of the object searched, so it can be located in the scene.
    std::function<void()> use;
    std::string message;
  } cases[] = {{[&] { shop.find("Panel/Row")->setActive(true); }, "Street/Shop has no SceneObject at Panel/Row."},
               {[&] { shop.need<Counter>().Reset(); }, "Street/Shop has no Counter."},
               {[&] { shop.child<Counter>("Body").Reset(); }, "Street/Shop has no Counter at Body."},
               {[&] { World::current().find("Bank")->setActive(true); }, "The scene has no SceneObject at Bank."}};
  for (const auto& [use, message] : cases) {
    try {
      use();
      // Reached only if the use did not throw.
      ADD_FAILURE() << message;
    } catch (const base::NoObject& error) {
      EXPECT_EQ(error.message(), message);
    }
  }
}

// A player's action changes the save, and the save notifies the screens.
TEST_F(Objects, AFailingListenerDoesNotStopAnEvent) {
  std::string reported;
  sendFaultsTo({[&](const std::string& text, std::exception_ptr) { reported += text + "\n"; }});
  base::Event<int> changed;
  Counter& broken = makeObject("broken").add<Counter>();
  Counter& counter = makeObject("counter").add<Counter>();
  // Listens first, so the event has to get past this failure to reach counter.
  broken.listen(changed, [] { throw base::Error("no such word"); });
  counter.listen(changed, [&](int amount) { counter.Add(amount); });
  changed.raise(2);
  EXPECT_EQ(counter.count, 2);
  EXPECT_THAT(reported, testing::HasSubstr("Counter: "));
  counter.object().setActive(false);
  // 2 + 3 = 5, although the object is inactive.
  changed.raise(3);
  EXPECT_EQ(counter.count, 5) << "a hidden panel must be up to date when it is shown";
  destroy(counter.object());
  // The object is dying but not yet removed, and already gets no more events.
  changed.raise(4);
  EXPECT_EQ(counter.count, 5);
  destroy(broken.object());
  stage.frame();
  // The listeners left with their objects, without being taken off by hand.
  EXPECT_TRUE(changed.empty());
  // The handler refers to the local string reported, so it must not outlive this test.
  sendFaultsTo({});
}

TEST_F(Objects, HaveTheFieldsTheyInherit) {
  // PlainCounter has no table, so it is registered together with Counter, whose fields and calls
  // it then uses.
  registerComponent<PlainCounter, Counter>();
  SceneObject& original = makeObject("original");
  PlainCounter& counter = original.add<PlainCounter>();
  counter.next = original;
  counter.count = 7;
  SceneObject& copied = copy(original);
  EXPECT_EQ(copied.get<PlainCounter>()->count, 7);
  EXPECT_EQ(copied.get<PlainCounter>()->next.get(), &copied) << "references point into the copy";
  EXPECT_EQ(callByName(copied, "Reset"), 1);
}

TEST_F(Objects, AreCalledByName) {
  SceneObject& object = makeObject("object");
  Counter& counter = object.add<Counter>();
  GoldCounter& gold = object.add<GoldCounter>();
  // The result is the number of components that took the call, here both counters. 2.0f fits an
  // int exactly, while 2.5f does not and reaches none.
  EXPECT_EQ(callByName(object, "Add", 2.0f), 2) << "a number is converted to the parameter's type";
  EXPECT_EQ(callByName(object, "Add", 2.5f), 0);
  EXPECT_EQ(callByName(object, "Say", "hello"), 2);
  EXPECT_EQ(callByName(object, "Nothing"), 0);
  EXPECT_EQ(callByName(object, "Clear"), 1);
  // Clear exists only in the table of GoldCounter, so gold is back at 0 and counter keeps its 2.
  EXPECT_EQ(counter.count, 2);
  EXPECT_EQ(gold.count, 0);
  EXPECT_EQ(gold.text, "hello");

  // Set well above the steps of up to 1 used below.
  stage.app->time().maxAdvance = 10;
  callByNameLater(object, "Add", 1, 5);
  object.setActive(false);
  // After 0.9 the delay of 1 has not passed. The next frame brings it to 1.1, and 2 + 5 = 7.
  stage.frame(0.9);
  EXPECT_EQ(counter.count, 2);
  stage.frame(0.2);
  EXPECT_EQ(counter.count, 7) << "inactive objects receive it as well";
  callByNameLater(object, "Add", 1, 5);
  // The object ends at 0.5, before its call is due at 1. The last frame passes that time and must
  // simply find nothing to call.
  destroyLater(object, 0.5);
  const Ref<SceneObject> ref = object;
  stage.frame(0.6);
  EXPECT_FALSE(ref);
  stage.frame(1);
}

}  // namespace
}  // namespace engine
