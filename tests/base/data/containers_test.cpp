/*
 * Tests the basic containers and value types: an ordered map, events, JSON, fields found by name,
 * gzip packing and a value of any type. The map is compared with a simple model under random
 * operations, and both map and event are changed from inside their own callbacks. The JSON tests
 * cover round trips, copies and error texts. The sample types in the middle serve the field test,
 * which reaches them through the Names and Fields specialisations that stand before it.
 */
#include <gtest/gtest.h>

#include "base/data/any.h"
#include "base/data/compress.h"
#include "base/data/event.h"
#include "base/data/json.h"
#include "base/data/ordered.h"
#include "base/data/random.h"

namespace base {
namespace {

TEST(OrderedMap, BehavesLikeASimpleModel) {
  // The model: places in a row, freed ones reused in reverse order of freeing.
  struct Model {
    // An empty optional marks a freed place. It stays in the row, so the places behind it keep
    // their index.
    std::vector<std::optional<std::pair<int, int>>> places;
    std::vector<size_t> freed;
  } model;
  OrderedMap<int, int> map;
  Random random(7);
  for (int step = 0; step < 20000; ++step) {
    const int key = random.between(0, 60), value = step;
    // Looked up before either side changes, as the branches below need to know whether the key was
    // there. After the model is cleared the iterator is invalid, and that branch does not use it.
    const auto it =
        std::find_if(model.places.begin(), model.places.end(), [&](auto& p) { return p && p->first == key; });
    if (random.between(0, 500) == 0) {
      model = {};
      map.clear();
    } else if (random.between(0, 2) == 0) {
      EXPECT_EQ(map.remove(key), it != model.places.end());
      if (it != model.places.end()) {
        it->reset();
        model.freed.push_back(it - model.places.begin());
      }
    } else {
      map.set(key, value);
      if (it != model.places.end()) {
        (*it)->second = value;
      } else if (!model.freed.empty()) {
        // The place freed last is filled first: after freeing 2 and then 5, a new key goes to 5
        // and the next one to 2.
        model.places[model.freed.back()] = {key, value};
        model.freed.pop_back();
      } else {
        model.places.push_back(std::pair{key, value});
      }
    }
    // Both are walked in full at every 50th step. The lists must agree in order too, not only in
    // content.
    if (step % 50) continue;
    std::vector<std::pair<int, int>> expected, found;
    for (const auto& place : model.places)
      if (place) expected.push_back(*place);
    for (const auto& [k, v] : map) found.push_back({k, v});
    ASSERT_EQ(found, expected) << "step " << step;
  }
}

TEST(OrderedMap, CanBeChangedWithItsOwnValuesAndByTheirDestructors) {
  OrderedMap<int, std::string> map{{0, std::string(100, 'a')}};
  // The argument refers to a value inside the map itself. When set has to grow, it must not lose
  // that value before it has copied it.
  for (int i = 1; i < 100; ++i) map.set(i, *map.find(i - 1));  // grows again and again
  EXPECT_EQ(map.at(99), std::string(100, 'a'));

  struct Filler {
    OrderedMap<int, std::shared_ptr<Filler>>* map;
    ~Filler() {
      for (int i = 10; map && i < 40; ++i) map->set(i, nullptr);
    }
  };
  OrderedMap<int, std::shared_ptr<Filler>> self;
  // The temporary Filler is destroyed at the end of this statement and already sets the keys 10 to
  // 39. The stored one sets them again in the middle of remove(1). Key 1 is gone afterwards, which
  // leaves 30.
  self.set(1, std::make_shared<Filler>(Filler{&self}));
  self.remove(1);
  EXPECT_EQ(self.size(), 30u);
}

TEST(OrderedMap, AChangeDuringAWalkMakesTheNextStepThrow) {
  OrderedMap<std::string, int> map{{"a", 1}, {"b", 2}};
  auto change = [&](auto&& edit) {
    for (const auto& item : map) edit(item.first);
  };
  // A set counts as a change even if the key exists and no item is added. Writing through the
  // pointer from find, as in the last case, does not.
  EXPECT_THROW(change([&](auto&) { map.set("a", 5); }), BadOperation);
  EXPECT_THROW(change([&](auto&) { map.remove("b"); }), BadOperation);
  EXPECT_NO_THROW(change([&](auto& key) { *map.find(key) += 1; }));
}

TEST(Event, HandlersMayAddRemoveThrowRaiseAgainAndDestroyTheEvent) {
  std::string log;
  auto event = std::make_unique<Event<int>>();
  Subscription cut;
  std::vector<Subscription> subscriptions;
  subscriptions.push_back(event->on([&](int depth) {
    log += 'a';
    if (depth > 0) return;
    subscriptions.push_back(event->on([&](int) { log += 'x'; }));  // first called by the nested raise
    cut.end();
    event->raise(1);
  }));
  cut = event->on([&](int) { log += 'b'; });
  subscriptions.push_back(event->on([&](int) { log += 'c'; }));
  // The outer raise logs a, then the nested one logs a, c and x, as b has been cut by then. Back
  // in the outer raise, b stays silent, c is called, and x is left out because it was added after
  // this raise began: aacxc.
  event->raise(0);
  EXPECT_EQ(log, "aacxc");

  log.clear();
  // This handler destroys the event while its raise is still running. The subscriptions are
  // destroyed later than the event, so they must cope with its absence.
  const Subscription last = event->on([&](int) {
    log += 'd';
    event.reset();
  });
  event->raise(1);
  EXPECT_EQ(log, "acxd");

  Event<> guarded;
  const Subscription faulty = guarded.on([] { throw BadFormat("no"); });
  const Subscription good = guarded.on([&] { log += 'g'; });
  EXPECT_THROW(guarded.raise(), BadFormat);
  int faults = 0;
  guarded.raiseGuarded([&](auto, const auto&) { ++faults; });
  // There is a single g: the plain raise stopped at the exception before it reached the good
  // handler, while the guarded one reported the fault and went on.
  EXPECT_EQ(log + std::to_string(faults), "acxdg1");
}

struct Counter {
  int calls = 0;
  void tap(int amount) { calls += amount; }
};

TEST(Event, RemovesTheLastEqualHandlerAndStillCallsItInTheRunningRaise) {
  Event<int> event;
  Counter counter;
  const auto tap = handler<&Counter::tap, int>(&counter);
  const Subscription first = event.on([&](int) { event.remove(tap); });
  event.add(tap);
  event.raise(3);
  event.raise(3);
  // The first raise still calls tap after its removal and adds 3. The second no longer finds it,
  // so the sum is neither 0 nor 6.
  EXPECT_EQ(counter.calls, 3);
  event.remove(tap);  // absent: does nothing
}

TEST(Json, ReadsWhatItWrites) {
  // The emoji stands in an ordinary literal between two raw ones, since a raw literal would keep
  // \xF0 as four characters. The lone half of a surrogate pair has no valid UTF-8 form and must
  // come back as an escape.
  const std::string text = R"({"a":[1,-2,3.5,1e+30,true,null,"x\"\\\n\r\t\u0001"],"":{"deep":{}},"emoji":")"
                           "\xF0\x9F\x98\x80"
                           R"(","half":"\ud83d"})";
  const Value value = parseJson(text);
  EXPECT_EQ(writeJson(value), text);
  EXPECT_EQ(parseJson(R"("\ud83d\ude00")").asText(), "\xF0\x9F\x98\x80");
  EXPECT_EQ(value["a"].asList()[0].kind(), Kind::Int);
  EXPECT_EQ(parseJson("/* two */ 2 // or so", {.comments = true}).asInt(), 2);
  EXPECT_THROW(writeJson(Value(INFINITY)), BadArgument) << "nothing could read it";
}

// Also with references from before the copy.
TEST(Json, CopiesNeverChangeWithTheirOriginal) {
  Value original = parseJson(R"({"list":[{"id":1}],"name":"a"})");
  const Value before = original;
  ValueMap& members = original.asMap();
  Value& first = members.at("list").asList()[0];
  // Made while members and first already refer into the original. If the copy shared its data with
  // them, the two writes that follow would show up in it.
  const Value copy = original;
  first.asMap().set("id", 2);
  members.set("name", "b");
  Value changed = copy;
  changed.asMap().at("list").asList().clear();
  for (const Value& untouched : {before, copy}) EXPECT_EQ(writeJson(untouched), R"({"list":[{"id":1}],"name":"a"})");
  EXPECT_EQ(writeJson(original), R"({"list":[{"id":2}],"name":"b"})");
  EXPECT_EQ(writeJson(changed), R"({"list":[],"name":"a"})");
}

TEST(Json, NamesPlaceAndCauseOfWhatItRefuses) {
  // Columns count from 1 and name the place where reading stopped. In the first case that is the 2
  // after "b"; in "[1,2" it is column 5, just behind the four characters. 9223372036854775808 is
  // one more than the largest signed 64-bit number.
  const std::pair<std::string, std::string> cases[] = {
      {"{\"a\":1,\n \"b\" 2}", "line 2, column 6: expected : after the name of a member"},
      {"[1,2", "line 1, column 5: expected , or ] in a list"},
      {"\"abc", "line 1, column 5: a text without end"},
      {"01", "line 1, column 3: a number with a leading zero"},
      {"9223372036854775808", "line 1, column 20: a whole number beyond 64 bits"},
      {"-1e999", "line 1, column 7: a number beyond the range of a double"},
      {"1 2", "line 1, column 3: text after the end of the value"},
      {std::string(1'000'000, '['), "line 1, column 514: nested too deeply"},
      {"\"\\u12g4\"", "line 1, column 3: \\u needs four digits"},
      {"", "line 1, column 1: the text ends in the middle of a value"}};
  for (const auto& [text, message] : cases) {
    try {
      parseJson(text);
      ADD_FAILURE() << text.substr(0, 40);
    } catch (const BadFormat& error) {
      EXPECT_EQ(error.message(), message);
    }
  }
}

}  // namespace
}  // namespace base

namespace sample {
enum class Mood { Calm, Wild = 4 };
struct Thing {
  virtual ~Thing() = default;
  int size = 1;
  std::vector<std::string> tags;
};
struct House {
  float height = 2.5f;
};
struct Home : House, Thing {
  Mood mood = Mood::Wild;
  std::optional<int> number;
  int doubled() const { return size * 2; }
  void grow() { ++size; }
};
}  // namespace sample

// C++ accepts these specialisations only in base or a namespace around it, so sample is closed
// first. They must also come before the first use that would instantiate the general template.
template <>
struct base::Names<sample::Mood> {
  static constexpr EnumName list[] = {{"Calm", sample::Mood::Calm}, {"Wild", sample::Mood::Wild}};
};
template <>
struct base::Fields<sample::Thing> {
  static constexpr Entry list[] = {field<&sample::Thing::size>("Size").wire(3), field<&sample::Thing::tags>("Tags")};
};
// Base leads to the list of Thing, so Size and Tags are found through Home although only Thing
// lists them.
template <>
struct base::Fields<sample::Home> {
  using Base = sample::Thing;
  static constexpr Entry list[] = {field<&sample::Home::mood>("Mood"), field<&sample::Home::number>("Number"),
                                   prop<&sample::Home::doubled>("Doubled"), call<&sample::Home::grow>("Grow")};
};

namespace base {
namespace {

TEST(Fields, ReachInheritedMembersByNameAndKeepTypesExact) {
  sample::Home home;
  const Record& record = recordOf<sample::Home>();
  EXPECT_TRUE(record.find("Size")->set(&home, Any(7)));
  EXPECT_EQ(home.size, 7);
  // A double is refused rather than converted, even if its value is whole. Doubled has only a
  // getter, so setting it fails with the right type too.
  EXPECT_FALSE(record.find("Size")->set(&home, Any(7.0)));
  EXPECT_FALSE(record.find("Doubled")->set(&home, Any(7)));
  EXPECT_EQ(record.find("Doubled")->get(&home), Any(14));
  EXPECT_EQ(record.find("Mood")->get(&home).text(), "Wild");
  const auto* grow = record.find("Grow");
  grow->entry->call(grow->part(&home), nullptr);
  EXPECT_EQ(home.size, 8);
  EXPECT_EQ(record.find("Nothing"), nullptr);

  const auto* tags = record.find("Tags");
  // The container works without knowing the element type: add returns an untyped address, and the
  // cast is right only because Tags holds strings.
  const Container& list = *tags->entry->type().container;
  *static_cast<std::string*>(list.add(tags->value(&home))) = "old";
  EXPECT_EQ(home.tags, std::vector<std::string>{"old"});
  EXPECT_EQ(typeOf<sample::Home>().shortName(), "Home");
}

TEST(Packing, UnpacksWhatWasPackedInParts) {
  const std::string packed = pack("one ", Packing::Gzip) + pack("two", Packing::Gzip);
  EXPECT_EQ(unpack(packed, Packing::Gzip, 100), "one two");
  std::string out;
  Inflater inflater(
      Packing::Gzip, [&](std::string_view piece) { out += piece; }, 100);
  // Single bytes split the headers and the border between the two gzip members across calls, so
  // the inflater must keep its state from one write to the next.
  for (const char byte : packed) inflater.write({&byte, 1});
  EXPECT_EQ(out, "one two");
  // A gzip member ends with eight bytes of checksum and length. With three of them missing the
  // whole text can be unpacked, and the data must be refused all the same.
  EXPECT_THROW(unpack(packed.substr(0, packed.size() - 3), Packing::Gzip, 100), BadFormat);
}

TEST(Any, HoldsSmallAndLargeValuesAndComparesByType) {
  struct Large {
    std::string text[4];
    bool operator==(const Large&) const = default;
  };
  Any large(Large{{"a", "b", "c", "d"}});
  Any moved = std::move(large);
  EXPECT_EQ(moved.as<Large>()->text[3], "d");
  EXPECT_EQ(moved, Any(Large{{"a", "b", "c", "d"}}));
  EXPECT_FALSE(Any(1) == Any(1.0));
  // In C++ a NaN differs from itself, but two Any values that hold one count as equal.
  EXPECT_TRUE(Any(std::nan("")) == Any(std::nan("")));
  EXPECT_EQ(Any(1.5f).text() + Any(true).text() + Any("x").text(), "1.5Truex");
}

}  // namespace
}  // namespace base
