/*
 * Checks how doubles, floats, integers and Decimal values become text and come back, how doubles
 * are turned into integers, and how format fills numbered places. Tables pair a value with a form
 * or style and a culture, and a loop compares each row with the expected result. Failures come in
 * two ways: toText, rounded and format throw, while parse returns a Parse value.
 */
#include <cmath>
#include <limits>

#include "base/error/error.h"
#include "base/text/decimal.h"
#include "base/text/format.h"
#include "base/text/number.h"

using namespace base;

TEST(Number, WritesEveryFormat) {
  const Culture en = Culture::named("en-US"), de = Culture::named("de-DE"), hi = Culture::named("hi-IN"),
                sq = Culture::named("sq-MK"), sv = Culture::named("sv-SE"), fa = Culture::named("fa-IR");
  // Rounding goes by the decimal digits one would write, not by the binary value: 2.675 is stored
  // as slightly less, yet gives 2.68. A negative number that rounds to zero loses its sign, as
  // -0.004 does with F2.
  const struct {
    double value;
    // Up to three sections serve positive, negative and zero values. The second writes no minus by
    // itself, so -3 becomes (3). If a value rounds to zero in its section, the third takes over:
    // -0.2 gives "none". Each comma right before the point divides by 1000, so 1234567 becomes 1.2
    // with two of them.
    const char* form;
    // Only a reference, so the cultures above must outlive the table.
    const Culture& culture;
    const char* text;
  } cases[] = {
      {1234567.891, "N0", en, "1,234,568"},
      {1234567.891, "N2", de, "1.234.567,89"},
      {1234567, "N0", hi, "12,34,567"},
      {3, "0\\", en, "3"},  // a translator's typo
      {999.995, "N2", en, "1,000.00"},
      {-0.004, "F2", en, "0.00"},
      {2.675, "F2", en, "2.68"},
      {0.05, "F1", en, "0.1"},
      {0.000123, "F5", en, "0.00012"},
      {1234.5, "E2", en, "1.23E+003"},
      {0.5, "P0", Culture::invariant(), "50 %"},
      {0.1234, "P1", en, "12.3%"},
      {12.5, "C2", en, "$12.50"},
      {12.5, "C2", sq, "12,50\u00A0den"},
      {1e20, "G", en, "1E+20"},
      {123456, "G3", en, "1.23E+05"},
      {0.1, "R", en, "0.1"},
      {0.30000000000000004, "R", en, "0.30000000000000004"},
      {0.30000000000000004, "", de, "0,3"},
      {-0.5, "", sv, "\u22120,5"},
      {1234.5, "#,##0.00", en, "1,234.50"},
      {0.256, "0.#%", en, "25.6%"},
      {0.25, "0%", fa, "25\u066A"},
      {7, "000", en, "007"},
      {12.5, ".##", en, "12.5"},
      {0, "#", en, ""},
      {1234567, "0,,.0 'Mio'", en, "1.2 Mio"},
      {1234567890, "(###) ###-####", en, "(123) 456-7890"},
      {-3, "0;(0);none", en, "(3)"},
      {0, "0;(0);none", en, "none"},
      {-0.2, "0;(0);none", en, "none"},
      {-0.2, "0;(0);0.0", en, "0.0"},
      {3, "0\\;';'\"a;b\";(0)", en, "3;;a;b"},
      {1234.5, "'Sum', 0.0,", en, "Sum 1234.5"},  // these commas neither group nor divide
      {1234.5, "0.0#E+00", en, "1.23E+03"},
      {1500, "0E+0 'm'", en, "2E+3 m"},
      {-std::numeric_limits<double>::infinity(), "N0", Culture::invariant(), "-Infinity"},
  };
  for (const auto& c : cases) EXPECT_EQ(toText(c.value, c.form, c.culture), c.text) << c.value << ' ' << c.form;
  // The form pads the digits to three and does not count the sign.
  EXPECT_EQ(toText(int64_t{-5}, "D3", en), "-005");
  // The positive counterpart of this value does not fit into int64_t, so it cannot simply be
  // negated before its digits are written.
  EXPECT_EQ(toText(std::numeric_limits<int64_t>::min(), "N0", en), "-9,223,372,036,854,775,808");
  EXPECT_THROW(toText(1.5, "D2", en), BadFormat);
  EXPECT_THROW(toText(1.5, "Q", en), BadFormat);
}

TEST(Number, ReadsWhatTheStyleAllows) {
  const Culture de = Culture::named("de-DE"), fr = Culture::named("fr-FR");
  const struct {
    const char* text;
    // Decides which marks may appear: kNumber takes group separators and a minus at the end but no
    // exponent, kFloat takes the exponent but no groups, and kAny also takes parentheses as a
    // minus.
    unsigned style;
    const Culture& culture;
    Parse result;
    double value;
  } cases[] = {
      {" -1,234.5 ", kNumber, Culture::invariant(), Parse::Ok, -1234.5},
      {"1.234,5", kNumber, de, Parse::Ok, 1234.5},
      {"1 234,5", kNumber, fr, Parse::Ok, 1234.5},
      {"1,234", kFloat, Culture::invariant(), Parse::Malformed, 0},
      {"1.5e3", kFloat, Culture::invariant(), Parse::Ok, 1500},
      {"1.5e3", kNumber, Culture::invariant(), Parse::Malformed, 0},
      {"5-", kNumber, Culture::invariant(), Parse::Ok, -5},
      {"(7)", kAny, Culture::invariant(), Parse::Ok, -7},
      {"(7", kAny, Culture::invariant(), Parse::Malformed, 0},
      {"1e999", kFloat, Culture::invariant(), Parse::Overflow, 0},
      {"1e-999", kFloat, Culture::invariant(), Parse::Ok, 0},
      {"Infinity", kFloat, Culture::invariant(), Parse::Ok, std::numeric_limits<double>::infinity()},
      {"", kAny, Culture::invariant(), Parse::Malformed, 0},
      {"-", kAny, Culture::invariant(), Parse::Malformed, 0},
      {"1 2", kAny, Culture::invariant(), Parse::Malformed, 0},
  };
  for (const auto& c : cases) {
    // Starts at 0 for each row, which is what the failing rows expect to find afterwards. Only too
    // large a number overflows: 1e-999 simply becomes 0.
    double value = 0;
    EXPECT_EQ(parse(c.text, value, c.style, c.culture), c.result) << c.text;
    EXPECT_EQ(value, c.value) << c.text;
  }
  // Stays 9 through the three failures below, since a failed parse must leave its target alone.
  int32_t small = 9;
  EXPECT_EQ(parse("2147483648", small), Parse::Overflow);
  EXPECT_EQ(parse("12x", small), Parse::Malformed);
  // The text is a proper number that the type cannot hold, hence Overflow and not Malformed.
  EXPECT_EQ(parse("1.5", small, kFloat), Parse::Overflow);
  EXPECT_EQ(small, 9);
  EXPECT_EQ(parse("-2147483648", small), Parse::Ok);
  EXPECT_EQ(small, std::numeric_limits<int32_t>::min());
  // Hexadecimal digits stand for the bits of the type: FFFFFFFE is 2^32 - 2, which reads as -2 in
  // 32 bits.
  EXPECT_EQ(parse("FFFFFFFE", small, kHex), Parse::Ok);
  EXPECT_EQ(small, -2);
  uint64_t large = 0;
  EXPECT_EQ(parse("18446744073709551615", large), Parse::Ok);
  EXPECT_EQ(large, std::numeric_limits<uint64_t>::max());
  EXPECT_EQ(parse("-1", large), Parse::Overflow);
}

TEST(Number, DoubleToIntegerRoundsToEvenOrStopsAtTheLimits) {
  EXPECT_EQ(rounded<int32_t>(2.5), 2);
  EXPECT_EQ(rounded<int32_t>(-3.5), -4);
  EXPECT_EQ(rounded<int32_t>(2147483647.4), 2147483647);
  // The tie would go to the even 2147483648, one more than the type can hold.
  EXPECT_THROW(rounded<int32_t>(2147483647.5), Overflow);
  EXPECT_THROW(rounded<int64_t>(9223372036854775808.0), Overflow);
  EXPECT_THROW(rounded<uint8_t>(-1), Overflow);
  EXPECT_THROW(rounded<int32_t>(std::nan("")), Overflow);
  // Cuts toward zero instead of rounding, and stops at the nearest limit where rounded throws.
  EXPECT_EQ(saturated<int32_t>(-2.9), -2);
  EXPECT_EQ(saturated<int32_t>(1e30), std::numeric_limits<int32_t>::max());
  EXPECT_EQ(saturated<int32_t>(2147483648.0), std::numeric_limits<int32_t>::max());
  EXPECT_EQ(saturated<uint32_t>(-5), 0u);
  EXPECT_EQ(saturated<int64_t>(std::nan("")), 0);
  EXPECT_EQ(roundEven(2.125, 2), 2.12);
}

TEST(Decimal, KeepsPlacesAndComparesByValue) {
  const auto read = [](const char* text) {
    Decimal value;
    EXPECT_EQ(parse(text, value), Parse::Ok) << text;
    return value;
  };
  EXPECT_EQ(read("1.50").text(), "1.50");
  EXPECT_EQ(read("-0.0001").text(), "-0.0001");
  EXPECT_EQ(read("79228162514264337593543950335").text(), "79228162514264337593543950335");
  // The text has 29 places and a Decimal keeps 28, so the last digits 789 are rounded to 79.
  EXPECT_EQ(read("0.12345678901234567890123456789").text(), "0.1234567890123456789012345679");
  // With one more place the digits would exceed the largest value, so none fits. The fraction must
  // be rounded in one step: .47569 goes down, but if it first became .5, it could go up.
  EXPECT_EQ(read("8704135858622145828058022684.47569").text(), "8704135858622145828058022684");
  EXPECT_EQ(read("1.50"), read("1.5"));
  EXPECT_LT(read("-79228162514264337593543950335"), read("0.0000000000000000000000000001"));
  EXPECT_LT(read("-2"), read("-1.5"));
  EXPECT_LT(read("-1"), read("2"));
  EXPECT_LT(read("0"), read("0.5"));
  EXPECT_TRUE(read("1.01").hasFraction());
  EXPECT_FALSE(read("7.00").hasFraction());
  EXPECT_EQ(read("-7.9").truncated(), Decimal(-7));
  EXPECT_EQ(read("1234.5").text("N2", Culture::named("en-US")), "1,234.50");
  // The sum is 0.30000000000000004 as a double, so fromDouble must drop the noise in its last
  // digits.
  EXPECT_EQ(Decimal::fromDouble(0.1 + 0.2).text(), "0.3");
  EXPECT_EQ(read("0.1").toDouble(), 0.1);
  EXPECT_THROW(Decimal::fromDouble(1e30), Overflow);
  Decimal value(5);
  EXPECT_EQ(parse("79228162514264337593543950336", value), Parse::Overflow);
  EXPECT_EQ(value, Decimal(5));
}

TEST(Format, FillsNumberedPlaces) {
  // Spaces around the index and the width are allowed. 2.25 becomes 2.3 and is padded on the left
  // to 5 characters, a negative width pads on the right, and doubled braces stand for single ones.
  EXPECT_EQ(format("{0} of {1 , 5 :N1}|{2,-4}|{{{3}}}", "one", 2.25, true, 'x'), "one of   2.3|True|{x}");
  // A negative number shows only the bits of its own type, so one byte gives ff.
  EXPECT_EQ(format("{0:X4} {1:x}", 255, int8_t{-1}), "00FF ff");
  EXPECT_EQ(format("{0} {0:F3}", 0.1f), "0.1 0.100");
  EXPECT_EQ(format("{0:mm\\:ss} {1}", TimeSpan::seconds(75), TimeSpan::days(1.5)), "01:15 1.12:00:00");
  EXPECT_EQ(format("{0:g} {1:g}", TimeSpan::seconds(75), TimeSpan::seconds(1.5)), "0:01:15 0:00:01.5");
  EXPECT_EQ(format("{0,3}", "\U0001F3E0"), " \U0001F3E0");  // two units wide
  // Only place 0 has a value, so {1} fails as well. Numbers too large for an index or a width must
  // be refused, not wrapped around.
  for (const char* broken :
       {"{", "}", "{0", "{x}", "{1}", "{0,}", "{-1}", "{99999999999999999999}", "{0,1000000}", "{0,-2147483648}"}) {
    EXPECT_THROW(format(broken, 1), BadFormat) << broken;
  }
}

TEST(Number, FloatsKeepTheirSeventhDigit) {
  EXPECT_EQ(toText(0.0009765649f), "0.0009765649");
  EXPECT_EQ(toExactText(0.9f), "0.9");
  // At most seven digits are written: 16777216 has eight, so it is rounded and gets an exponent.
  EXPECT_EQ(toText(0.9f) + " " + toText(8.5f) + " " + toText(16777216.f), "0.9 8.5 1.677722E+07");
}
