# What the library links. The Debian packages that bring it are listed in packages.txt.
find_package(Boost 1.74 REQUIRED COMPONENTS regex)
find_package(Eigen3 3.4 REQUIRED NO_MODULE)
find_package(PkgConfig REQUIRED)
pkg_check_modules(FFTW REQUIRED IMPORTED_TARGET fftw3)
pkg_check_modules(FFTWF REQUIRED IMPORTED_TARGET fftw3f)

if(QTX_BUILD_TESTS)
  find_package(GTest REQUIRED)
endif()
if(QTX_BUILD_BENCHMARKS)
  find_package(benchmark REQUIRED)
endif()
if(QTX_BUILD_TESTS OR QTX_BUILD_BENCHMARKS)
  # The independent calculator against which isotope patterns are checked and timed.
  pkg_check_modules(ISOSPEC REQUIRED IMPORTED_TARGET libisospec++)
endif()
