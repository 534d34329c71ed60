/*
 * Pins which texts count as numbers, what they give beyond the range of their type, and how
 * numbers are written. The parsing cases stand in tables, and a failing one prints its text.
 */
#include "qtx/foundation/internal/NumberText.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <utility>

namespace ZELM::QTX {

using namespace internal;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

TEST(NumberText, ReadsWholeNumbersOnly) {
  struct Case {
    const char* text;
    std::optional<double> value;
  };
  // "0.1e999" begins like a small number, yet its exponent makes it infinite. "-1e-999" gives
  // -0.0, which compares equal to 0.0.
  const Case cases[] = {
      {"1.5", 1.5},           {"+2e-3", 2e-3},       {"-7", -7.0},
      {"1,5", std::nullopt},  {"", std::nullopt},    {"1.5x", std::nullopt},
      {"+-1", std::nullopt},  {"1.#INF", kInfinity}, {"-1.#INF00", -kInfinity},
      {"inf", kInfinity},     {"1e999", kInfinity},  {"-1e-999", 0.0},
      {"0.1e999", kInfinity},
  };
  for (const Case& c : cases) EXPECT_EQ(ParseDouble(c.text), c.value) << c.text;
  // NaN equals nothing, itself included, so it cannot stand in the table.
  EXPECT_TRUE(std::isnan(ParseDouble("-1.#IND").value()));
  EXPECT_TRUE(std::isnan(ParseDouble("1.#QNAN0").value()));
  EXPECT_EQ(ParseInt("+12"), 12);
  EXPECT_EQ(ParseInt("99999999999"), 2147483647);
  // Written as a difference because 2147483648 does not fit in an int.
  EXPECT_EQ(ParseInt("-99999999999"), -2147483647 - 1);
  EXPECT_EQ(ParseInt("12.0"), std::nullopt);
}

TEST(NumberText, ReadsTheNumberThatATextStartsWith) {
  const std::pair<const char*, double> cases[] = {
      {" +12.5 Da", 12.5}, {"1e3x", 1000.0}, {"-1.#INF", -HUGE_VAL}, {"1e999 ", HUGE_VAL},
      {"", 0.0},           {"  ", 0.0},      {"mass", 0.0}};
  for (const auto& [text, value] : cases) EXPECT_EQ(ParseLeadingDouble(text), value) << text;
}

TEST(NumberText, WritesLikePrintf) {
  // 18 digits are enough to show that the double nearest to 0.1 lies slightly above it.
  EXPECT_EQ(FormatDouble(0.1, 18), "0.100000000000000006");
  EXPECT_EQ(FormatDouble(1234567.0, 6), "1.23457e+06");
  EXPECT_EQ(FormatFixed(0.5, 25), "0.5000000000000000000000000");
  // The longest whole part there is: sign, 309 digits, point and 25 decimals.
  EXPECT_EQ(FormatFixed(-std::numeric_limits<double>::max(), 25).size(), 1u + 309 + 1 + 25);
}

}  // namespace
}  // namespace ZELM::QTX
