// The decimal digits of a number: the step between its binary value and any written form.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/text/number.h"

namespace base {

// 0.d1d2d3... times ten to the power `point`; no digits stand for zero.
struct Figures {
  std::string digits;
  int point = 0;
  bool negative = false;
  bool whole = false;  // from an integer type

  static Figures of(int64_t value);
  static Figures of(uint64_t value);
  static Figures of(double value, int digits = 15);

  void round(int places);  // keeps `places` digits, halves away from zero; nothing left is a plain zero
  void trim();             // drops zeros at both ends
};

// One of the standard forms (letter and digits) or a custom one; throws BadFormat for an unknown letter.
std::string formatFigures(Figures figures, std::string_view form, const Culture& culture);

// "NaN" and the infinities by a culture; empty for finite numbers.
std::string nonFiniteText(double value, const Culture& culture);

// Reads what the style allows; Overflow only for an exponent beyond all types.
Parse scan(std::string_view text, Figures& figures, unsigned style, const Culture& culture);

}  // namespace base
