/*
 * Checks the exact text that is written, that doubles survive the way there and back, and what the
 * targets hold after damaged text.
 */
#include "qtx/foundation/internal/TaggedText.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <sstream>

#include "qtx/foundation/QTXBaseException.h"
#include "qtx/testing/GermanLocale.h"

namespace ZELM::QTX {

using namespace internal;

namespace {

using testing::ElementsAre;
using Vector = std::vector<double>;

TEST(TaggedText, IsTheSameWhateverTheStream) {
  std::ostringstream out;
  out.imbue(GermanLocale());
  // With the formatting of the stream, 12345 would come out as 3039 and 0.5 with a plus sign.
  out << std::hex << std::showpos << std::fixed;
  WriteText(out, "V1.0Tag", 12345, 0.5, 7u, true, Vector{1e300, -0.25});
  // Two blanks at the end: one behind the last element, one that WriteText puts behind the vector.
  EXPECT_EQ(out.str(), "V1.0Tag 12345 0.5 7 1 V1.0VectorDouble 2 1.00000000000000005e+300 -0.25  ");
  EXPECT_EQ(out.precision(), 18);
}

TEST(TaggedText, ReadsBackEveryDouble) {
  const double values[] = {0.1,
                           -1.0 / 3.0,
                           std::numeric_limits<double>::max(),
                           std::numeric_limits<double>::denorm_min(),
                           std::numeric_limits<double>::infinity(),
                           -0.0};
  for (const double value : values) {
    std::stringstream text;
    WriteText(text, value);
    // Not among the values, so a read that stores nothing is noticed.
    double read = 1.0;
    ReadText(text, read);
    EXPECT_EQ(read, value) << text.str();
  }
  // NaN and three-digit exponents as older Microsoft C runtimes print them.
  std::istringstream old("1.#QNAN -1.#IND00 1.5e+003");
  double a = 0.0, b = 0.0, c = 0.0;
  ReadText(old, a, b, c);
  EXPECT_TRUE(std::isnan(a) && std::isnan(b));
  EXPECT_EQ(c, 1500.0);
}

TEST(TaggedText, KeepsValuesFromTheFirstFailureOn) {
  // One text fails on a word, the other by ending. The 3 never reaches c, since a failed stream
  // gives no more words.
  for (const char* text : {"1 x 3", "1"}) {
    std::istringstream in(text);
    int a = -1, b = -1, c = -1;
    ReadText(in, a, b, c);
    EXPECT_TRUE(in.fail());
    EXPECT_EQ(a, 1);
    EXPECT_EQ(b, -1);
    EXPECT_EQ(c, -1);
  }
}

TEST(TaggedText, GrowsVectorsOnlyWithTheirText) {
  const auto read = [](const char* text, Vector& values) {
    std::istringstream in(text);
    in >> values;
    return in.fail();
  };
  Vector values{9.0};
  EXPECT_FALSE(read("V2.0VectorDouble 1 5 ", values));
  EXPECT_THAT(values, ElementsAre(9.0));
  // Reaching the end of the text right behind the 6 sets eofbit but not failbit, so the 6 still
  // counts.
  EXPECT_FALSE(read("V1.0VectorDouble 2 5 6", values));
  EXPECT_THAT(values, ElementsAre(5.0, 6.0));
  EXPECT_FALSE(read("V1.0VectorDouble 0 ", values));
  EXPECT_THAT(values, ElementsAre());

  for (const char* damaged : {"V1.0VectorDouble", "V1.0VectorDouble -1 ", "V1.0VectorDouble x 1",
                              "V1.0VectorDouble 2000000000 1 2", "V1.0VectorDouble 2 1 x"}) {
    EXPECT_THROW(read(damaged, values), CQTXSerializeException) << damaged;
    // Room for 2000000000 doubles would take 16 GB; only the 1 and the 2 are stored.
    EXPECT_LE(values.size(), 2u);
  }
}

}  // namespace
}  // namespace ZELM::QTX
