// Small classes with one member of every kind that can be serialised.
#pragma once

#include <memory>
#include <optional>

#include "base/data/guid.h"
#include "base/data/type.h"
#include "base/text/date.h"
#include "base/text/text.h"
#include "game/data/wire/message.h"

namespace shapes {

// Declares plain data types and, in the second half, describes them to a serialiser through
// specialisations of base::Fields. An entry ties a member pointer to a text name and, with one
// exception, a wire number. Derived actions name their parent as Base, so an entry list holds just
// the members that the type itself adds. The lists are written by hand: a new member stays
// undescribed until it gets an entry too.
enum class Color : int32_t { Red, Green };

struct Point {
  int32_t x = 0;
  int64_t far = 0;
  bool operator==(const Point&) const = default;
};
struct Weighted {
  float weight = 0;
  std::string group;
};
struct Drop {
  std::optional<Weighted> weighted;
  std::string item;
  float amount = 0;
};

// The virtual destructor makes the type polymorphic, so an object held through shared_ptr<Action>
// is destroyed correctly. The protected constructor leaves creation to derived types.
struct Action {
  virtual ~Action() = default;
  int32_t checksum = 0;

 protected:
  Action() = default;
};
struct Paint : Action {
  std::string color;
};
// Cannot be created on its own either, although its Fields have a tag: it is a middle step on the
// way to Visit.
struct Timed : Action {
  base::OffsetDate when;

 protected:
  Timed() = default;
};
struct Visit : Timed {
  int32_t number = 0;
};
// Adds no members and has no Fields specialisation, hence no tag of its own, unlike its parent.
struct Unknown : Paint {};

struct Everything {
  bool flag = false;
  int32_t number = 0;
  int64_t large = 0;
  float single = 0;
  double precise = 0;
  std::string text;
  base::OptText maybe;
  std::vector<uint8_t> raw;
  Color color = Color::Red;
  // Starts with x = 7, whereas a Point on its own starts with 0. The defaults of numbers and
  // memory are not empty or zero either.
  Point point{7, 0};
  std::optional<Point> lost;
  std::vector<int32_t> numbers{1, 2, 3};
  std::vector<std::string> texts;
  std::vector<Point> points;
  base::OrderedSet<std::string> names;
  base::OrderedMap<std::string, Point> places;
  base::OffsetDate date;
  base::TimeSpan span;
  base::Guid id;
  std::vector<Drop> drops;
  std::shared_ptr<Action> action;
  // Its entry below has a name but no wire number.
  int32_t memory = 5;
};
struct WeightedOnly {
  std::vector<Drop> drops;
};

}  // namespace shapes

namespace base {

template <>
struct Fields<shapes::Point> {
  static constexpr Entry list[] = {field<&shapes::Point::x>("x").wire(1), field<&shapes::Point::far>("far").wire(2)};
};
template <>
struct Fields<shapes::Weighted> {
  static constexpr Entry list[] = {field<&shapes::Weighted::weight>("weight").wire(4),
                                   field<&shapes::Weighted::group>("group").wire(5)};
};
template <>
struct Fields<shapes::Drop> {
  // The entries need not be sorted by number: 400 stands before 1 and 2.
  static constexpr Entry list[] = {field<&shapes::Drop::weighted>("weighted").wire(400).mark(game::wire::kSubtype),
                                   field<&shapes::Drop::item>("item").wire(1),
                                   field<&shapes::Drop::amount>("amount").wire(2)};
};
template <>
struct Fields<shapes::Action> {
  static constexpr Entry list[] = {field<&shapes::Action::checksum>("checksum").wire(2)};
};
template <>
struct Fields<shapes::Paint> {
  using Base = shapes::Action;
  // Visit has the tag 418 as well. The parents tell them apart: 418 directly below Action is
  // Paint, 418 below Timed (406) is Visit.
  static constexpr int tag = 418;
  static constexpr Entry list[] = {field<&shapes::Paint::color>("color").wire(1)};
};
template <>
struct Fields<shapes::Timed> {
  using Base = shapes::Action;
  static constexpr int tag = 406;
  static constexpr Entry list[] = {field<&shapes::Timed::when>("when").wire(1)};
};
template <>
struct Fields<shapes::Visit> {
  using Base = shapes::Timed;
  static constexpr int tag = 418;
  // Number 1 is also taken by Timed::when, so numbers are unique within one list, not along the
  // chain of parents.
  static constexpr Entry list[] = {field<&shapes::Visit::number>("number").wire(1)};
};
template <>
struct Fields<shapes::Everything> {
  using E = shapes::Everything;
  static constexpr Entry list[] = {
      field<&E::flag>("flag").wire(1),       field<&E::number>("number").wire(2),
      field<&E::large>("large").wire(3),     field<&E::single>("single").wire(4),
      field<&E::precise>("precise").wire(5), field<&E::text>("text").wire(6),
      field<&E::maybe>("maybe").wire(7),     field<&E::raw>("raw").wire(8),
      field<&E::color>("color").wire(9),     field<&E::point>("point").wire(10),
      field<&E::lost>("lost").wire(11),      field<&E::numbers>("numbers").wire(12),
      field<&E::texts>("texts").wire(13),    field<&E::points>("points").wire(14),
      field<&E::names>("names").wire(15),    field<&E::places>("places").wire(16),
      field<&E::date>("date").wire(17),      field<&E::span>("span").wire(18),
      field<&E::id>("id").wire(19),          field<&E::drops>("drops").wire(300),
      field<&E::action>("action").wire(301), field<&E::memory>("memory"),
  };
};
template <>
struct Fields<shapes::WeightedOnly> {
  // Same member type, name and number 300 as drops in Everything; the mark is the difference.
  static constexpr Entry list[] = {
      field<&shapes::WeightedOnly::drops>("drops").wire(300).mark(game::wire::kSubtypesOnly)};
};

}  // namespace base
