/*
 * Plays the floating search on a handful of features with ratings from small tables, and checks
 * the log, the result, the error code and the progress. Play runs a whole search in its
 * constructor and keeps only what the tests look at. Both directions can share a table because a
 * name lists the included features in a forward search and the missing ones in a backward search.
 */
#include "qtx/classification/methods/internal/FloatingSearch.h"

#include <gmock/gmock.h>

#include <map>
#include <sstream>

#include "qtx/testing/LabelledVectors.h"

namespace ZELM::QTX::internal {
namespace {

using testing::ElementsAre;

// Subsets of five features are named as in "013", and rate 0 unless the table says otherwise. A
// backward search plays the same table on the features that it leaves out.
struct Play {
  Play(bool isForward, std::size_t size, const std::map<std::string, double>& table,
       TrainingHost* host = nullptr) {
    const auto nameOf = [=](const FloatingSearch::Columns& columns) {
      std::string name;
      for (unsigned int f = 0; f < 5; ++f) {
        // Counting f upwards makes the name independent of the order of the columns, which matters
        // because a candidate carries its added feature last.
        if ((std::ranges::count(columns, f) > 0) == isForward) name += '0' + f;
      }
      return name;
    };
    const auto rate = [&](const FloatingSearch::Columns& columns) {
      return table.contains(nameOf(columns)) ? table.at(nameOf(columns)) : 0.0;
    };
    std::ostringstream text;
    // Both directions start at "01" with the rating 1: forward includes 0 and 1, backward includes
    // 2, 3 and 4.
    FloatingSearch search({isForward, isForward, !isForward, !isForward, !isForward}, 1.0,
                          isForward, size, rate, Report(&text));
    code = search.Run({host, host});
    if (search.Result()) result = nameOf(*search.Result());
    log = text.str();
  }

  CQTXError::ERRORCODES code;
  std::string result = "none", log;
};

const std::map<std::string, double> kTable = {{"01", 1.0},  {"012", 2.0},  {"12", 3.0},
                                              {"123", 4.0}, {"1234", 5.0}, {"234", 4.5},
                                              {"23", 2.0},  {"34", 6.0}};

// The steps reach 12, 123, 234, 34, 234 and 1234. Neither the arrival at three features nor the
// repeated 234 ends the search, because both have the wanted size; the fourth feature does. 34
// wins with 6 although it is smaller than wanted.
TEST(FloatingSearch, PlaysForward) {
  const Play play(true, 3, kTable);
  EXPECT_EQ(play.log,
            "[forward]\n"
            "[cond. exclusion] feature 2  added - current fitness: 2 dLastFitness: 1\n"
            "[cond. exclusion] feature 0 removed - current fitness: 3 dLastFitness: 1\n"
            "[forward]\n"
            "[forward] feature 3 added - current fitness: 4 dLastFitness: 3\n"
            "[forward]\n"
            "[cond. exclusion] feature 4  added - current fitness: 5 dLastFitness: 4\n"
            "[cond. exclusion] feature 1 removed - current fitness: 4.5 dLastFitness: 4\n"
            "[backward]\n"
            "[backward] feature 2 removed - current fitness: 6 dLastFitness: 4.5\n"
            "[forward]\n"
            "[forward] feature 2 added - current fitness: 4.5 dLastFitness: 6\n"
            "[forward]\n"
            "[forward] feature 1 added - current fitness: 5 dLastFitness: 4.5\n");
  EXPECT_EQ(play.result, "34");
}

// Wanting 2 of 5 features mirrors the 3 of the forward search. The result names the features left
// out, so that 0, 1 and 2 remain.
TEST(FloatingSearch, PlaysBackward) {
  const Play play(false, 2, kTable);
  EXPECT_THAT(play.log,
              testing::HasSubstr(
                  "[backward]\n"
                  "[cond. inclusion] feature 4 removed - current fitness: 5 dLastFitness: 4\n"
                  "[cond. inclusion] feature 1 added - current fitness: 4.5 dLastFitness: 4\n"
                  "[forward]\n"
                  "[forward] better feature 2 inserted - current fitness: 6 dLastFitness: 4.5\n"));
  EXPECT_EQ(play.result, "34");
}

TEST(FloatingSearch, EndsWithALoneAttemptThatChangesNothing) {
  // 12 exceeds the start by 5e-8, which is below the margin of 1e-7, and 012 stays. The lone
  // attempt cannot beat 2 either, so that 012 is recorded twice and the repetition ends the
  // search.
  const Play play(true, 5, {{"012", 2.0}, {"12", 1.0 + 5e-8}});
  EXPECT_EQ(play.log,
            "[forward]\n"
            "[cond. inclusion - remain forward] feature 2 added - current fitness: 2 "
            "dLastFitness: 1\n"
            "[backward]\n");
  EXPECT_EQ(play.result, "012");
}

TEST(FloatingSearch, EndsWithoutCandidates) {
  const std::map<std::string, double> rising = {{"01", 1}, {"012", 2}, {"0123", 3}, {"01234", 4}};
  TrainingHost host;
  EXPECT_EQ(Play(true, 5, rising, &host).result, "01234");
  // Three steps lead from two features to five, but the expected number is 5 - 1 = 4 when all are
  // wanted, so that progress stops at 0.75.
  EXPECT_THAT(host.progress, ElementsAre(0.25, 0.5, 0.75));
  // Feature 4 is the last one included and cannot be removed.
  EXPECT_EQ(Play(false, 1, rising).result, "0123");

  // With nothing to add, the first main step fails before anything is recorded, and the start
  // becomes the result.
  FloatingSearch ofTwo(
      {true, true}, 0.5, true, 2, [](const auto&) { return 0.0; }, Report(nullptr));
  EXPECT_EQ(ofTwo.Run({nullptr, nullptr}), CQTXError::QTX_OK);
  EXPECT_THAT(*ofTwo.Result(), ElementsAre(0, 1));
}

TEST(FloatingSearch, KeepsTheBestOnlyWhenTheStopMeetsTheTestForTheEnd) {
  // A stop before the second record leaves no result. After two steps the records are 12 with 3
  // and 123 with 4, and the better one is kept along with the abort code.
  TrainingHost early(1), later(2);
  EXPECT_EQ(Play(true, 5, kTable, &early).result, "none");
  const Play play(true, 5, kTable, &later);
  EXPECT_EQ(play.code, CQTXError::QTX_USER_ABORT);
  EXPECT_EQ(play.result, "123");
}

}  // namespace
}  // namespace ZELM::QTX::internal
