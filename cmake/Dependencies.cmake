# What the library links. The Debian packages that bring it are listed in packages.txt.
find_package(Boost 1.74 REQUIRED)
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
