// Failed assertions print the names of enumeration members instead of their bytes. All tests include this.
#pragma once

#include <gtest/gtest.h>

#include "base/data/names.h"

// A function `PrintTo` would have to be in the namespace of each enumeration.
template <base::Named E>
class testing::internal::UniversalPrinter<E> {
 public:
  static void Print(E value, std::ostream* out) { *out << base::nameOf(value); }
};
