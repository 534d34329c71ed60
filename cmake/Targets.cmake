include(GoogleTest)

# The compile options of everything in this tree. Contraction into fused operations stays off:
# strict comparisons on running sums decide which peaks exist, so results must not depend on it.
# Nothing reads errno or the flags of floating-point exceptions; keeping them exact would keep roots
# and conditions out of vector registers. Giving them up changes no value.
function(qtx_compile_options target)
  target_compile_options(${target} PRIVATE -ffp-contract=off -fno-math-errno -fno-trapping-math
                                           -Wall -Wextra -Woverloaded-virtual)
  if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
    # g++ 12 raises it for the concatenation of strings.
    target_compile_options(${target} PRIVATE -Wno-restrict)
  else()
    # Scans join conditions with & to stay free of branches; some captures serve only one branch of
    # an `if constexpr`.
    target_compile_options(${target} PRIVATE -Wno-bitwise-instead-of-logical -Wno-unused-lambda-capture)
  endif()
  if(QTX_WARNINGS_AS_ERRORS)
    target_compile_options(${target} PRIVATE -Werror)
  endif()
endfunction()

# Adds sources of the current folder to the library.
function(qtx_sources)
  target_sources(qtx PRIVATE ${ARGN})
endfunction()

# Tests take longer to compile than to run: they are optimised lightly and share one precompiled
# header.
function(qtx_test_options target)
  qtx_compile_options(${target})
  target_compile_options(${target} PRIVATE -O1 -g1)
  target_link_libraries(${target} PRIVATE GTest::gmock GTest::gtest)
endfunction()

if(QTX_BUILD_TESTS)
  add_library(qtx_test_main OBJECT qtx/testing/Main.cpp)
  qtx_test_options(qtx_test_main)
  target_precompile_headers(qtx_test_main PRIVATE <gmock/gmock.h> <gtest/gtest.h> <algorithm> <cmath>
                            <filesystem> <fstream> <numeric> <random> <ranges> <span>)
endif()

# Builds tests into a program and registers each of them.
function(qtx_test_program program)
  add_executable(${program} ${ARGN})
  target_link_libraries(${program} PRIVATE qtx qtx_test_main)
  qtx_test_options(${program})
  target_precompile_headers(${program} REUSE_FROM qtx_test_main)
  gtest_discover_tests(${program} DISCOVERY_MODE PRE_TEST NO_PRETTY_VALUES PROPERTIES TIMEOUT 300)
endfunction()

# Builds the tests of the current folder into one program, which is named after the folder.
function(qtx_tests)
  if(NOT QTX_BUILD_TESTS)
    return()
  endif()
  file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" program ${folder}_test)
  qtx_test_program(${program} ${ARGN})
endfunction()
