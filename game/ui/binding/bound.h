// The names that a widget follows, as fields of its binder. Templates write "GetCoins", or "GetPrices[2]" for one
// element of a list. The type of the field says what the name is for, so binders need no list of their names: the base
// follows them, and a test holds them against the view model that stands above.
#pragma once

#include <string>
#include <string_view>

#include "base/data/any.h"

namespace game {

class ViewModelBase;

// A member of the view model; each change of it binds again.
struct BoundProperty {
  BoundProperty() = default;
  BoundProperty(std::string name, int index = -1) : name(std::move(name)), index(index) {}
  std::string name;
  int index = -1;  // none

  // None when the model lacks the name or the element. An optional value that is absent is none too.
  base::Any of(const ViewModelBase& model) const;
  const base::Record::Member* member(const ViewModelBase& model) const;

  friend bool operator==(const BoundProperty& a, const BoundProperty& b) {
    return a.name == b.name && a.index == b.index;
  }

 private:
  mutable const base::Record* record_ = nullptr;  // where it was found last
  mutable const base::Record::Member* member_ = nullptr;
};

// Read along with the others, without being followed.
struct ReadProperty : BoundProperty {
  using BoundProperty::BoundProperty;
};

// A function of the view model without arguments.
struct BoundFunction {
  std::string name;
  friend bool operator==(const BoundFunction&, const BoundFunction&) = default;
};

// Every such name that an object holds in its fields, also inside of lists and records.
enum class BoundKind { Followed, Read, Called };
using VisitBound = std::function<void(BoundKind kind, const std::string& name)>;
void eachBound(const base::Record& record, const void* object, const VisitBound& visit);

void registerBoundNames();  // how they are authored

}  // namespace game
