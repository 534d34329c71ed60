/*
 * Checks the dump functions by the exact text they leave on disk. The tests call them with paths
 * in a scratch folder, compare the answer, and let Take return the content and remove the file.
 * Long lists of calls are tables of a lambda and its expected text, run by one loop over a single
 * file name. Since Take clears that name, no case can pass on what an earlier one left.
 */
#include "qtx/datainput/ColumnDumps.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <functional>
#include <iterator>

#include "qtx/foundation/QTXError.h"
#include "qtx/testing/ScratchFolder.h"

namespace ZELM::QTX {
namespace {

using Values = std::vector<double>;

// The content of a file, which is then removed; "-" without one.
std::string Take(const std::string& name) {
  std::ifstream file(name);
  // A missing file has to differ from an empty one, since several cases expect a file without
  // records, whose text is "".
  if (!file) return "-";
  std::string text(std::istreambuf_iterator<char>(file), {});
  std::remove(name.c_str());
  return text;
}

TEST(ColumnDumps, WriteARecordOnEachLine) {
  // w is one value longer than z, so the cases that pair them show that the shortest column sets
  // the number of records. Values get as many digits as they need: 2.0 / 3.0 gives
  // 0.6666666666666666, while 0.1 stays 0.1.
  const Values x = {0.5, 2.0 / 3.0, 1e-6}, y = {1, 0.1, 1e16}, z = {-3, 4, 5}, w = {6, 7, 8, 9};
  const Values count = {0, 1, 2, 3, 4, 5};
  const unsigned int kEnd = 0xFFFFFFFF;
  const std::string nine = "0 0.0 0.0 0.0\n0 9 8 7\n\n";
  struct Case {
    std::function<int(const char*)> dump;
    std::string text;
  };
  // Zeros that a function adds itself appear as 0.0, whereas a value of 0 is written as 0; the
  // text in nine has both.
  const Case cases[] = {
      {[&](auto f) { return dump_xydata(f, x, y); },
       "0.5 1\n0.6666666666666666 0.1\n1e-06 1e+16\n"},
      {[&](auto f) { return dump_xydata(f, x, Values{1}); }, "0.5 1\n"},
      {[&](auto f) { return dump_xydata(f, x.data(), y.data(), 1); }, "0.5 1\n"},
      {[&](auto f) { return dump_xydata(f, x.data(), nullptr, 3); }, ""},
      {[&](auto f) { return dump_xyzdata(f, z, w, y); }, "-3 6 1\n4 7 0.1\n5 8 1e+16\n"},
      {[&](auto f) { return dump_xyzwdata(f, {1}, {2}, {3}, {4}); }, "1 2 3 4\n"},
      {[&](auto f) { return dump_xyadddata(f, z, z, w); }, "-3 3\n4 11\n5 13\n"},
      {[&](auto f) { return dump_xdata(f, count, 2, 4); }, "2\n3\n4\n"},
      {[&](auto f) { return dump_xdata(f, count, 4, kEnd); }, "4\n5\n"},
      {[&](auto f) { return dump_xdata(f, count, 4, 3); }, ""},
      {[&](auto f) { return dump_xyidata(f, &count[0], &count[1], 5, 3, 100); }, "3 4\n4 5\n"},
      {[&](auto f) { return dump_xyidata(f, &count[0], &count[1], 5, 7, 9); }, "4 5\n"},
      {[&](auto f) { return dump_xyidata(f, &count[0], &count[1], 0, 0, 9); }, ""},
      {[&](auto f) { return dump_xycdata(f, std::vector{std::complex(1.0, 0.1)}); }, "1 0.1\n"},
      {[&](auto f) { return dump_xycdata(f, std::vector{std::complex(1.f, .5f)}); }, "1 0.5\n"},
      {[&](auto f) {
         return dump_iydata(f, Values{0.5, 7});
       },
       "0 0.5\n1 7\n"},
      {[&](auto f) { return dump_iydata(f, std::vector<int>{-1}); }, "0 -1\n"},
      {[&](auto f) { return dump_iydata(f, std::vector<unsigned>{kEnd}); }, "0 4294967295\n"},
      {[&](auto f) { return dump_xylines(f, z, w, 1, kEnd); }, "4 0.0\n4 7\n\n5 0.0\n5 8\n\n"},
      {[&](auto f) { return dump_xylines(f, z, w, 2, 1); }, ""},
      {[&](auto f) { return dump_xyzlines(f, {1}, {2}, {3}); }, "1 0.0 0.0\n1 2 3\n\n"},
      {[&](auto f) { return dump_xyzwlines(f, {0}, {9}, {8}, {7}); }, nine},
      {[&](auto f) { return dump_xyaddlines(f, {1}, {2}, {3}); }, "1 0.0\n1 5\n\n"},
  };
  const internal::ScratchFolder folder;
  const std::string name = folder.Path("columns.dat");
  for (const Case& c : cases) {
    // Cases without a record answer 1 too: a start beyond the end, a null column or n = 0 leaves
    // an empty file and is no error.
    EXPECT_EQ(c.dump(name.c_str()), 1);
    EXPECT_EQ(Take(name), c.text);
  }
}

TEST(ColumnDumps, NumberTheFilesOfASeries) {
  const internal::ScratchFolder folder;
  const std::string base = folder.Path("run");
  const Values x = {1}, y = {2}, z = {3}, w = {4};
  EXPECT_EQ(dump_xyndata(base.c_str(), 7, x, y), 1);
  EXPECT_EQ(Take(base + "_7.dat"), "1 2\n");
  EXPECT_EQ(dump_ixyndata(base.c_str(), -7, x, y), 1);
  EXPECT_EQ(Take(base + "_-7.dat"), "0 1 2\n\n");
  // The empty z leaves no records, so only the closing empty line remains.
  EXPECT_EQ(dump_ixyzndata(base.c_str(), 0, x, y, {}), 1);
  EXPECT_EQ(Take(base + "_0.dat"), "\n");
  EXPECT_EQ(dump_xyvdata(base.c_str(), 1.5, x, y), 1);
  EXPECT_EQ(Take(base + "_1.500000.3.dat"), "1 2\n");
  EXPECT_EQ(dump_xyzvdata(base.c_str(), 0, x, y, z), 1);
  EXPECT_EQ(Take(base + "_0.000000.3.dat"), "1 2 3\n");
  EXPECT_EQ(dump_xyzwvdata(base.c_str(), 0, x, y, z, w), 1);
  EXPECT_EQ(Take(base + "_0.000000.3.dat"), "1 2 3 4\n");
}

TEST(ColumnDumps, WriteAnyNumberOfColumns) {
  Values five = {1, 2, 3, 4, 5}, three = {6, 7, 8}, none;
  // The null column is skipped and does not count as the shortest: columns 0 to 2 give three rows,
  // the length of three. With 9 as the last index the empty column takes part, and no row is left
  // below the header.
  const std::vector<Values*> pointers = {&five, nullptr, &three, &none};
  const std::vector<Values> two = {{1, 2}, {5, 6, 7, 8}};
  const std::vector<Values> line = {{100}, {5}};
  struct Case {
    std::function<int(const char*)> dump;
    std::string text;
  };
  // Rows 1 to 4 of two give 2 6, then 0 7 and 0 8 where the first column has ended, and 0 0 beyond
  // both. For dump_lines the range ends with the data, so 0 to 9 gives a single spike.
  const Case cases[] = {
      {[&](auto f) { return dump_data(f, pointers, 0, 2, ""); }, "1 6 \n2 7 \n3 8 \n"},
      {[&](auto f) { return dump_data(f, pointers, 2, 2, "a b"); }, "a b\n6 \n7 \n8 \n"},
      {[&](auto f) { return dump_data(f, pointers, 2, 9, "a b"); }, "a b\n"},
      {[&](auto f) { return dump_data(f, pointers, 1, 1, ""); }, ""},
      {[&](auto f) { return dump_data(f, two, 1, 4); }, "2 6 \n0 7 \n0 8 \n0 0 \n"},
      {[&](auto f) { return dump_dataTransposed(f, two, 1, 2); }, "2 0 \n6 7 \n"},
      {[&](auto f) { return dump_lines(f, line, 0, 9); }, "99.9999 0.0 \n100 5 \n100.0001 0.0 \n"},
      {[&](auto f) { return dump_xyblocks(f, two); }, "1 5\n2 6\n\n"},
  };
  const internal::ScratchFolder folder;
  const std::string name = folder.Path("matrix.dat");
  for (const Case& c : cases) {
    EXPECT_EQ(c.dump(name.c_str()), 1);
    EXPECT_EQ(Take(name), c.text);
  }

  const std::vector<Values> empty;
  // Take has removed the last file of the loop, so the "-" at the end shows that none of these
  // refused calls made one.
  EXPECT_EQ(dump_data(name.c_str(), std::vector<Values*>(), 0, 0, "a"), CQTXError::UNKNOWN);
  EXPECT_EQ(dump_data(name.c_str(), empty, 0, 0), CQTXError::UNKNOWN);
  EXPECT_EQ(dump_dataTransposed(name.c_str(), empty, 0, 0), CQTXError::UNKNOWN);
  EXPECT_EQ(dump_lines(name.c_str(), empty, 0, 0), CQTXError::UNKNOWN);
  EXPECT_EQ(dump_xyblocks(name.c_str(), {{1}, {2}, {3}}), CQTXError::UNKNOWN);
  EXPECT_EQ(Take(name), "-");
}

// The data are valid, so the answer can only come from the name: a file in a folder that was not
// made, the folder itself, and null.
TEST(ColumnDumps, TellWhenTheFileCannotBeOpened) {
  const internal::ScratchFolder folder;
  const std::string missingFolder = folder.Path("missing/x.dat");
  EXPECT_EQ(dump_xydata(missingFolder.c_str(), {1}, {2}), CQTXError::TESTIO_FILEOPEN);
  EXPECT_EQ(dump_xydata(folder.Path().c_str(), {1}, {2}), CQTXError::TESTIO_FILEOPEN);
  EXPECT_EQ(dump_xydata(nullptr, {1}, {2}), CQTXError::TESTIO_FILEOPEN);
}

}  // namespace
}  // namespace ZELM::QTX
