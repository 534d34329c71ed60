#include "qtx/datainput/PlotDumps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "qtx/datainput/ColumnDumps.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

TEST(PlotDumps, DrawIntervalsAndCombs) {
  const internal::ScratchFolder folder;
  dump_intervalmarks(".\\a", Values{1, 2, 3}, 5);
  EXPECT_EQ(folder.Read("a"), "0.9999 0\n1 5\n2 5\n2.0001 0\n");
  dump_intervalmarks("a", std::vector{1, 7}, std::vector{2}, 0.5);
  EXPECT_EQ(folder.Read("a"), "0.9999 0\n1 0.5\n2 0.5\n2.0001 0\n");
  dump_xyzintervaldata("a", 10, 20, {9, 10, 20, 15}, {1, 2, -NAN, 4}, {5, 6, 7});
  dump_combForGnuPlot("a", {100, 200}, {10, 20}, true);
  EXPECT_EQ(folder.Read("a"),
            "10 2 6\n20 nan 7\n\n100 12\n100 26\n\n200 23\n200 26\n\n100 26\n200 26\n\n");
  EXPECT_EQ(dump_combForGnuPlot("a", {1}, {}, false), 5);
  dump_data("a", {{1, 2}, {3}}, 0, 0xFFFFFFFF);
  EXPECT_EQ(folder.Read("a"), "1 3 \n2 0 \n");
}

TEST(PlotDumps, DrawRuns) {
  const internal::ScratchFolder folder;
  const Values times = {1.2345678, 2, 3};
  std::vector<Values> masses = {{10, 10.2, INFINITY}, {}}, intensities = {{1, 2, 3}, {}};
  dump_LCMSV1("a", &times, &masses, &intensities);
  EXPECT_EQ(folder.Read("a"), "10 1.23457 1\n10.2 1.23457 2\ninf 1.23457 3\n\n\n");
  EXPECT_EQ(dump_LCMSV2("it's", &times, &masses, &intensities), 1);
  EXPECT_EQ(folder.Read("it's.t.dat") + folder.Read("it's.m.dat"), "1.23457 2\n10 10.1\n");
  EXPECT_EQ(folder.Read("it's.i.dat"), "1.27067 1.81959\n0 0");  // 1 + 2 exp(-2), 3 exp(-1/2)
  EXPECT_TRUE(folder.Read("it's.m").starts_with("i = dlmread('it''s.i.dat',' ');\n"));
  masses[0][2] = 1e9;
  EXPECT_EQ(dump_LCMSV2("b", &times, &masses, &intensities), 5);
  masses.clear();
  EXPECT_EQ(dump_LCMSV2("b", &times, &masses, &intensities), 1);
}

TEST(PlotDumps, ListSettings) {
  std::ostringstream table;
  dump_parameter(table, {"Width", "Mode", "Height", "Cut"}, {"", "fast", "", ""}, {0.5, 0, 3},
                 {1.5, 0, 3}, {0.1, 0, 1}, {2, 0, 0});
  EXPECT_EQ(table.str(), R"(\begin{tabular}{|l|r|}
\hline
\em{Parameter} & \em{Value} \\
\hline
Width & 0.50 .. 1.50 (0.10) \\
Mode & fast \\
Height & 3 \\
\hline
\end{tabular}
)");
}

TEST(Dumps, ReportAFullDisk) {
  if (!std::filesystem::exists("/dev/full")) GTEST_SKIP();
  EXPECT_EQ(dump_xyintervaldata("/dev/full", 0, 9, {1}, {2}), 303);
  EXPECT_EQ(dump_combForGnuPlot("/dev/full", {1}, {2}, true), 303);
}

}  // namespace
}  // namespace ZELM::QTX
