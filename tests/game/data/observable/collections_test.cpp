/*
 * Checks that the observable list, set and dictionary report their changes to listeners and end up
 * with the right contents. For each case a copy of a small collection is changed by one action,
 * and the events and final contents are joined into a single text to compare. The shared
 * describeChanges does the recording, while the eventsOf functions choose which event fields to
 * print. Fields that an event does not use show up as 0, [] or, for a list index, @-1.
 */
#include "game/data/observable/observable_dictionary.h"
#include "game/data/observable/observable_hash_set.h"
#include "game/data/observable/observable_list.h"

namespace game {
namespace {

std::string text(int value) { return std::to_string(value); }
template <class Key>
std::string text(const std::pair<Key, int>& pair) {
  return text(pair.first) + "=" + text(pair.second);
}
// Has to come after the overloads for int and pair: inside a template, unqualified calls on int or
// standard types find only what is already declared here.
template <class Items>
std::string text(const Items& items) {
  std::string result = "[";
  for (const auto& item : items) result += (result.size() > 1 ? " " : "") + text(item);
  return result + "]";
}

// What a collection reported while `act` changed it, and what it contains afterwards.
template <class Collection, class Tell>
std::string describeChanges(Collection collection, void (*act)(Collection&), Tell tell) {
  std::string log;
  // Declared after log and thus destroyed before it, since the listener writes into log by
  // reference.
  const auto subscription = collection.CollectionModified.on([&](const auto& change) { log += tell(change) + ", "; });
  act(collection);

  // Copying a collection takes its items but not its listeners.
  Collection quiet(collection);
  EXPECT_TRUE(quiet.CollectionModified.empty());
  return log + text(collection);
}

using List = ObservableList<int>;
std::string eventsOfList(List list, void (*act)(List&)) {
  return describeChanges<List>(list, act, [](const List::ModifiedEventArgs& c) {
    return base::nameOf(c.Modification) + " " + text(c.OldItem) + " " + text(c.SingleItem) + " " +
           text(c.MultipleItems) + " @" + text(c.Index);
  });
}

TEST(ObservableList, RaisesAnEventAfterEachChange) {
  const List three{4, 5, 6};
  // An event is raised even when nothing differs, as for setting 5 to 5, adding an empty range or
  // clearing an empty list; removing a missing item stays silent. Adding the list to itself must
  // take the three items before it grows, or it would read its own additions.
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.Add(7); }), "Add 0 7 [] @3, [4 5 6 7]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.Set(1, 5); }), "Set 5 5 [] @1, [4 5 6]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.Insert(3, 9); }), "Insert 0 9 [] @3, [4 5 6 9]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.AddRange(l); }), "AddRange 0 0 [4 5 6] @3, [4 5 6 4 5 6]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.AddRange(std::vector<int>()); }), "AddRange 0 0 [] @3, [4 5 6]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { EXPECT_TRUE(l.Remove(5)); }), "Remove 0 5 [] @1, [4 6]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { EXPECT_FALSE(l.Remove(1)); }), "[4 5 6]");
  EXPECT_EQ(eventsOfList(three, [](List& l) { l.Clear(); }), "Clear 0 0 [4 5 6] @-1, []");
  EXPECT_EQ(eventsOfList({}, [](List& l) { l.Clear(); }), "Clear 0 0 [] @-1, []");
  // Raises one event for each item removed, with its index at that moment. The second 2 has moved
  // up to index 1 by then, so both report @1.
  EXPECT_EQ(eventsOfList({1, 2, 2, 3}, [](List& l) { EXPECT_EQ(l.RemoveAll([](int i) { return i == 2; }), 2); }),
            "Remove 0 2 [] @1, Remove 0 2 [] @1, [1 3]");
  EXPECT_EQ(eventsOfList(three,
                         [](List& l) {
                           EXPECT_THROW(l.Set(3, 0), base::OutOfRange);
                           EXPECT_THROW(l.Insert(-1, 0), base::OutOfRange);
                           EXPECT_EQ(l.BinarySearch(5), 1);
                           // A missing item gives the complement of the place where it would be
                           // inserted, here 3, so the result is negative.
                           EXPECT_EQ(l.BinarySearch(7), ~3);
                         }),
            "[4 5 6]");
}

TEST(ObservableList, ALoopThrowsAfterAChangeButContinuesAfterAClear) {
  List list{1, 2, 3};
  // The change is noticed when the loop moves on, after 4 has been added, so the list holds four
  // items from here on.
  EXPECT_THROW(
      for (int item
           : list) {
        if (item == 2) list.Add(4);
      },
      base::BadOperation);

  // No item exceeds 20, so nothing is removed and the loop is not disturbed.
  for (int item : list) EXPECT_EQ(list.RemoveAll([&](int other) { return other > 20 + item; }), 0);

  std::vector<int> removed;
  const auto subscription =
      list.CollectionModified.on([&](const List::ModifiedEventArgs& change) { removed = change.MultipleItems; });
  std::vector<int> walked;
  for (int item : list) {
    // The running loop keeps walking the old items, so 3 and 4 are still visited after the list is
    // empty, and the event carries the same four items.
    if (item == 2) list.Clear();
    walked.push_back(item);
  }
  EXPECT_EQ(walked, (std::vector<int>{1, 2, 3, 4}));
  EXPECT_EQ(removed, walked);
}

using Set = ObservableHashSet<int>;
std::string eventsOfSet(Set set, void (*act)(Set&)) {
  return describeChanges<Set>(set, act, [](const Set::ModifiedEventArgs& c) {
    return base::nameOf(c.Modification) + " " + text(c.SingleItem) + " " + text(c.MultipleItems);
  });
}

TEST(ObservableHashSet, ReportsAddedAndRemovedItems) {
  const Set three{1, 2, 3};
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { EXPECT_TRUE(s.Add(4)); }), "Add 4 [], [1 2 3 4]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { EXPECT_FALSE(s.Add(3)); }), "[1 2 3]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { EXPECT_FALSE(s.Remove(9)); }), "[1 2 3]");
  // Events name just the items that really changed: 3 was present and the doubled 4 is listed
  // once. IntersectWith is reported as the removal of what it drops.
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { s.UnionWith(std::vector<int>{3, 4, 4}); }), "AddRange 0 [4], [1 2 3 4]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { s.UnionWith(s); }), "AddRange 0 [], [1 2 3]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { s.ExceptWith(std::vector<int>{2, 9}); }), "RemoveRange 0 [2], [1 3]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { s.IntersectWith(std::vector<int>{2, 9}); }), "RemoveRange 0 [1 3], [2]");
  EXPECT_EQ(eventsOfSet(three, [](Set& s) { s.Clear(); }), "Clear 0 [1 2 3], []");

  // The repeated 1 does not matter, so same equals the set and is no proper superset of it.
  const std::vector<int> two{1, 2}, same{3, 2, 1, 1}, other{7};
  EXPECT_TRUE(three.IsProperSupersetOf(two) && !three.IsSubsetOf(two) && three.Overlaps(two));
  EXPECT_TRUE(three.SetEquals(same) && three.IsSubsetOf(same) && !three.IsProperSubsetOf(same));
  EXPECT_FALSE(three.Overlaps(other));
}

using Map = ObservableDictionary<int, int>;
std::string eventsOfMap(Map map, void (*act)(Map&)) {
  return describeChanges<Map>(map, act, [](const Map::ModifiedEventArgs& c) {
    return base::nameOf(c.Modification) + " " + text(c.Key) + " " + text(c.OldValue) + ">" + text(c.SingleValue) + " " +
           text(c.MultipleItems);
  });
}

TEST(ObservableDictionary, RaisesAnEventAfterEachChange) {
  const Map two{{1, 10}, {2, 20}};
  // Unlike the list, storing an equal value raises no event. Set reports Add for a new key,
  // whereas Add refuses an existing one.
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.Set(1, 10); }), "[1=10 2=20]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.Set(1, 11); }), "Set 1 10>11 [], [1=11 2=20]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.Set(3, 30); }), "Add 3 0>30 [], [1=10 2=20 3=30]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { EXPECT_THROW(m.Add(1, 11), base::BadArgument); }), "[1=10 2=20]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { EXPECT_TRUE(m.Remove(1)); }), "Remove 1 0>10 [], [2=20]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { EXPECT_FALSE(m.Remove(7)); }), "[1=10 2=20]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.Clear(); }), "Clear 0 0>0 [1=10 2=20], []");
  EXPECT_EQ(eventsOfMap({}, [](Map& m) { m.Clear(); }), "Clear 0 0>0 [], []");
  // The event lists the former values in the order of the added range: 5 was absent and shows 0, 1
  // held 1. When no value differs, as in adding the map to itself below, there is no event.
  EXPECT_EQ(eventsOfMap({{1, 1}},
                        [](Map& m) {
                          m.AddRange(Map{{5, 5}, {1, 2}});
                        }),
            "AddRange 0 0>0 [5=0 1=1], [1=2 5=5]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.AddRange(m); }), "[1=10 2=20]");
  EXPECT_EQ(eventsOfMap(two,
                        [](Map& m) {
                          // For a repeated key the last value wins. The event carries the contents
                          // before the replacement.
                          m.ReplaceWith(std::vector<std::pair<int, int>>{{3, 3}, {3, 4}});
                        }),
            "ReplaceRange 0 0>0 [1=10 2=20], [3=4]");
  EXPECT_EQ(eventsOfMap(two, [](Map& m) { m.ReplaceWith(m); }), "ReplaceRange 0 0>0 [1=10 2=20], [1=10 2=20]");
}

#if !defined(__clang__) || __clang_major__ >= 16  // older ones cannot read the views of g++'s library
TEST(ObservableDictionary, ShowsItsPresentValues) {
  Map map(8);
  // The view is taken while the map is empty and still shows both later values, so it reads the
  // map and holds no copy.
  const auto values = map.Values();
  map.Set(1, 10);
  map.Set(2, 20);
  EXPECT_EQ(text(values), "[10 20]");
}
#endif

TEST(ObservableDictionary, ReadsOfMissingKeysAreStrictOrSafe) {
  SafeObservableDictionary<std::string, int> safe;
  EXPECT_EQ(safe["coins"], 0);
  EXPECT_EQ(safe.Count(), 0);
  // The type of the reference decides: through the base class the same object throws for a missing
  // key, while the read above returned 0 without adding the key.
  const ObservableDictionary<std::string, int>& strict = safe;
  EXPECT_THROW(strict["coins"], base::NotFound);
}

}  // namespace
}  // namespace game
