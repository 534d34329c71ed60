/*
 * Sets up pattern lists through one generator or several and compares the pointers and sizes of
 * the lists they return. An equal pointer shows that a container was shared, and the size shows
 * how often patterns were computed for it.
 */
#include "qtx/isotopepatterns/IsotopePatternsContainer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "qtx/testing/IsotopePatterns.h"

namespace ZELM::QTX {
namespace {

using Generator = CBuildingBlockIsotopePatternGenerator<double, double>;
using List = boost::shared_ptr<IIsotopePatternsContainer::Patterns>;
using Container = boost::shared_ptr<IIsotopePatternsContainer>;

// Elements of one isotope keep the set-up short.
List SetUpList(Generator& generator, Container* container,
               std::vector<std::string> strings = {"F500"}) {
  List list;
  return generator.Setup_IsotopePatterns_Basic(container, container != nullptr, list,
                                               internal::SharedTable(), strings)
             ? list
             : nullptr;
}

// Four threads start with an empty shared container. The inner block ends by joining them, so the
// lists are complete before they are compared.
TEST(IsotopePatternsContainer, IsFilledOnceForAllWhoShareIt) {
  Container shared;
  std::vector<List> lists(4);
  {
    std::vector<std::jthread> threads;
    for (List& list : lists) {
      threads.emplace_back([&] {
        Generator generator;
        list = SetUpList(generator, &shared);
      });
    }
  }
  ASSERT_TRUE(lists[0]);
  EXPECT_THAT(lists, testing::Each(lists[0]));
  EXPECT_EQ(lists[0]->size(), 1u);

  Generator generator;
  // No element has this symbol. The failure must add nothing, which the size of 2 after the next
  // set-up confirms.
  EXPECT_FALSE(SetUpList(generator, &shared, {"Qq"}));
  EXPECT_EQ(SetUpList(generator, &shared, {"P500", "F2"})->size(), 2u);
  // Without a container the generator falls back on its own, which starts with an empty list.
  EXPECT_EQ(SetUpList(generator, nullptr)->size(), 1u);
}

TEST(IsotopePatternsContainer, OneOfTheHostGivesWayToThatOfTheGenerator) {
  struct Foreign : IIsotopePatternsContainer {
    void Set_IsotopePatterns(const List&) override {}
    bool Get_IsotopePatterns(List&) override { return false; }
  };
  Container foreign = boost::make_shared<Foreign>();
  Generator generator;
  const List list = SetUpList(generator, &foreign);
  ASSERT_TRUE(list);
  // The first call filled the generator's own container, so the same strings now return the same
  // list.
  EXPECT_EQ(SetUpList(generator, nullptr), list);
}

}  // namespace
}  // namespace ZELM::QTX
