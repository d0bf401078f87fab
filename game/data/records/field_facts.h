// The meaning of a field beyond its type, for tools that check and show records.
#pragma once

#include "base/data/type.h"

namespace game {

struct FieldFacts {
  const base::Type& (*refersTo)() = nullptr;  // a text that is the id of a record of this kind
  base::EnumTable flags = {};                 // a number whose bits have names
  bool isResourcePath = false;                // a text: the path of an asset
  bool isSoundList = false;                   // texts: the names of sound files
  bool isSigned = false;                      // a number that may be negative; authors may not write others below 0
};

template <class T>
inline constexpr FieldFacts kRefersTo{&base::typeOf<T>};
template <class E>
inline constexpr FieldFacts kFlagsOf{nullptr, base::Names<E>::list};
inline constexpr FieldFacts kResourcePath{nullptr, {}, true};
inline constexpr FieldFacts kSoundList{.isSoundList = true};
inline constexpr FieldFacts kSigned{.isSigned = true};

inline const FieldFacts& FactsOf(const base::Entry& entry) {
  static constexpr FieldFacts noFacts;
  return entry.extra ? *static_cast<const FieldFacts*>(entry.extra) : noFacts;
}

}  // namespace game
