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
  endif()
  if(QTX_WARNINGS_AS_ERRORS)
    target_compile_options(${target} PRIVATE -Werror)
  endif()
endfunction()

# Adds sources of the current folder to the library.
function(qtx_sources)
  target_sources(qtx PRIVATE ${ARGN})
endfunction()

# Builds the tests of the current folder into one program and registers each of them.
function(qtx_tests)
  if(NOT QTX_BUILD_TESTS)
    return()
  endif()
  file(RELATIVE_PATH folder ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" program ${folder}_test)
  add_executable(${program} ${ARGN})
  target_link_libraries(${program} PRIVATE qtx GTest::gmock GTest::gtest_main)
  qtx_compile_options(${program})
  gtest_discover_tests(${program} DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
endfunction()
