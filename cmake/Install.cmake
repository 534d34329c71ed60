# Installs the library, its headers and the package through which a host finds them.
include(CMakePackageConfigHelpers)

install(TARGETS qtx EXPORT qtx-targets)
install(DIRECTORY qtx DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}
        FILES_MATCHING PATTERN "*.h" PATTERN "*.inc" PATTERN "*_testing.h" EXCLUDE)
install(EXPORT qtx-targets NAMESPACE qtx:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)

configure_package_config_file(cmake/qtx-config.cmake.in qtx-config.cmake
                              INSTALL_DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)
write_basic_package_version_file(qtx-config-version.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/qtx-config.cmake
              ${CMAKE_CURRENT_BINARY_DIR}/qtx-config-version.cmake
        DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/qtx)
