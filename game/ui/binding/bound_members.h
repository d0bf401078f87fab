// The view model members that a widget uses, as fields of its binder. Templates write "GetCoins", or "GetPrices[2]" for
// a list element. The type of the field tells how the name is used, so binders need no list of their names: the base
// class follows them, and a test checks that the view models have them.
#pragma once

#include <string>

#include "base/data/any.h"

namespace game {

class ViewModelBase;

// A member of the view model; each change of it binds again.
struct BoundProperty {
  BoundProperty() = default;
  BoundProperty(std::string name, int index = -1) : name(std::move(name)), index(index) {}
  std::string name;
  int index = -1;  // -1: not a list element

  // Empty if the model lacks the name or the element, or if an optional value is not set.
  base::Any Of(const ViewModelBase& model) const;
  const base::Record::Member* Member(const ViewModelBase& model) const;

  friend bool operator==(const BoundProperty& a, const BoundProperty& b) {
    return a.name == b.name && a.index == b.index;
  }

 private:
  mutable const base::Record* record_ = nullptr;  // cache of the last lookup
  mutable const base::Record::Member* member_ = nullptr;
};

// Read whenever the binder binds, but its own changes do not bind again.
struct ReadProperty : BoundProperty {
  using BoundProperty::BoundProperty;
};

// A function of the view model without arguments.
struct BoundFunction {
  std::string name;
  friend bool operator==(const BoundFunction&, const BoundFunction&) = default;
};

// Visits all such names in an object's fields, including those in lists and records.
enum class BoundKind { Followed, Read, Called };
using VisitBoundName = std::function<void(BoundKind kind, const std::string& name)>;
void EachBoundName(const base::Record& record, const void* object, const VisitBoundName& visit);

void RegisterBoundNames();  // registers how templates write them

}  // namespace game
