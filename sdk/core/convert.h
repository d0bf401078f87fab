// Converts plain values to the types that callers want, by one table: whole numbers, doubles, texts and booleans turn
// into each other, null into zero, false or the empty text. Doubles round half to even.
#pragma once

#include <string>

#include "base/data/value.h"
#include "base/text/decimal.h"

namespace sdk {

// For int32_t, int64_t, float, double, bool, base::Decimal and std::string. Throws BadFormat for a text that does not
// parse, Overflow for a number outside the range and WrongType for a list or map.
template <class T>
T Convert(const base::Value& value, const base::Culture& culture = base::Culture::invariant());
template <>
std::string Convert<std::string>(const base::Value& value, const base::Culture& culture);

}  // namespace sdk
